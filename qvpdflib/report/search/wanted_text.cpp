#include "report/search/wanted_text.h"

#include <algorithm>
#include <utility>

#include "platform/text.h"
#include "report/search/search_text.h"
#include "report/search/searchable_page.h"

std::u16string qvMakeSearchText(std::u16string_view text) {
  std::u16string search_text;
  std::u16string line;
  for (const char16_t unit : text) {
    const bool is_sign = unit == u'\u200B' || (unit >= 0x202A && unit <= 0x202E);
    if (!is_sign && unit != u'\n') line += unit;  // a sign only says how the others are set
    if (unit != u'\n') continue;
    qvAppendSearchText(search_text, std::exchange(line, {}));
    qvAppendSearchBreak(search_text, qvSearchBreak::Line);
  }
  qvAppendSearchText(search_text, line);
  return search_text;
}

qvWantedText::qvWantedText(const qvString& text) : text_(qvMakeSearchText(text.ToWide())) {
  std::ranges::replace_if(text_, IsSpace, u' ');
}

std::optional<qvQuote> qvWantedText::FindIn(std::u16string_view text) const {
  const std::u16string search_text = qvMakeSearchText(text);
  for (const bool case_sensitive : {true, false}) {
    const auto found = qvFindInSearchText(search_text, text_, case_sensitive);
    if (!found.empty()) {
      return qvQuote{qvQuoteSearchText(search_text, found[0].first, found[0].second),
                     case_sensitive};
    }
  }
  return std::nullopt;
}

std::optional<qvQuote> qvWantedText::FindOn(const qvSearchablePage& page) const {
  for (const bool case_sensitive : {true, false}) {
    std::u16string text = page.Quote(text_, case_sensitive);
    if (!text.empty()) return qvQuote{std::move(text), case_sensitive};
  }
  return std::nullopt;
}

std::optional<qvQuote> qvWantedText::FindAcross(const qvSearchablePage& before,
                                                const qvSearchablePage& behind) const {
  for (const bool case_sensitive : {true, false}) {
    if (!before.FindAcross(behind, text_, case_sensitive).empty())
      return qvQuote{text_, case_sensitive};
  }
  return std::nullopt;
}
