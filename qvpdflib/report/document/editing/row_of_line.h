// What stands beside a line or a paragraph that gets higher: the other cells of its row, like the
// field of a label, and columns of their own. That says how far to both sides things below give
// way.
#pragma once

#include <span>
#include <vector>

#include "report/document/editing/page_figures.h"

class qvRowOfLine {
 public:
  qvRowOfLine(const qvRectF& paragraph, float line, const qvRectF& paper);
  // All that the page has, before anything else is done.
  void FindCells(std::span<const qvPageFigure> figures);
  // One by one. What isn't beside the paragraph doesn't matter.
  void Add(const qvPageFigure& figure, const qvRectF& rect);
  // Once all were added.
  void TakeInFields();

  // Up to what stands beside the paragraph.
  const qvRectF& GetColumn() const { return column_; }
  // The same, with the other cells of its row.
  const qvRectF& GetRow() const { return row_; }
  // A few words on its first line, a field, or the rules and tints around them.
  bool Has(const qvPageFigure& figure, const qvRectF& rect) const;
  // One that has a line above and one below the middle of this.
  bool HasInCellOfTwoLines(const qvRectF& rect) const;
  // Beside the line, a check box, a colour or the ground of a number is as high as it is. A cell
  // gets higher with its row.
  bool KeepsHeight(const qvRectF& rect) const;
  // Whether a rule is there to write on it.
  bool IsUnderField(const qvRectF& rule) const;
  // A line that is too short for prose.
  bool IsOfLabel() const;

 private:
  bool StandsBeside(const qvRectF& rect, float shared) const;
  bool IsBehindValue(const qvRectF& rect) const;
  bool IsNumberOfOther(const qvPageFigure& figure) const;
  void BoundBy(const qvRectF& rect, float apart, qvRectF& room) const;

  qvRectF paragraph_;
  float line_;
  qvRectF column_;
  qvRectF row_;
  qvRectF up_to_others_;  // from one other column to the next
  std::vector<qvRectF> fields_;
  std::vector<qvRectF> values_;     // numbers and fields
  std::vector<qvRectF> boxes_;      // cells_of_row.h
  std::vector<qvRectF> two_lines_;  // the same
};

// A field, a number, or a word that a form draws over the page.
bool qvBelongsToLabel(const qvPageFigure& figure);
// As a label and its field or its value do.
bool qvStandInOneRow(const qvPageFigure& one, const qvPageFigure& other, float line);
