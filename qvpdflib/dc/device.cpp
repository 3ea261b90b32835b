/*
 * Reduces the shape calls of a device to DrawPath and sets up the graphics state for painting
 * text. Shapes build a path and pass it on with the even-odd rule, so a device that overrides only
 * DrawPath still gets them. Methods that need another brush or pen change State() for the call and
 * put the old values back, so the caller's selection outlasts them.
 */
#include "dc/device.h"

#include <cmath>
#include <numbers>

#include "dc/drawing_owner.h"
#include "dc/text/content_line.h"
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
  // Dividing by half the width and height turns the ellipse into a unit circle. In a box from (0,
  // 0) to (200, 100), the start (200, 50) gives 0 degrees and the end (100, 0) gives -90.
  const auto angle_of = [&](qvPointF p) {
    return std::atan2((p.y - box.top) / height - 1, (p.x - box.left) / width - 1) * 180 /
           std::numbers::pi;
  };
  const double from = angle_of(start);
  double sweep = angle_of(end) - from;
  // A positive sweep would run clockwise: from -90 to 0 gives 90, which becomes -270. Equal
  // directions give a whole turn.
  if (sweep >= 0) sweep -= 360;  // against the clock is against the y axis
  qvPathBuilder arc;
  arc.AddArc(box, from, sweep);
  // Without a fill the arc stays open, or the pen would draw the chord as well.
  if (State().fill.IsVisible()) arc.Close();
  DrawPath(arc.Finish(), FillRule::EvenOdd);
}

void qvDC::DrawEllipse(const qvRectF& box) {
  qvPathBuilder path;
  path.AddEllipse(box);
  DrawPath(path.Finish(), FillRule::EvenOdd);
}

void qvDC::DrawRoundRect(const qvRectF& rect, int corner_divisor) {
  // At least 2, so corners take no more than half a side and 0 is never divided by.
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

// ---- Text ----------------------------------------------------------------------

void qvDC::DrawCodes(const qvContentText& text) {
  text.font.LayoutGlyphRun(*this, text.em_to_page, text.codes, text.places);
}

float qvDC::TakeRun(const qvTextRun& run) {
  const qvPDFFont* const font = State().font.get();
  if (!font) return run.x;
  const qvContentLine line(*font, run, reverse_text);
  TakeText(line.AsContentText());
  return run.x + line.Width();
}

void qvDC::DrawOutlinesOfText(const qvPathRef& outlines) {
  const GraphicsState kept = State();
  const TextRenderMode mode = kept.text_render_mode;
  State().fill = qvFillsText(mode) ? qvFill::Solid(kept.text_color) : qvFill::None();
  if (!qvStrokesText(mode)) State().pen = qvPen::None();
  DrawPath(outlines, FillRule::Winding);
  State() = kept;
}

void qvDC::RunGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                             const qvMatrix& glyph_to_page) {
  // Copied whole, since the glyph's content may change anything in State().
  const GraphicsState kept = State();
  // Glyphs without colours of their own take those of the text.
  SelectBrush(qvFill::Solid(kept.text_color));
  SelectPen(qvPen(20, kept.text_color));
  // Null makes the plain text colour count instead of document colours set earlier.
  SetColors(nullptr, nullptr);
  GetOwner()->InterpretContent(*this, content, resources, glyph_to_page);
  State() = kept;
}
