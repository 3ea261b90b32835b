// Where a title ends above the midst of a table, the sweep may find one column for two. Words share
// a cell there, but of two numbers nobody could tell which one counts.
#include <algorithm>
#include <numeric>

#include "core/text/written_number.h"
#include "platform/text.h"
#include "report/tables/conversion/table_conversion.h"

namespace {

bool IsOneNumber(const qvPhrase& phrase) {
  std::u16string text;
  for (const qvTextPiece* const piece : phrase.pieces)
    text += piece->text->GetText()->ToWide();
  return std::ranges::any_of(text, qvIsAsciiDigit) && qvIsPieceOfNumber(text);
}

bool AreNeighbours(const qvPhrase* before, const qvPhrase* next) {
  return before->line == next->line && before->box.right < next->box.left && IsOneNumber(*before) &&
         IsOneNumber(*next);
}

}  // namespace

void qvTableConversion::PartNumbers(std::vector<Entry>& entries) {
  constexpr int most_columns = 64;  // that this makes of others
  int made = 0;
  for (std::size_t number = 0; number < entries.size(); ++number) {
    const auto& phrases = entries[number].phrases;
    const auto before = std::ranges::adjacent_find(phrases, AreNeighbours);
    if (before == phrases.end()) continue;
    const std::int32_t end = (*before)->box.right, start = before[1]->box.left;
    const std::int32_t gap = end + (start - end + 1) / 2;
    const auto [first, last] = entries[number].range;
    if (first.column == last.column) {
      if (++made > most_columns) return;
      const std::int32_t left = GetColumnStart(first.column);
      const std::int32_t right = left + columns_.sizes[first.column];
      PartColumnAt(std::clamp(gap, left + 1, std::max(right - 1, left + 1)), entries);
      entries[number].range = {first, {last.row, last.column + 1}};
    }
    PartEntry(entries, number, gap);
  }
}

std::int32_t qvTableConversion::GetColumnStart(std::size_t column) const {
  const auto first = columns_.sizes.begin();
  return std::accumulate(first, first + static_cast<std::ptrdiff_t>(column), *columns_.start);
}

// What stands behind the gap goes into the nearest one of its columns but the first.
void qvTableConversion::PartEntry(std::vector<Entry>& entries, std::size_t number,
                                  std::int32_t gap) {
  Entry& entry = entries[number];
  Entry behind = entry;
  std::size_t column = entry.range.first.column + 1;
  while (column < entry.range.last.column && GetColumnStart(column + 1) <= gap)
    ++column;
  entry.range.last.column = column - 1;
  behind.range.first.column = column;
  std::erase_if(entry.phrases, [&](const qvPhrase* phrase) { return phrase->box.left >= gap; });
  std::erase_if(behind.phrases, [&](const qvPhrase* phrase) { return phrase->box.left < gap; });
  for (Entry* const half : {&entry, &behind}) {
    half->box = {};
    for (const qvPhrase* const phrase : half->phrases)
      half->box = half->box.United(phrase->box);
  }
  entries.insert(entries.begin() + static_cast<std::ptrdiff_t>(number) + 1, std::move(behind));
}
