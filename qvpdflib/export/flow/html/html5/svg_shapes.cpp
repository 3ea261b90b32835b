/*
 * Turns boxes, paths and pens into the CSS and SVG text that the HTML5 drawing code puts into its
 * elements. Input is in twips and numbers are written in points, with ToPoints converting at the
 * moment of writing. The functions keep no state and append to the markup they are given, so the
 * caller provides the tags and quotes around the text.
 */
#include "export/flow/html/html5/svg_shapes.h"

#include <cmath>

namespace html {

PointBox ToPointBox(const qvRectF& twips) {
  const qvRectF box = twips.Normalized();
  // A side that comes to 0 points becomes 1, so that lines without height or width keep a visible
  // element.
  const auto side = [](float length) { return ToPoints(length) == 0 ? 1 : ToPoints(length); };
  return {ToPoints(box.left), ToPoints(box.top), side(box.Width()), side(box.Height())};
}

qvRectF ToSvgBox(const qvRectF& twips) {
  // 60 twips are 3 points, which are exactly 4 pixels at 96 per inch.
  constexpr float four_pixels = 60;
  const auto before = [](float at) { return std::floor(at / four_pixels) * four_pixels; };
  // A span from 70 to 130 becomes 60 to 180. An edge that is already on the grid still moves on by
  // a step at the right and bottom, so the box is never empty.
  return {before(twips.left), before(twips.top), before(twips.right) + four_pixels,
          before(twips.bottom) + four_pixels};
}

Markup& operator<<(Markup& markup, const PointBox& box) {
  return markup << "top:" << box.top << "pt; left:" << box.left << "pt; width:" << box.width
                << "pt; height:" << box.height << "pt; ";
}

// The points are taken in turn without a check: one for a move or a line, three for a curve, none
// for a close. The verbs and points of the path have to agree.
void WritePathData(Markup& markup, const qvPath& path, const qvMatrix& matrix) {
  const qvPointF* next = path.Points().data();
  const auto write = [&](std::string_view before) {
    const qvPointF point = matrix.Apply(*next++);
    markup << before << ToPoints(point.x) << " " << ToPoints(point.y);
  };
  for (const qvPath::Verb verb : path.Verbs()) {
    switch (verb) {
      case qvPath::Verb::MoveTo:
        write(" M");
        break;
      case qvPath::Verb::LineTo:
        write(" L");
        break;
      case qvPath::Verb::CurveTo:
        write(" C"), write(" "), write(" ");
        break;
      case qvPath::Verb::Close:
        markup << " Z";
    }
  }
}

void WriteStroke(Markup& markup, const qvPen& pen, double factor) {
  const qvStroke stroke = pen.GetStroke();
  const auto points = [&](float twips) { return ToPoints(twips * factor); };
  const double width = points(stroke.width);
  markup << "stroke:#" << ColorToHex(pen.GetColor()) << "; stroke-width:" << (width > 0 ? width : 1)
         << "; ";
  if (stroke.cap != LineCap::Butt)
    markup << "stroke-linecap:" << (stroke.cap == LineCap::Round ? "round; " : "square; ");
  // The limit is written out because the default of SVG is 4, whatever the pen says.
  if (stroke.join == LineJoin::Miter)
    markup << "stroke-miterlimit:" << stroke.miter_limit << "; ";
  else
    markup << "stroke-linejoin:" << (stroke.join == LineJoin::Round ? "round; " : "bevel; ");

  if (pen.GetStyle() == qvPen::Dashed || pen.GetStyle() == qvPen::Dotted) {
    // These two styles have fixed patterns in points and take precedence over the dashes of the
    // stroke.
    markup << "stroke-dasharray:" << (pen.GetStyle() == qvPen::Dashed ? "2,2; " : "1,1; ");
  } else if (!stroke.dashes.empty()) {
    std::string_view before = "stroke-dasharray:";
    // The first dash follows the property name and later ones a comma: 60 and 40 twips at factor 1
    // give "stroke-dasharray:3,2". SVG rejects negative lengths, hence the absolute value.
    for (const float dash : stroke.dashes)
      markup << std::exchange(before, ",") << points(std::fabs(dash));
    markup << "; stroke-dashoffset:" << points(stroke.dash_phase) << "; ";
  }
}

}  // namespace html
