/*
 * Decides whether a closing hyphen merely parts a word, from the line alone: a small letter must
 * precede it, and the word must not be a listed prefix.
 */
#include "core/text/line_end.h"

#include <algorithm>

#include "platform/text.h"

bool qvEndsInSoftHyphen(std::u16string_view text) {
  const auto is_letter = [](char16_t unit) { return ToUpper(unit) != ToLower(unit); };
  const auto is_lower = [](char16_t unit) { return ToUpper(unit) != unit || unit == u'\u00DF'; };
  if (text.size() < 2 || text.back() != u'-' || !is_lower(text[text.size() - 2])) return false;
  constexpr std::u16string_view prefixes[] = {u"all-", u"well-", u"in-",
                                              u"off-", u"non-",  u"self-"};
  // The whole word counts: "contain-" is no "in-".
  std::size_t start = text.size() - 1;
  // Stops at the first letter of the last word; the hyphen stays included, as in the prefixes.
  while (start > 0 && is_letter(text[start - 1]))
    --start;
  return std::ranges::none_of(prefixes, [&](std::u16string_view prefix) {
    return IsEqualIgnoringCase(text.substr(start), prefix);
  });
}
