#include "report/search/search_text.h"

#include <algorithm>

#include "fonts/codes/glyph_names.h"
#include "fonts/glyph_text.h"
#include "platform/text.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/visual_order.h"

namespace {

// The names of glyphs know which letters there are: "u" and "dieresis". 0 without one.
char16_t ComposeAccented(char16_t letter, char16_t mark) {
  constexpr std::u16string_view marks =
      u"\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u030A\u030B\u030C\u0327\u0328";
  constexpr std::string_view names[] = {"grave", "acute",     "circumflex", "tilde", "macron",
                                        "breve", "dotaccent", "dieresis",   "ring",  "hungarumlaut",
                                        "caron", "cedilla",   "ogonek"};
  constexpr char16_t dotless_i = 0x0131;
  if (letter == dotless_i) letter = u'i';
  const std::size_t index = marks.find(mark);
  if (index == marks.npos || letter > u'z' || ToUpper(letter) == ToLower(letter)) return 0;
  const std::u16string text =
      qvTextOfGlyphName(std::string(1, static_cast<char>(letter)).append(names[index]));
  return text.size() == 1 ? text[0] : 0;
}

void AppendSearchUnit(std::u16string& text, char16_t unit) {
  if (unit > u' ' && unit < 0x7F) {
    text += unit;
  } else if (IsSpace(unit) || unit == u'\u00A0') {
    if (text.empty() || !IsSpace(text.back())) text += u' ';
  } else if (const auto letters = qvSpellLigature({&unit, 1}); letters.size() > 1) {
    text += letters;
  } else if (const auto typed = qvSpellArabic({&unit, 1}); typed[0] != unit) {
    text.append(typed.rbegin(), typed.rend());
  } else if (const char16_t accented = text.empty() ? 0 : ComposeAccented(text.back(), unit)) {
    text.back() = accented;
  } else {
    text += unit;
  }
}

// How many units at that place only part the letters of a word.
using Parting = std::size_t (*)(std::u16string_view text, std::size_t at);

constexpr char16_t soft_hyphen = 0x00AD;

bool IsLineEndOrBlank(char16_t unit) {
  return unit == u' ' || unit == char16_t(qvSearchBreak::Line);
}

bool EndsLineInWord(std::u16string_view text, std::size_t hyphen) {
  return hyphen > 0 && !IsSpace(text[hyphen - 1]) && hyphen + 1 < text.size() &&
         IsLineEndOrBlank(text[hyphen + 1]);
}

std::size_t CountHyphen(std::u16string_view text, std::size_t at) {
  if (!qvIsHyphen(text[at])) return 0;
  if (EndsLineInWord(text, at)) return 2;
  return text[at] == soft_hyphen ? 1 : 0;
}

// The hyphen may be the word's own; Chinese and Japanese lines end anywhere.
std::size_t CountEndWithoutHyphen(std::u16string_view text, std::size_t at) {
  if (at == 0 || at + 1 >= text.size()) return 0;
  if (qvIsHyphen(text[at - 1])) return EndsLineInWord(text, at - 1) ? 1 : 0;
  const bool is_line_end = text[at] == char16_t(qvSearchBreak::Line);
  return is_line_end && qvIsIdeograph(text[at - 1]) && qvIsIdeograph(text[at + 1]) ? 1 : 0;
}

// Addresses and what is too long for its cell go on without any sign.
std::size_t CountAnyLineEnd(std::u16string_view text, std::size_t at) {
  return text[at] == char16_t(qvSearchBreak::Line) ? 1 : 0;
}

// In one line only: letters below each other are numbers of lines, or a matrix.
std::size_t CountBlankBetweenLetters(std::u16string_view text, std::size_t at) {
  const auto is_blank = [&](std::size_t other) {
    return other >= text.size() || IsSpace(text[other]);
  };
  return text[at] == u' ' && at > 0 && is_blank(at - 2) && is_blank(at + 2) ? 1 : 0;
}

// Such a word may go on in the next line, behind a hyphen that stands apart like its letters.
std::size_t CountEndOrBlankBetweenLetters(std::u16string_view text, std::size_t at) {
  const std::size_t hyphen = text[at] == u' ' ? at + 1 : at;
  const bool ends_line = at > 0 && hyphen + 1 < text.size() && qvIsHyphen(text[hyphen]) &&
                         text[hyphen + 1] == char16_t(qvSearchBreak::Line);
  const bool is_behind_letter = ends_line && !IsSpace(text[at - 1]) &&
                                !qvIsAsciiDigit(text[at - 1]) && (at < 2 || IsSpace(text[at - 2]));
  return is_behind_letter ? hyphen + 2 - at : CountBlankBetweenLetters(text, at);
}

}  // namespace

bool qvIsHyphen(char16_t unit) {
  return unit == u'-' || unit == 0x2010 || unit == soft_hyphen;
}

void qvAppendSearchText(std::u16string& search_text, std::u16string_view text) {
  std::u16string turned;
  if (text.size() > 1 && std::ranges::any_of(text, qvIsRightToLeft))
    text = turned = qvInVisualOrder(std::u16string(text));
  for (const char16_t unit : text)
    AppendSearchUnit(search_text, unit);
}

void qvAppendSearchBreak(std::u16string& search_text, qvSearchBreak kind) {
  qvAppendSearchText(search_text, u" ");
  search_text.back() = static_cast<char16_t>(kind);
}

std::vector<std::pair<std::size_t, std::size_t>> qvFindInSearchText(std::u16string_view search_text,
                                                                    std::u16string_view wanted,
                                                                    bool case_sensitive) {
  std::vector<std::pair<std::size_t, std::size_t>> found;
  const auto find = [&](Parting parting, std::u16string_view word) {
    std::u16string joined;
    std::vector<std::size_t> places;
    for (std::size_t at = 0; at < search_text.size(); ++at) {
      if (parting) at += parting(search_text, at);
      if (at >= search_text.size()) break;
      joined += IsSpace(search_text[at]) ? u' ' : search_text[at];
      places.push_back(at);
    }
    if (parting && joined.size() == search_text.size()) return;
    for (std::size_t at = 0;; at += word.size()) {
      at = case_sensitive ? joined.find(word, at) : FindIgnoringCase(joined, word, at);
      if (at == joined.npos) return;
      const std::size_t first = places[at], end = places[at + word.size() - 1] + 1;
      // Where nothing parts it, it is found as it stands.
      if (!parting || end - first != word.size()) found.emplace_back(first, end);
    }
  };
  find(nullptr, wanted);
  find(CountHyphen, wanted);
  find(CountEndWithoutHyphen, wanted);
  // Shorter ones may also be the last word of a line with the first of the next.
  constexpr std::size_t shortest_cut = 8;
  if (wanted.size() >= shortest_cut) find(CountAnyLineEnd, wanted);
  // The gaps between such words may look no different. Fewer letters may well be words of one.
  constexpr std::size_t shortest_word = 3;
  std::u16string letters(wanted);
  std::erase(letters, u' ');
  if (letters.size() >= shortest_word) {
    find(CountBlankBetweenLetters, wanted);
    find(CountBlankBetweenLetters, letters);
    find(CountEndOrBlankBetweenLetters, letters);
  }
  std::ranges::sort(found);
  found.erase(std::ranges::unique(found).begin(), found.end());
  return found;
}

std::u16string qvQuoteSearchText(std::u16string_view search_text, std::size_t first,
                                 std::size_t end) {
  constexpr std::size_t around = 20;
  std::u16string text(search_text);
  std::ranges::replace_if(text, IsSpace, u' ');
  std::size_t from = first > around ? text.find(u' ', first - around) : 0;
  if (from >= first) from = first;
  std::size_t to = end + around < text.size() ? text.rfind(u' ', end + around) : text.size();
  if (to < end || to == text.npos) to = end;
  from = std::min(text.find_first_not_of(u' ', from), first);
  while (to > end && text[to - 1] == u' ')
    --to;
  return text.substr(from, to - from);
}
