#include "export/flow/excel/table_blocks.h"

#include <algorithm>
#include <set>

namespace {

using Text = qvNeededColumns::Text;
using Row = std::span<const Text>;

// Those that have several texts: others say nothing about columns.
std::vector<Row> FindRows(std::span<const Text> texts) {
  std::vector<Row> rows;
  while (!texts.empty()) {
    const auto end = std::ranges::find_if(
        texts, [&](const Text& text) { return text.row != texts.front().row; });
    const auto count = static_cast<std::size_t>(end - texts.begin());
    if (count > 1) rows.push_back(texts.first(count));
    texts = texts.subspan(count);
  }
  return rows;
}

class Block {
 public:
  void Add(Row row) {
    for (const Text& text : row)
      starts_.insert(text.column);
    end_ = std::max(end_, row.front().row + std::ranges::max(row, {}, &Text::row_span).row_span);
  }

  // At least as many texts begin where others do as elsewhere, and reach no further.
  bool Fits(Row row) const {
    std::ptrdiff_t balance = 0;
    for (const Text& text : row) {
      const auto next = starts_.upper_bound(text.column);
      const bool is_over_next = next != starts_.end() && *next < text.column + text.column_span;
      balance += starts_.contains(text.column) && !is_over_next ? 1 : -1;
    }
    return balance >= 0;
  }

  bool IsEmpty() const { return starts_.empty(); }
  bool EndsBefore(std::size_t row) const { return end_ <= row; }

 private:
  std::set<std::size_t> starts_;
  std::size_t end_ = 0;
};

}  // namespace

std::vector<std::size_t> qvFindTableStarts(std::span<const Text> texts) {
  constexpr std::size_t needed_rows = 3;  // or it is a heading, or a row that has another form
  std::vector<std::size_t> starts{0};
  const std::vector<Row> rows = FindRows(texts);
  Block block;
  std::size_t odd_rows = 0;  // so far, one after the other
  for (std::size_t number = 0; number < rows.size(); ++number) {
    if (block.IsEmpty() || block.Fits(rows[number])) {
      block.Add(rows[number]);
      odd_rows = 0;
      continue;
    }
    const Row first = rows[number - odd_rows];
    if (++odd_rows < needed_rows || !block.EndsBefore(first.front().row)) continue;
    starts.push_back(first.front().row);
    block = {};
    for (; odd_rows > 0; --odd_rows)
      block.Add(rows[number + 1 - odd_rows]);
  }
  return starts;
}
