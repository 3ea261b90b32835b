// How the interpreter reads text: the codes of one operator become one run, each code at its place
// on the page.
#include "fonts/missing_face.h"
#include "report/content/reading/content_interpreter.h"

bool qvContentInterpreter::ChangeText(std::uint32_t word) {
  std::array<double, 2> point;
  std::array<double, 6> matrix;
  // 0 when there is none, so a bare Tc or Ts sets 0.
  const double number = LastNumber();
  switch (word) {
    case Word("BT"):
      SetTextMatrix({});
      return true;
    case Word("ET"):
      EndText();
      return true;
    case Word("Tc"):
      state_.character_spacing = number;
      return true;
    case Word("Tw"):
      state_.word_spacing = number;
      return true;
    case Word("Tz"):
      state_.horizontal_scale = number / 100;
      return true;
    case Word("TL"):
      state_.leading = number;
      return true;
    case Word("Ts"):
      state_.rise = number;
      return true;
    case Word("Tr"):
      // Checked before the cast, since other numbers name no mode: 8 leaves the mode as it was,
      // 2.5 counts as 2.
      if (number >= 0 && number <= 7) state_.text_mode = static_cast<TextRenderMode>(number);
      return true;
    case Word("Tf"):
      if (operands_.size() >= 2) SetFont(operands_[operands_.size() - 2].text, number);
      return true;
    case Word("Td"):
      if (Numbers(point)) MoveLine(point[0], point[1]);
      return true;
    case Word("TD"):
      if (!Numbers(point)) return true;
      // 0 -14 TD sets a leading of 14, with which T* then goes down 14 again.
      state_.leading = -point[1];
      MoveLine(point[0], point[1]);
      return true;
    case Word("Tm"):
      if (Numbers(matrix)) {
        const auto [a, b, c, d, e, f] = matrix;
        SetTextMatrix({a, b, c, d, e, f});
      }
      return true;
    case Word("T*"):
      MoveLine(0, -state_.leading);
      return true;
    default:
      return false;
  }
}

bool qvContentInterpreter::ShowText(std::uint32_t word) {
  switch (word) {
    case Word("\""):
      if (operands_.size() < 3) return true;
      // With 3 0.5 (a) before the operator, word spacing becomes 3 and character spacing 0.5. Both
      // operands have to go, or ShowOperands would take them for distances.
      state_.word_spacing = operands_[0].number;
      state_.character_spacing = operands_[1].number;
      operands_.erase(operands_.begin(), operands_.begin() + 2);
      [[fallthrough]];
    case Word("'"):
      MoveLine(0, -state_.leading);
      [[fallthrough]];
    case Word("Tj"):
    case Word("TJ"):
      ShowOperands();
      return true;
    default:
      return false;
  }
}

void qvContentInterpreter::SetFont(std::string_view name, double size) {
  state_.font = qvRef<qvPDFFont>(Find<qvPDFFont>(name, ResourceType::Font));
  state_.font_size = size;
  if (state_.font) return;
  Report(MissingResource, name);
  // A spare font stands in, because ShowOperands drops the text when there is no font.
  state_.font = context_->GetSpareFont();
}

void qvContentInterpreter::MoveLine(double x, double y) {
  // Counts from the beginning of the line, not from where the text shown last ended, and makes the
  // result the beginning of the new line.
  SetTextMatrix(qvMatrix::Translation(x, y).Then(line_matrix_));
}

// Gathers all strings of the operator in codes_ and places_ and draws them once. Meanwhile
// text_matrix_ moves with each string and distance, so that it stands at the end when DrawCodes
// runs.
void qvContentInterpreter::ShowOperands() {
  if (!state_.font) return;
  codes_.clear();
  places_.clear();
  for (const Operand& operand : operands_) {
    if (operand.token == PDFToken::String) {
      AddCodes(operand.text);
    } else if (operand.number != 0) {
      // Thousandths of the font size, taken away: 120 at size 10 moves by -1.2, to the left in a
      // horizontal line of scale 1.
      const double distance = -operand.number / 1000 * state_.font_size;
      text_matrix_ =
          (state_.font->IsUpright() ? qvMatrix::Translation(0, distance)
                                    : qvMatrix::Translation(distance * state_.horizontal_scale, 0))
              .Then(text_matrix_);
    }
  }
  DrawCodes();
}

void qvContentInterpreter::AddCodes(std::string_view bytes) {
  const std::size_t first = codes_.size();
  // With its place, and what a device makes of it.
  constexpr std::size_t size_of_a_code = 48;
  qvPDFDocument* const document = context_->GetDocument();
  // Counts a code for each byte, together with those of earlier strings of the operator, before
  // these bytes are read: 1000 bytes alone ask for 48000.
  if (document && !document->GetLimits().Allows((first + bytes.size()) * size_of_a_code))
    return ReportTooMuch("Tj");
  state_.font->ReadCodes(bytes, codes_);
  const bool is_upright = state_.font->IsUpright();
  const qvMatrix to_page = text_matrix_.Then(state_.ctm);
  // Places along the line: distances add up in text space, and only sums go to the page.
  double along = 0;
  for (std::size_t i = first; i < codes_.size(); ++i) {
    const double x = is_upright ? 0 : along;
    const double y = state_.rise + (is_upright ? along : 0);
    places_.push_back({static_cast<float>(to_page.a * x + to_page.c * y + to_page.e),
                       static_cast<float>(to_page.b * x + to_page.d * y + to_page.f)});
    const double spacing = state_.character_spacing + (codes_[i].blank ? state_.word_spacing : 0);
    const double width = codes_[i].advance * state_.font_size;
    // Advance 0.5 at size 12 with spacing 1 and scale 0.5 gives (6 + 1) * 0.5 = 3.5. Upright lines
    // run downwards, so the width is subtracted, and the scale plays no part.
    along += is_upright ? spacing - width : (width + spacing) * state_.horizontal_scale;
  }
  text_matrix_ =
      qvMatrix::Translation(is_upright ? 0 : along, is_upright ? along : 0).Then(text_matrix_);
}

void qvContentInterpreter::DrawCodes() {
  // Hidden text draws nothing, but AddCodes has moved the matrix already, so what follows keeps
  // its place.
  if (codes_.empty() || IsHidden()) return;
  if (state_.font->LacksMap()) {
    Report(MissingMap, state_.font->GetBaseName());
  } else if (qvLacksFace(*state_.font)) {
    Report(MissingFont, state_.font->GetBaseName());
  } else if (state_.text_mode != TextRenderMode::Invisible && state_.font->FirstMissesGlyph(codes_))
    Report(MissingGlyph, state_.font->GetBaseName());
  const qvMatrix to_page = text_matrix_.Then(state_.ctm);
  const double size = state_.font_size;
  // Takes one em to the page; the places of the codes hold the translation already.
  qvMatrix em =
      qvMatrix::Scale(size * state_.horizontal_scale, size).Then(to_page).WithoutTranslation();
  const qvPointF end = to_page.Apply({0, static_cast<float>(state_.rise)});
  const qvContentText text{*state_.font, codes_, places_, end, em};
  if (qvStrokesText(state_.text_mode) && state_.stroke.fill.brush && state_.font->GetFace()) {
    DrawWithPatternedOutline(text);
  } else {
    target_.DrawText(state_, text);
  }
  if (!qvClipsToText(state_.text_mode)) return;
  // Nothing is clipped yet: the glyphs gather over the runs of the text object until EndText
  // narrows the clip once.
  has_text_clip_ = true;
  state_.font->LayoutGlyphRun(text_clip_, em, codes_, places_);
}

// The outline is a path over the text, which stays a text even where nothing fills it.
void qvContentInterpreter::DrawWithPatternedOutline(const qvContentText& text) {
  qvContentState inside = state_;
  inside.text_mode =
      qvFillsText(state_.text_mode) ? TextRenderMode::Fill : TextRenderMode::Invisible;
  target_.DrawText(inside, text);

  qvGlyphOutlines outlines;
  text.font.LayoutGlyphRun(outlines, text.em_to_page, text.codes, text.places);
  if (outlines.IsEmpty()) return;
  // PaintPath works on path_, so a path that the content has begun is put aside and brought back
  // afterwards.
  qvPathBuilder begun = std::exchange(path_, {});
  path_.Append(*outlines.TakePath());
  PaintPath(FillRule::Winding, false, true);
  path_ = std::move(begun);
}

void qvContentInterpreter::EndText() {
  // Reset here, so that a later ET without clipping text leaves the clip alone.
  if (!std::exchange(has_text_clip_, false) || text_clip_.IsEmpty()) return;
  NarrowClip(text_clip_.TakePath(), FillRule::Winding);
}
