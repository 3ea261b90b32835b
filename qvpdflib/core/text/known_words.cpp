/*
 * Counts the words of a text and uses the counts to judge hyphens at line ends. Read fills two
 * stores: how often each word stands within a line, by hash, and which words were parted between
 * lines. The questions about a line and its successor cut out the two halves, look them up joined
 * and hyphenated, and fall back on the halves and on fixed lists of beginnings. Answers therefore
 * depend on what was read before; without any reading, the lists and lengths decide.
 */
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

// Case is dropped before hashing, so "The" and "the" share one count.
std::uint64_t HashWord(std::u16string_view word) {
  std::u16string small(word);
  std::ranges::transform(small, small.begin(), ToLower);
  return HashText(small);
}

bool EndsInWordWithHyphen(std::u16string_view line) {
  // A capital before the hyphen doesn't qualify, nor does a hyphen that is the whole line.
  return line.size() > 1 && line.back() == u'-' && IsSmallLetter(line[line.size() - 2]);
}

// The word that the hyphen ends, with those that it is made of.
std::u16string_view GetWordBeforeHyphen(std::u16string_view line) {
  // The line must not be empty. "a well-docu-" gives "well-docu", since inner hyphens belong to
  // the word.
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

// As it is seen: a soft hyphen only at the end of a line.
std::u16string WithSeenHyphens(std::u16string_view text) {
  std::u16string seen;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const bool is_soft = text[at] == u'\u00AD', ends_line = text.substr(at + 1).starts_with(u'\n');
    // Soft hyphens within a line vanish, so that they don't split a word; at its end they become
    // "-", as U+2010 does everywhere, and the reader needs to know just one sign.
    if (!is_soft || ends_line) seen += is_soft || text[at] == u'\u2010' ? u'-' : text[at];
  }
  return seen;
}

// What they begin mostly has a hyphen ("well-known"), or none although both halves are words.
constexpr std::u16string_view kHyphenated[] = {u"all", u"non", u"off", u"self", u"well"};
// Before a word they have one ("two-way", "ten-step"); else they only begin it ("ten-dency").
constexpr std::u16string_view kNumbers[] = {u"one", u"two",   u"three", u"four", u"five",
                                            u"six", u"seven", u"eight", u"nine", u"ten"};
constexpr std::u16string_view kJoined[] = {u"back", u"for", u"her",  u"him",   u"out",
                                           u"over", u"re",  u"some", u"under", u"with"};

}  // namespace

void qvKnownWords::Read(std::u16string_view drawn) {
  const std::u16string text = WithSeenHyphens(drawn);
  constexpr std::size_t most_words = 1 << 17;
  constexpr std::size_t most_parted = 1 << 10;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const std::size_t start = at;
    bool is_parted = false;
    for (; at < text.size(); ++at) {
      // A line feed right behind a hyphen doesn't end the word: "docu-\nment" is read as one
      // stretch and marked as parted.
      const bool goes_on = text[at] == u'\n' && at > start && text[at - 1] == u'-';
      if (!goes_on && !IsInWord(text[at])) break;
      is_parted = is_parted || goes_on;
    }
    const std::u16string_view word = std::u16string_view(text).substr(start, at - start);
    if (is_parted && parted_.size() < most_parted) NoteParted(word);
    // Parted words are left out of the counts, since their hyphen is the very thing in question.
    // So is what begins or ends in a hyphen, like "pre-" in "pre- and post-war".
    if (word.empty() || is_parted || word.front() == u'-' || word.back() == u'-') continue;
    const std::uint64_t hash = HashWord(word);
    // When 131072 words are stored, new ones are passed over, but those already known are still
    // counted.
    if (places_.size() >= most_words && !places_.contains(hash)) continue;
    const bool begins_line = start > 0 && text[start - 1] == u'\n';
    Places& places = places_[hash];
    ++places.all;
    // A small letter at the beginning of a line leaves it open whether a whole word stands there;
    // that place counts in all, but not here.
    places.for_certain += !begins_line || !IsSmallLetter(word[0]);
  }
}

void qvKnownWords::NoteParted(std::u16string_view word) {
  const std::size_t end = word.find(u'\n');
  // For "docu-\nment" the feed is at 5: before is "docu", after is "ment", and the hashes stored
  // are those of "document" and "docu-ment". The hyphen before the feed makes end - 1 valid.
  const std::u16string before(word.substr(0, end - 1)), after(word.substr(end + 1));
  // Nothing is noted when no word follows or when it runs over more than two lines.
  if (after.empty() || after.find(u'\n') != after.npos) return;
  parted_.emplace_back(HashWord(before + after), HashWord(before + u'-' + after));
}

qvKnownWords::Places qvKnownWords::Find(std::uint64_t hash) const {
  const auto known = places_.find(hash);
  // Looking up with find keeps unknown words out of the map; they count as 0.
  return known != places_.end() ? known->second : Places();
}

bool qvKnownWords::IsWord(std::u16string_view half) const {
  return Find(HashWord(half)).for_certain > 0;
}

bool qvKnownWords::PartsWords() const {
  constexpr int least = 2;
  int parts = 0, hyphenated = 0;
  for (const auto& [joined, with_hyphen] : parted_) {
    // Pairs met equally often in both forms, or in neither, speak for neither side.
    const int more = Find(joined).all - Find(with_hyphen).all;
    parts += more > 0;
    hyphenated += more < 0;
  }
  // One joined word isn't enough: it takes at least two, and more of them than hyphenated ones.
  return parts >= least && parts > hyphenated;
}

bool qvKnownWords::IsNewWord(std::u16string_view line, std::u16string_view next_line) const {
  if (!EndsInWordWithHyphen(line)) return false;
  const std::u16string before(GetWordBeforeHyphen(line)), after(GetFirstWord(next_line));
  // A difference of 0 means that the counts give no preference for either form.
  return !after.empty() && CompareJoined(before, after) == 0;
}

int qvKnownWords::CompareJoined(const std::u16string& before, const std::u16string& after) const {
  return after.empty()
             ? 0
             : Find(HashWord(before + after)).all - Find(HashWord(before + u'-' + after)).all;
}

bool qvKnownWords::IsSoftHyphen(std::u16string_view line, std::u16string_view next_line,
                                bool is_ragged) const {
  if (!EndsInWordWithHyphen(line)) return false;
  const std::u16string before(GetWordBeforeHyphen(line)), after(GetFirstWord(next_line));
  // What the text itself shows goes before all the rules below: with "document" met three times
  // and "docu-ment" once, the difference is 2 and the hyphen goes.
  if (const int joined = CompareJoined(before, after); joined != 0) return joined > 0;
  if (before.size() == 1) return false;  // "x-axis", "3d-model"
  if (is_ragged && !PartsWords()) return false;
  // A capital or a missing word in the next line keeps the hyphen, as do beginnings like "self".
  if (after.empty() || !IsSmallLetter(after[0]) || IsOneOf(before, kHyphenated)) return false;

  // Just the pieces next to the break are judged: of "state-of-the" it is "the". Without an inner
  // hyphen, rfind gives npos, and the + 1 makes it 0, so the whole word remains.
  const std::u16string_view first = std::u16string_view(before).substr(before.rfind(u'-') + 1);
  const std::u16string_view second = std::u16string_view(after).substr(0, after.find(u'-'));
  // What follows a short beginning is hardly a word by itself ("in-cluded"), nor is an ending.
  constexpr std::size_t least_letters_before = 4, longest_ending = 5;
  // "market" and "oriented" have 6 and 8 letters and may be two words; "in" and "cluded" may not.
  const bool may_be_two = first.size() >= least_letters_before && second.size() > longest_ending;
  const bool knows_first = IsWord(first);
  // For halves long enough, a place at the beginning of a line is proof enough, too.
  const bool knows_second = IsWord(second) || (may_be_two && Find(HashWord(second)).all > 0);
  // A chain like "state-of-the-art" is parted at its hyphens.
  if ((first.size() < before.size() && knows_first) ||
      (second.size() < after.size() && knows_second))
    return false;
  // "two-way" keeps its hyphen if "way" was met; "ten-dency" loses it if "dency" wasn't.
  if (IsOneOf(before, kNumbers)) return !knows_second;
  // This must come before the test of both halves, or "out-side" would keep its hyphen once "out"
  // and "side" are known.
  if (IsOneOf(before, kJoined)) return true;
  // In ragged lines, a hyphen behind a whole word still mostly belongs there ("market-oriented").
  if (is_ragged && knows_first && may_be_two) return false;
  // Endings like "-ing" are no words, but short ones like "-mat" often are.
  constexpr std::size_t least_letters = 4;
  // The hyphen stays if both halves are known and the second has at least 4 letters: "long-term"
  // keeps it, "docu-ment" loses it while "docu" is unknown.
  return !knows_first || !knows_second || second.size() < least_letters;
}

bool qvEndsWithinWord(std::u16string_view line, std::u16string_view next_line) {
  constexpr std::u16string_view signs = u"-/\u2010\u2011\u2012\u2013\u2014\u2015";
  // A blank before the sign makes it a dash between words, not the end of one.
  if (line.size() < 2 || signs.find(line.back()) == signs.npos || line[line.size() - 2] <= u' ')
    return false;
  // "https://example.com/" is complete, unless a path follows.
  const std::size_t host = line.rfind(u"://");
  // True when the first slash or blank behind the host is also the last character. If there is
  // none, npos + 1 is 0 and can't equal the size.
  const bool is_address =
      host != line.npos && line.find_first_of(u" /", host + 3) + 1 == line.size();
  const std::u16string_view next = next_line.substr(0, next_line.find(u' '));
  // A next word made of letters alone, or none, leaves the address complete; a dot or digit in it,
  // as in "index.html", makes it a path that goes on.
  return !is_address || !std::ranges::all_of(next, IsLetter);
}
