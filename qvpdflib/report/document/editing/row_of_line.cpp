/*
 * Works out how far things give way to both sides of a paragraph, by narrowing rectangles that
 * begin as wide as the paper. FindCells has to run first, since it gathers the boxes, the cells of
 * two lines and the values that Has asks for. Add then takes the figures one by one: other cells
 * of the row narrow only the column, foreign things narrow the row as well. Fields wait in a list
 * until TakeInFields widens the row around them, which is right only after the last Add.
 */
#include "report/document/editing/row_of_line.h"

#include <algorithm>
#include <cmath>

#include "core/text/item_label.h"
#include "core/text/written_number.h"
#include "report/document/editing/cells_of_row.h"
#include "report/document/editing/surroundings.h"
#include "report/fields/widgets/widget.h"
#include "report/text/layout/ideographs.h"

namespace {

constexpr float touching = 20;  // twips

// Also one that was flattened.
bool IsField(const qvPageFigure& figure, float line) {
  return dynamic_cast<const qvFieldWidget*>(&figure.GetFirst()) ||
         qvIsLineInForm(figure.GetFirst(), line);
}

// Unlike the lines of another column.
bool HasFewWords(const qvPageFigure& text) {
  constexpr int most_words = 4;
  return qvCountWordsOfProse(*text.GetFirst().GetText()) <= most_words;
}

bool IsNumber(const qvPageFigure& figure) {
  return figure.IsText() && qvIsNumberInTable(figure.GetFirst().GetText()->ToWide());
}

bool IsInOneOf(std::span<const qvRectF> cells, const qvRectF& rect) {
  return std::ranges::any_of(cells, [&](const qvRectF& cell) {
    const qvRectF room = cell.Inflated(touching, touching);
    return rect.left >= room.left && rect.right <= room.right && rect.top >= room.top &&
           rect.bottom <= room.bottom;
  });
}

}  // namespace

qvRowOfLine::qvRowOfLine(const qvRectF& paragraph, float line, const qvRectF& paper)
    : paragraph_(paragraph),
      line_(line),
      column_{paper.left, paragraph.top, paper.right, paragraph.bottom},
      row_(column_),
      up_to_others_(column_) {}

void qvRowOfLine::FindCells(std::span<const qvPageFigure> figures) {
  boxes_ = qvFindCellsBeside(figures, paragraph_, line_);
  // Only a paragraph of one line can lie at the middle of a neighbour of two. With lines of 240
  // twips it has to be lower than 360.
  if (paragraph_.Height() < 1.5f * line_) {
    std::vector<qvRectF> texts;
    for (const qvPageFigure& figure : figures) {
      if (figure.IsText() && HasFewWords(figure)) texts.push_back(figure.rect);
    }
    two_lines_ = qvFindCellsOfTwoLines(texts, paragraph_);
  }
  // Has looks into the boxes and the cells of two lines, so both must be filled before the values
  // are gathered.
  for (const qvPageFigure& figure : figures) {
    if (!StandsBeside(figure.rect, touching)) continue;
    if (IsField(figure, line_) || (IsNumber(figure) && Has(figure, figure.rect)))
      values_.push_back(figure.rect);
  }
}

void qvRowOfLine::Add(const qvPageFigure& figure, const qvRectF& rect) {
  // The number of another item stops all three rooms right at its edge, and isn't looked at as a
  // cell any more.
  if (IsNumberOfOther(figure)) {
    for (qvRectF* const room : {&column_, &row_, &up_to_others_})
      BoundBy(rect, 1, *room);
    return;
  }
  // Letters reach a little into the lines above and below.
  if (!StandsBeside(rect, figure.IsText() ? line_ / 4 : touching)) return;
  // The bullet or number of the paragraph is no column of its own.
  const bool is_small = rect.Width() < 3 * line_ && rect.Height() < 2 * line_;
  if (is_small && !IsField(figure, line_)) return;
  // Other lines of a column of words may reach a little further than the one beside.
  const float apart = figure.IsText() ? 0.5f : 1;
  // Only a field can still be small here. A small one, like a check box, leaves the column as wide
  // as it is.
  if (!is_small) BoundBy(rect, apart, column_);
  // This has to come before Has, which is true for fields too: they would be missing in
  // TakeInFields and IsUnderField.
  if (IsField(figure, line_)) return fields_.push_back(rect);
  if (Has(figure, rect)) return;
  BoundBy(rect, apart, row_);
  BoundBy(rect, 1, up_to_others_);
}

// Also where another column stands close to the last one.
void qvRowOfLine::TakeInFields() {
  for (const qvRectF& field : fields_) {
    // A field that reaches past the next foreign column isn't taken in, or the row would run into
    // that column.
    if (field.left < up_to_others_.left || field.right > up_to_others_.right) continue;
    row_.left = std::min(row_.left, field.left);
    row_.right = std::max(row_.right, field.right);
  }
}

// `apart` is the share of the gap that is kept. Where the paragraph ends at 1000 and the other
// begins at 1400, 0.5 gives 1180 and 1 gives 1380. Rooms only shrink here, so the order of the
// figures doesn't matter. What overlaps the paragraph sideways by more than the tolerance bounds
// nothing.
void qvRowOfLine::BoundBy(const qvRectF& rect, float apart, qvRectF& room) const {
  if (rect.left >= paragraph_.right - touching)
    room.right = std::min(room.right, std::lerp(paragraph_.right, rect.left, apart) - touching);
  if (rect.right <= paragraph_.left + touching)
    room.left = std::max(room.left, std::lerp(paragraph_.left, rect.right, apart) + touching);
}

bool qvRowOfLine::StandsBeside(const qvRectF& rect, float shared) const {
  return rect.top < paragraph_.bottom - shared && rect.bottom > paragraph_.top + shared;
}

bool qvRowOfLine::Has(const qvPageFigure& figure, const qvRectF& rect) const {
  if (figure.GetFirst().IsAnnotation() || IsField(figure, line_) || IsInOneOf(boxes_, rect) ||
      HasInCellOfTwoLines(rect))
    return true;
  // Another text is a cell of the row only if it begins at the same height, so a column of prose
  // that merely passes by doesn't count.
  if (figure.IsText())
    return std::fabs(figure.rect.top - paragraph_.top) <= touching &&
           figure.rect.Height() < 2 * line_ && HasFewWords(figure);
  constexpr float thickest_rule = 60;
  return rect.Width() < line_ / 2 || rect.Height() <= thickest_rule || IsBehindValue(rect);
}

bool qvRowOfLine::HasInCellOfTwoLines(const qvRectF& rect) const {
  return IsInOneOf(two_lines_, rect);
}

// As some columns of a table are tinted, and fields are framed.
bool qvRowOfLine::IsBehindValue(const qvRectF& rect) const {
  // Only the sides are compared, so the tint of a whole column counts however high it is.
  return std::ranges::any_of(values_, [&](const qvRectF& value) {
    return value.left >= rect.left - touching && value.right <= rect.right + touching;
  });
}

// A little higher or lower, and not the mark of a note behind the line.
bool qvRowOfLine::IsNumberOfOther(const qvPageFigure& figure) const {
  const qvRectF& rect = figure.rect;
  if (!figure.IsText() || rect.Width() >= 3 * line_ || rect.Height() >= 2 * line_) return false;
  const float apart = std::max(rect.left - paragraph_.right, paragraph_.left - rect.right);
  // This is the distance between the middle of the number and that of the first line. With lines
  // of 240 and a paragraph from 1000 on, a number from 1060 to 1300 is 60 off, which lies between
  // the limits of 40 and 180.
  const float lower = std::fabs((rect.top + rect.bottom - line_) / 2 - paragraph_.top);
  if (apart <= line_ || lower <= line_ / 6 || lower >= 0.75f * line_) return false;
  const auto label = qvReadItemLabel(figure.GetFirst().GetText()->ToWide());
  return label && label->kind == qvItemLabel::Kind::Counted;
}

bool qvRowOfLine::KeepsHeight(const qvRectF& rect) const {
  // What spans the paragraph to both sides, within half a line, is its frame or ground and has to
  // grow with it.
  const bool is_around =
      rect.left <= paragraph_.left + line_ / 2 && rect.right >= paragraph_.right - line_ / 2;
  return !is_around && rect.Width() >= line_ / 2 && rect.Height() < 3 * line_ &&
         StandsBeside(rect, line_ / 4) && !IsInOneOf(boxes_, rect);
}

bool qvRowOfLine::IsUnderField(const qvRectF& rule) const {
  return std::ranges::any_of(fields_, [&](const qvRectF& field) {
    return std::fabs(rule.top - field.bottom) <= line_ / 3 && rule.left < field.right &&
           rule.right > field.left;
  });
}

bool qvRowOfLine::IsOfLabel() const {
  constexpr float longest = 12;  // lines are high
  return paragraph_.Height() < 1.5f * line_ && paragraph_.Width() <= longest * line_;
}

bool qvBelongsToLabel(const qvPageFigure& figure) {
  return figure.is_fixed || figure.GetFirst().IsAnnotation() ||
         (IsNumber(figure) && figure.GetFirst().GetTurn().IsIdentity());
}

bool qvStandInOneRow(const qvPageFigure& one, const qvPageFigure& other, float line) {
  const qvRectF &a = one.rect, &b = other.rect;
  // Things that overlap sideways stand above one another or on one another, not in a row.
  if (a.left < b.right && b.left < a.right) return false;
  const auto holds_middle = [](const qvRectF& rect, const qvRectF& of) {
    const float middle = (of.top + of.bottom) / 2;
    return rect.top < middle && rect.bottom > middle;
  };
  // One middle inside the other is enough, as a field may be much higher than its label.
  if (IsField(one, line) || IsField(other, line)) return holds_middle(a, b) || holds_middle(b, a);
  return one.IsText() && other.IsText() &&
         std::min(std::fabs(a.top - b.top), std::fabs(a.bottom - b.bottom)) <= touching &&
         HasFewWords(one) && HasFewWords(other);
}
