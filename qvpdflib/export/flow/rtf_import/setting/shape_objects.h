// The objects for what doesn't flow: drawings, pictures and boxes of text.
#pragma once

#include "export/flow/rtf_import/setting/area.h"

namespace rtf_import {

// As floating elements, for a paragraph that begins where the area is filled to. Its text stays on
// the paper, and what flows after it gives way.
void PlaceShape(Setting& setting, Area& area, const Shape& shape);

qvRef<qvPDFObject> MakePicture(Setting& setting, const Picture& picture, const qvRectF& rect);
qvRef<qvPDFObject> MakeShading(Setting& setting, COLORREF color, const qvRect& rect);

}  // namespace rtf_import
