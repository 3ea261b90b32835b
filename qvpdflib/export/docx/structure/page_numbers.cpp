/*
 * Tells from a text whether it can be the number of a page or section, and finds the number that a
 * page prints. The tests share one pattern, digits first and roman numerals behind them.
 * zwDocxReadPrintedPageNumber has ReadSide look through up to three paragraphs at each end of the
 * page, with zwDocxPageNumberValue turning words into values, and then picks one of up to four
 * finds. Zero means that nothing was found, so a printed 0 is passed over.
 */
#include "export/docx/structure/page_numbers.h"

#include <algorithm>

#include "export/docx/layout/page_layout.h"
#include "export/docx/structure/lists.h"
#include "export/docx/text/characters.h"
#include "platform/text.h"

namespace {

constexpr std::size_t kLongestPageLabel = 20;
constexpr std::u16string_view kDecimalDigits = u"0123456789";
constexpr std::u16string_view kRomanNumerals = u"IVXivx";
constexpr std::u16string_view kPageWords[] = {u"page", u"pagina", u"p\u00E1gina",
                                              u"pag",  u"pg",     u"seite"};

// First of the one sort, then roman numerals, and nothing else.
bool IsNumberToken(std::u16string_view text, std::u16string_view leading) {
  // In "12iv" the inner search stops at the "i", and the outer one finds nothing but numerals from
  // there on. With digits alone the inner search gives npos, and a search from npos gives npos
  // again.
  return !text.empty() &&
         text.find_first_not_of(kRomanNumerals, text.find_first_not_of(leading)) == text.npos;
}

// "- 3 -" is "3".
std::u16string_view WithoutDashes(std::u16string_view text) {
  if (text.size() < 3 || !zwDocxIsDashChar(text.front()) || text.back() != text.front())
    return text;
  // "- -" leaves a single blank and ends up empty: min keeps the prefix within the text, and npos
  // + 1 is 0.
  text = text.substr(1, text.size() - 2);
  text.remove_prefix(std::min(text.find_first_not_of(u' '), text.size()));
  return text.substr(0, text.find_last_not_of(u' ') + 1);
}

// Skips the word and one character behind it, whichever that is, so "Page 12" and "pag.12" both
// give 12. If a word leads to no number, the next one is tried.
int NumberAfterPageWord(std::u16string_view text) {
  for (const std::u16string_view word : kPageWords) {
    if (text.size() <= word.size() + 1 || FindIgnoringCase(text, word) != 0) continue;
    const std::u16string_view rest = text.substr(word.size() + 1);
    if (const int value = zwDocxPageNumberValue(rest.substr(0, rest.find(u' ')))) return value;
  }
  return 0;
}

struct PrintedNumbers {
  int after_word = 0;
  int bare = 0;
};

// The first find of each kind stays, so the paragraph nearest to the edge of the page wins.
PrintedNumbers ReadSide(const zwDocxPageLayout& page, bool from_bottom) {
  PrintedNumbers numbers;
  const std::size_t count = page.paragraphs.size();
  for (std::size_t i = 0; i < std::min<std::size_t>(count, 3); ++i) {
    const zwDocxParagraph& paragraph = *page.paragraphs[from_bottom ? count - 1 - i : i];
    if (paragraph.tocEntry || paragraph.HasMarker() || paragraph.runs.size() >= 3) continue;
    for (const zwDocxTextWriter* const run : paragraph.runs) {
      const std::u16string_view text = WithoutDashes(run->text);
      if (text.size() > kLongestPageLabel) continue;
      if (numbers.after_word == 0) numbers.after_word = NumberAfterPageWord(text);
      // The last word of the run counts: "Report 12" gives 12. Without a blank, npos + 1 is 0 and
      // the whole text is taken.
      if (numbers.bare == 0)
        numbers.bare = zwDocxPageNumberValue(text.substr(text.rfind(u' ') + 1));
    }
  }
  return numbers;
}

}  // namespace

bool zwDocxIsPageNumberToken(std::u16string_view text) {
  // The limit of four holds for the whole text, though what follows the first blank isn't looked
  // at.
  return text.size() <= 4 && IsNumberToken(text.substr(0, text.find(u' ')), kDecimalDigits);
}

bool zwDocxIsPageLabel(std::u16string_view text) {
  return zwDocxIsPageNumberToken(WithoutDashes(text)) ||
         (text.size() <= kLongestPageLabel && NumberAfterPageWord(text) != 0);
}

bool zwDocxIsSectionNumberToken(std::u16string_view text) {
  // IsNumberToken refuses an empty text, so text[0] may be read behind it.
  return text.size() <= 5 && IsNumberToken(text, u"0123456789.-") && text[0] != u'.' &&
         text[0] != u'-';
}

bool zwDocxEndsInPageWord(std::u16string_view text) {
  text = text.substr(0, text.find_last_not_of(u' ') + 1);
  const std::u16string_view last = text.substr(text.rfind(u' ') + 1);
  const auto is_last = [&](std::u16string_view word) {
    return last.size() == word.size() && FindIgnoringCase(last, word) == 0;
  };
  return std::ranges::any_of(kPageWords, is_last) || is_last(u"seite");
}

int zwDocxPageNumberValue(std::u16string_view word) {
  if (word.empty()) return 0;
  // Digits are capped at 999999. The numeral "iv" becomes 4 - 1000 = -996, so callers must compare
  // with 0 and not ask for a positive value.
  if (word.find_first_not_of(kDecimalDigits) == word.npos)
    return std::min(ReadInteger(word), 999999);
  return word.find_first_not_of(kRomanNumerals) == word.npos ? zwDocxRomanValue(word) - 1000 : 0;
}

int zwDocxReadPrintedPageNumber(const zwDocxPageLayout& page, int number_before) {
  const PrintedNumbers top = ReadSide(page, false);
  const PrintedNumbers bottom = ReadSide(page, true);
  // A number behind a page word beats a bare one, and the bottom beats the top.
  if (bottom.after_word || top.after_word)
    return bottom.after_word ? bottom.after_word : top.after_word;
  if (!top.bare || !bottom.bare) return top.bare ? top.bare : bottom.bare;
  // The number expected is number_before + 1. After 4, a 12 at the top is 7 off and a 5 at the
  // bottom is 0 off, so 5 is taken. A tie goes to the bottom.
  return std::abs(top.bare - number_before - 1) < std::abs(bottom.bare - number_before - 1)
             ? top.bare
             : bottom.bare;
}
