// Looks for a text among the strings that page contents show, byte by byte. Only tests use it: the
// text search of the report knows all fonts, this one only those with an ordinary encoding.
#pragma once

#include <string_view>

#include "core/filters/coder.h"

class qvPDFDocument;

struct qvPDFTextPlace {
  std::size_t page = 0;
  std::size_t position = 0;  // in the page's content, behind what was found last
  // Where the block of text stands that has it, in its own units.
  double x = 0;
  double y = 0;
};

// Goes on from the place, which moves to the next block of text that has the words; false, and at
// the end, when there is none.
bool qvFindTextInContent(ByteView content, std::string_view text, qvPDFTextPlace& place);
// The same through all pages from there on.
bool qvFindText(qvPDFDocument& document, std::string_view text, qvPDFTextPlace& place);
