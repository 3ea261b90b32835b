// The device that makes a workbook of tables. It draws nothing: it listens to their rows, cells and
// lines of text, and ignores all else. The workbook stays in memory until the document ends.
//
// A table begins about where it stands on its page, but always below the one before it. What a
// workbook can't hold ends the export with qvExportError.
#pragma once

#include <functional>
#include <optional>

#include "dc/drawing/cell.h"
#include "dc/text/paragraph.h"
#include "export/flow/excel/workbook.h"

class qvExcelDC : public qvDC {
 public:
  struct Options {
    bool sheet_for_each_page = false;
    char16_t decimal_separator = u'.';
  };
  using Output = std::function<bool(std::string_view)>;

  qvExcelDC(Output output, const Options& options)
      : output_(std::move(output)), options_(options) {}

  bool EndDocument() override;
  void StartPage(int width, int height) override;
  void StartTable(int border_width, int x, int y) override;
  void EndTable() override;
  void StartRow(int height) override;
  void StartCell(const Cell& cell) override;
  void EndCell() override;
  void StartParagraph(const Paragraph& paragraph) override;
  void EndParagraph() override;
  void StartLine(const Line& line) override;
  void EndLine(bool line_break) override;
  bool NeedsImage(const qvRectF&) override { return false; }

 private:
  // Cells wait until their table ends: only then is it known whether it has to move to the left.
  struct TableCell {
    qvWorkbook::Cell cell;
    std::int32_t width = 0;        // twips
    std::int32_t least_width = 0;  // characters
    std::size_t column_span = 1;
    std::size_t row_span = 1;
  };
  struct TableRow {
    std::int32_t height = 0;
    std::vector<TableCell> cells = {};
  };

  const qvWorkbook::Font& GetParagraphFont(const qvString& key);
  std::uint16_t GetFontIndex(const TextFormat& format);
  void TakeValue(qvWorkbook::Cell& cell, qvWorkbook::CellFormat& format);
  void PlaceRow(std::size_t index, std::size_t first_column);
  bool CanMerge(std::size_t row, std::size_t column, std::size_t rows);

  Output output_;
  Options options_;
  qvWorkbook book_;
  std::map<std::u16string, qvWorkbook::Font> fonts_;  // by key

  // Rows of the last sheet.
  std::size_t page_row_ = 0;
  std::size_t next_row_ = 0;

  qvPoint table_place_;
  std::vector<TableRow> table_;
  // For each column of the table, the first row that no merged area covers.
  std::vector<std::size_t> covered_until_;

  std::optional<Cell> cell_;
  qvWorkbook::Text text_;
  const qvWorkbook::Font* paragraph_font_ = nullptr;  // null outside of a cell's own text
  std::uint16_t last_font_ = 0;
  std::int32_t last_font_height_ = 0;
};
