// Merged ranges of cells. The first cell of a range says how far it goes, the others point to it.
#include <algorithm>

#include "report/tables/table_grid.h"

// Both ends belong to the range.
bool qvCellRange::Contains(qvCellPosition position) const {
  return position.row >= first.row && position.row <= last.row && position.column >= first.column &&
         position.column <= last.column;
}

qvCellRange qvCellRange::United(const qvCellRange& other) const {
  return {{std::min(first.row, other.first.row), std::min(first.column, other.first.column)},
          {std::max(last.row, other.last.row), std::max(last.column, other.last.column)}};
}

// Leads from any cell to the first one of its range, whose spans decide. Where the marks don't fit
// together, the cell counts as standing alone, so callers get a range that holds the position they
// asked for.
qvCellRange qvTableGrid::GetMergedRange(qvCellPosition position) const {
  const qvCellRange alone{position, position};
  const qvReportCell* const cell = GetCell(position.row, position.column);
  if (!cell || cell->merge_.option == 0) return alone;
  const qvCellPosition first =
      cell->merge_.option & qvCellMerge::Main
          ? position
          : qvCellPosition{static_cast<std::size_t>(cell->merge_.main_row),
                           static_cast<std::size_t>(cell->merge_.main_column)};
  const qvReportCell* const main = GetCell(first.row, first.column);
  if (!main || !(main->merge_.option & qvCellMerge::Main)) return alone;
  const auto last = [](std::size_t from, std::int32_t span, std::size_t count) {
    // A span is cut at the edge of the table: from 3 with a span of 4 among 5 lines gives min(7,
    // 5) - 1 = 4. Spans below 1 count as 1.
    return std::min(from + static_cast<std::size_t>(std::max(span, 1)), count) - 1;
  };
  const qvCellRange range{
      first,
      {last(first.row, main->merge_.rows, rows_.size()),
       last(first.column, main->merge_.columns, rows_[first.row]->cells_.size())}};
  // The first cell may no longer reach as far as a cell that still points to it.
  return range.Contains(position) ? range : alone;
}

qvReportCell* qvTableGrid::GetMergedCellOwner(qvReportCell& cell) const {
  const auto position = cell.merge_.option != 0 ? GetCellPosition(cell) : std::nullopt;
  if (!position) return &cell;
  const qvCellPosition first = GetMergedRange(*position).first;
  return GetCell(first.row, first.column);
}

void qvTableGrid::Merge(const qvCellRange& range) {
  if (range.first == range.last) return;
  const qvRectF rect = ToPage(GetCellRangeRect(range));
  ForEachCell(range, [&](qvReportCell& cell, qvCellPosition at) {
    using enum qvCellMerge::Option;
    // In a range of two by two the first cell gets Left, Top and Main, the last one Right and
    // Bottom. The middle of three by three touches no edge and gets Inside, because 0 means not
    // merged.
    const int option = (at.column == range.first.column ? Left : 0) |
                       (at.column == range.last.column ? Right : 0) |
                       (at.row == range.first.row ? Top : 0) |
                       (at.row == range.last.row ? Bottom : 0) | (at == range.first ? Main : 0);
    cell.merge_ = {static_cast<std::int32_t>(range.first.column),
                   static_cast<std::int32_t>(range.first.row),
                   static_cast<std::int32_t>(range.last.column - range.first.column + 1),
                   static_cast<std::int32_t>(range.last.row - range.first.row + 1),
                   option != 0 ? option : qvCellMerge::Inside};
    // Each cell gets the rectangle of the whole range, which is therefore measured before the
    // loop.
    cell.SetBoundRect(rect);
  });
}

// Widens the range until it cuts through no other merged one, then merges it. Nothing is recorded
// or changed before it is known that all its cells exist.
bool qvTableGrid::MergeCells(qvCellRange range) {
  const auto exists = [&] {
    for (std::size_t row = range.first.row; row <= range.last.row; ++row) {
      if (!GetCell(row, range.last.column)) return false;
    }
    // Refuses a range whose last cell lies before its first, for which the loop above may not run
    // at all.
    return range.Contains(range.last);
  };
  // Each round may reach further ranges: 0,0 to 1,1 grows to 1,2 if 1,1 and 1,2 are merged, and
  // the next round looks at the new column, too. It ends when a round adds nothing.
  for (qvCellRange before = everything; before != range;) {
    if (!exists()) return false;
    before = range;
    ForEachCell(before, [&](qvReportCell&, qvCellPosition at) {
      range = range.United(GetMergedRange(at));
    });
  }
  if (range.first == range.last) return false;
  RecordLayout();
  ForEachCell(range, [&](qvReportCell& cell, qvCellPosition at) {
    if (at != range.first) cell.qvPDFObject::SetSelected(false);
  });
  Merge(range);
  Show();
  return true;
}

// Dissolves each merged range that the given one touches, also where it reaches beyond.
bool qvTableGrid::SplitCells(const qvCellRange& range) {
  qvCellRange touched = range;
  bool has_merged = false;
  ForEachCell(range, [&](qvReportCell& cell, qvCellPosition at) {
    has_merged |= cell.merge_.option != 0;
    touched = touched.United(GetMergedRange(at));
  });
  if (!has_merged) return false;
  std::vector<qvReportCell*> cells;
  ForEachCell(touched, [&](qvReportCell& cell, qvCellPosition at) {
    const auto [first, last] = GetMergedRange(at);
    // The united rectangle can hold ranges that the given one doesn't touch; these stay merged.
    if (first.row <= range.last.row && last.row >= range.first.row &&
        first.column <= range.last.column && last.column >= range.first.column) {
      cells.push_back(&cell);
    }
  });
  const Step step(*this);
  // Only now, since a range is read from the marks of its first cell; clearing that one early
  // would make the others count as alone.
  for (qvReportCell* const cell : cells)
    cell->merge_ = {};
  return true;
}

// ---- While rows and columns come and go ----

std::vector<qvCellRange> qvTableGrid::TakeMerges() {
  // Only ranges all of whose cells agree, so that no two of them overlap.
  std::vector<qvCellRange> ranges;
  ForEachCell(everything, [&](qvReportCell& cell, qvCellPosition at) {
    if (!(cell.merge_.option & qvCellMerge::Main)) return;
    const qvCellRange range = GetMergedRange(at);
    for (std::size_t row = at.row; row <= range.last.row; ++row) {
      for (std::size_t column = at.column; column <= range.last.column; ++column) {
        // Leaves the whole range out, not just this cell.
        if (GetMergedRange({row, column}) != range) return;
      }
    }
    ranges.push_back(range);
  });
  // All marks go, so that lines can come and go without leaving wrong numbers; the caller merges
  // the returned ranges again.
  ForEachCell(everything, [](qvReportCell& cell, qvCellPosition) { cell.merge_ = {}; });
  return ranges;
}

void qvTableGrid::MergeAfterInsert(std::span<qvCellRange> ranges, Axis axis, std::size_t index) {
  for (qvCellRange& range : ranges) {
    if (range.first.*axis >= index) ++(range.first.*axis);
    if (range.last.*axis >= index) ++(range.last.*axis);
    Merge(range);
  }
}

void qvTableGrid::MergeAfterDelete(std::span<qvCellRange> ranges, Axis axis, std::size_t index) {
  for (qvCellRange& range : ranges) {
    // Nothing is left of a range that lay in the deleted line alone; its last would fall below its
    // first, and at 0 wrap around.
    if (range.first.*axis == index && range.last.*axis == index) continue;
    if (range.first.*axis > index) --(range.first.*axis);
    if (range.last.*axis >= index) --(range.last.*axis);
    Merge(range);
  }
}
