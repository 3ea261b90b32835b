// Collects the text of a page, wherever it is drawn: in the content, in forms and groups, by fields
// and annotations. Lines that were laid out as one paragraph stay together, and so do tables.
#pragma once

#include <optional>
#include <vector>

#include "dc/drawing/cell.h"
#include "dc/text/paragraph.h"
#include "export/flow/drawn_text/drawn_text_dc.h"

// Level lines below each other, or a single one at any angle.
struct qvTextBlock {
  enum class Alignment { Left = 1, Center, Right, Justified };
  struct Row {
    std::vector<qvDrawnLine> pieces;  // in the order of their drawing; none for an empty line
    // What parts it from the next one: nothing, where a word was broken.
    enum class End { Nothing, Blank, Break, SoftHyphen } end = End::Nothing;
    bool has_tabs = false;  // as it was typed
  };

  static qvTextBlock OfLine(qvDrawnLine line);
  // Null for a paragraph.
  const qvDrawnLine* AsLine() const { return is_paragraph ? nullptr : &rows[0].pieces[0]; }

  std::vector<Row> rows = {};
  // Twips on paper. Whatever its font claims, a line is an em high, four fifths above its baseline.
  qvRect box = {};
  bool is_paragraph = true;
  Alignment alignment = Alignment::Left;
  std::int32_t line_height = 0;
  std::int32_t hanging = 0;  // how far all lines but the first are indented
};

struct qvDrawnTable {
  struct Cell {
    qvDC::Cell look;  // with lengths on paper
    qvTextBlock text = {};
  };
  struct Row {
    std::int32_t height = 0;
    std::vector<Cell> cells = {};
  };
  qvRect box;
  std::vector<Row> rows = {};
};

struct qvPageText {
  std::vector<qvTextBlock> blocks;
  std::vector<qvDrawnTable> tables;
};

class qvPageTextDC : public qvDrawnTextDC {
 public:
  enum class Tables { Kept, AsLines };
  explicit qvPageTextDC(Tables tables) : tables_(tables) {}

  // All that was drawn since the last call.
  qvPageText TakePageText();

  void StartPage(int width, int height) override;
  bool NeedsImage(const qvRectF&) override { return false; }
  void StartParagraph(const Paragraph& paragraph) override;
  void EndParagraph() override;
  void StartLine(const Line& line) override;
  void EndLine(bool line_break) override;
  void StartTable(int border_width, int x, int y) override;
  void EndTable() override;
  void StartRow(int height) override;
  void StartCell(const Cell& cell) override;
  void EndCell() override;

 protected:
  void WriteLine(qvDrawnLine line) override;
  bool IsInTable() const { return table_depth_ > 0; }
  // Something opaque was drawn there, on paper: the lines that lie under it are no text of the
  // page.
  void CoverText(const qvRectF& area);

 private:
  struct Cover {
    qvRect area;
    std::size_t block_count;  // of those that it lies over
  };

  std::int32_t OnPaper(double length) const;
  void DropCoveredText();
  bool IsInOwnTable() const { return tables_ == Tables::Kept && table_depth_ == 1; }

  Tables tables_;
  qvPageText text_;
  std::vector<Cover> covers_;
  std::optional<qvTextBlock> paragraph_;
  std::optional<qvDrawnTable::Cell> cell_;
  int table_depth_ = 0;  // the text of inner tables belongs to the outermost cell
};
