// Where a file would still say a text: a look at what a redaction has left. The search for users
// finds what is shown; this one finds what is there.
#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/text/string.h"

class qvReportDoc;

struct qvTextPlace {
  std::int32_t page_number = 0;  // 0 for what belongs to the whole document
  std::string place;             // "title", "bookmark"; empty for the page's own text
  std::u16string text;           // with some words around it
  bool has_same_capitals = false;

  friend auto operator<=>(const qvTextPlace&, const qvTextPlace&) = default;
};

// Capitals, blanks, and the ends of lines and pages make no difference. Looks through a copy, whose
// layers all show. What can't be searched may say it, too: such places begin with "perhaps".
// Nothing when the copy can't be made or read.
std::optional<std::vector<qvTextPlace>> qvFindEverywhere(qvReportDoc& document,
                                                         const qvString& text);
