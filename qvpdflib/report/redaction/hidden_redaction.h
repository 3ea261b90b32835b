// Redaction of what nobody sees.
#pragma once

#include "report/document/report_doc.h"

// Removes the text in the rectangles of the current page that lies in hidden layers and annotations
// or is too small to be seen. What is shown there stays, and nothing is painted.
HRESULT qvRedactHiddenText(qvReportDoc& document, std::span<const qvRect> rects);
