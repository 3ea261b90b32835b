// Short texts for people and logs: the time, a ruler above a listing, kinds of operators, and the
// names that fonts have in menus.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Local time: "2026-03-01.14:05:09", and its second half.
std::string psDateTimeText();
std::string psTimeText();

// For so many columns of three characters: a dot for each, and every tenth by its number.
std::string psRulerText(int columns);

// Operators fall into kinds, each with a bit of its own. That of the first one whose name has the
// text in it; 0 for none.
std::uint32_t psCategoryByName(std::string_view text);
std::string_view psCategoryName(std::uint32_t bit);
// The names of all bits of the mask.
std::string psCategoryText(std::uint32_t mask);

// "Times New Roman Bold" as jobs write it: "Times#20New#20Roman,Bold".
std::string psFontNameToPSName(std::string_view display_name);
