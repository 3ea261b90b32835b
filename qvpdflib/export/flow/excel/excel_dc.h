// The device that makes a workbook of tables. It draws nothing: it listens to their rows and cells,
// and ignores all else. The workbook stays in memory until the document ends.
//
// A table begins about where it stands on its page, but always below the one before it. One that
// was found in the texts of a page takes no more columns than these need, and shares them with
// those that it goes on with. What a workbook can't hold ends the export with qvExportError.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "dc/drawing/cell.h"
#include "export/flow/excel/cell_number.h"
#include "export/flow/excel/doubtful_numbers.h"
#include "export/flow/excel/sheet_columns.h"
#include "export/flow/excel/workbook.h"
#include "report/tables/conversion/found_table.h"
#include "report/tables/report_cell.h"

class qvExcelDC : public qvDC {
 public:
  struct Options {
    bool sheet_for_each_page = false;
    char16_t decimal_separator = u'.';
  };
  using Output = std::function<bool(std::string_view)>;

  qvExcelDC(Output output, const Options& options)
      : output_(std::move(output)), options_(options), doubtful_(options.decimal_separator) {}

  bool EndDocument() override;
  void StartPage(int width, int height) override;
  void StartTable(int border_width, int x, int y) override;
  void EndTable() override;
  void StartRow(int height) override;
  void StartCell(const Cell& cell) override;
  void EndCell() override;
  bool ExportObject(IqvDrawingOwner& object) override;
  bool NeedsImage(const qvRectF&) override { return false; }

  // One that was found in the texts of the page. The others are drawn.
  void AddFoundTable(qvReportDoc& document, qvFoundTable found);
  // How many cells have more characters than a sheet can hold, and so only the first of them.
  int GetCutTexts() const { return cut_texts_; }

 private:
  int cut_texts_ = 0;

  // Columns count in digits of the usual font, which have so many twips on paper.
  static std::int32_t PartsOf(std::int32_t twips) {
    constexpr std::int32_t digit_width = 111;
    return MulDiv(twips, qvWorkbook::parts_of_character, digit_width);
  }

  // Cells wait until their table ends.
  struct TableCell {
    qvWorkbook::Cell cell;
    std::int32_t width = 0;           // twips
    std::int32_t least_width = 0;     // parts of a character, as the next one
    std::int32_t room_for_words = 0;  // longer ones may be broken
    std::size_t column_span = 1;
    std::size_t row_span = 1;
    std::unique_ptr<qvDoubtfulNumbers::Doubt> doubt;

    bool HasText() const { return cell.kind != qvWorkbook::Cell::Kind::Empty; }
  };
  struct TableRow {
    std::int32_t height = 0;
    std::vector<TableCell> cells = {};
  };

  // Rows of a found table that have columns of their own. These wait until all tables of the sheet
  // are known.
  struct Part {
    std::size_t sheet = 0;
    std::size_t first_row = 0;
    std::size_t table = 0;  // its number among those that share columns
    // Its cells are in the order of its texts.
    std::size_t first_cell = 0;
    std::vector<std::pair<std::int32_t, std::int32_t>> sides = {};
    std::vector<std::uint16_t> last_rows = {};
    std::vector<std::int32_t> least_widths = {};
    qvTableEdges rows = {};
    std::vector<qvTableRule> horizontal_rules = {};
    std::vector<qvTableRule> vertical_rules = {};
  };

  // ---- Found tables (found_tables.cpp) ----
  void AddFoundCell(qvReportDoc& document, const qvFoundTable::Cell& from, Part& part);
  static void TakeRules(const qvFoundTable& found, std::size_t first_row, std::size_t end_row,
                        Part& part);
  void ArrangeColumns();
  void ArrangePart(Part& part);

  void TakeWords(const FString& text, const qvTextFont& font, bool has_lines);
  void FillCell(TableCell& cell, const Cell& look);
  void TakeHeight(std::int32_t height, std::size_t row);
  const qvWorkbook::Font& GetCellFont(const qvTextFont& font);
  std::uint16_t GetFontIndex(qvWorkbook::Font font, const TextFormat& format);
  void TakeNumber(const qvCellNumber& number, qvWorkbook::CellFormat format, TableCell& cell);
  void TakeText(const qvWorkbook::CellFormat& format, TableCell& cell);
  void StartSheet();
  void GoDownTo(std::int32_t y);
  static void TakeWidths(const qvSheetColumns::Grid& columns, qvWorkbook::Sheet& sheet);
  static void NeedWidth(std::int32_t least, std::uint16_t first, std::uint16_t last,
                        qvWorkbook::Sheet& sheet);
  void PlaceRow(std::size_t index, std::size_t first_column);
  bool CanMerge(std::size_t row, std::size_t column, std::size_t rows);

  Output output_;
  Options options_;
  qvWorkbook book_;
  qvDoubtfulNumbers doubtful_;
  std::map<std::u16string, qvWorkbook::Font> fonts_;  // by key

  // Rows of the last sheet.
  std::size_t page_row_ = 0;
  std::size_t next_row_ = 0;

  qvPoint table_place_;
  std::vector<TableRow> table_;
  // For each column of the table, the first row that no merged area covers.
  std::vector<std::size_t> covered_until_;
  qvSheetColumns columns_;
  std::vector<Part> parts_;

  std::optional<Cell> cell_;
  qvWorkbook::Text text_;
  std::uint16_t last_font_ = 0;
  std::int32_t last_font_height_ = 0;
};
