/*
 * Looks for a text in a string, on a page or across two pages, first with its capitals and then
 * without regard to them, so that the answer tells which pass found it. The constructor brings the
 * text into search order once for FindIn; the page searches get it as it was given.
 */
#include "report/search/wanted_text.h"

#include <algorithm>
#include <utility>

#include "platform/text.h"
#include "report/search/search_text.h"
#include "report/search/searchable_page.h"

std::u16string qvMakeSearchText(std::u16string_view text) {
  std::u16string search_text;
  // The end itself is included: a text of one letter and a line break appends both, makes an empty
  // pass at 2, and leaves the loop with a start of 3.
  for (std::size_t start = 0; start <= text.size();) {
    const std::size_t end = std::min(text.find(u'\n', start), text.size());
    qvAppendTypedText(search_text, text.substr(start, end - start));
    if (end < text.size()) qvAppendSearchBreak(search_text, qvSearchBreak::Line);
    start = end + 1;
  }
  return search_text;
}

qvWantedText::qvWantedText(const qvString& text)
    : given_(text.ToWide()), text_(qvMakeSearchText(given_)) {
  std::ranges::replace_if(text_, IsSpace, u' ');
}

std::optional<qvQuote> qvWantedText::FindIn(std::u16string_view text) const {
  const std::u16string search_text = qvMakeSearchText(text);
  for (const bool case_sensitive : {true, false}) {
    auto found = qvFindInSearchText(search_text, text_, case_sensitive);
    if (found.empty()) found = qvFindAcrossBlanks(search_text, text_);
    if (!found.empty()) {
      std::u16string quote = qvQuoteSearchText(search_text, found[0].first, found[0].second);
      std::ranges::replace_if(quote, IsSpace, u' ');
      return qvQuote{std::move(quote), case_sensitive};
    }
  }
  return std::nullopt;
}

std::optional<qvQuote> qvWantedText::FindOn(const qvSearchablePage& page) const {
  for (const bool case_sensitive : {true, false}) {
    std::u16string text = page.Quote(given_, case_sensitive);
    if (!text.empty()) return qvQuote{std::move(text), case_sensitive};
  }
  return std::nullopt;
}

std::optional<qvQuote> qvWantedText::FindAcross(const qvSearchablePage& before,
                                                const qvSearchablePage& behind) const {
  for (const bool case_sensitive : {true, false}) {
    // The quote is the wanted text itself, not what the pages say, so after the second pass its
    // capitals may differ from theirs.
    if (!before.FindAcross(behind, given_, case_sensitive).empty())
      return qvQuote{text_, case_sensitive};
  }
  return std::nullopt;
}
