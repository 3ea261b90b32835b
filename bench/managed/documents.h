// Large documents for the benchmarks of the host API.
#pragma once

#include <random>
#include <sstream>

#include "managed/folvane.h"
#include "tests/support/make_pdf.h"

// Makes PDF files in memory and opens them through the host API. The other two functions only
// write content and page keys and come here, so a file that doesn't open throws in one place, with
// the reader's own message.
inline Varkel::Folvane::IqvDocument OpenEqualPages(std::string_view content, std::string_view keys,
                                                   int pages = 1) {
  std::istringstream file(MakeEqualPages(content, keys, pages));
  Varkel::Folvane::IqvDocument document;
  if (!document.Open(file)) throw std::runtime_error(document.OpenErrorText());
  return document;
}

// 200 inches wide and long, with Courier as /F.
inline Varkel::Folvane::IqvDocument OpenHugePage(std::string_view content) {
  // At 72 units to the inch, 14400 units are 200 inches.
  return OpenEqualPages(content,
                        "/MediaBox[0 0 14400 14400]"
                        "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>");
}

// Pages of lines, rectangles and triangles.
inline Varkel::Folvane::IqvDocument OpenMap(std::int64_t paths, int pages = 1) {
  std::mt19937 random;
  std::ostringstream content;
  for (std::int64_t i = 0; i < paths; ++i) {
    const unsigned x = random() % 500;
    const unsigned y = random() % 700;
    content << x << ' ' << y;
    // The remainder of i by 3 picks the shape. From 10 20, 0 gives "10 20 9 7 re", 1 a line to 19
    // 27, and 2 goes on to 10 25 and closes.
    if (i % 3 != 0) content << " m " << x + 9 << ' ' << y + 7 << " l";
    if (i % 3 == 2) content << ' ' << x << ' ' << y + 5 << " l h";
    content << (i % 3 == 0 ? " 9 7 re S\n" : " S\n");
  }
  return OpenEqualPages(content.view(), "/MediaBox[0 0 612 792]", pages);
}
