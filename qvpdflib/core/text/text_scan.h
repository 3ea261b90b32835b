// Small questions about texts that the exporters, the text editor and the fonts ask.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/text/string.h"

// A blank or a no-break space.
constexpr bool qvIsBlankChar(char16_t character) {
  return character == 32 || character == 160;
}

// No character but blanks; so is an empty text.
template <class C>
bool qvIsAllBlanks(std::basic_string_view<C> text) {
  return std::all_of(text.begin(), text.end(), [](C character) { return character == 32; });
}
inline bool qvIsAllBlanks(const qvString& text) {
  return text.IsUnicode() ? qvIsAllBlanks(text.Wide()) : qvIsAllBlanks(text.Bytes());
}

// Whether a character is beyond the first 256.
bool qvNeedsWideChars(std::u16string_view text);

// Finds may overlap: "aa" is twice in "aaa".
int qvCountSubstring(const qvString& text, std::string_view part);

// One more than the blanks before a printable character. Unless digits_split, a blank before a
// digit doesn't count: "Figure 3" is one word.
int qvCountWords(const qvString& text, bool digits_split);

// What stands before the first comma.
std::u16string_view qvFirstListItem(std::u16string_view list);

// The text with & " ' < > as numbered entities ("&#60;"), for XML.
std::string qvEscapeXmlChars(std::string_view text);

// The page numbers of "1-3, 5" in order; ranges may run backwards. Nothing for an empty text,
// numbers outside the bounds and ranges of one page; no pages for blanks.
std::optional<std::vector<int>> qvParsePageRanges(std::u16string_view text, int minimum,
                                                  int maximum);
