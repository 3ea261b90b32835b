#include "core/text/known_words.h"

#include <algorithm>
#include <span>

#include "platform/text.h"

namespace {

bool IsLetter(char16_t unit) {
  return ToUpper(unit) != ToLower(unit);
}

bool IsSmallLetter(char16_t unit) {
  return ToUpper(unit) != unit || unit == u'\u00DF';
}

bool IsInWord(char16_t unit) {
  return IsLetter(unit) || unit == u'-';
}

std::uint64_t HashWord(std::u16string_view word) {
  std::u16string small(word);
  std::ranges::transform(small, small.begin(), ToLower);
  return HashText(small);
}

bool EndsInWordWithHyphen(std::u16string_view line) {
  return line.size() > 1 && line.back() == u'-' && IsSmallLetter(line[line.size() - 2]);
}

// The word that the hyphen ends, with those that it is made of.
std::u16string_view GetWordBeforeHyphen(std::u16string_view line) {
  line.remove_suffix(1);
  const auto start = std::find_if_not(line.rbegin(), line.rend(), IsInWord).base();
  return line.substr(static_cast<std::size_t>(start - line.begin()));
}

std::u16string_view GetFirstWord(std::u16string_view line) {
  const auto end = std::ranges::find_if_not(line, IsInWord);
  return line.substr(0, static_cast<std::size_t>(end - line.begin()));
}

bool IsOneOf(std::u16string_view word, std::span<const std::u16string_view> words) {
  return std::ranges::any_of(
      words, [&](std::u16string_view other) { return IsEqualIgnoringCase(word, other); });
}

// What they begin mostly has a hyphen ("well-known"), or none although both halves are words.
constexpr std::u16string_view kHyphenated[] = {u"all", u"non", u"off", u"self", u"well"};
constexpr std::u16string_view kJoined[] = {u"back", u"for", u"her",  u"him",   u"out",
                                           u"over", u"re",  u"some", u"under", u"with"};

}  // namespace

void qvKnownWords::Read(std::u16string_view text) {
  constexpr std::size_t most_words = 1 << 17;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const std::size_t start = at;
    bool is_parted = false;
    for (; at < text.size(); ++at) {
      const bool goes_on = text[at] == u'\n' && at > start && text[at - 1] == u'-';
      if (!goes_on && !IsInWord(text[at])) break;
      is_parted = is_parted || goes_on;
    }
    const std::u16string_view word = text.substr(start, at - start);
    if (word.empty() || is_parted || word.front() == u'-' || word.back() == u'-') continue;
    const std::uint64_t hash = HashWord(word);
    if (counts_.size() < most_words || counts_.contains(hash)) ++counts_[hash];
  }
}

int qvKnownWords::Count(std::u16string_view word) const {
  const auto known = counts_.find(HashWord(word));
  return known != counts_.end() ? known->second : 0;
}

int qvKnownWords::CompareJoined(const std::u16string& before, const std::u16string& after) const {
  return after.empty() ? 0 : Count(before + after) - Count(before + u'-' + after);
}

bool qvKnownWords::IsSoftHyphen(std::u16string_view line, std::u16string_view next_line,
                                bool is_ragged) const {
  if (!EndsInWordWithHyphen(line)) return false;
  const std::u16string before(GetWordBeforeHyphen(line)), after(GetFirstWord(next_line));
  if (const int joined = CompareJoined(before, after); joined != 0 || is_ragged) return joined > 0;
  if (after.empty() || !IsSmallLetter(after[0]) || IsOneOf(before, kHyphenated)) return false;

  const std::u16string_view first = std::u16string_view(before).substr(before.rfind(u'-') + 1);
  const std::u16string_view second = std::u16string_view(after).substr(0, after.find(u'-'));
  const bool knows_first = Count(first) > 0, knows_second = Count(second) > 0;
  // A chain like "state-of-the-art" is parted at its hyphens.
  if ((first.size() < before.size() && knows_first) ||
      (second.size() < after.size() && knows_second))
    return false;
  if (IsOneOf(before, kJoined)) return true;
  // Endings like "-ing" are no words, but short ones like "-mat" often are.
  constexpr std::size_t least_letters = 4;
  return !knows_first || !knows_second || second.size() < least_letters;
}

bool qvEndsWithinWord(std::u16string_view line, std::u16string_view next_line) {
  constexpr std::u16string_view signs = u"-/\u2010\u2011\u2012\u2013\u2014\u2015";
  if (line.size() < 2 || signs.find(line.back()) == signs.npos || line[line.size() - 2] <= u' ')
    return false;
  // "https://example.com/" is complete, unless a path follows.
  const std::size_t host = line.rfind(u"://");
  const bool is_address =
      host != line.npos && line.find_first_of(u" /", host + 3) + 1 == line.size();
  const std::u16string_view next = next_line.substr(0, next_line.find(u' '));
  return !is_address || !std::ranges::all_of(next, IsLetter);
}
