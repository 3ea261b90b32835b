// Lines and areas: a rectangle is a box, all else an SVG fragment of its own.
#include <algorithm>

#include "export/flow/html/html5/html5_dc.h"
#include "export/flow/html/html5/svg_shapes.h"

namespace html {
namespace {

// A visible fill that isn't solid can't be given as one CSS or SVG colour, so it is painted into a
// bitmap.
bool IsPaintedByBrush(const qvFill& fill) {
  return fill.IsVisible() && fill.style != FillStyle::Solid;
}

}  // namespace

// The condition for the short forms below: no bitmap fill, a pen that is a plain circle, and
// something to see. Other cases go to the general qvDC version.
bool qvHtml5DC::IsPlainlyPainted() const {
  return !IsPaintedByBrush(State().fill) && State().pen.GetStretch().IsIdentity() &&
         (State().fill.IsVisible() || State().pen.IsVisible());
}

void qvHtml5DC::DrawPath(const qvPathRef& path, FillRule rule) {
  if (field_ || !path || path->IsEmpty()) return;
  // The fill comes first, so that the line written afterwards as SVG lies on top of it.
  if (IsPaintedByBrush(State().fill)) WriteFillAsPicture(path, rule);
  const bool strokes = State().pen.IsVisible();
  const bool fills = State().fill.IsVisible() && !IsPaintedByBrush(State().fill);
  if ((!strokes && !fills) || !EnterDrawing(ReachOf(*path))) return;

  // The margin of one twip keeps a flat path, such as a horizontal line, from having an empty box
  // before it is cut to the paper. A line that reaches beyond the box still shows, since the svg
  // element lets its content overflow.
  const qvRectF box =
      ToSvgBox(GetMatrixToPaper().BoundsOf(path->Bounds()).Inflated(1, 1).Intersected(paper));
  const qvMatrix to_box = GetMatrixToPaper().Then(qvMatrix::Translation(-box.left, -box.top));
  // A pen that is no circle is one in the space of its stretch.
  const qvMatrix stretch = strokes ? State().pen.GetStretch() : qvMatrix();
  Markup shape;
  shape << "<path d=\"";
  // The points are divided by the stretch and the transform multiplies them back, so they stay in
  // place while the pen is stretched. With a stretch of 2 across, x = 100 is written as 50 and
  // drawn at 100, but a pen 10 wide becomes 20 wide in that direction.
  WritePathData(shape, *path, to_box.Then(stretch.Inverse().value_or(qvMatrix())));
  shape << "\" ";
  if (!stretch.IsIdentity()) {
    shape << "transform=\"matrix(" << stretch.a << " " << stretch.b << " " << stretch.c << " "
          << stretch.d << " 0 0)\" ";
  }
  WriteSvgBox(shape, box, rule);
}

void qvHtml5DC::DrawRectangle(const qvRectF& rect) {
  const qvPen& pen = State().pen;
  const qvFill& fill = State().fill;
  // The box below is written without opacity, mask or blending, so a rectangle that needs one of
  // them takes the general way.
  const bool is_opaque =
      State().transparency.IsPlain() && fill.Opacity() == 1 && qvOpacity(pen.GetColor()) == 1;
  if (!IsPlainlyPainted() || !is_opaque || pen.GetStyle() < qvPen::NoLine)
    return qvDC::DrawRectangle(rect);
  // The line lies on the edge, and a border within it.
  const float half = pen.IsVisible() ? pen.GetWidth() / 2 : 0;
  // With border-box sizing the border lies inside the box. A rectangle 100 wide with a pen of 10
  // becomes 110 wide, and each border takes 10 of it, so the middle of the line falls on the
  // original edge.
  const qvRectF outside = rect.Normalized().Inflated(half, half);
  if (field_ || !EnterDrawing(outside)) return;
  markup_ << "<div style=\"position:absolute; margin:0pt; z-index=5; "
          << ToPointBox(GetMatrixToPaper().BoundsOf(outside));
  if (fill.IsVisible()) markup_ << "background-color:#" << ColorToHex(fill.color) << "; ";
  if (pen.IsVisible()) {
    // A pen of width 0 is still a visible hairline, so it gets one pixel instead of vanishing.
    const double width = ToPoints(pen.GetWidth() * page_unit);
    markup_ << "box-sizing:border-box; border:" << (width > 0 ? width : 1)
            << (width > 0 ? "pt; " : "px; ") << "border-color:#" << ColorToHex(pen.GetColor())
            << "; border-style:"
            << (pen.GetStyle() == qvPen::Dashed   ? "dashed; "
                : pen.GetStyle() == qvPen::Dotted ? "dotted; "
                                                  : "solid; ");
  }
  markup_ << "\" >\n</div>\n";
}

void qvHtml5DC::DrawEllipse(const qvRectF& rect) {
  if (!IsPlainlyPainted()) return qvDC::DrawEllipse(rect);
  WriteFigure(rect, [](Markup& shape, const PointBox& box) {
    shape << "<ellipse cx=\"" << box.left + box.width / 2 << "\" cy=\"" << box.top + box.height / 2
          << "\" rx=\"" << box.width / 2 << "\" ry=\"" << box.height / 2 << "\" ";
  });
}

void qvHtml5DC::DrawRoundRect(const qvRectF& rect, int corner_divisor) {
  if (!IsPlainlyPainted()) return qvDC::DrawRoundRect(rect, corner_divisor);
  // A radius is the side divided by this: 4 on a width of 100 points gives 25. The minimum of 2
  // keeps it within half the side and rules out a division by zero.
  const double divisor = std::max(corner_divisor, 2);
  WriteFigure(rect, [=](Markup& shape, const PointBox& box) {
    shape << "<rect x=\"" << box.left << "\" y=\"" << box.top << "\" rx=\"" << box.width / divisor
          << "\" ry=\"" << box.height / divisor << "\" width=\"" << box.width << "\" height=\""
          << box.height << "\" ";
  });
}

// The reach of the pen counts for what EnterDrawing has to cover, but not for the svg box, which
// lets the line overflow.
void qvHtml5DC::WriteFigure(const qvRectF& rect, const Figure& figure) {
  const float reach = State().pen.GetReach();
  if (!EnterDrawing(rect.Normalized().Inflated(reach, reach))) return;
  const qvRectF on_paper = GetMatrixToPaper().BoundsOf(rect);
  const qvRectF box = ToSvgBox(on_paper);
  Markup shape;
  // The figure is placed relative to the svg element. A left edge at 130 twips has its element at
  // 120, so the figure starts at 10 twips, or half a point.
  figure(shape, ToPointBox(on_paper.Offset(-box.left, -box.top)));
  WriteSvgBox(shape, box, FillRule::Winding);
}

// The shape must be a tag that is still open: WriteSvgStyle adds the style attribute and closes
// it. Size and viewBox have the same numbers, so one unit in the shape is one point on the page.
void qvHtml5DC::WriteSvgBox(const Markup& shape, const qvRectF& twips, FillRule rule) {
  const PointBox box = ToPointBox(twips);
  markup_ << "<div style=\"position: absolute; " << box << "margin:0pt; padding:0pt;\">\n"
          << "<svg xmlns=\"http://www.w3.org/2000/svg\" version=\"1.1\" "
          << "style=\"display:block; overflow:visible\" width=\"" << box.width << "pt\" height=\""
          << box.height << "pt\" viewBox=\"0 0 " << box.width << " " << box.height << "\" >\n"
          << shape;
  WriteSvgStyle(rule);
  markup_ << "</svg>\n</div>\n";
}

void qvHtml5DC::WriteSvgStyle(FillRule rule) {
  const qvTransparency transparency = AsShown(State().transparency);
  const auto write_opacity = [&](std::string_view part, float opacity) {
    if (opacity < 1) markup_ << part << "-opacity:" << opacity << "; ";
  };
  markup_ << "style=\"";
  if (const qvFill& fill = State().fill; fill.IsVisible() && fill.style == FillStyle::Solid) {
    markup_ << "fill:#" << ColorToHex(AsShown(fill.color)) << "; ";
    if (rule == FillRule::EvenOdd) markup_ << "fill-rule:evenodd; ";
    write_opacity("fill", fill.Opacity() * transparency.fill_alpha);
  } else {
    // SVG fills a shape with black by default, so a missing fill has to be hidden explicitly. This
    // also holds for a fill that was already painted as a picture.
    markup_ << "fill-opacity:0; ";
  }
  // A copy, because the colour is replaced by the one to show. The opacity below is taken from
  // that new colour.
  if (qvPen pen = State().pen; pen.IsVisible()) {
    pen.SetColor(AsShown(pen.GetColor()));
    WriteStroke(markup_, pen, page_unit);
    write_opacity("stroke", qvOpacity(pen.GetColor()) * transparency.stroke_alpha);
  } else {
    markup_ << "stroke-opacity:0";
  }
  markup_ << "\" />\n";
}

// The mask goes into the picture: a line or a stencil with a pattern comes as one.
void qvHtml5DC::WriteFillAsPicture(const qvPathRef& path, FillRule rule) {
  qvTransparency transparency = AsShown(State().transparency);
  qvRectF box = path->Bounds();
  // Nothing shows outside the box of such a mask, so the bitmap needn't cover more than that.
  if (transparency.soft_mask && transparency.soft_mask->IsShape())
    box = box.Intersected(transparency.soft_mask->GetBox());
  const qvRectF area = ShownPartOf(box);
  if (box.IsEmpty() || area.IsEmpty()) return;
  // Text that is still held back has to be written before the picture, or it would end up above a
  // fill that was drawn later.
  FlushText();
  // The blend mode moves to the surrounding element, since the bitmap has no backdrop to blend
  // with, and the exchange leaves Normal for the drawing inside. The mask goes the other way: it
  // is applied in the bitmap and left out here.
  Enter(area, State().clip,
        {.blend_mode = std::exchange(transparency.blend_mode, BlendMode::Normal), .soft_mask = {}});
  const qvImageFile picture = Rasterize(area, [&](qvDC& dc) {
    dc.SetTransparency(transparency);
    // DrawPath writes the line itself as SVG, so it must not be in the bitmap too.
    dc.SelectPen(qvPen::None());
    dc.SelectBrush(State().fill);
    dc.DrawPath(path, rule);
  });
  // The matrix takes the unit square to the area. No opacity is passed, as the bitmap already
  // contains it.
  WritePicture(SourceOf(picture), {area.Width(), 0, 0, area.Height(), area.left, area.top}, {});
}

}  // namespace html
