// Tables. Their cells say backgrounds and borders themselves; what they draw for those is left out.
#include <algorithm>

#include "export/flow/html/classic/html_dc.h"
#include "platform/units.h"

namespace html {
namespace {

// Every side in the mask gets its own CSS border, so a cell can have, say, only top and left
// lines. A border color of qvNoColor suppresses all four.
void WriteCellBorders(Markup& markup, const qvDC::Cell& cell) {
  using Cell = qvDC::Cell;
  const std::pair<std::string_view, std::int32_t> sides[] = {
      {"top", cell.horizontal_borders & Cell::Top},
      {"bottom", cell.horizontal_borders & Cell::Bottom},
      {"left", cell.vertical_borders & Cell::Left},
      {"right", cell.vertical_borders & Cell::Right}};
  for (const auto& [side, is_drawn] : sides) {
    if (!is_drawn || cell.border_color == qvNoColor) continue;
    // A width of 0 still gives a line of 1pt, as the side's bit has already asked for one.
    markup << "border-" << side << ":" << std::max(cell.border_width, 1) << "pt solid #"
           << ColorToHex(cell.border_color) << ";";
  }
}

}  // namespace

// Opens a SPAN around the TABLE, and EndTable closes both. While table_ is set, StartParagraph
// accepts every paragraph as flowing.
void qvHtmlDC::StartTable(int border_width, int x, int y) {
  FlushText();
  WriteSpan(GetMatrixToPaper().Apply({static_cast<float>(x), static_cast<float>(y)}), PictureLevel,
            "background-color:#ffffff;width:max-content;");
  markup_ << "<TABLE BORDER=" << border_width << " >\r\n";
  table_ = OpenTable();
}

void qvHtmlDC::EndTable() {
  markup_ << "</TABLE>\r\n</SPAN>\r\n";
  table_.reset();
}

void qvHtmlDC::StartRow(int) {
  if (table_) markup_ << "<TR>";
}

void qvHtmlDC::EndRow() {
  if (!table_) return;
  markup_ << "</TR>\r\n";
  table_->column = 0;
  // A cell with a row span of 3 sets its columns to 3. The ends of rows bring that to 2, 1 and 0,
  // so the two rows below skip those columns and the third is free again.
  for (std::int32_t& rows : table_->covered_rows)
    rows = std::max(rows - 1, 0);
}

// Expects a call for every grid column, covered ones too, since the column advances by one
// whatever the span. With a column span of 2 at column 0, the call for column 1 finds it covered
// and writes nothing.
void qvHtmlDC::StartCell(const Cell& cell) {
  if (!table_) return;
  std::vector<std::int32_t>& covered = table_->covered_rows;
  const std::size_t column = table_->column++;
  const std::size_t end = column + static_cast<std::size_t>(std::max(cell.column_span, 1));
  covered.resize(std::max(covered.size(), end));
  table_->is_in_cell = covered[column] == 0;
  if (!table_->is_in_cell) return;
  std::fill(covered.begin() + column, covered.begin() + end, cell.row_span);

  // The cast cuts off fractions: 250 twips are 12.5pt and become 12.
  const auto whole_points = [&](std::int32_t twips) {
    return static_cast<std::int64_t>(qvTwipsToPoints(twips * page_unit));
  };
  constexpr std::string_view levels[] = {"top", "middle", "bottom"};
  markup_ << "<TD style=\"width:" << whole_points(cell.width)
          << "pt;height:" << whole_points(cell.height) << "pt;";
  WriteCellBorders(markup_, cell);
  markup_ << "\" VALIGN=" << levels[std::clamp(cell.vertical_alignment, 1, 3) - 1];
  if (cell.column_span > 1) markup_ << " COLSPAN=" << cell.column_span;
  if (cell.row_span > 1) markup_ << " ROWSPAN=" << cell.row_span;
  if (cell.background != qvNoColor) markup_ << "  BGCOLOR=#" << ColorToHex(cell.background);
  markup_ << " BORDERCOLOR=#" << ColorToHex(cell.border_color)
          << " BORDERWIDTH=" << cell.border_width << " >";
}

void qvHtmlDC::EndCell() {
  // The flag is cleared as it is read, so a covered cell, which had no opening TD, gets no closing
  // one.
  if (table_ && std::exchange(table_->is_in_cell, false)) markup_ << "</TD>\r\n";
}

}  // namespace html
