// Elements that merely hold others together: chapters, and the document. Their kids can be parted,
// and stand in another order, while those of a table or a list can't.
#pragma once

#include <algorithm>
#include <string_view>

inline bool qvIsChapter(std::string_view role) {
  constexpr std::string_view chapters[] = {"Document", "DocumentFragment", "Part",   "Art", "Sect",
                                           "Div",      "NonStruct",        "Private"};
  return std::ranges::find(chapters, role) != std::end(chapters);
}
