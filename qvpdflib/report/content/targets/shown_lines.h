// The text of a page line by line, with the place of each character: for whoever looks for words
// or headings. It is taken from the drawing, so the page needs no objects for it.
#pragma once

#include <string>
#include <vector>

#include "platform/geometry.h"

class qvReportDoc;

struct qvShownLine {
  std::u16string text;
  std::vector<qvRectF> boxes;  // one for each character

  // Of the font; all empty when the line has more than one.
  struct Look {
    std::string name;  // as the document has it
    float size = 0;    // points, to the nearest half
    bool bold = false;
    bool italic = false;
    friend bool operator==(const Look&, const Look&) = default;
  };
  Look look;

  // Around so many characters.
  qvRectF GetBox(std::size_t first = 0, std::size_t count = std::u16string::npos) const;
};

// In the order in which they are drawn.
std::vector<qvShownLine> qvReadShownLines(qvReportDoc& document, std::size_t page);
