#include "export/flow/excel/excel_dc.h"

#include <algorithm>

#include "dc/export/export_file.h"
#include "export/flow/drawn_text/drawn_font.h"
#include "export/flow/excel/cell_number.h"
#include "export/flow/excel/compound_file.h"
#include "fonts/glyph_text.h"
#include "platform/base.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/text/layout/text_parts.h"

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
  return static_cast<std::uint16_t>(qvPointsToTwips(std::clamp(size / 5'000 + 1, 2, 818) / 2));
}

// Of a number. Columns count in digits of the usual font; those of others may be wider.
std::int32_t WidthOf(std::u16string_view number, std::int32_t font_height) {
  constexpr std::int32_t usual_height = 180, margins = 192;
  const auto digits = static_cast<std::int32_t>(std::ranges::count_if(number, qvIsAsciiDigit));
  const std::int32_t halves = static_cast<std::int32_t>(number.size()) + digits;
  return MulDiv(halves * qvWorkbook::parts_of_character / 2, font_height, usual_height) + margins;
}

// Of the longest word, in a face like that of the page.
std::int32_t WidthOfWord(std::u16string_view text, std::int32_t font_height) {
  constexpr std::int32_t usual_height = 200, margins = 192, letter = 4, capital = 5;
  std::int32_t longest = 0, word = 0;
  for (const char16_t character : text) {
    const bool is_capital = character >= u'A' && character <= u'Z';
    word = character <= u' ' ? 0 : word + (is_capital ? capital : letter);
    longest = std::max(longest, word);
  }
  return MulDiv(longest * qvWorkbook::parts_of_character / letter, font_height, usual_height) +
         margins;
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
  ArrangeColumns();
  doubtful_.Settle(book_);
  for (qvWorkbook::Sheet& sheet : book_.sheets) {
    sheet.DropMargins();
    book_.SettleCells(sheet);
  }
  const std::string records = book_.MakeRecords();
  return qvWriteCompoundFile({{u"Excel1", qvCompoundEntry::Kind::Storage},
                              {u"Document Summary Info"},
                              {u"Workbook", qvCompoundEntry::Kind::Stream, records}},
                             output_);
}

void qvExcelDC::StartPage(int, int) {
  if (options_.sheet_for_each_page || book_.sheets.empty()) {
    ArrangeColumns();
    StartSheet();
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
  if (book_.sheets.empty()) return;
  doubtful_.StartTable(book_);
  std::vector<std::int32_t> widths;
  const auto longest =
      std::ranges::max_element(table_, {}, [](const TableRow& row) { return row.cells.size(); });
  if (longest != table_.end())
    std::ranges::transform(longest->cells, std::back_inserter(widths), &TableCell::width);
  if (widths.size() > qvWorkbook::most_columns)
    throw qvExportError("a table has more than the 256 columns of a sheet");
  const qvSheetColumns::Grid columns = qvMakeSheetGrid(table_place_.x, std::move(widths));

  GoDownTo(table_place_.y);
  covered_until_.assign(columns.widths.size(), 0);
  for (std::size_t index = 0; index < table_.size(); ++index, ++next_row_) {
    if (next_row_ >= qvWorkbook::most_rows) StartSheet();
    if (index == 0 || next_row_ == 0) TakeWidths(columns, book_.sheets.back());
    PlaceRow(index, columns.first);
  }
  table_.clear();
}

void qvExcelDC::StartSheet() {
  book_.sheets.emplace_back();
  page_row_ = next_row_ = 0;
}

// About where it is on the page, but below what is there.
void qvExcelDC::GoDownTo(std::int32_t y) {
  const std::int32_t rows = std::max(y, 0) / qvWorkbook::usual_row_height;
  next_row_ = std::max(next_row_, page_row_ + static_cast<std::size_t>(rows));
}

void qvExcelDC::TakeHeight(std::int32_t height, std::size_t row) {
  auto& heights = book_.sheets.back().row_heights;
  if (height != qvWorkbook::usual_row_height)
    heights.emplace_hint(heights.end(), static_cast<std::uint16_t>(row), height);
}

void qvExcelDC::TakeWidths(const qvSheetColumns::Grid& columns, qvWorkbook::Sheet& sheet) {
  for (std::size_t at = 0; at < columns.widths.size(); ++at) {
    std::int32_t& width = sheet.column_widths[static_cast<std::uint16_t>(columns.first + at)];
    width = std::max(width, PartsOf(columns.widths[at]));
  }
}

// A number that has no room isn't shown at all.
void qvExcelDC::NeedWidth(std::int32_t least, std::uint16_t first, std::uint16_t last,
                          qvWorkbook::Sheet& sheet) {
  std::int32_t missing = least;
  for (std::uint16_t column = first; column <= last; ++column)
    missing -= sheet.column_widths[column];
  if (missing > 0) sheet.column_widths[first] += missing;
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
  TakeHeight(table_[index].height, next_row_);

  std::vector<TableCell>& cells = table_[index].cells;
  for (std::size_t at = 0; at < cells.size(); ++at) {
    if (covered_until_[at] > index) continue;
    qvWorkbook::Cell& cell = sheet.cells.emplace_back(cells[at].cell);
    cell.row = row;
    cell.column = static_cast<std::uint16_t>(first_column + at);
    sheet.first_row = std::min(sheet.first_row, row);
    sheet.first_column = std::min(sheet.first_column, cell.column);
    if (cells[at].doubt) doubtful_.Add(book_, std::move(*cells[at].doubt));

    std::size_t columns = cells[at].column_span;
    const std::size_t rows =
        std::min({cells[at].row_span, table_.size() - index, qvWorkbook::most_rows - row});
    const bool is_merged = rows * columns > 1 && CanMerge(index, at, rows);
    if (!is_merged) columns = 1;
    const auto last = static_cast<std::uint16_t>(cell.column + columns - 1);
    NeedWidth(cells[at].least_width, cell.column, last, sheet);
    if (!is_merged) continue;
    std::fill_n(covered_until_.begin() + static_cast<std::ptrdiff_t>(at), columns, index + rows);
    sheet.merged_areas.push_back(
        {row, static_cast<std::uint16_t>(row + rows - 1), cell.column, last});
  }
}

// ---- Cells ----

void qvExcelDC::StartCell(const Cell& cell) {
  if (!table_.empty()) cell_ = cell;
  text_ = {};
}

void qvExcelDC::TakeNumber(const qvCellNumber& number, qvWorkbook::CellFormat format,
                           TableCell& cell) {
  using Kind = qvWorkbook::Cell::Kind;
  const bool is_small = !number.has_decimals && number.value >= 0 && number.value <= 65535;
  format.number_format = book_.GetNumberFormatIndex(number.format);
  cell.cell.format = book_.GetCellFormatIndex(format);
  cell.cell.kind = is_small ? Kind::SmallInteger : Kind::Number;
  cell.cell.value = number.value;
  cell.least_width = WidthOf(text_.characters, last_font_height_);
}

void qvExcelDC::TakeText(const qvWorkbook::CellFormat& format, TableCell& cell) {
  cell.least_width =
      std::min(WidthOfWord(text_.characters, last_font_height_), cell.room_for_words);
  book_.SetText(cell.cell, std::move(text_), format);
}

void qvExcelDC::EndCell() {
  if (!cell_) return;
  const Cell look = *std::exchange(cell_, std::nullopt);
  TableCell& cell = table_.back().cells.emplace_back();
  cell.width = look.width;
  cell.column_span = static_cast<std::size_t>(look.column_span);
  cell.row_span = static_cast<std::size_t>(look.row_span);
  FillCell(cell, look);
}

void qvExcelDC::FillCell(TableCell& cell, const Cell& look) {
  cut_texts_ += qvWorkbook::CutOff(text_);
  qvWorkbook::CellFormat format{.font = last_font_,
                                .alignment = AlignmentOf(look),
                                .lines = LinesOf(look),
                                .background = book_.GetColorIndex(look.background)};
  if (format.lines != 0) format.line_color = book_.GetColorIndex(look.border_color);
  const auto number = qvReadCellNumber(text_.characters, options_.decimal_separator);
  cell.doubt = doubtful_.Read(text_, format, number);
  if (number) {
    TakeNumber(*number, format, cell);
  } else if (!text_.runs.empty()) {
    TakeText(format, cell);
  } else {
    cell.cell.format = book_.GetCellFormatIndex(format);
  }
}

// ---- Text ----

const qvWorkbook::Font& qvExcelDC::GetCellFont(const qvTextFont& text_font) {
  const std::u16string key = text_font.GetKey().ToWide();
  const auto [known, is_new] = fonts_.try_emplace(key);
  if (!is_new) return known->second;
  const qvRef<qvPDFFont> font = qvMakeTextParts({}, {}, text_font).front().font;
  const auto record = qvParseFontKey(key);
  if (!record) return known->second;
  constexpr std::int32_t bold_from = 600;
  return known->second = {.name = qvCommonFaceName(record->face_name, font.get()),
                          .height = HeightOf(record->size),
                          .character_set = record->character_set,
                          .family = static_cast<std::uint8_t>(qvFamilyOfFont(font.get())),
                          .bold = record->weight >= bold_from,
                          .italic = record->italic != 0,
                          .underline = record->underline != 0,
                          .strike_out = record->strike_out != 0};
}

std::uint16_t qvExcelDC::GetFontIndex(qvWorkbook::Font font, const TextFormat& format) {
  using enum TextAttribute;
  if (format.Has(Size)) font.height = HeightOf(format.Get(Size));
  font.color = book_.GetColorIndex(static_cast<COLORREF>(format.Get(Colour)) & 0xFFFFFF);
  font.bold |= format.Has(Bold);
  font.italic |= format.Has(Italic);
  font.underline |= format.Has(Underline);
  font.strike_out |= format.Has(StrikeOut);
  last_font_height_ = font.height;
  return book_.GetFontIndex(font);
}

// Where its lines would break on paper doesn't matter, so no cell draws itself.
bool qvExcelDC::ExportObject(IqvDrawingOwner& object) {
  auto* const cell = cell_ ? dynamic_cast<qvReportCell*>(&object) : nullptr;
  if (!cell) return false;
  const FString text = cell->GetShownText();
  if (!text.IsEmpty()) TakeWords(text, cell->GetTextFont(), !cell->IsSingleLine());
  return true;
}

void qvExcelDC::TakeWords(const FString& text, const qvTextFont& text_font, bool has_lines) {
  const qvWorkbook::Font& font = GetCellFont(text_font);
  const std::u16string characters = text.GetPlainText().ToWide();
  for (int run = 0; run < std::max(text.GetRunCount(), 1); ++run) {
    const int first = run == 0 ? 0 : text.GetRun(run).first;
    const int end = run + 1 < text.GetRunCount() ? text.GetRun(run + 1).first : text.GetLength();
    last_font_ = GetFontIndex(font, text.GetFormatAt(first));
    const std::size_t start = std::min<std::size_t>(text_.characters.size(), UINT16_MAX);
    if (text_.runs.empty() || text_.runs.back().font != last_font_)
      text_.runs.push_back({static_cast<std::uint16_t>(start), last_font_});
    for (int at = first; at < end; ++at) {
      const char16_t character = characters[static_cast<std::size_t>(at)];
      const bool ends_line = character == u'\r' || character == u'\n';
      // Nobody who looks for a word types ligatures.
      if (has_lines && ends_line)
        text_.characters += u'\n';
      else if (const auto letters = qvSpellLigature({&character, 1}); letters.size() > 1)
        text_.characters += letters;
      else
        text_.characters += PlainCharacter(character);
    }
  }
}
