// Most files have several texts in a line. When somebody writes into one of them, those that go on
// with it move along, so that no word lies over another.
#pragma once

#include <vector>

#include "report/text/object/text.h"

class qvReportPage;

struct qvPushed {
  qvPDFObject* object;
  float by;  // to the right
};
// What moves after the text has changed, with its underlines. Other cells of a row and other
// columns stay.
std::vector<qvPushed> qvFindRestOfLine(const qvText& text, const qvRectF& former,
                                       const qvReportPage& page);
