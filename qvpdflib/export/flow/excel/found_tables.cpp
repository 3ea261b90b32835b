// Tables that were found in the texts of pages: their columns, and the lines around their cells.
#include <algorithm>
#include <array>

#include "core/text/written_number.h"
#include "dc/export/export_file.h"
#include "export/flow/excel/excel_dc.h"
#include "export/flow/excel/ruled_cells.h"
#include "export/flow/excel/table_blocks.h"
#include "platform/base.h"
#include "report/text/layout/page_font.h"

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

// A text may hang over the edges of its columns, which then lie where the others leave room.
qvTextSpan SpanColumns(const qvSheetColumns::Grid& grid,
                       const std::pair<std::int32_t, std::int32_t>& sides, std::size_t first,
                       std::size_t last) {
  while (first > 0 && sides.first < grid.edges[first])
    --first;
  while (last + 1 < grid.widths.size() && sides.second > grid.edges[last + 1])
    ++last;
  return {sides.first, sides.second, first, last};
}

qvTextFont FontOf(qvReportDoc& document, const qvCellContent& content) {
  qvTextFont font{&document, content.style.font};
  qvTakePageFont(content.font, nullptr, font);
  return font;
}

}  // namespace

void qvExcelDC::AddFoundTable(qvReportDoc& document, qvFoundTable found) {
  if (book_.sheets.empty()) return;
  const std::vector<std::int32_t>& edges = found.rows.places;
  GoDownTo(edges.front());
  if (next_row_ + edges.size() > qvWorkbook::most_rows) StartSheet();
  doubtful_.StartTable(book_);
  for (std::size_t row = 0; row + 1 < edges.size(); ++row)
    TakeHeight(edges[row + 1] - edges[row], next_row_ + row);

  std::vector<qvSheetColumns::Text> texts;
  for (const qvFoundTable::Cell& cell : found.cells) {
    texts.push_back({cell.row, cell.left, cell.right, cell.column,
                     !qvIsNumberInTable(cell.content.text.GetPlainText().ToWide())});
  }
  for (std::size_t at = qvWorkbook::most_columns; at < texts.size(); ++at) {
    if (texts[at].row == texts[at - qvWorkbook::most_columns].row)
      throw qvExportError("a table has more than the 256 columns of a sheet");
  }
  const std::vector<std::size_t> starts = qvFindTableStarts(texts);
  for (std::size_t number = 0; number < starts.size(); ++number) {
    const bool is_last = number + 1 == starts.size();
    const std::size_t end_row = is_last ? edges.size() - 1 : starts[number + 1];
    const auto of_row = [&](std::size_t row) {
      return std::ranges::lower_bound(texts, row, {}, &qvSheetColumns::Text::row) - texts.begin();
    };
    const auto first = of_row(starts[number]), end = of_row(end_row);
    Part& part = parts_.emplace_back();
    part.sheet = book_.sheets.size() - 1;
    part.table = columns_.AddTable({texts.begin() + first, texts.begin() + end}, number > 0);
    part.first_cell = book_.sheets.back().cells.size();
    part.first_row = next_row_ + starts[number];
    TakeRules(found, starts[number], end_row, part);
    for (auto at = first; at < end; ++at)
      AddFoundCell(document, found.cells[static_cast<std::size_t>(at)], part);
  }
  next_row_ += edges.size() - 1;
}

void qvExcelDC::AddFoundCell(qvReportDoc& document, const qvFoundTable::Cell& from, Part& part) {
  text_ = {};
  TakeWords(from.content.text, FontOf(document, from.content), !from.content.is_single_line);
  const qvTextStyle& style = from.content.style;
  const qvDC::Cell look{.horizontal_alignment = style.horizontal_alignment,
                        .vertical_alignment = style.vertical_alignment,
                        .background = from.background};
  // A word that just fits on the page would be broken, and its end hidden by the next row.
  TableCell cell;
  constexpr std::int32_t padding = 160;
  cell.room_for_words = PartsOf(from.right - from.left + padding) * 5 / 4;
  FillCell(cell, look);
  cell.cell.row = static_cast<std::uint16_t>(next_row_ + from.row);
  qvWorkbook::Sheet& sheet = book_.sheets.back();
  sheet.first_row = std::min(sheet.first_row, cell.cell.row);
  sheet.cells.push_back(cell.cell);
  if (cell.doubt) doubtful_.Add(book_, std::move(*cell.doubt));
  part.least_widths.push_back(cell.least_width);
  part.sides.emplace_back(from.left, from.right);
  const std::size_t end_row =
      std::min(next_row_ + from.row + from.row_span, part.first_row + part.rows.places.size() - 1);
  part.last_rows.push_back(static_cast<std::uint16_t>(end_row - 1));
}

// Those that lie on edges of its rows, or pass them.
void qvExcelDC::TakeRules(const qvFoundTable& found, std::size_t first_row, std::size_t end_row,
                          Part& part) {
  const std::vector<std::int32_t>& edges = found.rows.places;
  part.rows.places.assign(edges.begin() + static_cast<std::ptrdiff_t>(first_row),
                          edges.begin() + static_cast<std::ptrdiff_t>(end_row) + 1);
  // An edge between two parts belongs to the second one.
  const std::size_t last_edge = end_row + 1 == edges.size() ? end_row : end_row - 1;
  for (std::size_t number = 0; number < found.horizontal_rules.size(); ++number) {
    const std::size_t edge = found.rows.of_rules[number];
    if (edge == qvTableEdges::none || edge < first_row || edge > last_edge) continue;
    part.horizontal_rules.push_back(found.horizontal_rules[number]);
    part.rows.of_rules.push_back(edge - first_row);
  }
  constexpr std::size_t most = 5000;  // a drawing has more, and no cells
  if (found.vertical_rules.size() > most) return;
  std::ranges::copy_if(found.vertical_rules, std::back_inserter(part.vertical_rules),
                       [&](const qvTableRule& rule) {
                         return rule.end > edges[first_row] && rule.start < edges[end_row];
                       });
}

void qvExcelDC::ArrangeColumns() {
  columns_.Arrange();
  for (Part& part : parts_)
    ArrangePart(part);
  parts_.clear();
  columns_ = {};
}

void qvExcelDC::ArrangePart(Part& part) {
  qvWorkbook::Sheet& sheet = book_.sheets[part.sheet];
  const qvSheetColumns::Grid& grid = columns_.GetGrid(part.table);
  TakeWidths(grid, sheet);
  const std::span cells = std::span(sheet.cells).subspan(part.first_cell, part.sides.size());
  std::vector<qvWorkbook::MergedArea> wanted;
  std::vector<qvTextSpan> texts;
  for (std::size_t at = 0; at < cells.size(); ++at) {
    const auto [first, last] = columns_.GetRange(part.table, at);
    cells[at].column = first;
    texts.push_back(SpanColumns(grid, part.sides[at], first - grid.first, last - grid.first));
    NeedWidth(part.least_widths[at], first, last, sheet);
    sheet.first_column = std::min(sheet.first_column, first);
    if (last > first || part.last_rows[at] > cells[at].row)
      wanted.push_back({cells[at].row, part.last_rows[at], first, last});
  }
  const std::size_t first_area = sheet.merged_areas.size();
  MergeFreeCells(wanted, cells, sheet);
  if (part.horizontal_rules.empty() && part.vertical_rules.empty()) return;

  std::vector<qvWorkbook::MergedArea> areas(
      sheet.merged_areas.begin() + static_cast<std::ptrdiff_t>(first_area),
      sheet.merged_areas.end());
  for (qvWorkbook::MergedArea& area : areas) {
    for (std::uint16_t* const row : {&area.first_row, &area.last_row})
      *row = static_cast<std::uint16_t>(*row - part.first_row);
    for (std::uint16_t* const column : {&area.first_column, &area.last_column})
      *column = static_cast<std::uint16_t>(*column - grid.first);
  }
  const qvTableEdges columns =
      qvFindTableEdges(grid.edges, texts, part.vertical_rules, part.horizontal_rules);
  for (qvWorkbook::CellLines lines :
       qvFindCellLines(part.rows, columns, part.horizontal_rules, part.vertical_rules, areas)) {
    lines.row = static_cast<std::uint16_t>(lines.row + part.first_row);
    lines.column = static_cast<std::uint16_t>(lines.column + grid.first);
    sheet.first_row = std::min(sheet.first_row, lines.row);
    sheet.first_column = std::min(sheet.first_column, lines.column);
    sheet.lines.push_back(lines);
  }
}
