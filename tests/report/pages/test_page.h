// A page of 100 x 100 points with the content of a test, and resources of every kind.
#pragma once

#include <string>
#include <string_view>

#include "pdf/document/pages/page.h"
#include "platform/canvas/canvas.h"
#include "report/document/report_doc.h"
#include "tests/support/pdf_classes.h"

struct TestPage {
  explicit TestPage(std::string_view content);

  qvPDFPage& Page() { return *document->Pdf().GetPagePtr(0); }

  qvRef<qvReportDoc> document;
};

// At 72 dots an inch: as the content says, and by its objects.
void DrawOnto(qvCanvas& canvas, qvPDFPage& page);
void DrawObjectsOnto(qvCanvas& canvas, qvReportDoc& document);
