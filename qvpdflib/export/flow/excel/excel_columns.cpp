// Which columns of a table the sheet needs, and where they get their places.
#include <algorithm>
#include <array>

#include "dc/export/export_file.h"
#include "export/flow/excel/excel_dc.h"
#include "platform/base.h"

namespace {

// As far as nothing else stands there: to the right, then downwards. Both are in the order of their
// rows.
void MergeFreeCells(std::span<const qvWorkbook::MergedArea> wanted,
                    std::span<const qvWorkbook::Cell> cells, qvWorkbook::Sheet& sheet) {
  const auto is_free = [&](int row, int first, int last) {
    const auto in_row = std::ranges::equal_range(cells, row, {}, &qvWorkbook::Cell::row);
    return std::ranges::none_of(in_row, [=](const qvWorkbook::Cell& cell) {
      return cell.kind != qvWorkbook::Cell::Kind::Empty && cell.column >= first &&
             cell.column <= last;
    });
  };
  std::array<int, qvWorkbook::most_columns> covered_until{};  // the first row that is free again
  for (qvWorkbook::MergedArea area : wanted) {
    const int row = area.first_row, first = area.first_column;
    if (covered_until[static_cast<std::size_t>(first)] > row) continue;
    int last = first;
    while (last < area.last_column && covered_until[static_cast<std::size_t>(last + 1)] <= row &&
           is_free(row, last + 1, last + 1)) {
      ++last;
    }
    int last_row = row;
    while (last_row < area.last_row && is_free(last_row + 1, first, last))
      ++last_row;
    if (last_row == row && last == first) continue;
    std::fill(covered_until.begin() + first, covered_until.begin() + last + 1, last_row + 1);
    area.last_row = static_cast<std::uint16_t>(last_row);
    area.last_column = static_cast<std::uint16_t>(last);
    sheet.merged_areas.push_back(area);
  }
}

}  // namespace

// Of the columns of the longest row.
std::vector<std::int32_t> qvExcelDC::FindEdges() const {
  std::vector<std::int32_t> edges{table_place_.x};
  const auto longest =
      std::ranges::max_element(table_, {}, [](const TableRow& row) { return row.cells.size(); });
  if (longest == table_.end()) return edges;
  for (const TableCell& cell : longest->cells)
    edges.push_back(edges.back() + cell.width);
  return edges;
}

// None of a host's table, which gets all of its columns.
std::vector<qvNeededColumns::Text> qvExcelDC::FindTexts() const {
  std::vector<qvNeededColumns::Text> texts;
  for (std::size_t row = 0; row < table_.size() && tables_were_found; ++row) {
    for (std::size_t at = 0; at < table_[row].cells.size(); ++at) {
      const TableCell& cell = table_[row].cells[at];
      if (cell.HasText()) texts.push_back({row, at, cell.row_span, cell.column_span});
    }
  }
  return texts;
}

void qvExcelDC::StartBlock(std::span<const qvNeededColumns::Text> texts) {
  using enum qvSheetColumns::Sharing;
  qvNeededColumns needed = tables_were_found ? qvFindNeededColumns(texts, edges_, table_.size())
                                             : qvNeedAllColumns(edges_);
  if (needed.columns.size() > qvWorkbook::most_columns)
    throw qvExportError("a table has more than the 256 columns of a sheet");
  column_places_ = std::move(needed.places);
  StartPart(columns_.AddTable(std::move(needed.columns), tables_were_found ? WithOthers : Never));
}

void qvExcelDC::StartPart(std::size_t table) {
  const qvWorkbook::Sheet& sheet = book_.sheets.back();
  parts_.push_back(
      {book_.sheets.size() - 1, table, sheet.cells.size(), sheet.merged_areas.size(), next_row_});
}

void qvExcelDC::ArrangeColumns() {
  columns_.Arrange();
  for (auto part = parts_.begin(); part != parts_.end();) {
    qvWorkbook::Sheet& sheet = book_.sheets[part->sheet];
    const std::vector<qvWorkbook::MergedArea> areas = std::exchange(sheet.merged_areas, {});
    for (const std::size_t number = part->sheet; part != parts_.end() && part->sheet == number;) {
      const auto next = part + 1;
      const bool is_last = next == parts_.end() || next->sheet != number;
      const std::size_t end_area = is_last ? areas.size() : next->first_area;
      const std::size_t end_cell = is_last ? sheet.cells.size() : next->first_cell;
      const std::size_t end_row = is_last ? qvWorkbook::most_rows : next->first_row;
      ArrangePart(*part, end_row,
                  std::span(areas).subspan(part->first_area, end_area - part->first_area),
                  std::span(sheet.cells).subspan(part->first_cell, end_cell - part->first_cell));
      part = next;
    }
  }
  parts_.clear();
  columns_ = {};
}

void qvExcelDC::ArrangePart(const Part& part, std::size_t end_row,
                            std::span<const qvWorkbook::MergedArea> areas,
                            std::span<qvWorkbook::Cell> cells) {
  qvWorkbook::Sheet& sheet = book_.sheets[part.sheet];
  std::vector<qvWorkbook::MergedArea> wanted;
  auto area = areas.begin();
  for (qvWorkbook::Cell& cell : cells) {
    const auto [first, last] = columns_.GetRange(part.table, cell.column);
    qvWorkbook::MergedArea covered{cell.row, cell.row, first, last};
    if (area != areas.end() && area->first_row == cell.row && area->first_column == cell.column) {
      covered.last_row = std::min(area->last_row, static_cast<std::uint16_t>(end_row - 1));
      covered.last_column = std::max(last, columns_.GetRange(part.table, area->last_column).last);
      ++area;
    }
    cell.column = first;
    sheet.first_column = std::min(sheet.first_column, first);
    if (covered.last_row > cell.row || covered.last_column > first) wanted.push_back(covered);
  }
  MergeFreeCells(wanted, cells, sheet);

  const qvSheetColumns::Grid& grid = columns_.GetGrid(part.table);
  for (std::size_t at = 0; at < grid.widths.size(); ++at) {
    std::int32_t& width = sheet.column_widths[static_cast<std::uint16_t>(grid.first + at)];
    width = std::max(width, PartsOf(grid.widths[at]));
  }
  // A number that has no room isn't shown at all.
  for (const auto& [columns, least] : part.least_widths) {
    const std::uint16_t first = columns_.GetRange(part.table, columns.first).first;
    const std::uint16_t last = columns_.GetRange(part.table, columns.second).last;
    std::int32_t missing = least;
    for (std::uint16_t column = first; column <= last; ++column)
      missing -= sheet.column_widths[column];
    if (missing > 0) sheet.column_widths[first] += missing;
  }
}
