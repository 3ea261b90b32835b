#include "export/flow/excel/sheet_columns.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <numeric>
#include <ranges>
#include <set>

#include "export/flow/excel/shared_columns.h"
#include "export/flow/excel/workbook.h"
#include "platform/base.h"

namespace {

using Column = qvSharedColumns::Column;
using Text = qvSheetColumns::Text;
using Range = qvSheetColumns::Range;
constexpr std::size_t none = qvSheetColumns::none;

constexpr std::int32_t near = 40;  // twips

// Whether its neighbour in the row stands beside it.
bool IsAlone(std::span<const Text> texts, std::size_t at) {
  const auto shares_row = [&](std::size_t other) {
    return other < texts.size() && texts[other].row == texts[at].row;
  };
  return !shares_row(at - 1) && !shares_row(at + 1);
}

// The words that begin below or above those of a text, if nothing else stands between them. Rows of
// what stands beside them may.
std::size_t FindNextWords(std::span<const Text> texts, std::size_t at, std::size_t direction) {
  const Text& text = texts[at];
  if (!text.is_word) return none;
  constexpr std::size_t most_rows = 3;
  std::size_t rows = 0, row = text.row;
  bool is_covered = false;
  for (std::size_t other = at + direction; other < texts.size(); other += direction) {
    const Text& its = texts[other];
    if (its.row != row && (is_covered || ++rows > most_rows)) return none;
    row = its.row;
    if (its.is_word && std::abs(its.left - text.left) <= near) return other;
    is_covered |= its.left < text.right && its.right > text.left;
  }
  return none;
}

// The columns whose middles it covers, or the nearest one.
Range FindCovered(std::span<const Column> columns, const Text& text) {
  const auto is_before = [](const Column& column, std::int32_t x) {
    return column.left + (column.right - column.left) / 2 < x;
  };
  const auto first = std::ranges::partition_point(
      columns, [&](const Column& column) { return is_before(column, text.left); });
  const auto last = std::partition_point(first, columns.end(), [&](const Column& column) {
    return is_before(column, text.right + 1);
  });
  const auto number = [&](auto place) {
    return static_cast<std::uint16_t>(place - columns.begin());
  };
  if (first < last) return {number(first), number(last - 1)};
  const auto nearest = std::ranges::max_element(columns, {}, [&](const Column& column) {
    return std::min(column.right, text.right) - std::max(column.left, text.left);
  });
  return {number(nearest), number(nearest)};
}

// The column of words that have their row for themselves: where they go on with those above them,
// or else lead to those below. `places` are the columns of texts that have others beside them.
std::size_t FindContinued(std::span<const Text> texts, std::size_t at,
                          std::span<const std::size_t> places, std::span<const Range> above) {
  const std::size_t before = FindNextWords(texts, at, SIZE_MAX);
  if (before != none) return above[before].first;
  while (at != none && places[at] == none)
    at = FindNextWords(texts, at, 1);
  return at == none ? none : places[at];
}

std::vector<Range> FindRanges(std::span<const Text> texts, std::span<const std::size_t> places,
                              std::span<const Column> columns) {
  std::vector<Range> ranges;
  for (std::size_t at = 0; at < texts.size(); ++at) {
    Range range = FindCovered(columns, texts[at]);
    const std::size_t place =
        places[at] == none ? FindContinued(texts, at, places, ranges) : places[at];
    if (place != none) range.first = static_cast<std::uint16_t>(place);
    const bool has_next = at + 1 < texts.size() && texts[at + 1].row == texts[at].row;
    const std::size_t end = has_next ? places[at + 1] : columns.size();
    range.last = std::clamp(range.last, range.first, static_cast<std::uint16_t>(end - 1));
    ranges.push_back(range);
  }
  return ranges;
}

// Those that have an edge in common with one of the others.
std::size_t CountAgreeing(std::span<const Column> lines, std::span<const Column> others) {
  std::set<std::int32_t> lefts, rights;
  for (const auto& [left, right] : others) {
    lefts.insert(left);
    rights.insert(right);
  }
  const auto has_near = [](const std::set<std::int32_t>& edges, std::int32_t edge) {
    const auto next = edges.lower_bound(edge - near);
    return next != edges.end() && *next <= edge + near;
  };
  return static_cast<std::size_t>(std::ranges::count_if(lines, [&](const Column& line) {
    return has_near(lefts, line.left) || has_near(rights, line.right);
  }));
}

// Margins are mirrored overleaf when both sides of the paper are printed.
bool AreSameButForMargin(std::span<const Column> columns, std::span<const Column> others) {
  constexpr std::size_t least = 3;  // or they may be alike by chance
  if (columns.size() != others.size() || columns.size() < least) return false;
  const auto agree_after = [&](std::int32_t shift) {
    return std::ranges::equal(columns, others, [=](const Column& a, const Column& b) {
      return std::abs(a.left - b.left - shift) <= near ||
             std::abs(a.right - b.right - shift) <= near;
    });
  };
  return agree_after(columns.front().left - others.front().left) ||
         agree_after(columns.back().right - others.back().right);
}

// The margins of a sheet are wide, and a table that is hardly too wide would take twice as many
// pages. So gaps give way first, then all columns a little.
void FitOnPaper(std::vector<std::int32_t>& widths, const std::vector<std::int32_t>& needed) {
  constexpr std::int32_t paper_width = 9600;
  const std::int32_t width = std::accumulate(widths.begin(), widths.end(), 0);
  const std::int32_t least = std::accumulate(needed.begin(), needed.end(), 0);
  if (width <= paper_width || least > paper_width + paper_width / 10) return;
  for (std::size_t at = 0; at < widths.size(); ++at) {
    widths[at] = least < paper_width ? needed[at] + MulDiv(widths[at] - needed[at],
                                                           paper_width - least, width - least)
                                     : MulDiv(needed[at], paper_width, least);
  }
}

std::uint16_t FindFirstColumn(std::int32_t left, std::size_t count) {
  constexpr std::int32_t usual_width = 480;
  return static_cast<std::uint16_t>(std::min(
      static_cast<std::size_t>(std::max(left, 0) / usual_width), qvWorkbook::most_columns - count));
}

// They meet in the middle of the gap between them, so that all together are as wide as on the page.
qvSheetColumns::Grid MakeGrid(std::span<const Column> columns) {
  constexpr std::int32_t padding = 160;
  std::int32_t start = columns.empty() ? 0 : columns.front().left;
  qvSheetColumns::Grid grid{FindFirstColumn(start, columns.size()), {}, {start}};
  std::vector<std::int32_t> needed;
  for (std::size_t at = 0; at < columns.size(); ++at) {
    const auto& [left, right] = columns[at];
    const std::int32_t next = at + 1 == columns.size() ? right : columns[at + 1].left;
    const std::int32_t end = std::max(start, right + (next - right) / 2);
    grid.edges.push_back(end);
    grid.widths.push_back(end - start);
    needed.push_back(std::min(end - start, (right - left) / 16 * 17 + padding));
    start = end;
  }
  FitOnPaper(grid.widths, needed);
  return grid;
}

}  // namespace

qvSheetColumns::Grid qvMakeSheetGrid(std::int32_t left, std::vector<std::int32_t> widths) {
  const std::vector<std::int32_t> needed = widths;
  FitOnPaper(widths, needed);
  return {FindFirstColumn(left, widths.size()), std::move(widths)};
}

// Of several texts, if there are any.
std::vector<Column> qvSheetColumns::FindLines(std::span<const Text> texts) {
  std::map<std::size_t, std::pair<Column, std::size_t>> lines;
  for (std::size_t at = 0; at < texts.size(); ++at) {
    const Text& text = texts[at];
    if (IsAlone(texts, at)) continue;
    const std::size_t number = text.line == none ? lines.size() + texts.size() : text.line;
    auto& [edges, count] =
        lines.try_emplace(number, Column{text.left, text.right}, 0).first->second;
    edges.left = std::min(edges.left, text.left);
    edges.right = std::max(edges.right, text.right);
    ++count;
  }
  const bool has_long =
      std::ranges::any_of(lines, [](auto& line) { return line.second.second > 1; });
  std::vector<Column> found;
  for (const auto& [number, line] : lines) {
    if (line.second > 1 || !has_long) found.push_back(line.first);
  }
  return found;
}

std::size_t qvSheetColumns::AddTable(std::vector<Text> texts, bool is_below_last) {
  const std::size_t number = tables_.size();
  std::vector<Column> lines = FindLines(texts);
  const std::size_t page = is_below_last && number > 0 ? tables_.back().page : number;
  tables_.push_back({std::move(texts), std::move(lines), page});
  constexpr std::size_t most_looks = 16;
  auto recent = families_ | std::views::reverse | std::views::take(most_looks);
  const auto family =
      std::ranges::find_if(recent, [&](const Family& its) { return GoesOn(tables_.back(), its); });
  if (family == recent.end()) {
    families_.push_back({{number}, number});
    return number;
  }
  family->tables.push_back(number);
  if (!tables_.back().lines.empty()) family->model = number;
  return number;
}

// Half of the columns of the one that has fewer. All tables may begin at the margin.
bool qvSheetColumns::GoesOn(const Table& table, const Family& family) const {
  const std::vector<Column>& before = tables_[family.model].lines;
  const std::size_t fewer = std::min(before.size(), table.lines.size());
  const std::size_t agreeing =
      std::min(CountAgreeing(table.lines, before), CountAgreeing(before, table.lines));
  return 2 * agreeing >= fewer && agreeing >= std::min<std::size_t>(fewer, 2);
}

void qvSheetColumns::Arrange() {
  for (const Family& family : families_)
    Arrange(family.tables);
}

void qvSheetColumns::Arrange(std::span<const std::size_t> family) {
  std::vector<qvTextInRow> in_rows;
  std::size_t rows = 0, lines = 0;
  for (const std::size_t number : family) {
    const std::vector<Text>& texts = tables_[number].texts;
    std::map<std::size_t, std::size_t> line_numbers;
    for (std::size_t at = 0; at < texts.size(); ++at) {
      const Text& text = texts[at];
      if (at > 0 && text.row != texts[at - 1].row) ++rows;
      if (IsAlone(texts, at)) continue;
      const std::size_t line =
          text.line == none ? lines++ : line_numbers.try_emplace(text.line, lines).first->second;
      lines = std::max(lines, line + 1);
      in_rows.push_back({tables_[number].page, rows, text.left, text.right, line, text.is_word});
    }
    ++rows;
  }
  qvSharedColumns shared = qvFindSharedColumns(in_rows, qvWorkbook::most_columns);
  if (shared.columns.size() == qvWorkbook::most_columns && family.size() > 1) {
    Arrange(family.first(family.size() / 2));
    return Arrange(family.subspan(family.size() / 2));
  }
  std::vector<Column>& columns = shared.columns;
  if (columns.empty() && !tables_[family[0]].texts.empty()) {
    const Text& text = tables_[family[0]].texts[0];
    columns.push_back({text.left, text.right});
  }

  auto place = shared.of_texts.begin();
  for (const std::size_t number : family) {
    Table& table = tables_[number];
    table.grid = grids_.size();
    std::vector<std::size_t> places(table.texts.size(), none);
    for (std::size_t at = 0; at < places.size(); ++at) {
      if (!IsAlone(table.texts, at)) places[at] = *place++;
    }
    table.ranges = FindRanges(table.texts, places, columns);
  }
  Grid& grid = grids_.emplace_back(MakeGrid(columns));
  const auto same = std::ranges::find_if(
      columns_of_grids_, [&](const auto& others) { return AreSameButForMargin(columns, others); });
  if (same != columns_of_grids_.end())
    grid.first = grids_[static_cast<std::size_t>(same - columns_of_grids_.begin())].first;
  const std::uint16_t first = grid.first;
  columns_of_grids_.push_back(std::move(columns));
  for (const std::size_t number : family) {
    for (Range& range : tables_[number].ranges) {
      range.first = static_cast<std::uint16_t>(range.first + first);
      range.last = static_cast<std::uint16_t>(range.last + first);
    }
  }
}
