// Text: each piece as a string of its font's codes, with numbers where the places differ from
// what the font's widths give.
#include <algorithm>
#include <cmath>

#include "dc/drawing_owner.h"
#include "dc/pdf/pdf_dc.h"
#include "dc/text/glyph_outlines.h"
#include "dc/text/text_line.h"
#include "fonts/face_font.h"
#include "platform/units.h"

namespace {

// Steps are per unit: 1.23456 with 1000 steps gives 1.235.
double Rounded(double value, double steps) {
  return std::round(value * steps) / steps;
}

// The subsets of some programs have no glyph for it: then only the gap stands there, as they write
// it, and not the glyph for what is missing.
bool LacksBlank(const qvPDFFont& font, const IqvLineFont::Code& code) {
  return code.blank && font.GetFace() && font.GetGlyphIndex(code.code) == 0;
}

}  // namespace

// What the three ways of drawing text hand to ShowGlyphs. The spans own nothing, so the vectors
// behind them must outlive the call, and each code needs a place at the same index.
struct qvPdfDC::GlyphRun {
  qvPDFFont& font;
  double size;                   // points
  qvMatrix text_to_page;         // from points, y upwards; the translation doesn't count
  double character_spacing = 0;  // points; what the places hold as well
  double word_spacing = 0;
  std::span<const IqvLineFont::Code> codes;
  std::span<const qvPointF> places;  // twips
  bool takes_pattern = false;        // of the brush, instead of the text's colour
};

// ---- Pieces of text ------------------------------------------------------------

float qvPdfDC::DrawText(const qvTextRun& run) {
  qvPDFFont* const font = State().font.get();
  if (!font) return run.x;
  const qvTextLine line(*font, run, reverse_text);
  if (line.Codes().empty()) return run.x;

  // Outlines are needed where text clips or colours are suspended. Those for clipping gather in
  // text_clip_ until ApplyTextClip, and the text itself is still written below unless colours are
  // suspended.
  if (color_suspended_ || qvClipsToText(State().text_render_mode)) {
    qvGlyphOutlines outlines;
    line.Draw(outlines);
    const qvPathRef path = outlines.TakePath();
    if (qvClipsToText(State().text_render_mode)) text_clip_.Append(*path);
    if (color_suspended_) DrawOutlinesOfText(path);
  }
  if (!color_suspended_) {
    const bool upright = font->IsUpright();
    std::vector<IqvLineFont::Code> codes;
    std::vector<qvPointF> places;
    float way = 0;
    for (std::size_t i = 0; i < line.Codes().size(); ++i) {
      if (!LacksBlank(*font, line.Codes()[i])) {
        codes.push_back(line.Codes()[i]);
        places.push_back(line.ToPage().Apply(upright ? qvPointF{0, way} : qvPointF{way, 0}));
      }
      // The advance counts even for a blank that was left out, so the next glyph keeps its place
      // and ShowGlyphs writes the distance as a gap.
      way += line.Advances()[i];
    }
    ShowGlyphs({.font = *font,
                .size = font->GetSize(),
                .text_to_page =
                    qvMatrix::Scale(qvTwipsPerPoint * run.horizontal_scale / 100, -qvTwipsPerPoint)
                        .Then(line.ToPage()),
                .character_spacing = run.character_spacing / 10 / qvTwipsPerPoint,
                .word_spacing = run.word_spacing / 10 / qvTwipsPerPoint,
                .codes = codes,
                .places = places});
  }
  // Rules come after the glyphs and therefore lie over them.
  DrawRules(line);
  return run.x + line.Width();
}

// As areas, which take the colour of the text as it is.
void qvPdfDC::DrawRules(const qvTextLine& line) {
  const TextRenderMode mode = State().text_render_mode;
  const auto rules = line.Rules();
  if (rules.empty() || !qvPaintsText(mode)) return;
  // DrawPath works with the selected state, so it is borrowed for the rules and put back whole at
  // the end.
  const GraphicsState kept = State();
  State().pen = qvPen::None();
  State().fill = qvFill::Solid(kept.text_color);
  // Otherwise the document's colour of the fill would win over the text's colour in PreparePaint.
  State().fill_color = nullptr;
  for (const qvTextLine::Rule& rule : rules) {
    const float dx = rule.to.x - rule.from.x;
    const float dy = rule.to.y - rule.from.y;
    const float length = std::hypot(dx, dy);
    // The next step divides by the length.
    if (length == 0) continue;
    // Half the width, at a right angle to the rule. From (0, 0) to (100, 0) with width 10 it is
    // (0, 5), so the area reaches from y = -5 to y = 5.
    const qvPointF side{-dy / length * rule.width / 2, dx / length * rule.width / 2};
    qvPathBuilder area;
    area.MoveTo({rule.from.x - side.x, rule.from.y - side.y});
    area.LineTo({rule.to.x - side.x, rule.to.y - side.y});
    area.LineTo({rule.to.x + side.x, rule.to.y + side.y});
    area.LineTo({rule.from.x + side.x, rule.from.y + side.y});
    area.Close();
    DrawPath(area.Finish(), FillRule::Winding);
  }
  State() = kept;
}

// With the font of the document, so that it stays the same text for all who read it.
void qvPdfDC::DrawCodes(const qvContentText& text) {
  // The size is the length of the em's vertical axis in points. Written this way, the test below
  // also turns away a size that is not a number.
  const double size =
      Rounded(qvTwipsToPoints(std::hypot(text.em_to_page.c, text.em_to_page.d)), 1e3);
  if (color_suspended_ || qvClipsToText(State().text_render_mode) || !(size > 0)) {
    return qvDC::DrawCodes(text);
  }
  // What no pattern can hold paints the outlines, and the text lies there to be found.
  const TextRenderMode mode = State().text_render_mode;
  if (State().fill.brush && qvFillsText(mode) && text.font.GetFace() && !PatternOf(State().fill)) {
    qvGlyphOutlines outlines;
    text.font.LayoutGlyphRun(outlines, text.em_to_page, text.codes, text.places);
    if (!outlines.IsEmpty()) DrawPath(outlines.TakePath(), FillRule::Winding);
    // ShowGlyphs reads the mode from the state, so it is changed there and restored after the
    // call.
    State().text_render_mode = TextRenderMode::Invisible;
  }
  // The matrix counts in ems and a run in points, so it is divided by the size: at size 12, twelve
  // points make one em.
  ShowGlyphs({.font = const_cast<qvPDFFont&>(text.font),
              .size = size,
              .text_to_page = qvMatrix::Scale(1 / size, 1 / size).Then(text.em_to_page),
              .codes = text.codes,
              .places = text.places,
              .takes_pattern = State().fill.brush != nullptr});
  State().text_render_mode = mode;
}

void qvPdfDC::DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em_to_page,
                         std::span<const qvPlacedGlyph> glyphs) {
  const double size = qvTwipsToPoints(std::hypot(em_to_page.c, em_to_page.d));
  if (!face || glyphs.empty() || size == 0) return;
  if (color_suspended_ || qvClipsToText(State().text_render_mode)) {
    qvGlyphOutlines outlines;
    outlines.DrawGlyphs(face, em_to_page, glyphs);
    const qvPathRef path = outlines.TakePath();
    if (qvClipsToText(State().text_render_mode)) text_clip_.Append(*path);
    // With suspended colours the outlines are all there is to draw. A text that merely clips goes
    // on and is written as glyphs too.
    if (color_suspended_) return DrawOutlinesOfText(path);
  }
  // The map may be shared with other pages' devices, so a font made here serves them as well. The
  // lookup leaves an empty entry for a new face, which is filled at once.
  qvRef<qvPDFFont>& font = (*face_fonts_)[face];
  if (!font) {
    font = qvRef<qvPDFFont>::Adopt(new qvFaceFont(face, {.codes = qvFaceFont::Codes::Glyphs}));
  }
  std::vector<IqvLineFont::Code> codes;
  std::vector<qvPointF> places;
  for (const qvPlacedGlyph& glyph : glyphs) {
    // This font's codes are the glyph numbers themselves, so no mapping is needed.
    codes.push_back({glyph.glyph, font->GetAdvance(glyph.glyph), false});
    places.push_back({glyph.x, glyph.y});
  }
  ShowGlyphs({.font = *font,
              .size = size,
              .text_to_page = qvMatrix::Scale(1 / size, 1 / size).Then(em_to_page),
              .codes = codes,
              .places = places});
}

void qvPdfDC::DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                                 const qvMatrix& glyph_to_page) {
  // A glyph's procedure may show glyphs in turn, even itself; the counter ends such a chain.
  if (!GetOwner() || nesting_ >= deepest_nesting) return;
  ++nesting_;
  RunGlyphProcedure(content, resources, glyph_to_page);
  --nesting_;
}

void qvPdfDC::ApplyTextClip() {
  if (text_clip_.IsEmpty()) return;
  // The new clip has the present one as its parent, so it can only narrow it. The winding rule
  // keeps overlapping glyphs from cutting holes into each other.
  SetClipPath(qvClip::Path(State().clip, text_clip_.Finish(), FillRule::Winding));
}

// ---- Operators -----------------------------------------------------------------

void qvPdfDC::PrepareFont(qvPDFFont& font, double size) {
  qvPdfContent::State& now = content_->now;
  qvPDFFont& root = font.GetRoot();
  // Fonts with the same root share one resource and need no new Tf. Sizes can be compared exactly
  // because ShowGlyphs has rounded them.
  if (now.font == &root && now.font_size == size) return;
  now.font = &root;
  now.font_size = size;
  content_->Name(content_->NameOf(qvRef<qvPDFResource>(&root))).Number(size).Operator("Tf");
}

void qvPdfDC::PrepareText(const GlyphRun& run) {
  const GraphicsState& state = State();
  const bool fills = qvFillsText(state.text_render_mode);
  const bool strokes = qvStrokesText(state.text_render_mode) && state.pen.IsVisible();
  // The document's colour stands for the brush, and so for a text of the brush's colour.
  const qvFill plain = qvFill::Solid(state.text_color);
  const qvPdfPaint fill{run.takes_pattern ? state.fill : plain,
                        state.fill == plain ? state.fill_color : nullptr};
  const qvPdfPaint stroke{qvFill::Solid(state.pen.GetColor()), state.stroke_color};
  // Has to come before the text object is opened, since a changed clip writes q or Q, which BT and
  // ET may not enclose. If the clip is unchanged, an open text object stays open and several runs
  // share it.
  Prepare(fills ? &fill : nullptr, state.transparency.fill_alpha, strokes ? &stroke : nullptr,
          state.transparency.stroke_alpha);
  if (strokes) PreparePen();
  SetContentMode(ContentMode::Text);
  PrepareFont(run.font, run.size);

  qvPdfContent::State& now = content_->now;
  // Clips are made of outlines (ApplyTextClip); the text itself stays, to be found.
  const TextRenderMode mode = fills && strokes ? TextRenderMode::FillAndStroke
                              : fills          ? TextRenderMode::Fill
                              : strokes        ? TextRenderMode::Stroke
                                               : TextRenderMode::Invisible;
  if (now.text_render_mode != mode) {
    now.text_render_mode = mode;
    // The value of the enumeration is written as it is, so it must be the number that Tr expects.
    content_->Number(static_cast<int>(mode)).Operator("Tr");
  }
  const auto set = [this](std::optional<double>& spacing, double wanted, const char* name) {
    // A spacing that isn't known yet differs from any number, also from 0, and so is written.
    if (spacing == wanted) return;
    spacing = wanted;
    content_->Number(wanted).Operator(name);
  };
  set(now.character_spacing, run.character_spacing, "Tc");
  set(now.word_spacing, run.word_spacing, "Tw");
}

void qvPdfDC::BeginTextLine(const qvMatrix& matrix) {
  constexpr double thousandths = 1000;
  qvMatrix m = matrix;
  // Rounded before the comparison, so that 0.999999 counts as 1 and the shorter move can be used.
  for (double* const number : {&m.a, &m.b, &m.c, &m.d}) {
    *number = Rounded(*number, 1e5);
  }
  // A move is shorter; it goes on from what was written, so that nothing adds up.
  const auto is_upright = [](const qvMatrix& n) {
    return n.a == 1 && n.b == 0 && n.c == 0 && n.d == 1;
  };
  // Td moves along the axes of the line's matrix, which are those of the content only while both
  // matrices are upright and unscaled. After two lines at 10.0004 and 20.0008 the note says 10 and
  // then 20.001: the second move is taken from the written 10, not from the exact place.
  if (is_upright(m) && is_upright(text_line_)) {
    const double dx = Rounded(m.e - text_line_.e, thousandths);
    const double dy = Rounded(m.f - text_line_.f, thousandths);
    content_->Number(dx).Number(dy).Operator("Td");
    text_line_.e += dx;
    text_line_.f += dy;
    return;
  }
  m.e = Rounded(m.e, thousandths);
  m.f = Rounded(m.f, thousandths);
  content_->Numbers(m).Operator("Tm");
  text_line_ = m;
}

// Follows where a reader would put each glyph by the font's widths and spacings, and writes a gap
// where the wanted place differs. A glyph off the line begins a new one.
void qvPdfDC::ShowGlyphs(const GlyphRun& all) {
  if (all.codes.empty()) return;
  GlyphRun run = all;
  run.size = Rounded(run.size, 1e3);
  const bool upright = run.font.IsUpright();
  // Word spacing means blanks of one byte only; upright lines count the other way.
  const bool has_bytes = run.font.GetRoot().GetKind() <= FontKind::Type3;
  if (upright) run.character_spacing = 0;
  if (upright || !has_bytes) run.word_spacing = 0;
  qvMatrix to_content = run.text_to_page.Then(GetPageMatrix()).WithoutTranslation();
  const auto to_text = to_content.Inverse();
  // Checked before PrepareText, so that a run that can't be shown leaves nothing in the stream.
  if (run.size <= 0 || !to_text) return;
  PrepareText(run);

  const qvMatrix page_matrix = GetPageMatrix();
  std::vector<int> gaps;  // before each code of the line, thousandths of an em
  std::size_t first = 0;  // code of the line
  double way = 0;         // along it, points
  for (std::size_t i = 0; i < run.codes.size(); ++i) {
    // Places are measured from the first glyph of the line and not from the one before, which
    // keeps errors from adding up.
    const qvPointF from = page_matrix.Apply(run.places[first]);
    const qvPointF at = page_matrix.Apply(run.places[i]);
    const qvPointF moved = to_text->ApplyVector({at.x - from.x, at.y - from.y});
    // Upright lines run downwards while y counts upwards.
    const double along = upright ? -moved.y : moved.x;
    const double across = upright ? moved.x : moved.y;
    constexpr double nothing = 0.02;
    if (i == first || std::fabs(across) > nothing) {
      // The finished line must be out before the position moves on. For the first glyph there are
      // no gaps yet, and the call writes nothing.
      WriteTextLine(run, first, gaps);
      first = i;
      way = 0;
      gaps.assign(1, 0);
      qvMatrix line = to_content;
      line.e = at.x;
      line.f = at.y;
      BeginTextLine(line);
    } else {
      constexpr double most = 1e6;
      // At size 10 with way at 5 and the glyph wanted at 5.2, the gap is 0.2 * 1000 / 10 = 20. The
      // limit keeps the number within an int.
      const double gap = std::clamp((along - way) * 1000 / run.size, -most, most);
      gaps.push_back(static_cast<int>(std::lround(gap)));
      // Adds the rounded gap, as a reader will; what rounding lost shows up in the next gap and is
      // made good there.
      way += gaps.back() * run.size / 1000;
    }
    const IqvLineFont::Code& code = run.codes[i];
    // The same sum that a reader makes. A place that differs from the last one just by advance and
    // spacing therefore has a gap of 0.
    way += code.advance * run.size + run.character_spacing;
    if (has_bytes && code.code == ' ') way += run.word_spacing;
  }
  WriteTextLine(run, first, gaps);
  content_->Flush();
}

void qvPdfDC::WriteTextLine(const GlyphRun& run, std::size_t first, std::span<const int> gaps) {
  // There is one gap for each code of the line, so their number also tells how many codes to
  // write.
  if (gaps.empty()) return;
  const auto codes = run.codes.subspan(first, gaps.size());
  const bool has_gaps = std::ranges::any_of(gaps, [](int gap) { return gap != 0; });
  if (!has_gaps) {
    content_->String(run.font.GetBytes(codes));
    return content_->Operator("Tj");
  }
  content_->Bytes("[");
  for (std::size_t begin = 0, end; begin < codes.size(); begin = end) {
    end = begin + 1;
    // Codes join one string until the next gap: A, B and C with gaps 0, 0 and 20 become [(AB) -20
    // (C)].
    while (end < codes.size() && gaps[end] == 0) {
      ++end;
    }
    // TJ subtracts its numbers from the position. That is backwards on a horizontal line, hence
    // the minus, but downwards and so onwards on an upright one.
    if (gaps[begin] != 0) content_->Number(run.font.IsUpright() ? gaps[begin] : -gaps[begin]);
    content_->String(run.font.GetBytes(codes.subspan(begin, end - begin)));
  }
  content_->Bytes("]");
  content_->Operator("TJ");
}
