/*
 * Puts a scale, a device offset and switches for kinds of output in front of qvGdiplusDC. Changes
 * of scale or origin meet in ApplyTransform, which builds the page matrix anew, so repeated calls
 * don't add up. The drawing methods look at the flags and then pass on to the base class or drop
 * the call.
 */
#include "dc/screen/direct_dc.h"

#include "platform/rounding.h"

// ---- Place ----

void qvDXDC::SetZoom(int percent, qvPointF units_per_pixel) {
  // At 100 percent and 20 units per pixel the scale is 100 / 2000 = 0.05. SetScale alone leaves
  // zoom as it was.
  zoom = percent;
  SetScale(percent / (100.0 * units_per_pixel.x), percent / (100.0 * units_per_pixel.y));
}

void qvDXDC::SetScale(double x, double y) {
  scale_ = qvMatrix::Scale(x, y);
  ApplyTransform();
}

void qvDXDC::ApplyTransform() {
  SetPageMatrix(scale_.Then(qvMatrix::Translation(offset_.x, offset_.y)).Then(GetFoundMatrix()));
}

qvPoint qvDXDC::SetOrigin(qvPoint origin) {
  const qvPoint former = SetViewportOrigin({-origin.x, -origin.y});
  // Needed even if the origin stays the same: SetViewportOrigin then skips it, and a new device
  // offset would go on waiting.
  ApplyTransform();
  return {-former.x, -former.y};
}

qvPoint qvDXDC::SetViewportOrigin(qvPoint origin) {
  const qvPoint former = qvDC::SetViewportOrigin(origin);
  if (former != origin) ApplyTransform();
  return former;
}

void qvDXDC::DeviceToLogical(std::span<qvPoint> points) const {
  const auto back = [](int pixels, double scale) {
    return qvRounded(static_cast<float>(pixels / scale));
  };
  for (qvPoint& point : points) {
    // Point and offset are rounded apart: at scale 0.05, pixel 101 with offset 3 gives 2020 - 60 =
    // 1960. The scale must not be 0; origin and found matrix stay in.
    point = {back(point.x, scale_.a) - back(offset_.x, scale_.a),
             back(point.y, scale_.d) - back(offset_.y, scale_.d)};
  }
}

// ---- What is left out ----

void qvDXDC::DrawArc(const qvRectF& box, qvPointF start, qvPointF end) {
  if (Draws(NoArcs)) qvGdiplusDC::DrawArc(box, start, end);
}

void qvDXDC::DrawLine(float x1, float y1, float x2, float y2) {
  if (Draws(NoLines)) qvGdiplusDC::DrawLine(x1, y1, x2, y2);
}

void qvDXDC::DrawRectangle(const qvRectF& rect) {
  if (Draws(NoRectangles)) qvGdiplusDC::DrawRectangle(rect);
}

void qvDXDC::DrawPath(const qvPathRef& path, FillRule rule) {
  if (Draws(NoPaths)) qvGdiplusDC::DrawPath(path, rule);
}

void qvDXDC::SelectBrush(const qvFill& fill) {
  // A brush left out becomes None, so that the former one doesn't stay selected. The flags count
  // at this moment, not when something is filled, and hatches have none.
  const bool is_left_out = (fill.style == FillStyle::Solid && !Draws(NoSolidFills)) ||
                           (fill.style == FillStyle::Image && !Draws(NoImageFills)) ||
                           (fill.style == FillStyle::Pattern && !Draws(NoPatternFills));
  qvGdiplusDC::SelectBrush(is_left_out ? qvFill::None() : fill);
}

void qvDXDC::SetClipPath(const qvClipRef& clip) {
  qvGdiplusDC::SetClipPath(Draws(NoClips) ? clip : nullptr);
}

void qvDXDC::DrawImage(const qvDrawnImage& image) {
  if (Draws(NoImages)) qvGdiplusDC::DrawImage(image);
}

float qvDXDC::DrawText(const qvTextRun& run) {
  // Text left out answers its own start, as if it had no width.
  return Draws(NoText) ? qvGdiplusDC::DrawText(run) : run.x;
}

void qvDXDC::DrawCodes(const qvContentText& text) {
  if (Draws(NoText)) qvGdiplusDC::DrawCodes(text);
}
