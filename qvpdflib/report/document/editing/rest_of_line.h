// Most files have several texts in a line. When somebody writes into one of them, those that go on
// with it move along, so that no word lies over another.
#pragma once

#include <vector>

#include "report/text/object/text.h"

class qvReportPage;

// A Latin name may stand in a line that is read from the right. All letters of the line tell, with
// the words that the text had when it was as large as the former box.
bool qvIsInLineFromRight(const qvText& text, const qvString& words, const qvRectF& former,
                         const qvReportPage& page);

struct qvPushed {
  qvPDFObject* object;
  float by;  // to the right
};
// What moves after the text has changed, with its underlines. Other cells of a row and other
// columns stay.
std::vector<qvPushed> qvFindRestOfLine(const qvText& text, const qvString& words,
                                       const qvRectF& former, const qvReportPage& page);
