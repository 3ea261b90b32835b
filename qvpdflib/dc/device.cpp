#include "dc/device.h"

#include <cmath>
#include <numbers>

#include "pdf/syntax/objects/core_object.h"

// ---- Shapes --------------------------------------------------------------------

void qvDC::DrawLine(float x1, float y1, float x2, float y2) {
  qvPathBuilder line;
  line.MoveTo({x1, y1});
  line.LineTo({x2, y2});
  qvFill fill = std::exchange(State().fill, qvFill::None());
  DrawPath(line.Finish(), FillRule::EvenOdd);
  State().fill = std::move(fill);
}

void qvDC::DrawRectangle(const qvRectF& rect) {
  qvPathBuilder path;
  path.AddRectangle(rect);
  DrawPath(path.Finish(), FillRule::EvenOdd);
}

void qvDC::DrawArc(const qvRectF& box, qvPointF start, qvPointF end) {
  const double width = box.Width() / 2.0;
  const double height = box.Height() / 2.0;
  if (width == 0 || height == 0) return;
  const auto angle_of = [&](qvPointF p) {
    return std::atan2((p.y - box.top) / height - 1, (p.x - box.left) / width - 1) * 180 /
           std::numbers::pi;
  };
  const double from = angle_of(start);
  double sweep = angle_of(end) - from;
  if (sweep >= 0) sweep -= 360;  // against the clock is against the y axis
  qvPathBuilder arc;
  arc.AddArc(box, from, sweep);
  if (State().fill.IsVisible()) arc.Close();
  DrawPath(arc.Finish(), FillRule::EvenOdd);
}

void qvDC::DrawEllipse(const qvRectF& box) {
  qvPathBuilder path;
  path.AddEllipse(box);
  DrawPath(path.Finish(), FillRule::EvenOdd);
}

void qvDC::DrawRoundRect(const qvRectF& rect, int corner_divisor) {
  const double divisor = std::max(corner_divisor, 2);
  qvPathBuilder path;
  path.AddRoundRectangle(rect, std::fabs(rect.Width()) / divisor,
                         std::fabs(rect.Height()) / divisor);
  DrawPath(path.Finish(), FillRule::EvenOdd);
}

// ---- State ---------------------------------------------------------------------

void qvDC::SetColors(const qvDocumentColorRef& fill, const qvDocumentColorRef& stroke) {
  State().fill_color = fill;
  State().stroke_color = stroke;
}

bool qvDC::SetTransparency(const qvTransparency& transparency) {
  if (State().transparency == transparency) return false;
  State().transparency = transparency;
  return true;
}

void qvDC::ResetState(const qvRect& page, float pen_width) {
  states_.Reset(GraphicsState::ForPage(page, pen_width));
}

void qvDC::DrawCodes(const qvContentText& text) {
  text.font.LayoutGlyphRun(*this, text.em_to_page, text.codes, text.places);
}
