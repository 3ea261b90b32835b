#include "export/flow/excel/excel_dc.h"

#include <algorithm>

#include "dc/export/export_file.h"
#include "export/flow/drawn_text/drawn_font.h"
#include "export/flow/excel/cell_number.h"
#include "export/flow/excel/compound_file.h"
#include "platform/text.h"
#include "report/text/layout/visual_order.h"

namespace {

std::uint8_t AlignmentOf(const qvDC::Cell& cell) {
  constexpr int wraps = 8;
  const int across = cell.horizontal_alignment, down = cell.vertical_alignment;
  const int horizontal = across == 2 || across == 3 ? across : across == 4 ? 5 : 1;
  const int vertical = down == 1 || down == 2 ? down - 1 : 2;
  return static_cast<std::uint8_t>(horizontal | wraps | vertical << 4);
}

std::uint16_t LinesOf(const qvDC::Cell& cell) {
  if (cell.border_color == qvNoColor) return 0;
  const int line = cell.border_width <= 10 ? 1 : cell.border_width <= 20 ? 2 : 3;
  const auto side = [=](std::int32_t borders, int bit) { return borders & bit ? line : 0; };
  return static_cast<std::uint16_t>(side(cell.vertical_borders, qvDC::Cell::Left) |
                                    side(cell.vertical_borders, qvDC::Cell::Right) << 4 |
                                    side(cell.horizontal_borders, qvDC::Cell::Top) << 8 |
                                    side(cell.horizontal_borders, qvDC::Cell::Bottom) << 12);
}

// Whole points, as spreadsheets offer them.
std::uint16_t HeightOf(std::int32_t size) {
  return static_cast<std::uint16_t>(std::clamp(size / 5'000 + 1, 2, 818) / 2 * 20);
}

// A number that has no room isn't shown at all.
void MakeRoom(qvWorkbook::Sheet& sheet, std::uint16_t column, std::size_t count,
              std::int32_t characters) {
  for (std::size_t at = 0; at < count && characters > 0; ++at)
    characters -= sheet.column_widths[static_cast<std::uint16_t>(column + at)];
  if (characters > 0) sheet.column_widths[column] += characters;
}

char16_t PlainCharacter(char16_t character) {
  switch (character) {
    case u'\u2019':
      return u'\'';
    case u'\u201C':
    case u'\u201D':
      return u'"';
    case u'\u2013':
      return u'-';
    default:
      return character < u' ' ? u' ' : character;
  }
}

}  // namespace

// ---- Pages and tables ----

bool qvExcelDC::EndDocument() {
  if (book_.sheets.empty()) book_.sheets.emplace_back();
  for (qvWorkbook::Sheet& sheet : book_.sheets)
    sheet.DropMargins();
  const std::string records = book_.MakeRecords();
  return qvWriteCompoundFile({{u"Excel1", qvCompoundEntry::Kind::Storage},
                              {u"Document Summary Info"},
                              {u"WorkBook", qvCompoundEntry::Kind::Stream, records}},
                             output_);
}

void qvExcelDC::StartPage(int, int) {
  if (options_.sheet_for_each_page || book_.sheets.empty()) {
    book_.sheets.emplace_back();
    next_row_ = 0;
  }
  page_row_ = next_row_;
}

void qvExcelDC::StartTable(int, int x, int y) {
  table_place_ = {std::max(x, 0), std::max(y, 0)};
  table_.clear();
}

void qvExcelDC::StartRow(int height) {
  table_.push_back({height});
}

void qvExcelDC::EndTable() {
  std::size_t columns = 0;
  for (const TableRow& row : table_)
    columns = std::max(columns, row.cells.size());
  if (columns > qvWorkbook::most_columns)
    throw qvExportError("a table has more than the 256 columns of a sheet");
  if (book_.sheets.empty()) return;

  constexpr std::int32_t usual_column_width = 480;
  const auto first_column = std::min(static_cast<std::size_t>(table_place_.x / usual_column_width),
                                     qvWorkbook::most_columns - columns);
  const auto from_top = static_cast<std::size_t>(table_place_.y / qvWorkbook::usual_row_height);
  next_row_ = std::max(next_row_, page_row_ + from_top);
  covered_until_.assign(columns, 0);
  for (std::size_t index = 0; index < table_.size(); ++index, ++next_row_) {
    if (next_row_ >= qvWorkbook::most_rows) {
      book_.sheets.emplace_back();
      page_row_ = next_row_ = 0;
    }
    PlaceRow(index, first_column);
  }
  table_.clear();
}

// Hosts may have merged anything. An area neither overlaps another one nor hides a value.
bool qvExcelDC::CanMerge(std::size_t row, std::size_t column, std::size_t rows) {
  const std::size_t end = column + table_[row].cells[column].column_span;
  for (std::size_t down = row; down < row + rows; ++down) {
    const std::vector<TableCell>& cells = table_[down].cells;
    for (std::size_t at = column + (down == row); at < std::min(end, cells.size()); ++at) {
      const TableCell& other = cells[at];
      if (covered_until_[at] > row || other.cell.kind != qvWorkbook::Cell::Kind::Empty ||
          other.row_span * other.column_span > 1) {
        return false;
      }
    }
  }
  return end <= covered_until_.size();
}

void qvExcelDC::PlaceRow(std::size_t index, std::size_t first_column) {
  qvWorkbook::Sheet& sheet = book_.sheets.back();
  const auto row = static_cast<std::uint16_t>(next_row_);
  if (table_[index].height != qvWorkbook::usual_row_height)
    sheet.row_heights.emplace_hint(sheet.row_heights.end(), row, table_[index].height);

  const std::vector<TableCell>& cells = table_[index].cells;
  for (std::size_t at = 0; at < cells.size() && (index == 0 || row == 0); ++at) {
    std::int32_t& width = sheet.column_widths[static_cast<std::uint16_t>(first_column + at)];
    width = std::max(width, cells[at].width / 60);
  }
  for (std::size_t at = 0; at < cells.size(); ++at) {
    const auto column = static_cast<std::uint16_t>(first_column + at);
    if (covered_until_[at] > index) continue;
    qvWorkbook::Cell& cell = sheet.cells.emplace_back(cells[at].cell);
    cell.row = row;
    cell.column = column;
    sheet.first_row = std::min(sheet.first_row, row);
    sheet.first_column = std::min(sheet.first_column, column);

    const std::size_t columns = cells[at].column_span;
    const std::size_t rows =
        std::min({cells[at].row_span, table_.size() - index, qvWorkbook::most_rows - row});
    const bool is_merged = rows * columns > 1 && CanMerge(index, at, rows);
    MakeRoom(sheet, column, is_merged ? columns : 1, cells[at].least_width);
    if (!is_merged) continue;
    std::fill_n(covered_until_.begin() + static_cast<std::ptrdiff_t>(at), columns, index + rows);
    sheet.merged_areas.push_back({row, static_cast<std::uint16_t>(row + rows - 1), column,
                                  static_cast<std::uint16_t>(column + columns - 1), cell.format});
  }
}

// ---- Cells ----

void qvExcelDC::StartCell(const Cell& cell) {
  if (!table_.empty()) cell_ = cell;
  text_ = {};
}

void qvExcelDC::TakeValue(qvWorkbook::Cell& cell, qvWorkbook::CellFormat& format) {
  using Kind = qvWorkbook::Cell::Kind;
  if (text_.characters.size() > qvWorkbook::most_characters)
    throw qvExportError("a cell has more than the 32767 characters that a sheet allows");
  if (const auto number = qvReadCellNumber(text_.characters, options_.decimal_separator)) {
    const bool is_small = !number->has_decimals && number->value >= 0 && number->value <= 65535;
    cell.kind = is_small ? Kind::SmallInteger : Kind::Number;
    cell.value = number->value;
    format.number_format = book_.GetNumberFormatIndex(number->format);
  } else if (!text_.runs.empty()) {
    format.font = text_.runs.front().font;
    format.is_from_right = qvIsReadFromRight(text_.characters);
    text_.runs.erase(text_.runs.begin());
    cell.kind = Kind::Text;
    cell.value = static_cast<double>(book_.AddText(text_));
  }
}

void qvExcelDC::EndCell() {
  if (!cell_) return;
  const Cell look = *std::exchange(cell_, std::nullopt);
  qvWorkbook::CellFormat format{.font = last_font_,
                                .alignment = AlignmentOf(look),
                                .lines = LinesOf(look),
                                .background = book_.GetColorIndex(look.background)};
  if (format.lines != 0) format.line_color = book_.GetColorIndex(look.border_color);
  qvWorkbook::Cell cell;
  TakeValue(cell, format);
  cell.format = book_.GetCellFormatIndex(format);
  // Columns count in digits of the usual font, and those of others may be wider.
  const bool is_number = cell.kind > qvWorkbook::Cell::Kind::Text;
  const auto digits = static_cast<std::int32_t>(is_number ? text_.characters.size() : 0);
  table_.back().cells.push_back({cell, look.width, (digits * last_font_height_ + 159) / 160,
                                 static_cast<std::size_t>(look.column_span),
                                 static_cast<std::size_t>(look.row_span)});
}

// ---- Text ----

const qvWorkbook::Font& qvExcelDC::GetParagraphFont(const qvString& key) {
  const auto [known, is_new] = fonts_.try_emplace(key.ToWide());
  const auto record = is_new ? qvParseFontKey(known->first) : std::nullopt;
  if (!record) return known->second;
  constexpr std::int32_t bold_from = 600;
  return known->second = {.name = qvCommonFaceName(record->face_name, State().font.get()),
                          .height = HeightOf(record->size),
                          .character_set = record->character_set,
                          .family = static_cast<std::uint8_t>(qvFamilyOfFont(State().font.get())),
                          .bold = record->weight >= bold_from,
                          .italic = record->italic != 0,
                          .underline = record->underline != 0,
                          .strike_out = record->strike_out != 0};
}

std::uint16_t qvExcelDC::GetFontIndex(const TextFormat& format) {
  using enum TextAttribute;
  qvWorkbook::Font font = *paragraph_font_;
  if (format.Has(Size)) font.height = HeightOf(format.Get(Size));
  font.color = book_.GetColorIndex(static_cast<COLORREF>(format.Get(Colour)) & 0xFFFFFF);
  font.bold |= format.Has(Bold);
  font.italic |= format.Has(Italic);
  font.underline |= format.Has(Underline);
  font.strike_out |= format.Has(StrikeOut);
  last_font_height_ = font.height;
  return book_.GetFontIndex(font);
}

// A title comes after the text, and is no part of the value.
void qvExcelDC::StartParagraph(const Paragraph& paragraph) {
  if (cell_ && text_.characters.empty()) paragraph_font_ = &GetParagraphFont(paragraph.font_key);
}

void qvExcelDC::EndParagraph() {
  paragraph_font_ = nullptr;
}

void qvExcelDC::StartLine(const Line& line) {
  if (!paragraph_font_ || line.text.IsEmpty()) return;
  const std::size_t before = text_.characters.size();
  for (int run = 0; run < std::max(line.text.GetRunCount(), 1); ++run) {
    const int first = run == 0 ? 0 : line.text.GetRun(run).first;
    last_font_ = GetFontIndex(line.text.GetFormatAt(first));
    if (text_.runs.empty() || text_.runs.back().font != last_font_)
      text_.runs.push_back({static_cast<std::uint16_t>(before + first), last_font_});
  }
  std::ranges::transform(line.text.GetPlainText().ToWide(), std::back_inserter(text_.characters),
                         PlainCharacter);
}

// A line that was only wrapped ends with its blank.
void qvExcelDC::EndLine(bool line_break) {
  if (paragraph_font_ && line_break) text_.characters += u'\n';
}
