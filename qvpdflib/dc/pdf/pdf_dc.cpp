/*
 * Turns paths, clips, colours and marked content into PDF operators, comparing the selected
 * graphics state with content_->now, the note of what the stream already has, and writing the
 * difference. A drawing passes through Prepare, which settles clip, transparency and paints in
 * that order, then PreparePen, and at last the path with its painting operator. Clips live on a
 * stack of q levels, and each level keeps a copy of the state from before it. SetContentMode has
 * to leave a text object before a path, a q or a Q is written. Coordinates come in as twips
 * counted downwards and go out as points counted upwards.
 */
#include "dc/pdf/pdf_dc.h"

#include <algorithm>
#include <cmath>

#include "colorspace/ext_gstate.h"
#include "dc/drawing/line_mask.h"
#include "pdf/document/document.h"
#include "pdf/syntax/stream_wrapper.h"
#include "platform/text.h"
#include "platform/units.h"

namespace {

// A colour without its opacity.
COLORREF Opaque(COLORREF color) {
  return color & 0xFFFFFF;
}

// In the memory-only space of colours with an opacity, all ones stand for "not at all".
bool IsNothing(const qvDocumentColorRef& color) {
  // The first component is the opacity and the other three are the colour, so without this test
  // the value would be painted as opaque white.
  return color && color->space && color->space->GetFamily() == qvPDFColorSpace::Family::ARGB &&
         color->components == std::vector<float>{1, 1, 1, 1};
}

// Gives 1 for no colour, for a colour without a space or components, and for families other than
// ARGB; Prepare multiplies the result into the alpha.
float OpacityOf(const qvDocumentColorRef& color) {
  const bool has_one = color && color->space && !color->components.empty() &&
                       color->space->GetFamily() == qvPDFColorSpace::Family::ARGB;
  return has_one ? color->components[0] : 1;
}

}  // namespace

// Members are initialised in the order of the header, so page_content_ has to stay declared before
// content_, which takes its pointer. The visible area is known here but not in the constructor for
// named resources, which leaves page_area_ empty.
qvPdfDC::qvPdfDC(StreamWrapper& out, int page_height, qvPDFDocument& document)
    : page_height_(page_height),
      page_area_{0, 0, static_cast<float>(document.GetCurrentPageWidth()),
                 static_cast<float>(page_height)},
      page_content_(std::make_unique<qvPdfContent>(out, document)),
      content_(page_content_.get()) {
  purpose = DrawingPurpose::Export;
  content_->SetPageDefaults();
}

qvPdfDC::qvPdfDC(StreamWrapper& out, int page_height, qvResourceMap& names)
    : page_height_(page_height),
      page_content_(std::make_unique<qvPdfContent>(out, names)),
      content_(page_content_.get()) {
  purpose = DrawingPurpose::Export;
}

qvPdfDC::~qvPdfDC() {
  // The members are still alive here, so open groups and q levels can be closed into the stream.
  EndPage();
}

qvMatrix qvPdfDC::GetPageMatrix() const {
  // Moves the bottom of the page to zero, then scales and flips. With 20 twips to a point, a
  // height of 16840 and no origin, y = 1000 becomes -15840 and then 792 points. Point does the
  // same sum by hand, so both must change together.
  return qvMatrix::Translation(-origin_.x, -page_height_ - origin_.y)
      .Then(qvMatrix::Scale(1.0 / qvTwipsPerPoint, -1.0 / qvTwipsPerPoint));
}

qvMatrix qvPdfDC::GetPatternMatrix() const {
  // The default space belongs to the page's own content. Inside a group that is a form, content_
  // points elsewhere and patterns count from the form's space.
  if (!to_default_space_ || content_ != page_content_.get()) return GetPageMatrix();
  return qvMatrix::Translation(-origin_.x, -origin_.y).Then(*to_default_space_);
}

// ---- Insertions ----------------------------------------------------------------

void qvPdfDC::SetDefaultSpace(const qvMatrix& to_page) {
  // A matrix without an inverse leaves this empty, and GetPatternMatrix then falls back to the
  // page matrix.
  to_default_space_ = to_page.Inverse();
}

void qvPdfDC::BeginInsertion(const Surroundings& surroundings) {
  content_->Operator("q");
  // Read from left to right: from points back to twips, then into the user space in force. The
  // surrounding matrix then carries the result to its place, so all later code can write points as
  // on an ordinary page.
  if (const auto to_user = surroundings.ctm.Inverse()) {
    content_->Bytes(qvExactConcatenation(GetPageMatrix().Inverse()->Then(*to_user)));
  }
  if (surroundings.distorts_text) content_->Operator("100 Tz 0 Ts");
  content_->Flush();
  // Nothing is assumed about colours, pen or font of the content around, so the first drawing
  // writes them anew. Transparency and clip are the exceptions: they are taken over as already in
  // force, and PrepareClip stops its walk at outer_clip.
  content_->now = {};
  content_->now.transparency = surroundings.transparency;
  content_->outer_clip = surroundings.clip;
}

void qvPdfDC::EndInsertion() {
  // Groups, clip levels and a text object opened since BeginInsertion must be closed before the Q,
  // or it would match the wrong q.
  EndPage();
  content_->outer_clip = nullptr;
  content_->Operator("Q");
  content_->Flush();
}

// ---- Lines and areas -----------------------------------------------------------

void qvPdfDC::DrawPath(const qvPathRef& path, FillRule rule) {
  const GraphicsState& state = State();
  bool fills = state.fill.IsVisible() && !IsNothing(state.fill_color);
  const bool strokes = state.pen.IsVisible() && !IsNothing(state.stroke_color);
  if (path->IsEmpty()) return;
  // A brush that no pattern can express is filled by other means first; the outline follows on its
  // own and so lies on top. While colours are suspended the brush doesn't matter, since
  // PreparePaint writes none.
  if (fills && state.fill.brush && !color_suspended_ && !PatternOf(state.fill)) {
    FillWithoutPattern(path, rule);
    fills = false;
  }
  // FillAsLine is tried only for a fill without an outline, and when it returns true the drawing
  // is already done.
  if (!strokes && (!fills || FillAsLine(*path))) return;

  const qvPdfPaint fill{state.fill, state.fill_color};
  const qvPdfPaint stroke{qvFill::Solid(state.pen.GetColor()), state.stroke_color};
  DrawPathWith(path, rule, fills ? &fill : nullptr, strokes ? &stroke : nullptr);
}

// Replaces a rectangle filled through a line-shaped mask by a stroke of that line in the fill's
// paint, which needs no mask in the document. It changes the selected state for one drawing and
// puts it back.
bool qvPdfDC::FillAsLine(const qvPath& area) {
  GraphicsState& state = State();
  const qvRef<qvLineMask> line(dynamic_cast<qvLineMask*>(state.transparency.soft_mask.get()));
  if (!line || !area.AsRectangle()) return false;
  // An area that was made smaller cuts the line.
  constexpr float rounding = 1;
  const qvRectF box = line->GetBox();
  // The area must cover the whole box, give or take one twip. For a box from 100 to 200, an area
  // from 100.5 to 199.5 grows to 99.5 to 200.5 and passes; one from 100 to 150 ends at 151 and
  // fails.
  if (area.Bounds().Inflated(rounding, rounding).Intersected(box) != box) return false;

  const qvTransparency transparency = state.transparency;
  // DrawPathWith reads pen and transparency from the state, so they are exchanged there. The line
  // takes the alpha of the fill, because it stands for a filled area.
  const qvPen pen = std::exchange(state.pen, line->GetPen());
  state.transparency.soft_mask = nullptr;
  state.transparency.stroke_alpha = transparency.fill_alpha;
  const qvPdfPaint paint{state.fill, state.fill_color};
  DrawPathWith(line->GetPath(), FillRule::Winding, nullptr, &paint);
  state.pen = pen;
  state.transparency = transparency;
  return true;
}

void qvPdfDC::DrawPathWith(const qvPathRef& path, FillRule rule, const qvPdfPaint* fill,
                           const qvPdfPaint* stroke) {
  const GraphicsState& state = State();
  const bool fills = fill != nullptr;
  const bool strokes = stroke != nullptr;
  // All state goes out before the path begins: PDF allows no colour or state operators between the
  // construction of a path and its painting.
  Prepare(fill, state.transparency.fill_alpha, stroke, state.transparency.stroke_alpha);
  if (strokes) PreparePen();

  SetContentMode(ContentMode::None);
  // A PDF pen is round, so a stretched one is made by distorting the space. The path goes in
  // through the inverse and keeps its place: with a horizontal stretch of 2, x = 100 is written as
  // 50 and lands on 100, while a pen 10 wide becomes 20 wide across.
  const qvMatrix stretch = strokes ? state.pen.GetStretch() : qvMatrix();
  if (stretch.IsIdentity()) {
    PaintPath(path, rule, fills, strokes);
  } else {
    const double unit = 1.0 / qvTwipsPerPoint;
    const qvMatrix to_points{
        unit, 0, 0, -unit, -origin_.x * unit, (page_height_ + origin_.y) * unit};
    // The pair encloses nothing but the matrix and the path. Colours and pen were written before
    // it, so content_->now still holds after the Q.
    content_->Operator("q");
    content_->Bytes(qvExactConcatenation(to_points.Inverse()->Then(stretch).Then(to_points)));
    PaintPath(path->Transformed(stretch.Inverse().value_or(qvMatrix())), rule, fills, strokes);
    content_->Operator("Q");
  }
  content_->Flush();
}

void qvPdfDC::PaintPath(const qvPathRef& path, FillRule rule, bool fills, bool strokes) {
  // The path must have at least one verb, which DrawPath checks for its own callers. Only the last
  // figure counts here; WritePath closes the earlier ones itself when lines are drawn.
  const bool is_closed = path->Verbs().back() == qvPath::Verb::Close;
  const bool even_odd = rule == FillRule::EvenOdd;
  // Dashes count from the corner at which the path begins.
  const bool has_dashes = strokes && !content_->now.line->dashes.empty();
  // An open rectangle must not get here, as re would add its missing side. The fill rule can be
  // ignored, because both rules agree on a single rectangle.
  if (is_closed && !has_dashes && path->AsRectangle()) {
    WriteRectangle(*path->AsRectangle());
    content_->Operator(!fills ? "S" : strokes ? "B" : "f");
  } else {
    WritePath(*path, strokes);
    // A closed end is part of the operator.
    content_->Operator(!strokes    ? even_odd ? "f*" : "f"
                       : !fills    ? is_closed ? "s" : "S"
                       : is_closed ? even_odd ? "b*" : "b"
                       : even_odd  ? "B*"
                                   : "B");
  }
}

qvPdfContent& qvPdfDC::Point(qvPointF point) {
  return content_->Number((point.x - origin_.x) / qvTwipsPerPoint)
      .Number((page_height_ - (point.y - origin_.y)) / qvTwipsPerPoint);
}

// Starts at the top left corner and runs down, hence the negative height. On a page 1000 twips
// high, a rectangle 200 wide and 100 high at the origin becomes "0 50 10 -5 re".
void qvPdfDC::WriteRectangle(const qvRectF& rect) {
  Point({rect.left, rect.top})
      .Number(rect.Width() / qvTwipsPerPoint)
      .Number(-rect.Height() / qvTwipsPerPoint)
      .Operator("re");
}

void qvPdfDC::WritePath(const qvPath& path, bool for_lines) {
  const auto verbs = path.Verbs();
  // Advances with the verbs: one point for a move or a line, three for a curve, none for a close.
  // A move that isn't written must still consume its point.
  const qvPointF* p = path.Points().data();
  qvPointF current;
  for (std::size_t i = 0; i < verbs.size(); ++i) {
    switch (verbs[i]) {
      case qvPath::Verb::MoveTo:
        // One that nothing follows draws nothing.
        if (i + 1 < verbs.size() && verbs[i + 1] != qvPath::Verb::MoveTo) {
          Point(*p).Operator("m");
        }
        current = *p++;
        break;
      case qvPath::Verb::LineTo:
        Point(*p).Operator("l");
        current = *p++;
        break;
      case qvPath::Verb::CurveTo:
        // The short forms save a point: v when the first control point is the current point, y
        // when the second one is the end point.
        if (p[0] == current) {
          Point(p[1]);
          Point(p[2]).Operator("v");
        } else if (p[1] == p[2]) {
          Point(p[0]);
          Point(p[2]).Operator("y");
        } else {
          Point(p[0]);
          Point(p[1]);
          Point(p[2]).Operator("c");
        }
        current = p[2];
        p += 3;
        break;
      case qvPath::Verb::Close:
        // Areas close themselves, and the last figure by the operator that paints.
        if (for_lines && i + 1 < verbs.size()) content_->Operator("h");
        break;
    }
  }
}

// ---- What is in force ----------------------------------------------------------

void qvPdfDC::Prepare(const qvPdfPaint* fill, float fill_alpha, const qvPdfPaint* stroke,
                      float stroke_alpha) {
  // The clip comes first because it may close levels, and a Q takes back colours and transparency
  // written since its q.
  PrepareClip();
  // A paint that isn't used keeps the alpha already in force, so that it causes no new state.
  // Otherwise alpha and the colour's own opacity are multiplied: 0.5 and 0.5 give 0.25.
  const auto opacity = [this](const qvPdfPaint* paint, float alpha, float before) {
    if (!paint) return before;
    if (color_suspended_) return alpha;
    if (paint->document_color) return alpha * OpacityOf(paint->document_color);
    return alpha * (paint->fill.brush ? paint->fill.brush->GetOpacity() : paint->fill.Opacity());
  };
  PrepareTransparency(opacity(stroke, stroke_alpha, content_->now.transparency.stroke_alpha),
                      opacity(fill, fill_alpha, content_->now.transparency.fill_alpha));
  if (fill) PreparePaint(*fill, false);
  if (stroke) PreparePaint(*stroke, true);
}

void qvPdfDC::PrepareTransparency(float stroke_alpha, float fill_alpha) {
  qvTransparency wanted = State().transparency;
  wanted.stroke_alpha = stroke_alpha;
  wanted.fill_alpha = fill_alpha;
  // Without mixing, alphas and blend mode fall back to their defaults. A mask that is a mere shape
  // stays, and so does the transfer.
  if (mixing == Mixing::None) {
    const bool is_shape = wanted.soft_mask && wanted.soft_mask->IsShape();
    wanted = {.soft_mask = is_shape ? wanted.soft_mask : nullptr, .transfer = wanted.transfer};
  }
  qvTransparency& now = content_->now.transparency;
  // Written as a state of its own and noted at once, so that the comparison below is left with the
  // other settings.
  if (now.transfer != wanted.transfer) {
    const auto state = qvMakeRef<qvPDFExtGState>();
    state->SetTransfer(wanted.transfer);
    content_->Name(content_->NameOf(state)).Operator("gs");
    now.transfer = wanted.transfer;
  }
  if (now == wanted) return;

  const auto known = std::ranges::find(known_states_, wanted,
                                       &std::pair<qvTransparency, qvRef<qvPDFExtGState>>::first);
  qvRef<qvPDFExtGState> state;
  if (known != known_states_.end()) {
    state = known->second;
  } else {
    // Complete, so that it serves whatever was there before.
    state = qvMakeRef<qvPDFExtGState>();
    // Four decimals are kept, which also removes the tail of a float: 0.1f is written as 0.1.
    state->SetOpacity(std::round(wanted.stroke_alpha * 1e4) / 1e4,
                      std::round(wanted.fill_alpha * 1e4) / 1e4);
    state->SetBlendMode(wanted.blend_mode);
    if (wanted.soft_mask) {
      state->SMask.Set(MakeMask(*wanted.soft_mask));
    } else {
      // The operator gs leaves alone what its dictionary doesn't mention, so an earlier mask has
      // to be ended explicitly.
      state->SMask.SetValue(qvVariant::Name("None"));
    }
    state->SetKeyModified("SMask");
    state->AIS = wanted.alpha_is_shape;
    state->SetKeyModified("AIS", wanted.alpha_is_shape || now.alpha_is_shape);
    constexpr std::size_t most_known = 64;
    // Keeps the linear search short. The 65th new state starts the list again, which costs no more
    // than the reuse of older ones.
    if (known_states_.size() == most_known) known_states_.clear();
    known_states_.emplace_back(wanted, state);
  }
  now = wanted;
  content_->Name(content_->NameOf(state)).Operator("gs");
}

void qvPdfDC::PreparePaint(const qvPdfPaint& wanted, bool of_lines) {
  if (color_suspended_) return;
  qvPdfPaint paint = wanted;
  // Brings the paint into one form for the comparison: a pattern ignores the document's colour,
  // and a document's colour ignores the fill behind it.
  if (paint.fill.style != FillStyle::Solid) {
    paint.document_color = nullptr;
  } else if (paint.document_color) {
    paint.fill = qvFill::Solid(0);  // one colour is enough to compare
  }
  // Opacity has already gone into the transparency, so 0x800000FF and 0xFF0000FF count as the same
  // colour and are written once.
  if (!paint.fill.brush) paint.fill.color = Opaque(paint.fill.color);
  std::optional<qvPdfPaint>& now = of_lines ? content_->now.stroke : content_->now.fill;
  if (now == paint) return;
  if (paint.fill.style != FillStyle::Solid) {
    WritePattern(paint.fill, of_lines);
    now = std::move(paint);
    return;
  }
  // A plain fill colour leaves the pattern colour space, so the next pattern has to select it
  // again.
  if (!of_lines) content_->now.pattern_space = nullptr;
  // The substitute comes from wanted, not from paint, whose own colour was replaced by 0 above.
  if (!paint.document_color || !WriteDocumentColor(paint, now, of_lines)) {
    WriteColor(wanted.fill.color, of_lines);
  }
  now = std::move(paint);
}

void qvPdfDC::WriteColor(COLORREF color, bool of_lines) {
  // Red is the lowest byte. 0x808080 has 128 three times and needs one component; 0x0000FF is pure
  // red and needs three.
  const bool is_gray = (color & 255) == (color >> 8 & 255) && (color & 255) == (color >> 16 & 255);
  content_->Component(color);
  if (is_gray) return content_->Operator(of_lines ? "G" : "g");
  content_->Component(color >> 8).Component(color >> 16).Operator(of_lines ? "RG" : "rg");
}

// False when the colour can't be written as it is.
bool qvPdfDC::WriteDocumentColor(const qvPdfPaint& paint, const std::optional<qvPdfPaint>& before,
                                 bool of_lines) {
  using Family = qvPDFColorSpace::Family;
  const qvRef<qvPDFColorSpace>& space = paint.document_color->space;
  std::span<const float> components = paint.document_color->components;
  // Refuses before anything is written, so that the caller can still write a plain colour instead.
  if (!space || space->GetFamily() == Family::Pattern ||
      static_cast<int>(components.size()) != space->GetNumComponents()) {
    return false;
  }
  const char* operators = of_lines ? "SCN" : "scn";
  switch (space->GetFamily()) {
    case Family::ARGB:
      components = components.subspan(1);
      [[fallthrough]];
    case Family::DeviceRGB:
      operators = of_lines ? "RG" : "rg";
      break;
    case Family::DeviceCMYK:
      operators = of_lines ? "K" : "k";
      break;
    case Family::DeviceGray:
      operators = of_lines ? "G" : "g";
      break;
    default:
      // The device operators switch the space too, so the space is named again unless the paint
      // before used this very object.
      if (!before || !before->document_color || before->document_color->space != space) {
        content_->Name(content_->NameOf(space)).Operator(of_lines ? "CS" : "cs");
      }
      break;
  }
  for (const float component : components) {
    content_->Number(component);
  }
  content_->Operator(operators);
  return true;
}

void qvPdfDC::PreparePen() {
  const qvPen& pen = State().pen;
  std::optional<qvStroke>& now = content_->now.line;
  // Another pen can still have the same stroke; then the comparisons below write nothing and just
  // the note of the pen changes.
  if (now && content_->now.pen == pen) return;
  qvStroke line = pen.GetStroke(1);
  if (!now || now->width != line.width) content_->Number(line.width).Operator("w");
  if (!now || now->cap != line.cap) content_->Number(static_cast<int>(line.cap)).Operator("J");
  if (!now || now->join != line.join) content_->Number(static_cast<int>(line.join)).Operator("j");
  if (!now || now->miter_limit != line.miter_limit) {
    content_->Number(line.miter_limit).Operator("M");
  }
  // One operator sets pattern and phase, so a change of either writes both. An empty array makes
  // the line solid.
  if (!now || now->dashes != line.dashes || now->dash_phase != line.dash_phase) {
    content_->Bytes("[");
    for (const float length : line.dashes) {
      content_->Number(length);
    }
    content_->Bytes("]");
    content_->Number(line.dash_phase).Operator("d");
  }
  now = std::move(line);
  content_->now.pen = pen;
}

// ---- Clips ---------------------------------------------------------------------

// Objects that were clipped alike may each have made a clip of their own.
static bool IsSameClip(const qvClip* a, const qvClip* b) {
  // Walks both chains in step until they meet in a shared parent or both end. If one is longer,
  // the other runs out first and they differ.
  for (; a != b; a = a->GetParent().get(), b = b->GetParent().get()) {
    if (!a || !b || a->GetKind() != b->GetKind() || !(a->GetRectangle() == b->GetRectangle()) ||
        a->GetPath() != b->GetPath() || a->GetRule() != b->GetRule()) {
      return false;
    }
  }
  return true;
}

void qvPdfDC::PrepareClip() {
  const qvClipRef& clip = State().clip;
  std::vector<qvPdfContent::Level>& levels = content_->levels;
  if (IsSameClip(clip.get(), levels.empty() ? nullptr : levels.back().clip.get())) return;

  // Back to what both have in common, and on from there.
  std::vector<const qvClip*> parts;
  std::optional<qvRectF> rectangle;  // of all upright ones together
  // The number of levels that stay open: if the third one belongs to an ancestor of the wanted
  // clip, common is 3 and those above it are closed.
  std::size_t common = 0;
  const qvClip* const outer = content_->outer_clip.get();
  for (const qvClip* part = clip.get(); part && part != outer; part = part->GetParent().get()) {
    const auto level =
        std::ranges::find(levels, part, [](const auto& open) { return open.clip.get(); });
    if (level != levels.end()) {
      common = static_cast<std::size_t>(level - levels.begin()) + 1;
      break;
    }
    if (part->GetKind() != qvClip::Kind::Rectangle) {
      parts.push_back(part);
    } else {
      const qvRectF own = part->GetRectangle().Normalized();
      // Rectangles narrow each other in any order, so they are written as one: 0 to 100 and 50 to
      // 200 leave 50 to 100.
      rectangle = rectangle ? rectangle->Intersected(own) : own;
    }
  }
  // Levels can't be closed or opened inside a text object.
  SetContentMode(ContentMode::None);
  content_->CloseLevels(common);
  if (parts.empty() && !rectangle) return;

  // Readers of old need not open more levels than 28: deeper ones narrow the last one.
  constexpr std::size_t deepest = 20;
  // At the limit the last level is narrowed without a q and takes the name of the new clip. The
  // clip it had before is then no longer found in levels, so going back to it closes this level
  // and opens another.
  if (levels.size() < deepest) {
    content_->Operator("q");
    levels.push_back({clip, content_->now});
  } else {
    levels.back().clip = clip;
  }
  if (rectangle) {
    WriteRectangle(*rectangle);
    content_->Operator("W n");
  }
  // The parts were collected from the inside out and are written from the outside in.
  for (auto part = parts.rbegin(); part != parts.rend(); ++part) {
    WriteClipPart(**part);
  }
}

void qvPdfDC::WriteClipPart(const qvClip& part) {
  if (part.GetKind() == qvClip::Kind::Hole) {
    // The hole in something that holds every page.
    constexpr float far = 400'000;
    WriteRectangle({-far, -far, far, far});
    WriteRectangle(part.GetRectangle().Normalized());
    // By the even-odd rule a point in the hole lies in two rectangles and is outside, while its
    // surroundings lie in one and stay visible.
    return content_->Operator("W* n");
  }
  if (part.GetPath()->IsEmpty()) {
    // A clip operator needs a path; a rectangle without area lets nothing through, as an empty
    // clip should.
    WriteRectangle({});
  } else {
    WritePath(*part.GetPath(), false);
  }
  content_->Operator(part.GetRule() == FillRule::EvenOdd ? "W* n" : "W n");
}

// ---- Content -------------------------------------------------------------------

void qvPdfDC::SetContentMode(ContentMode mode) {
  if (mode == content_mode_) return;
  // Both tables are indexed by the value of ContentMode, so a new mode needs an entry at its place
  // in each.
  static constexpr std::string_view begins[] = {"", "BT", "", "BI"};
  static constexpr std::string_view ends[] = {"", "ET", "n", "EI"};
  const auto write = [this](std::string_view word) {
    if (!word.empty()) content_->Operator(word);
  };
  write(ends[static_cast<std::size_t>(content_mode_)]);
  write(begins[static_cast<std::size_t>(mode)]);
  content_->Flush();
  content_mode_ = mode;
  // BT sets the text matrix back to the identity, and BeginTextLine counts on this note to match.
  text_line_ = {};
}

// What was written for the old origin stays in its place: clips, patterns and masks.
qvPoint qvPdfDC::SetViewportOrigin(qvPoint origin) {
  if (origin == origin_) return origin;
  SetContentMode(ContentMode::None);
  content_->CloseLevels(0);
  content_->Flush();
  ForgetPlaces();
  qvPdfContent::State& now = content_->now;
  // The pattern was placed for the old origin, so it must be selected again; a solid colour holds
  // anywhere.
  if (now.fill && now.fill->fill.style != FillStyle::Solid) now.fill.reset();
  if (now.transparency.soft_mask) now.transparency.fill_alpha = -1;  // like no other state
  return qvDC::SetViewportOrigin(origin);
}

void qvPdfDC::ForgetPlaces() {
  known_patterns_.clear();
  next_known_pattern_ = 0;
  known_states_.clear();
}

void qvPdfDC::EndPage() {
  // Groups end first, as they may have their own content and saved states. With nothing open the
  // rest writes nothing, so a second call does no harm.
  while (!groups_.empty()) {
    EndGroup();
  }
  ResetClip();
  SetContentMode(ContentMode::None);
  content_->CloseLevels(0);
  content_->Flush();
}

void qvPdfDC::BeginOptionalContent(const qvString& layer) {
  // Clips of the content before must not end inside of it.
  SetContentMode(ContentMode::None);
  content_->CloseLevels(0);
  std::string name = layer.GetBytes();
  // The name is accepted with or without its slash; an empty one opens nothing.
  if (name.starts_with('/')) name.erase(0, 1);
  if (!name.empty()) content_->Name("OC").Name(name).Operator("BDC");
  content_->Flush();
}

void qvPdfDC::BeginLayer(const qvRef<qvPDFResource>& layer) {
  BeginOptionalContent(qvString::FromBytes(content_->NameOf(layer)));
}

void qvPdfDC::BeginTag(std::string_view tag, std::string_view properties) {
  // The clip is dropped before the tag opens, so clips needed later open inside of it;
  // EndLayerOrTag closes them before the EMC. BeginMarkedContent alone keeps its clip outside.
  ResetClip();
  BeginMarkedContent(tag, properties);
}

void qvPdfDC::EndLayerOrTag() {
  SetContentMode(ContentMode::None);
  content_->CloseLevels(0);
  EndMarkedContent();
}

void qvPdfDC::BeginMarkedContent(std::string_view tag, std::string_view properties) {
  PrepareClip();  // outside, so that one clip serves many marked pieces
  // Begin and end are both written outside text objects, so the pairs can't cross a BT or ET.
  SetContentMode(ContentMode::None);
  content_->Name(tag);
  if (!properties.empty()) content_->Word(properties);
  content_->Operator(properties.empty() ? "BMC" : "BDC");
  content_->Flush();
}

void qvPdfDC::BeginActualText(std::u16string_view text) {
  // FEFF marks the string as UTF-16 with the high byte first. "Hi" gives
  // <</ActualText<FEFF00480069>>>, where the first closing bracket ends the string and the other
  // two the dictionary.
  std::string properties = "<</ActualText<FEFF";
  for (const char16_t unit : text)
    AppendHex(properties, unit, 4);
  BeginMarkedContent("Span", properties + ">>>");
}

void qvPdfDC::EndMarkedContent() {
  SetContentMode(ContentMode::None);
  content_->Operator("EMC");
  content_->Flush();
}
