// Paths, pens and fills in the words of SVG. The unit is a point.
#pragma once

#include <string>

#include "dc/drawing/pen.h"
#include "export/flow/html/shared/markup.h"

namespace html {

// Where an element stands on its page, in points. No side is 0.
struct PointBox {
  double left = 0, top = 0, width = 1, height = 1;
};
PointBox ToPointBox(const qvRectF& twips);
// The box (twips) of an svg element around that one. A browser stretches such an element to whole
// pixels, and its drawing with it: this one has its edges on them already.
qvRectF ToSvgBox(const qvRectF& twips);
// "top:1pt; left:2pt; width:3pt; height:4pt; "
Markup& operator<<(Markup& markup, const PointBox& box);

// The value of the attribute "d". The matrix leads to twips.
void WritePathData(Markup& markup, const qvPath& path, const qvMatrix& matrix);
// The style rules of a visible pen, which is enlarged by the factor.
void WriteStroke(Markup& markup, const qvPen& pen, double factor);

}  // namespace html
