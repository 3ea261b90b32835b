#include "export/flow/excel/workbook.h"

#include <algorithm>
#include <utility>

#include "imaging/color/channels.h"
#include "report/text/layout/visual_order.h"

void qvWorkbook::Sheet::DropMargins() {
  std::erase_if(
      cells, [&](const Cell& cell) { return cell.row < first_row || cell.column < first_column; });
  const auto move = [](std::uint16_t& place, std::uint16_t first) {
    place = static_cast<std::uint16_t>(std::max(place, first) - first);
  };
  const auto move_all = [](std::map<std::uint16_t, std::int32_t>& sizes, std::uint16_t first) {
    std::map<std::uint16_t, std::int32_t> moved;
    for (auto size = sizes.lower_bound(first); size != sizes.end(); ++size)
      moved.emplace_hint(moved.end(), static_cast<std::uint16_t>(size->first - first),
                         size->second);
    sizes = std::move(moved);
  };
  for (Cell& cell : cells) {
    move(cell.row, first_row);
    move(cell.column, first_column);
  }
  std::erase_if(lines, [&](const CellLines& its) {
    return its.row < first_row || its.column < first_column;
  });
  for (CellLines& its : lines) {
    move(its.row, first_row);
    move(its.column, first_column);
  }
  for (MergedArea& area : merged_areas) {
    move(area.first_row, first_row);
    move(area.last_row, first_row);
    move(area.first_column, first_column);
    move(area.last_column, first_column);
  }
  move_all(row_heights, first_row);
  move_all(column_widths, first_column);
  first_row = first_column = 0;
}

namespace {

auto PlaceOf(const auto& cell) {
  return std::pair(cell.row, cell.column);
}

}  // namespace

// In addition to those that cells have. Some places have had no cell yet.
void qvWorkbook::DrawLines(Sheet& sheet) {
  const std::size_t count = sheet.cells.size();
  for (const CellLines& its : sheet.lines) {
    const std::span cells = std::span(sheet.cells).first(count);
    const auto found = std::ranges::lower_bound(cells, PlaceOf(its), {}, PlaceOf<Cell>);
    const bool is_new = found == cells.end() || PlaceOf(*found) != PlaceOf(its);
    Cell& cell = is_new ? sheet.cells.emplace_back(its.row, its.column) : *found;
    CellFormat format =
        is_new ? CellFormat() : *cell_formats_.All()[cell.format - first_cell_format];
    format.lines |= its.lines;
    format.line_color = GetColorIndex(its.color);
    cell.format = GetCellFormatIndex(format);
  }
  sheet.lines.clear();
  std::ranges::stable_sort(sheet.cells, {}, PlaceOf<Cell>);
}

void qvWorkbook::SettleCells(Sheet& sheet) {
  std::ranges::stable_sort(sheet.cells, {}, PlaceOf<Cell>);
  DrawLines(sheet);
  // A merged area looks like its first cell.
  const std::size_t count = sheet.cells.size();
  for (const auto& [first_row, last_row, first_column, last_column] : sheet.merged_areas) {
    const auto first = std::ranges::lower_bound(
        std::span(sheet.cells).first(count), std::pair(first_row, first_column), {}, PlaceOf<Cell>);
    const std::uint16_t format = first->format;
    for (int row = first_row; row <= last_row; ++row) {
      for (int column = first_column; column <= last_column; ++column) {
        sheet.cells.push_back(
            {static_cast<std::uint16_t>(row), static_cast<std::uint16_t>(column), format});
      }
    }
  }
  std::ranges::stable_sort(sheet.cells, {}, PlaceOf<Cell>);
  const auto others = std::ranges::unique(sheet.cells, {}, PlaceOf<Cell>);
  sheet.cells.erase(others.begin(), others.end());
}

qvWorkbook::qvWorkbook() {
  colors_.NumberOf(0);
  fonts_.NumberOf({});
}

std::uint8_t qvWorkbook::GetColorIndex(COLORREF color) {
  if (color == qvNoColor) return no_color;
  color &= 0xFFFFFF;
  std::size_t number = colors_.NumberOf(color, palette_size);
  if (number == colors_.no_room) {
    const auto& all = colors_.All();
    const auto nearest = std::ranges::min_element(
        all, {}, [=](const COLORREF* other) { return qvColorDistance(*other, color); });
    number = static_cast<std::size_t>(nearest - all.begin());
  }
  return static_cast<std::uint8_t>(first_color + number);
}

// The first font stands in the file four times, and there is no index 4.
std::uint16_t qvWorkbook::GetFontIndex(const Font& font) {
  constexpr std::size_t most = 500;
  const std::size_t number = fonts_.NumberOf(font, most);
  return number == 0 || number == fonts_.no_room ? 0 : static_cast<std::uint16_t>(number + 4);
}

std::uint16_t qvWorkbook::GetNumberFormatIndex(const std::u16string& format) {
  constexpr std::u16string_view built_in[] = {u"", u"0", u"0.00", u"#,##0", u"#,##0.00"};
  if (const auto known = std::ranges::find(built_in, format); known != std::end(built_in))
    return static_cast<std::uint16_t>(known - built_in);
  constexpr std::size_t most = 200;
  const std::size_t number = number_formats_.NumberOf(format, most);
  return number == number_formats_.no_room
             ? 0
             : static_cast<std::uint16_t>(first_number_format + number);
}

std::uint16_t qvWorkbook::GetCellFormatIndex(const CellFormat& format) {
  // The rest of the 4000 is for the plain ones, of which there is one for each format of numbers.
  constexpr std::size_t most = 3750;
  std::size_t number = cell_formats_.NumberOf(format, most);
  if (number == cell_formats_.no_room)
    number = cell_formats_.NumberOf({.number_format = format.number_format});
  return static_cast<std::uint16_t>(first_cell_format + number);
}

bool qvWorkbook::CutOff(Text& text) {
  if (text.characters.size() <= most_characters) return false;
  const char16_t last = text.characters[most_characters - 1];
  const bool parts_pair = last >= 0xD800 && last < 0xDC00;
  text.characters.resize(most_characters - parts_pair);
  std::erase_if(text.runs, [&](const Text::Run& run) {
    return run.start > 0 && run.start >= text.characters.size();
  });
  return true;
}

void qvWorkbook::SetText(Cell& cell, Text text, CellFormat format) {
  format.font = text.runs.front().font;
  format.is_from_right = qvIsReadFromRight(text.characters);
  text.runs.erase(text.runs.begin());
  cell.format = GetCellFormatIndex(format);
  cell.kind = Cell::Kind::Text;
  cell.value = static_cast<double>(texts_.NumberOf(text));
  ++text_cell_count_;
}

const std::u16string& qvWorkbook::GetText(const Cell& cell) const {
  return texts_.All()[static_cast<std::size_t>(cell.value)]->characters;
}
