// Redaction of a page that can't be read completely.
#pragma once

#include "report/document/report_doc.h"

// As qvReportDoc::RedactObjectsInRect, but what can't be read leaves the current page in place of
// making it fail, so that the file holds nothing that nobody has looked at. Without rectangles,
// only that goes.
HRESULT qvRedactDamagedPage(qvReportDoc& document, std::span<const qvRect> rects,
                            Varkel::Folvane::IqvRedactOptions options, COLORREF color);
