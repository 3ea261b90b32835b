#include "export/flow/excel/needed_columns.h"

#include <algorithm>
#include <optional>

namespace {

using Text = qvNeededColumns::Text;

// The texts that begin in one column. What has nothing beside it says little about columns.
struct Use {
  std::vector<bool> rows;         // that they stand in
  std::vector<std::size_t> ends;  // of those with others beside them: behind their last column
  std::size_t lone_end = 0;       // the farthest of the others

  bool IsInRows() const { return !ends.empty(); }
};

std::vector<Use> FindUses(std::span<const Text> texts, std::size_t columns, std::size_t rows) {
  std::vector<std::size_t> counts(rows);
  for (const Text& text : texts) {
    for (std::size_t row = text.row; row < text.row + text.row_span; ++row)
      ++counts[row];
  }
  std::vector<Use> uses(columns);
  for (const Text& text : texts) {
    Use& use = uses[text.column];
    use.rows.resize(rows);
    const std::size_t end = text.column + text.column_span;
    bool is_alone = true;
    for (std::size_t row = text.row; row < text.row + text.row_span; ++row) {
      use.rows[row] = true;
      is_alone &= counts[row] == 1;
    }
    if (is_alone)
      use.lone_end = std::max(use.lone_end, end);
    else
      use.ends.push_back(end);
  }
  return uses;
}

// A text above or below a table may begin within one of its columns and cut that in two. Then most
// texts reach from the first part into the second, and no row has one in each.
bool AreOneColumn(const Use& first, const Use& second, std::size_t start_of_second) {
  const auto reaching =
      std::ranges::count_if(first.ends, [=](std::size_t end) { return end > start_of_second; });
  if (2 * reaching <= std::ssize(first.ends)) return false;
  for (std::size_t row = 0; row < first.rows.size(); ++row) {
    if (first.rows[row] && second.rows[row]) return false;
  }
  return true;
}

void Join(Use& use, const Use& other) {
  use.ends.insert(use.ends.end(), other.ends.begin(), other.ends.end());
  for (std::size_t row = 0; row < use.rows.size(); ++row)
    use.rows[row] = use.rows[row] || other.rows[row];
}

}  // namespace

qvNeededColumns qvFindNeededColumns(std::span<const Text> texts,
                                    std::span<const std::int32_t> edges, std::size_t row_count) {
  const std::size_t count = edges.size() - 1;
  std::vector<Use> uses = FindUses(texts, count, row_count);
  qvNeededColumns needed;
  std::optional<std::size_t> before;  // the last one in rows
  std::uint16_t number = 0;           // of that one
  for (std::size_t at = 0; at < count; ++at) {
    const Use& use = uses[at];
    const auto next = static_cast<std::uint16_t>(needed.columns.size());
    if (use.IsInRows()) {
      if (before && AreOneColumn(uses[*before], use, at)) {
        Join(uses[*before], use);
      } else {
        if (before)
          needed.columns[number].right = std::min(needed.columns[number].right, edges[at]);
        before = at;
        number = next;
        needed.columns.push_back({edges[at], edges[at]});
      }
      const std::size_t end = std::ranges::max(use.ends);
      needed.columns[number].right = std::max(needed.columns[number].right, edges[end]);
      needed.places.push_back({number, number, true});
    } else if (use.lone_end > 0) {
      needed.columns.push_back({edges[at], edges[use.lone_end], true});
      needed.places.push_back({next, before ? number : next, true});
    } else {
      needed.places.push_back({number, number, false});
    }
  }
  return needed;
}

qvNeededColumns qvNeedAllColumns(std::span<const std::int32_t> edges) {
  qvNeededColumns needed;
  for (std::size_t at = 0; at + 1 < edges.size(); ++at) {
    const auto number = static_cast<std::uint16_t>(at);
    needed.columns.push_back({edges[at], edges[at + 1]});
    needed.places.push_back({number, number, true});
  }
  return needed;
}
