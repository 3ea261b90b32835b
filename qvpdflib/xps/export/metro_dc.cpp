/*
 * Turns drawing in twips into elements on the pages of an XPS package. StartPage sets up the
 * matrix and the canvases; after that a drawing call goes through Enter, which picks the canvas
 * for the present clip, matrix and mask, then builds its element and hands it to Append. Text
 * gathers in a run that stays open, so whatever changes the surroundings or the order of painting
 * has to end it first. Groups save the state and reset it, and must be closed in reverse order.
 * EndPage drops what belongs to the page, brushes included.
 */
#include "xps/export/metro_dc.h"

#include <algorithm>

#include "dc/drawing_owner.h"
#include "pdf/document/document.h"
#include "platform/page_work.h"

namespace xps {

qvMetroDC::qvMetroDC(PackageOutput& package) : output_(package) {
  purpose = DrawingPurpose::Export;
}

// ---- Pages ----

void qvMetroDC::StartPage(int width, int height) {
  // The page is at least one unit wide and high, also for the 0 by 0 of CaptureMarkup.
  const auto units = [](int twips) { return std::max(twips / XpsTwipsPerUnit, 1); };
  FixedPage& page = output_.BeginPage(units(width), units(height));
  const qvRectF paper{0, 0, static_cast<float>(width), static_cast<float>(height)};
  ShowArea(paper, 1);
  // Has to follow ShowArea, which sets the matrix. A later ShowArea changes the matrix alone, and
  // area_ remains the whole page.
  area_ = to_units_.BoundsOf(paper);
  canvases_.emplace(page.Elements, area_);
}

void qvMetroDC::ShowArea(const qvRectF& area, double unit) {
  const double scale = unit / XpsTwipsPerUnit;
  to_units_ = qvMatrix::Translation(-area.left, -area.top).Then(qvMatrix::Scale(scale, scale));
}

void qvMetroDC::EndPage() {
  // The run needs the canvases, so it ends before they go. The known brushes hold this page's
  // matrix in their transforms and must not reach the next page.
  EndRun();
  qvDC::EndPage();
  canvases_.reset();
  groups_.clear();
  last_element_ = nullptr;
  held_ = 0;
  known_tiles_.clear();
  known_mask_ = {};
  output_.EndPage();
}

MetroString qvMetroDC::CaptureMarkup(const std::function<void()>& draw) {
  StartPage(0, 0);
  draw();
  EndRun();
  MetroString markup;
  MarkupWriter out(markup);
  // Written before EndPage, which forgets the element. If nothing was drawn, the markup is empty.
  if (last_element_) last_element_->XAMLWrite(out);
  EndPage();
  return markup;
}

// ---- Where elements go ----

qvMatrix qvMetroDC::ToUnits() const {
  // The origin comes off while the numbers are still twips: with an origin of 300, a point at 450
  // is placed like one at 150.
  return qvMatrix::Translation(-origin_.x, -origin_.y).Then(to_units_);
}

bool qvMetroDC::Enter(const qvTransparency& transparency) {
  if (!canvases_) return false;
  const CanvasStack::Surroundings wanted{State().clip, ToUnits(), MakeMask(transparency.soft_mask)};
  if (!canvases_->IsIn(wanted)) {
    // The clips that a glyph has for itself don't part the words of its hidden text.
    if (glyph_depth_ == 0 || (run_ && run_->GetStyle().color)) EndRun();
    canvases_->Enter(wanted);
  }
  // The canvases are entered even if this is false, and the caller then has nothing to draw.
  return !canvases_->GetBounds().IsEmpty();
}

qvRectF qvMetroDC::Shown(const qvRectF& box) const {
  // Brings the bounds from units back to twips. Needs open canvases, so Enter has to succeed
  // first.
  return box.Intersected(ToUnits().Inverse().value_or(qvMatrix()).BoundsOf(canvases_->GetBounds()));
}

void qvMetroDC::Append(ElementRef element) {
  // A visible run must come before the new element to keep the order of painting. Hidden text has
  // no colour and can stay open, since its place in that order isn't seen.
  if (run_ && run_->GetStyle().color) EndRun();
  canvases_->Append(last_element_ = std::move(element));
}

bool qvMetroDC::HasRoomFor(const qvPath& outline) {
  constexpr std::uint64_t element = 512;
  const std::uint64_t needed = element + 2 * sizeof(Point2D) * outline.Points().size();
  qvPDFDocument* const document = GetOwner() ? GetOwner()->GetPdfDocument() : nullptr;
  // A path that is refused isn't counted, so a smaller one may still fit. Without a document there
  // is no limit. The sum starts again at 0 with the page's end.
  if (document && held_ + needed > document->GetLimits().Get().memory) {
    qvPageWork::LeaveOut();
    return false;
  }
  held_ += needed;
  return true;
}

void qvMetroDC::AddLink(const qvRectF& area, const MetroString& address) {
  if (address.empty() || !Enter({})) return;
  // Ends hidden runs too, which Append would leave open, so that the link lies above the text so
  // far.
  EndRun();
  constexpr std::uint32_t transparent_white = 0x00FFFFFF;
  const auto path = std::make_shared<Path>();
  path->StrokeThickness = 0;
  // Alpha 0 can't be seen, but it is still a fill, so the area inside can be clicked.
  path->Fill = SolidColorBrush::Create({transparent_white});
  qvPathBuilder rectangle;
  rectangle.AddRectangle(area);
  path->Data = std::make_shared<PathGeometry>(*rectangle.Finish(), FillRule::EvenOdd, ToUnits());
  path->NavigateUri = address;
  Append(path);
}

// ---- Transparency ----

// The format can't blend. What would darken is half seen through, so that the words below show.
float qvMetroDC::OpacityOf(const qvTransparency& transparency, float alpha) const {
  if (mixing == Mixing::None) return 1;
  const bool darkens = transparency.blend_mode == BlendMode::Multiply ||
                       transparency.blend_mode == BlendMode::Darken;
  // Multiply with an alpha of 1 gives 0.5.
  return std::clamp(darkens ? alpha / 2 : alpha, 0.0f, 1.0f);
}

std::shared_ptr<const qvColorCurves> qvMetroDC::GetCurves() const {
  const qvTransparency& transparency = State().transparency;
  return transparency.transfer && transparency.IsOpaque() ? transparency.transfer : nullptr;
}

ST_RscRefColor qvMetroDC::ColorOf(COLORREF color, float alpha) const {
  const auto curves = GetCurves();
  const std::uint32_t argb = curves ? curves->Apply(qvToARGB(color)) : qvToARGB(color);
  // The curves have worked on the colour before its alpha is reduced. Adding 0.5 rounds to the
  // nearest: 255 at half opacity is 127.5 and becomes 128.
  const float opacity = static_cast<float>(argb >> 24) * OpacityOf(State().transparency, alpha);
  return {static_cast<std::uint32_t>(opacity + 0.5f) << 24 | (argb & 0xFFFFFF)};
}

bool qvMetroDC::BeginGroup(const Group& group) {
  if (!canvases_) return false;
  EndRun();
  // The result doesn't matter here: a group that can't show is opened as well, so that EndGroup
  // finds its partner.
  Enter(group.transparency);
  canvases_->BeginGroup(OpacityOf(group.transparency, group.transparency.fill_alpha));
  SaveState();
  // The depth is taken after saving. If it is 3 here and the content leaves two more states open,
  // EndGroup goes from 5 back to 2, which removes the group's own state too.
  groups_.push_back({states_.Depth(), origin_});
  // Clip and transparency already lie on the group's canvas; its content starts without them, or
  // they would apply twice.
  State().clip = nullptr;
  State().transparency = {};
  return true;
}

void qvMetroDC::EndGroup() {
  if (groups_.empty()) return;
  EndRun();
  canvases_->EndGroup();
  while (states_.Depth() >= groups_.back().depth)
    states_.Restore();
  origin_ = groups_.back().origin;
  groups_.pop_back();
}

// ---- Lines and areas ----

void qvMetroDC::SetStroke(Path& path, double units_per_twip) const {
  constexpr float thinnest = 0.001f;  // twips; objects have no width of 0
  const qvPen& pen = State().pen;
  const qvStroke stroke = pen.GetStroke();
  // A line without width is one unit thick. Others are rounded as they will be written, but not
  // down to 0: 10 twips at 1/15 are 0.67.
  const double thickness =
      stroke.width < thinnest ? 1 : std::max(AsWritten(stroke.width * units_per_twip), 0.01);
  // XPS counts dashes in thicknesses of the line. Dividing by the rounded thickness keeps their
  // length true: 60 twips at 1/15 are 4 units, about 3 times a thickness of 1.33.
  const auto in_thicknesses = [&](float twips) {
    return static_cast<float>(twips * units_per_twip / thickness);
  };
  path.Stroke = SolidColorBrush::Create(ColorOf(pen.GetColor(), State().transparency.stroke_alpha));
  path.StrokeThickness = static_cast<float>(thickness);
  for (const float dash : stroke.dashes)
    path.StrokeDashArray.push_back(in_thicknesses(std::fabs(dash)));
  path.StrokeDashOffset = in_thicknesses(stroke.dash_phase);
  path.StrokeEndLineCap = stroke.cap == LineCap::Round    ? ST_Cap::Round
                          : stroke.cap == LineCap::Square ? ST_Cap::Square
                                                          : ST_Cap::Flat;
  // Dots are nothing but their caps.
  if (!stroke.dashes.empty() && stroke.dashes.front() == 0)
    path.StrokeDashCap = path.StrokeEndLineCap;
  path.StrokeLineJoin = stroke.join == LineJoin::Round   ? ST_LineJoin::Round
                        : stroke.join == LineJoin::Bevel ? ST_LineJoin::Bevel
                                                         : ST_LineJoin::Miter;
  path.StrokeMiterLimit = std::max(stroke.miter_limit, path.StrokeMiterLimit);
}

void qvMetroDC::DrawPath(const qvPathRef& outline, FillRule rule) {
  const bool strokes = State().pen.IsVisible();
  if (!outline || outline->IsEmpty() || (!strokes && !State().fill.IsVisible())) return;
  if (const auto& mask = State().transparency.soft_mask; mask && mask->IsShape())
    return DrawThroughShape(outline, rule);
  if (!Enter(State().transparency) || !HasRoomFor(*outline)) return;
  const qvMatrix to_units = ToUnits();
  auto path = std::make_shared<Path>();
  path->StrokeThickness = 0;
  path->NavigateUri = link_;
  if (State().fill.IsVisible())
    path->Fill = MakeBrush(State().fill, outline->Bounds(), path->Opacity);

  // A line has an element of its own where opacity or matrix aren't those of the area.
  const qvMatrix stretch = State().pen.GetStretch();
  const bool is_stretched = strokes && !stretch.IsIdentity();
  if (path->Fill && (!strokes || is_stretched || path->Opacity < 1)) {
    path->Data = std::make_shared<PathGeometry>(*outline, rule, to_units);
    // The area goes first and so lies below its line, which gets a new element.
    Append(std::exchange(path, strokes ? std::make_shared<Path>() : nullptr));
  }
  if (!strokes) return;
  // MakeBrush may have lowered the opacity and still returned no brush. The line has its alpha in
  // its colour.
  path->Opacity = 1;
  path->NavigateUri = link_;
  SetStroke(*path, to_units.MeanScale());
  // The outline is stored with the stretch undone and the canvas applies it again, so the shape
  // stays in place and just the line's width is stretched. If x is doubled, a point at 100 is
  // stored at 50 and shows at 100, while upright lines become twice as thick.
  path->Data = std::make_shared<PathGeometry>(
      *outline, rule, to_units.Then(stretch.Inverse().value_or(qvMatrix())));
  if (!is_stretched) return Append(std::move(path));
  const auto canvas = std::make_shared<Canvas>();
  canvas->RenderTransform = stretch;
  canvas->Children = {std::move(path)};
  Append(canvas);
}

}  // namespace xps
