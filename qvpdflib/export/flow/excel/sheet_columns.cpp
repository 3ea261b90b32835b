#include "export/flow/excel/sheet_columns.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <ranges>
#include <span>

#include "export/flow/excel/workbook.h"
#include "platform/base.h"

namespace {

using Column = qvSheetColumns::Column;
using Range = qvSheetColumns::Range;

constexpr std::int32_t near = 40;  // a step of the sweep that finds tables

std::int32_t SharedWidth(const Column& a, const Column& b) {
  return std::min(a.right, b.right) - std::max(a.left, b.left);
}

std::size_t CountInRows(std::span<const Column> columns) {
  return static_cast<std::size_t>(std::ranges::count(columns, false, &Column::is_lone));
}

// Those that have an edge in common with one of the others.
std::size_t CountAgreeing(std::span<const Column> columns, std::span<const Column> others) {
  const auto agrees = [](const Column& a, const Column& b) {
    return !a.is_lone && !b.is_lone &&
           (std::abs(a.left - b.left) <= near || std::abs(a.right - b.right) <= near);
  };
  return static_cast<std::size_t>(std::ranges::count_if(columns, [&](const Column& column) {
    return std::ranges::any_of(others, [&](const Column& other) { return agrees(column, other); });
  }));
}

// The margins of a sheet are wide, and a table that is hardly too wide would take twice as many
// pages. So gaps give way first, then all columns a little.
void FitOnPaper(std::vector<std::int32_t>& widths, const std::vector<std::int32_t>& needed) {
  constexpr std::int32_t paper_width = 9600;
  const auto sum = [](const std::vector<std::int32_t>& all) {
    return std::accumulate(all.begin(), all.end(), 0);
  };
  const std::int32_t width = sum(widths), least = sum(needed);
  if (width <= paper_width || least > paper_width + paper_width / 10) return;
  for (std::size_t at = 0; at < widths.size(); ++at) {
    widths[at] = least < paper_width ? needed[at] + MulDiv(widths[at] - needed[at],
                                                           paper_width - least, width - least)
                                     : MulDiv(needed[at], paper_width, least);
  }
}

// The columns of several tables as one row of slots.
class SlotRow {
 public:
  std::size_t Size() const { return order_.size(); }

  // The number of the slot for each column that stands in rows.
  std::vector<std::size_t> Take(std::span<const Column> columns) {
    std::vector<std::size_t> taken;
    std::size_t next = 0;
    for (const Column& column : columns) {
      if (column.is_lone) continue;
      const auto nearest = FindNearest(column, next);
      const std::size_t place = nearest ? *nearest : Insert(column, next);
      Widen(place, column);
      taken.push_back(order_[place]);
      next = place + 1;
    }
    return taken;
  }

  void TakeLone(const Column& column) {
    if (!FindNearest(column, 0) && Size() < qvWorkbook::most_columns) Insert(column, 0);
  }

  std::vector<std::size_t> FindPlaces() const {
    std::vector<std::size_t> places(order_.size());
    for (std::size_t place = 0; place < order_.size(); ++place)
      places[order_[place]] = place;
    return places;
  }

  // Of texts that nothing stands beside: all slots whose middles they cover, or the nearest.
  std::pair<std::size_t, std::size_t> FindCovered(const Column& column) const {
    std::optional<std::size_t> first, last;
    for (std::size_t place = 0; place < order_.size(); ++place) {
      const Column& slot = slots_[order_[place]];
      const std::int32_t middle = slot.left + (slot.right - slot.left) / 2;
      if (middle < column.left || middle > column.right) continue;
      first = first.value_or(place);
      last = place;
    }
    if (first != last) return {*first, *last};
    const std::size_t nearest = FindNearest(column, 0).value_or(0);
    return {nearest, nearest};
  }

  std::int32_t GetLeft() const { return order_.empty() ? 0 : slots_[order_.front()].left; }

  // They meet in the middle of the gap between them, so that all together are as wide as on the
  // page.
  std::vector<std::int32_t> GetWidths() const {
    constexpr std::int32_t padding = 160;
    std::vector<std::int32_t> widths, needed;
    std::int32_t start = GetLeft();
    for (std::size_t place = 0; place < order_.size(); ++place) {
      const Column& slot = slots_[order_[place]];
      const bool is_last = place + 1 == order_.size();
      const std::int32_t next = is_last ? slot.right : slots_[order_[place + 1]].left;
      const std::int32_t end = std::max(start, slot.right + (next - slot.right) / 2);
      widths.push_back(end - start);
      needed.push_back(std::min(end - start, (slot.right - slot.left) / 16 * 17 + padding));
      start = end;
    }
    FitOnPaper(widths, needed);
    return widths;
  }

 private:
  // The one that shares most width with it.
  std::optional<std::size_t> FindNearest(const Column& column, std::size_t first) const {
    std::optional<std::size_t> nearest;
    std::int32_t most = near;
    for (std::size_t place = first; place < order_.size(); ++place) {
      const std::int32_t shared = SharedWidth(slots_[order_[place]], column);
      if (shared <= most) continue;
      most = shared;
      nearest = place;
    }
    return nearest;
  }

  std::size_t Insert(const Column& column, std::size_t first) {
    std::size_t place = first;
    while (place < order_.size() && slots_[order_[place]].left <= column.left)
      ++place;
    order_.insert(order_.begin() + static_cast<std::ptrdiff_t>(place), slots_.size());
    slots_.push_back(column);
    return place;
  }

  // As far as its neighbours.
  void Widen(std::size_t place, const Column& column) {
    Column& slot = slots_[order_[place]];
    const std::int32_t least = place > 0 ? slots_[order_[place - 1]].right : INT32_MIN;
    const std::int32_t most =
        place + 1 < order_.size() ? slots_[order_[place + 1]].left : INT32_MAX;
    slot.left = std::min(slot.left, std::max(column.left, least));
    slot.right = std::max(slot.right, std::min(column.right, most));
  }

  std::vector<Column> slots_;
  std::vector<std::size_t> order_;  // of the slots, from left to right
};

}  // namespace

std::size_t qvSheetColumns::AddTable(std::vector<Column> columns, Sharing sharing) {
  const std::size_t number = tables_.size();
  tables_.push_back({std::move(columns), {}});
  constexpr std::size_t most_looks = 16;
  auto recent = families_ | std::views::reverse | std::views::take(most_looks);
  const auto family = std::ranges::find_if(recent, [&](const Family& its) {
    return sharing == Sharing::WithOthers && its.sharing == sharing && GoesOn(tables_.back(), its);
  });
  if (family == recent.end()) {
    families_.push_back({{number}, number, sharing});
    return number;
  }
  family->tables.push_back(number);
  if (CountInRows(tables_.back().columns) > 0) family->model = number;
  return number;
}

// Half of the columns of the one that has fewer. All tables may begin at the margin.
bool qvSheetColumns::GoesOn(const Table& table, const Family& family) const {
  const std::vector<Column>& before = tables_[family.model].columns;
  const std::size_t fewer = std::min(CountInRows(before), CountInRows(table.columns));
  const std::size_t agreeing =
      std::min(CountAgreeing(table.columns, before), CountAgreeing(before, table.columns));
  return 2 * agreeing >= fewer && agreeing >= std::min<std::size_t>(fewer, 2);
}

void qvSheetColumns::Arrange() {
  for (const Family& family : families_)
    Arrange(family.tables);
}

// Who has most columns knows best where they lie, and long lines only lie on them.
void qvSheetColumns::Arrange(std::span<const std::size_t> family) {
  std::vector<std::size_t> order(family.begin(), family.end());
  std::ranges::stable_sort(order, std::ranges::greater(),
                           [&](std::size_t table) { return CountInRows(tables_[table].columns); });
  SlotRow slots;
  std::vector<std::vector<std::size_t>> taken;
  std::vector<Column> lone;
  for (const std::size_t table : order) {
    const std::vector<Column>& columns = tables_[table].columns;
    taken.push_back(slots.Take(columns));
    std::ranges::copy_if(columns, std::back_inserter(lone), &Column::is_lone);
  }
  if (slots.Size() > qvWorkbook::most_columns && family.size() > 1) {
    Arrange(family.first(family.size() / 2));
    return Arrange(family.subspan(family.size() / 2));
  }
  std::ranges::stable_sort(lone, std::ranges::greater(),
                           [](const Column& column) { return column.right - column.left; });
  for (const Column& column : lone)
    slots.TakeLone(column);

  const std::vector<std::size_t> places = slots.FindPlaces();
  for (std::size_t number = 0; number < order.size(); ++number) {
    Table& table = tables_[order[number]];
    table.grid = grids_.size();
    auto slot = taken[number].begin();
    std::size_t free = 0;  // behind those before it
    for (const Column& column : table.columns) {
      auto [first, last] = slots.FindCovered(column);
      if (!column.is_lone) {
        // Text beside a table, or above it in columns of its own, lies on several of them.
        constexpr std::size_t several = 3;
        const std::size_t own = places[*slot++];
        const std::size_t end = slot != taken[number].end() ? places[*slot] : slots.Size();
        const bool is_wide = last - first + 1 >= several;
        first = is_wide ? std::clamp(first, free, own) : own;
        last = is_wide ? std::clamp(last, own, end - 1) : own;
        free = last + 1;
      }
      table.ranges.push_back({static_cast<std::uint16_t>(first), static_cast<std::uint16_t>(last)});
    }
  }
  constexpr std::int32_t usual_width = 480;
  const std::size_t first = static_cast<std::size_t>(std::max(slots.GetLeft(), 0) / usual_width);
  grids_.push_back(
      {static_cast<std::uint16_t>(std::min(first, qvWorkbook::most_columns - slots.Size())),
       slots.GetWidths()});
}

qvSheetColumns::Range qvSheetColumns::GetRange(std::size_t table, std::size_t column) const {
  const auto [first, last] = tables_[table].ranges[column];
  const std::uint16_t start = GetGrid(table).first;
  return {static_cast<std::uint16_t>(start + first), static_cast<std::uint16_t>(start + last)};
}
