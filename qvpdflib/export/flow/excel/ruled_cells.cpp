#include "export/flow/excel/ruled_cells.h"

#include <algorithm>
#include <numeric>

#include "platform/base.h"

namespace {

// The columns or rows that begin along a rule, or a tenth of its length before it and reach it. The
// edges are their starts and the end of the last one.
std::pair<std::size_t, std::size_t> FindCoveredRange(const std::vector<std::int32_t>& edges,
                                                     const qvTableRule& rule) {
  const std::int32_t length = rule.end - rule.start + 1;
  const auto find = [&](std::int64_t place) {
    return static_cast<std::size_t>(std::lower_bound(edges.begin(), edges.end() - 1, place) -
                                    edges.begin());
  };
  std::size_t first = find(std::int64_t{rule.start} + 1 - MulDiv(length, 10, 100));
  while (first + 1 < edges.size() && edges[first + 1] <= rule.start)
    ++first;
  return {first, find(std::int64_t{rule.end} + 2)};
}

class CellGrid {
 public:
  CellGrid(std::size_t rows, std::size_t columns, std::span<const qvWorkbook::MergedArea> areas)
      : rows_(rows), columns_(columns), cells_(rows * columns), owners_(rows * columns) {
    std::iota(owners_.begin(), owners_.end(), std::size_t{0});
    for (const auto& [first_row, last_row, first_column, last_column] : areas) {
      for (std::size_t row = first_row; row <= last_row; ++row) {
        const auto start = owners_.begin() + static_cast<std::ptrdiff_t>(At(row, first_column));
        std::fill_n(start, last_column - first_column + 1u, At(first_row, first_column));
      }
    }
  }

  // Of the two cells that meet there, the second one has the line, unless there is none.
  void Draw(bool is_horizontal, std::size_t edge, std::size_t along, COLORREF color) {
    constexpr int left = 0, right = 4, top = 8, bottom = 12;  // bits
    const std::size_t count = is_horizontal ? rows_ : columns_;
    const auto at = [&](std::size_t line) {
      return is_horizontal ? At(line, along) : At(along, line);
    };
    const bool is_inside = edge > 0 && edge < count && owners_[at(edge)] == owners_[at(edge - 1)];
    if (is_inside) return;
    const bool is_behind = edge == count;
    const int side = is_horizontal ? (is_behind ? bottom : top) : (is_behind ? right : left);
    qvWorkbook::CellLines& cell = cells_[owners_[at(edge - is_behind)]];
    cell.lines = static_cast<std::uint16_t>(cell.lines | 1 << side);
    cell.color = color;
  }

  std::vector<qvWorkbook::CellLines> Get() {
    std::vector<qvWorkbook::CellLines> ruled;
    for (std::size_t at = 0; at < cells_.size(); ++at) {
      if (cells_[at].lines == 0) continue;
      cells_[at].row = static_cast<std::uint16_t>(at / columns_);
      cells_[at].column = static_cast<std::uint16_t>(at % columns_);
      ruled.push_back(cells_[at]);
    }
    return ruled;
  }

 private:
  std::size_t At(std::size_t row, std::size_t column) const { return row * columns_ + column; }

  std::size_t rows_;
  std::size_t columns_;
  std::vector<qvWorkbook::CellLines> cells_;
  std::vector<std::size_t> owners_;  // the first cell of each area
};

}  // namespace

std::vector<qvWorkbook::CellLines> qvFindCellLines(const qvTableEdges& rows,
                                                   const qvTableEdges& columns,
                                                   std::span<const qvTableRule> horizontal_rules,
                                                   std::span<const qvTableRule> vertical_rules,
                                                   std::span<const qvWorkbook::MergedArea> areas) {
  CellGrid grid(rows.places.size() - 1, columns.places.size() - 1, areas);
  const auto draw = [&](bool is_horizontal, std::span<const qvTableRule> rules,
                        const qvTableEdges& edges, const qvTableEdges& others) {
    for (std::size_t number = 0; number < rules.size(); ++number) {
      if (edges.of_rules[number] == qvTableEdges::none) continue;
      const auto [first, end] = FindCoveredRange(others.places, rules[number]);
      for (std::size_t at = first; at < end; ++at)
        grid.Draw(is_horizontal, edges.of_rules[number], at, rules[number].color);
    }
  };
  draw(true, horizontal_rules, rows, columns);
  draw(false, vertical_rules, columns, rows);
  return grid.Get();
}
