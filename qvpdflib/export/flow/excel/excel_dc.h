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
#include "export/flow/excel/table_blocks.h"
#include "export/flow/excel/workbook.h"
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

  // Whether the next tables were found, or made by a host, who gets all of their columns.
  bool tables_were_found = false;
  // How many cells have more characters than a sheet can hold, and so only the first of them.
  int GetCutTexts() const { return cut_texts_; }

 private:
  int cut_texts_ = 0;

  // Columns count in digits of the usual font, which have so many twips on paper.
  static std::int32_t PartsOf(std::int32_t twips) {
    constexpr std::int32_t digit_width = 111;
    return MulDiv(twips, qvWorkbook::parts_of_character, digit_width);
  }

  // Cells wait until their table ends: only then is it known which of its columns hold something.
  struct TableCell {
    qvWorkbook::Cell cell;
    std::int32_t width = 0;        // twips
    std::int32_t least_width = 0;  // parts of a character
    std::size_t column_span = 1;
    std::size_t row_span = 1;
    bool is_plain = false;  // without text, colour and borders
    std::unique_ptr<qvDoubtfulNumbers::Doubt> doubt;

    bool HasText() const { return cell.kind != qvWorkbook::Cell::Kind::Empty; }
  };
  struct TableRow {
    std::int32_t height = 0;
    std::vector<TableCell> cells = {};
  };

  // Cells that were placed in rows of a sheet. Until their columns are arranged, they and their
  // merged areas have the number of the column in their table.
  struct Part {
    std::size_t sheet = 0;
    std::size_t table = 0;
    std::size_t first_cell = 0;
    std::size_t first_area = 0;
    std::size_t first_row = 0;
    std::map<std::pair<std::uint16_t, std::uint16_t>, std::int32_t> least_widths = {};
  };

  // ---- Columns (excel_columns.cpp) ----
  std::vector<std::int32_t> FindEdges() const;
  std::vector<qvNeededColumns::Text> FindTexts() const;
  // Rows of the present table that have columns of their own, up to the end.
  void StartBlock(std::span<const qvNeededColumns::Text> texts);
  void StartPart(std::size_t table);
  void ArrangeColumns();
  void ArrangePart(const Part& part, std::size_t end_row,
                   std::span<const qvWorkbook::MergedArea> areas,
                   std::span<qvWorkbook::Cell> cells);

  const qvWorkbook::Font& GetCellFont(const qvReportCell& cell);
  std::uint16_t GetFontIndex(qvWorkbook::Font font, const TextFormat& format);
  void TakeNumber(const qvCellNumber& number, qvWorkbook::CellFormat format, TableCell& cell);
  void TakeText(const qvWorkbook::CellFormat& format, TableCell& cell);
  void PlaceRow(std::size_t index);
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
  std::vector<std::int32_t> edges_;
  std::vector<qvNeededColumns::Place> column_places_;
  qvSheetColumns columns_;
  std::vector<Part> parts_;

  std::optional<Cell> cell_;
  qvWorkbook::Text text_;
  std::uint16_t last_font_ = 0;
  std::int32_t last_font_height_ = 0;
};
