#include "export/flow/excel/table_blocks.h"

#include <algorithm>
#include <functional>

namespace {

using Row = std::span<const qvSheetColumns::Text>;

// Those that have several texts: others say nothing about columns.
std::vector<Row> FindRows(std::span<const qvSheetColumns::Text> texts) {
  std::vector<Row> rows;
  while (!texts.empty()) {
    const auto end = std::ranges::find_if(
        texts, [&](const qvSheetColumns::Text& text) { return text.row != texts.front().row; });
    const auto count = static_cast<std::size_t>(end - texts.begin());
    if (count > 1) rows.push_back(texts.first(count));
    texts = texts.subspan(count);
  }
  return rows;
}

constexpr std::size_t needed_rows = 3;  // fewer are headings, or rows that have another form

struct BlockColumn {
  std::int32_t left;
  std::int32_t right;
  std::size_t rows;

  bool IsSure() const { return rows >= needed_rows; }
};

// The columns lie side by side.
auto FindShared(auto& columns, const qvSheetColumns::Text& text) {
  const auto first = std::ranges::lower_bound(columns, text.left, {}, &BlockColumn::right);
  const auto last = std::find_if(
      first, columns.end(), [&](const BlockColumn& column) { return column.left > text.right; });
  return std::pair(first, last);
}

class Block {
 public:
  void Add(Row row) {
    // Heads above several columns give way to these.
    for (std::size_t at = 1; at < row.size(); ++at) {
      const auto [first, last] = FindShared(columns_, row[at]);
      if (last > first && !first->IsSure() && FindShared(columns_, row[at - 1]).second > first)
        columns_.erase(first);
    }
    for (const qvSheetColumns::Text& text : row) {
      BlockColumn column{text.left, text.right, 1};
      const auto [first, last] = FindShared(columns_, text);
      // What lies on several columns joins none of them.
      if (last - first > 1) continue;
      if (last > first) {
        column.left = std::min(column.left, first->left);
        column.right = std::max(column.right, first->right);
        column.rows += first->rows;
      }
      columns_.insert(columns_.erase(first, last), column);
    }
  }

  // How many texts more stand below a single column, and alone, than on several or beside others.
  // What stands below none may well be a column of the same table.
  std::ptrdiff_t GetBalance(Row row) const {
    std::ptrdiff_t balance = 0;
    const BlockColumn* before = nullptr;  // the last one below which the former text stands
    for (const qvSheetColumns::Text& text : row) {
      const auto [first, last] = FindShared(columns_, text);
      const auto sure = std::count_if(first, last, std::mem_fn(&BlockColumn::IsSure));
      if (sure == 0) continue;
      const bool is_shared = before == &*first;
      balance += sure > 1 ? -1 : is_shared ? -2 : 1;  // the former one isn't alone either
      before = &*std::prev(last);
    }
    return balance;
  }

  bool IsEmpty() const { return columns_.empty(); }

 private:
  std::vector<BlockColumn> columns_;
};

}  // namespace

std::vector<std::size_t> qvFindTableStarts(std::span<const qvSheetColumns::Text> texts) {
  std::vector<std::size_t> starts{0};
  const std::vector<Row> rows = FindRows(texts);
  Block block;
  std::size_t odd_rows = 0;  // so far, one after the other
  for (std::size_t number = 0; number < rows.size(); ++number) {
    if (block.IsEmpty() || block.GetBalance(rows[number]) >= 0) {
      block.Add(rows[number]);
      odd_rows = 0;
      continue;
    }
    if (++odd_rows < needed_rows) continue;
    std::size_t first = number + 1 - odd_rows;
    Block next;
    for (std::size_t odd = first; odd <= number; ++odd)
      next.Add(rows[odd]);
    // Its heads may have stood in columns of the former one by chance.
    constexpr std::size_t most_heads = 10;
    std::ptrdiff_t gain = 0, most = 0;
    std::size_t fitting_both = 0;  // so far, one after the other
    for (std::size_t above = first; above > 0 && number - above < most_heads;) {
      const Row row = rows[--above];
      const std::ptrdiff_t difference = next.GetBalance(row) - block.GetBalance(row);
      fitting_both = difference == 0 ? fitting_both + 1 : 0;
      if (row.front().row <= starts.back() || fitting_both == needed_rows) break;
      gain += difference;
      if (gain > most) first = above;
      most = std::max(most, gain);
    }
    starts.push_back(rows[first].front().row);
    block = std::move(next);
    odd_rows = 0;
  }
  return starts;
}
