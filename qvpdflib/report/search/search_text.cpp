#include "report/search/search_text.h"

#include <algorithm>

#include "fonts/codes/glyph_names.h"
#include "fonts/glyph_text.h"
#include "platform/text.h"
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
    if (!text.ends_with(u' ')) text += u' ';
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

}  // namespace

void qvAppendSearchText(std::u16string& search_text, std::u16string_view text) {
  std::u16string turned;
  if (text.size() > 1 && std::ranges::any_of(text, qvIsRightToLeft))
    text = turned = qvInVisualOrder(std::u16string(text));
  for (const char16_t unit : text)
    AppendSearchUnit(search_text, unit);
}
