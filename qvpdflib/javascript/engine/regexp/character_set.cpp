/*
 * Keeps sets of characters as sorted ranges with a gap between neighbours. Add restores that order
 * after each change, and the binary search in Overlaps and the walk over the gaps in Complement
 * rely on it.
 */
#include "javascript/engine/regexp/character_set.h"

#include <algorithm>

#include "javascript/engine/library/string_case.h"

// Adding d-f to a-c and g-i gives the single range a-i, since neighbours count as touching.
void JSCharacterSet::Add(char32_t first, char32_t last) {
  // Everything that touches the new range melts into it.
  auto begin =
      std::lower_bound(ranges_.begin(), ranges_.end(), first,
                       [](const Range& range, char32_t wanted) { return range.last + 1 < wanted; });
  auto end = begin;
  while (end != ranges_.end() && end->first <= last + 1) {
    first = std::min(first, end->first);
    last = std::max(last, end->last);
    ++end;
  }
  begin = ranges_.erase(begin, end);
  ranges_.insert(begin, {first, last});
}

void JSCharacterSet::Add(const JSCharacterSet& other) {
  for (const Range& range : other.ranges_) {
    Add(range.first, range.last);
  }
}

bool JSCharacterSet::Overlaps(char32_t first, char32_t last) const {
  const auto found =
      std::lower_bound(ranges_.begin(), ranges_.end(), first,
                       [](const Range& range, char32_t wanted) { return range.last < wanted; });
  return found != ranges_.end() && found->first <= last;
}

JSCharacterSet JSCharacterSet::Complement() const {
  JSCharacterSet result;
  char32_t next = 0;
  for (const Range& range : ranges_) {
    if (range.first > next) result.ranges_.push_back({next, range.first - 1});
    next = range.last + 1;
  }
  // A last range that ends at 0x10FFFF leaves next at 0x110000, so nothing is added.
  if (next <= last_character) result.ranges_.push_back({next, last_character});
  return result;
}

JSCharacterSet JSCharacterSet::WithoutCase() const {
  JSCharacterSet result = *this;
  for (char32_t upper = 'A'; upper <= 'Z'; ++upper) {
    const char32_t lower = upper + 32;
    if (Contains(upper)) result.Add(lower, lower);
    if (Contains(lower)) result.Add(upper, upper);
  }
  if (ranges_.empty() || ranges_.back().last < 0x80) return result;

  // Characters are the same when their upper case is; ASCII ones stay among themselves.
  const auto for_each_pair = [](const JSCharacterSet& around, auto&& action) {
    for (const JSCaseRun& run : JSUpperCaseRuns()) {
      if (run.first < 0x80) continue;
      if (!around.Overlaps(run.first, run.last) &&
          !around.Overlaps(run.first + run.distance, run.last + run.distance)) {
        continue;
      }
      for (char32_t character = run.first; character <= run.last; character += run.step) {
        const char32_t upper = character + run.distance;
        // Leaves out characters whose upper case is ASCII, such as U+017F, which would otherwise
        // join "S".
        if (upper >= 0x80) action(character, upper);
      }
    }
  };
  // Two passes are needed because several characters can share an upper case. For a set with only
  // ς, the first finds Σ, and the second adds σ, ς and Σ.
  JSCharacterSet uppers;
  for_each_pair(*this, [&](char32_t character, char32_t upper) {
    if (Contains(character) || Contains(upper)) uppers.Add(upper, upper);
  });
  for_each_pair(uppers, [&](char32_t character, char32_t upper) {
    if (!uppers.Contains(upper)) return;
    result.Add(character, character);
    result.Add(upper, upper);
  });
  return result;
}
