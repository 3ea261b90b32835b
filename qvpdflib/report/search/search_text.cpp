#include "report/search/search_text.h"

#include <algorithm>

#include "fonts/arabic_forms.h"
#include "fonts/codes/glyph_names.h"
#include "platform/text.h"
#include "report/search/same_signs.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/visual_order.h"

namespace {

// The names of glyphs know which letters there are: "u" and "dieresis". 0 without one.
char16_t LetterOfName(char16_t letter, std::string_view marks) {
  const std::u16string text =
      qvTextOfGlyphName(std::string(1, static_cast<char>(letter)).append(marks));
  return text.size() == 1 ? text[0] : 0;
}

// Vietnamese letters have a second mark, and its dot may come first.
char16_t ComposeSecondMark(char16_t letter, std::string_view mark) {
  constexpr std::string_view dot = "dotbelow";
  for (const char16_t vowel : std::u16string_view(u"aeouAEOU")) {
    if (letter == LetterOfName(vowel, dot))
      return LetterOfName(vowel, std::string(mark).append(dot));
    for (const std::string_view first : {"circumflex", "breve", "horn"}) {
      if (letter == LetterOfName(vowel, first))
        return LetterOfName(vowel, std::string(first).append(mark));
    }
  }
  return 0;
}

char16_t ComposeAccented(char16_t letter, char16_t mark) {
  constexpr std::u16string_view marks =
      u"\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u0309\u030A\u030B\u030C\u031B\u0323\u0327"
      u"\u0328";
  constexpr std::string_view names[] = {
      "grave",     "acute", "circumflex",   "tilde", "macron", "breve",    "dotaccent", "dieresis",
      "hookabove", "ring",  "hungarumlaut", "caron", "horn",   "dotbelow", "cedilla",   "ogonek"};
  constexpr char16_t dotless_i = 0x0131;
  if (letter == dotless_i) letter = u'i';
  const std::size_t index = marks.find(mark);
  if (index == marks.npos || ToUpper(letter) == ToLower(letter)) return 0;
  return letter > u'z' ? ComposeSecondMark(letter, names[index])
                       : LetterOfName(letter, names[index]);
}

// Several vowel signs of one letter may be written in any order.
void AppendVowelSign(std::u16string& text, char16_t sign, bool is_shown) {
  const auto comes_first = [&](char16_t other) {
    return !qvIsVowelSign(other) || (is_shown ? other <= sign : other >= sign);
  };
  text.insert(std::find_if(text.rbegin(), text.rend(), comes_first).base(), sign);
}

// It is spelled already.
void AppendSearchUnit(std::u16string& text, char16_t unit) {
  if (unit > u' ' && unit < 0x7F) {
    text += unit;
  } else if (IsSpace(unit)) {
    if (text.empty() || !IsSpace(text.back())) text += u' ';
  } else if (const char16_t accented = text.empty() ? 0 : ComposeAccented(text.back(), unit)) {
    text.back() = accented;
  } else {
    text += unit;
  }
}

void AppendSpelled(std::u16string& text, std::u16string_view spelled, bool is_shown) {
  for (const char16_t unit : spelled) {
    if (qvIsVowelSign(unit))
      AppendVowelSign(text, unit, is_shown);
    else
      AppendSearchUnit(text, unit);
  }
}

std::u16string SpellSameSigns(std::u16string_view text) {
  std::u16string spelled;
  for (const char16_t unit : text)
    spelled += qvSpellSameSign(unit);
  return spelled;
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

// The hyphen may be the word's own.
std::size_t CountEndBehindHyphen(std::u16string_view text, std::size_t at) {
  return at > 0 && qvIsHyphen(text[at - 1]) && EndsLineInWord(text, at - 1) ? 1 : 0;
}

// Thai, Lao, Burmese and Khmer have no blanks between their words, and what looks like one may only
// make a line longer.
bool IsWrittenWithoutBlanks(char16_t c) {
  return (c >= 0x0E00 && c < 0x10A0) || (c >= 0x1780 && c < 0x1800);
}

// Their lines end anywhere, as Chinese, Japanese and Korean ones do.
bool MayEndLineInWord(char16_t c) {
  return qvIsIdeograph(c) || IsWrittenWithoutBlanks(c) || (c >= 0xAC00 && c < 0xD7A4);
}

std::size_t CountBlankBetweenIdeographs(std::u16string_view text, std::size_t at) {
  return at > 0 && at + 1 < text.size() && text[at] == u' ' && qvIsIdeograph(text[at - 1]) &&
                 qvIsIdeograph(text[at + 1])
             ? 1
             : 0;
}

// In one line only: letters below each other are numbers of lines, or a matrix.
std::size_t CountBlankBetweenLetters(std::u16string_view text, std::size_t at) {
  constexpr std::u16string_view signs = u".,:;!?()\"'";
  const auto ends_word = [&](std::size_t other) {
    return other >= text.size() || IsSpace(text[other]) || signs.find(text[other]) != signs.npos;
  };
  return text[at] == u' ' && at > 0 && ends_word(at - 2) && ends_word(at + 2) ? 1 : 0;
}

// Nor is it a blank what programs leave free between Chinese signs and the numbers among them.
std::size_t CountEndOrWhiteInWord(std::u16string_view text, std::size_t at) {
  if (at == 0 || at + 1 >= text.size()) return 0;
  const char16_t before = text[at - 1], next = text[at + 1];
  if (text[at] == char16_t(qvSearchBreak::Line))
    return MayEndLineInWord(before) || MayEndLineInWord(next) ? 1 : 0;
  if (text[at] == u' ' && (qvIsIdeograph(before) != qvIsIdeograph(next) ||
                           (IsWrittenWithoutBlanks(before) && IsWrittenWithoutBlanks(next))))
    return 1;
  return CountBlankBetweenLetters(text, at);
}

// Addresses and what is too long for its cell go on without any sign.
std::size_t CountAnyLineEnd(std::u16string_view text, std::size_t at) {
  return text[at] == char16_t(qvSearchBreak::Line) ? 1 : CountEndOrWhiteInWord(text, at);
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

using Ranges = std::vector<std::pair<std::size_t, std::size_t>>;

// A text without what only parts the letters of its words, and where each unit comes from.
struct JoinedText {
  std::u16string text;
  std::vector<std::size_t> places;
};

JoinedText JoinParted(std::u16string_view text, Parting parting) {
  JoinedText joined;
  for (std::size_t at = 0; at < text.size(); ++at) {
    if (parting) at += parting(text, at);
    if (at >= text.size()) break;
    joined.text += IsSpace(text[at]) ? u' ' : text[at];
    joined.places.push_back(at);
  }
  return joined;
}

void FindParted(std::u16string_view search_text, Parting parting, std::u16string_view word,
                bool case_sensitive, Ranges& found) {
  const auto [joined, places] = JoinParted(search_text, parting);
  if (word.empty() || (parting && joined.size() == search_text.size())) return;
  for (std::size_t at = 0;; at += word.size()) {
    at = case_sensitive ? joined.find(word, at) : FindIgnoringCase(joined, word, at);
    if (at == joined.npos) return;
    const std::size_t first = places[at], end = places[at + word.size() - 1] + 1;
    // Where nothing parts it, it is found as it stands.
    if (!parting || end - first != word.size()) found.emplace_back(first, end);
  }
}

// Names of two signs are set as wide as those of three, and some have a blank within. The same
// signs may end one word and begin the next, which then has more of them.
void FindSpacedNames(std::u16string_view text, std::u16string_view wanted, Ranges& found) {
  const auto is_chinese = [](char16_t c) { return c >= 0x3400 && c < 0xFB00 && qvIsIdeograph(c); };
  if (wanted.size() < 2 || !std::ranges::all_of(wanted, is_chinese)) return;
  Ranges spaced;
  FindParted(text, CountBlankBetweenIdeographs, wanted, true, spaced);
  std::ranges::copy_if(spaced, std::back_inserter(found), [&](const auto& range) {
    const bool begins_word = range.first == 0 || !is_chinese(text[range.first - 1]);
    const bool ends_word = range.second == text.size() || !is_chinese(text[range.second]);
    return wanted.size() == 2 ? begins_word || ends_word : begins_word && ends_word;
  });
}

}  // namespace

bool qvIsHyphen(char16_t unit) {
  return unit == u'-' || unit == soft_hyphen;
}

void qvAppendSearchText(std::u16string& search_text, std::u16string_view text) {
  std::u16string spelled = SpellSameSigns(text);
  if (spelled.size() > 1 && std::ranges::any_of(spelled, qvIsRightToLeft))
    spelled = qvInVisualOrder(std::move(spelled));
  AppendSpelled(search_text, spelled, true);
}

void qvAppendTypedText(std::u16string& search_text, std::u16string_view text) {
  AppendSpelled(search_text, SpellSameSigns(text), false);
}

void qvAppendSearchBreak(std::u16string& search_text, qvSearchBreak kind) {
  qvAppendSearchText(search_text, u" ");
  search_text.back() = static_cast<char16_t>(kind);
}

std::vector<std::pair<std::size_t, std::size_t>> qvFindInSearchText(std::u16string_view search_text,
                                                                    std::u16string_view wanted,
                                                                    bool case_sensitive) {
  Ranges found;
  const auto find = [&](Parting parting, std::u16string_view word) {
    FindParted(search_text, parting, word, case_sensitive, found);
  };
  find(nullptr, wanted);
  find(CountHyphen, wanted);
  find(CountEndBehindHyphen, wanted);
  std::u16string word(wanted);
  if (std::ranges::any_of(wanted, MayEndLineInWord)) {
    word = JoinParted(wanted, CountEndOrWhiteInWord).text;
    find(CountEndOrWhiteInWord, word);
    if (word != wanted) find(nullptr, word);
    FindSpacedNames(search_text, wanted, found);
  }
  // Shorter ones may also be the last word of a line with the first of the next.
  constexpr std::size_t shortest_cut = 8;
  if (wanted.size() >= shortest_cut) find(CountAnyLineEnd, word);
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

std::vector<std::pair<std::size_t, std::size_t>> qvFindAcrossBlanks(std::u16string_view search_text,
                                                                    std::u16string_view wanted) {
  Ranges found;
  if (std::ranges::all_of(wanted, qvIsIdeograph))
    FindParted(search_text, CountBlankBetweenIdeographs, wanted, true, found);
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
  return std::u16string(search_text.substr(from, to - from));
}
