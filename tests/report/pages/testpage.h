// A page of 100 x 100 points with the content of a test, and resources of every kind.
#pragma once

#include <string>
#include <string_view>

#include "colorspace/classes.h"
#include "fonts/classes.h"
#include "pdf/document/classes.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "pdf/syntax/classtable.h"
#include "platform/canvas.h"

const qvPDFClassTable& PageClasses();

struct TestPage : qvPDFDocument {
  explicit TestPage(std::string_view content);

  qvPDFPage& Page() { return *GetPagePtr(0); }
};

// At 72 dots an inch, on white.
void DrawOnto(qvCanvas& canvas, qvPDFPage& page);
