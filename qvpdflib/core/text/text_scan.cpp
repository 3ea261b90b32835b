/*
 * Counts, cuts, escapes and parses plain texts in functions that share no state and leave their
 * arguments unchanged.
 */
#include "core/text/text_scan.h"

#include "platform/text.h"

bool qvNeedsWideChars(std::u16string_view text) {
  return std::any_of(text.begin(), text.end(), [](char16_t character) { return character > 255; });
}

int qvCountSubstring(const qvString& text, std::string_view part) {
  int count = 0;
  // Starting one place after each find, not behind it, lets finds overlap.
  for (int at = -1; (at = text.FindA(part, at + 1)) >= 0;)
    ++count;
  return count;
}

int qvCountWords(const qvString& text, bool digits_split) {
  // Starts at one, so an empty text also counts as one word.
  int count = 1;
  for (int i = 0; i + 1 < text.GetLength(); ++i) {
    const char16_t next = text.GetAt(i + 1);
    if (text.GetAt(i) == 32 && next >= 32 && (digits_split || !qvIsAsciiDigit(next))) ++count;
  }
  return count;
}

std::u16string_view qvFirstListItem(std::u16string_view list) {
  return list.substr(0, list.find(u','));
}

std::string qvEscapeXmlChars(std::string_view text) {
  std::string escaped;
  escaped.reserve(text.size());
  for (const char character : text) {
    if (std::string_view("&\"'<>").find(character) == std::string_view::npos) {
      escaped += character;
    } else {
      // The five characters are ASCII, so the cast can't give a negative code; other bytes, UTF-8
      // among them, pass through above.
      escaped += "&#" + std::to_string(static_cast<int>(character)) + ";";
    }
  }
  return escaped;
}

std::optional<std::vector<int>> qvParsePageRanges(std::u16string_view text, int minimum,
                                                  int maximum) {
  if (text.empty()) return std::nullopt;
  std::u16string ranges(text);
  // Blanks go first, even between digits: "1 2" is page 12.
  std::erase(ranges, u' ');
  std::vector<int> pages;
  for (std::size_t at = 0; at < ranges.size();) {
    const std::size_t end = std::min(ranges.find(u',', at), ranges.size());
    const std::u16string_view range = std::u16string_view(ranges).substr(at, end - at);
    at = end + 1;
    // Skips the empty pieces of "1,,3" or a closing comma.
    if (range.empty()) continue;
    const std::size_t dash = range.find(u'-');
    const int first = ReadInteger(range.substr(0, dash));
    const int last = dash == range.npos ? first : ReadInteger(range.substr(dash + 1));
    // Checked before the range is written out, so the bounds also limit how many pages it adds.
    if (std::min(first, last) < minimum || std::max(first, last) > maximum) return std::nullopt;
    if (dash != range.npos && first == last) return std::nullopt;
    const int step = first <= last ? 1 : -1;
    // Stops short of the last page, which is added below: "5-3" gives 5 and 4 here, then 3.
    for (int page = first; page != last; page += step)
      pages.push_back(page);
    pages.push_back(last);
  }
  return pages;
}
