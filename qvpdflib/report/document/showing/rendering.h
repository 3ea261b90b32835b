// What is wanted of a picture of a page, or of some of its objects. Such pictures show no marks of
// the editor.
#pragma once

#include <memory>
#include <span>

#include "dc/drawing/pen.h"
#include "platform/canvas/canvas.h"

class qvPDFObject;
class qvReportDoc;

// Of a page, from below.
struct qvPageParts {
  bool content = true;  // all that is no annotation
  bool annotations = true;
  bool page_number = true;
  bool marks = true;   // the handles of selected objects
  bool notes = false;  // the windows of open comments, also where no marks are wanted
};

struct qvRendering {
  qvRectF area = {};  // twips; empty = all of the page, or of the objects
  double dots_per_inch = 72;
  COLORREF background = qvRGB(255, 255, 255);  // qvNoColor = none
  bool annotations = true;
  bool page_number = true;
  bool printed = false;  // what is printed, instead of what a screen shows
};

// Null when the picture would be too large.
std::unique_ptr<qvCanvas> qvRenderObjects(qvReportDoc& document,
                                          std::span<qvPDFObject* const> objects,
                                          const qvRendering& rendering);

// A zoom of 2000 shows a twip as a pixel.
constexpr double qvDotsPerInchOfZoom(double zoom) {
  return zoom * 1440 / 2000;
}
