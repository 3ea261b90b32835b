// What a user does to a table, and what follows from that: rows that get higher push what stands
// below, new ones look like their neighbours, and no words are lost.
#include <algorithm>

#include "platform/rounding.h"
#include "report/document/editing/room_for_table.h"
#include "report/document/report_doc.h"
#include "report/tables/table.h"

namespace {

void RemoveLine(qvReportCell& cell, int side) {
  qvReportCell::Borders borders = cell.GetBorders();
  borders.horizontal &= ~side;
  cell.SetBorders(borders);
}

}  // namespace

// What stands below moves first; if there is no room for it, the row keeps its height and the
// result is false.
bool qvTableGrid::GrowRow(std::size_t row, std::int32_t by) {
  const qvUndoManager::Step with_what_gives_way(GetUndoManager());
  return MoveRows(row + 1, by, row) && SetRowHeight(row, rows_[row]->GetHeight() + by);
}

bool qvTableGrid::IsMadeOfPage() const {
  return std::ranges::any_of(rows_, [](const qvRef<qvReportRow>& row) {
    return std::ranges::any_of(row->cells_, &qvReportCell::GrowsWithText);
  });
}

// The rows move up while the deleted one is still there, as both numbers given to MoveRows count
// it. The row goes even if nothing could move.
void qvTableGrid::DeleteRowAndCloseGap(std::size_t index) {
  const qvUndoManager::Step as_one(GetUndoManager());
  MoveRows(index + 1, -rows_[index]->GetHeight(), index);
  DeleteRow(index);
}

// A new row or column is also merged where the next one is.
void qvTableGrid::TakeLookOfNext(Axis axis, std::size_t index) {
  const Axis along = axis == &qvCellPosition::row ? &qvCellPosition::column : &qvCellPosition::row;
  // The larger of both counts serves either axis; places without a cell are skipped below.
  const std::size_t count = std::max(GetColumnCount(), rows_.size());
  for (std::size_t at = 0, end = 0; at < count; at = std::max(end, at + 1)) {
    qvCellPosition own, next, last;
    own.*axis = last.*axis = index;
    next.*axis = index + 1;
    own.*along = next.*along = at;
    qvReportCell* const cell = GetCell(own.row, own.column);
    qvReportCell* const model = GetCell(next.row, next.column);
    end = GetMergedRange(next).last.*along + 1;
    // A new line inside of a merged range already belongs to it and keeps what it got from there.
    if (!cell || !model || cell->merge_.option != 0) continue;
    // A model inside of a merged range takes its look from the range's first cell, which stands
    // for all of it.
    cell->TakeLook(*GetMergedCellOwner(*model));
    last.*along = end - 1;
    if (end > at + 1) MergeCells({own, last});
  }
}

// Needs a row to copy, so it can't add one after the last. Room is made before the row is
// inserted, and without room nothing is inserted.
bool qvTableGrid::InsertRowLikeNext(std::size_t index) {
  if (index >= rows_.size() || !table_) return false;
  const qvUndoManager::Step as_one(GetUndoManager());
  const std::int32_t height = rows_[index]->GetHeight();
  if (!MoveRows(index, height, index) || !InsertRow(index, height)) return false;
  TakeLookOfNext(&qvCellPosition::row, index);
  for (std::size_t column = 0; column < rows_[index]->cells_.size(); ++column) {
    qvReportCell* const next = GetCell(index + 1, column);
    if (!next) break;
    // Each row has its line above it, also where some have two lines of text; but the line below a
    // head stays there.
    const auto has_line = [&](std::size_t row) {
      const qvReportCell* const cell = GetCell(row, column);
      return cell && cell->GetBorders().horizontal & qvDC::Cell::Top;
    };
    // From here on index is the new row and index + 1 the one it was copied from. The rows after
    // these two tell whether the table is ruled; if there are none, those above do.
    const bool is_last = !GetCell(index + 2, column);
    const bool is_ruled = is_last
                              ? has_line(index - 1) || has_line(index - 2) || has_line(index - 3)
                              : has_line(index + 2) || has_line(index + 3) || has_line(index + 4);
    RemoveLine(*GetCell(index, column), qvDC::Cell::Bottom);
    // In a table without lines between its rows, a line above the copied row belongs to the head.
    // The new row has copied it, so the old row gives it up: with a head in row 0 and a new row 1,
    // the line stays above row 1 and leaves row 2.
    if (index == 0 || is_ruled || !has_line(index + 1)) continue;
    RecordChange(*next);
    RemoveLine(*next, qvDC::Cell::Top);
  }
  return true;
}

// Without room beside the table, all of it gets a little narrower, letters too, so that its words
// stay on their lines.
bool qvTableGrid::InsertColumnLikeNext(std::size_t index) {
  const qvReportCell* const model = GetCell(0, index);
  if (!model || !table_) return false;
  const qvUndoManager::Step as_one(GetUndoManager());
  qvRectF area = table_->GetBoundRect();
  const float x = area.left + static_cast<float>(model->x_);
  auto width = static_cast<float>(model->GetWidth());
  float scale = 1;
  if (IsInDocument() && quarter_turns_ == 0) {
    const float room = std::max(qvFindEndBeside(*table_.get()) - area.right, 0.0f);
    // At most the free room and a third of the table's width, so that one wide column can't
    // squeeze the others too much.
    width = std::min(width, room + area.Width() / 3);
    // A table 9000 wide without room beside it that gets a column of 1000 is scaled by 9000 /
    // 10000 = 0.9 and ends where it did. With 1000 of room the scale is 1 and nothing shrinks.
    scale = std::min((area.Width() + room) / (area.Width() + width), 1.0f);
    if (IsMadeOfPage()) qvMoveWithColumns(*table_.get(), {x, width, area.left, scale});
  }
  if (!InsertColumn(index, qvRounded(width))) return false;
  TakeLookOfNext(&qvCellPosition::column, index);
  if (scale == 1) return true;
  RecordLayout();
  // Still the width from before the insertion, as area was read then.
  area.right = area.left + (area.Width() + width) * scale;
  FitInto(area);
  Show();
  ForEachCell(everything, [&](qvReportCell& cell, qvCellPosition) { cell.Narrow(scale); });
  return true;
}

void qvTableGrid::DeleteColumnAndCloseGap(std::size_t index) {
  const qvUndoManager::Step as_one(GetUndoManager());
  const qvReportCell* const cell = GetCell(0, index);
  // Position and width are read before the deletion, after which this index names the next column.
  if (cell && IsInDocument() && quarter_turns_ == 0) {
    const auto width = static_cast<float>(cell->GetWidth());
    const float left = table_->GetBoundRect().left + static_cast<float>(cell->x_);
    qvMoveWithColumns(*table_.get(), {left + width, -width, left});
  }
  DeleteColumn(index);
  // Those that had its room.
  for (std::size_t row = 0; row < rows_.size(); ++row) {
    // Starts at the column that has moved into the gap and goes left to the nearest text. Both
    // neighbours may have had words reaching into the deleted column and have to find their room
    // anew.
    for (std::size_t at = std::min(index + 1, rows_[row]->cells_.size()); at-- > 0;) {
      qvReportCell* const text = GetCell(row, at, Merges::Resolve);
      if (text->text_.IsEmpty()) continue;
      text->GrowWithText();
      if (at < index) break;
    }
  }
}

// Lines of a page are merged where they reach into the next row, and would lie over its words.
bool qvTableGrid::HasOthersBelow(const qvReportCell& cell, std::size_t row) const {
  const qvRectF words = cell.GetSeenWords();
  return std::ranges::any_of(rows_[row]->cells_, [&](const qvRef<qvReportCell>& other) {
    if (other->GetOwner() == &cell || other->text_.IsEmpty()) return false;
    const qvRectF below = other->GetSeenWords();
    return below.left < words.right && below.right > words.left;
  });
}

// Hands the text of a merged range on when its first line goes. It has to run before the deletion,
// as the lines and the ranges are compared by their old numbers.
void qvTableGrid::KeepMergedTexts(Axis axis, std::span<const std::size_t> lines) {
  const auto goes = [&](std::size_t index) { return std::ranges::count(lines, index) > 0; };
  ForEachCell(everything, [&](qvReportCell& cell, qvCellPosition at) {
    const auto [first, last] = GetMergedRange(at);
    if (at != first || first == last || !goes(at.*axis)) return;
    // If rows 2 to 4 are merged and 2 and 3 go, this stops at 4, whose cell inherits. If all three
    // go, it ends at 5 and the text goes with them.
    while (at.*axis <= last.*axis && goes(at.*axis))
      ++(at.*axis);
    if (at.*axis > last.*axis || (at.row != first.row && HasOthersBelow(cell, at.row))) return;
    qvReportCell& heir = *GetCell(at.row, at.column);
    // Texts hidden by the merging are still in their cells and are not overwritten.
    if (!heir.text_.IsEmpty()) return;
    RecordChange(heir);
    heir.CopyFrom(cell);
  });
}

// ---- Merging ----

// Of all but the first cell of a range.
FString qvTableGrid::JoinTexts(const qvCellRange& range) const {
  FString joined;
  std::size_t last_row = range.first.row;
  ForEachCell(range, [&](qvReportCell& cell, qvCellPosition at) {
    const FString& text = *cell.GetFormattedText();
    if (at == range.first || text.IsEmpty()) return;
    joined.AppendPlain(qvString::FromBytes(at.row > last_row ? "\r" : " "));
    joined.AppendText(text);
    last_row = at.row;
  });
  return joined;
}

bool qvTableGrid::MergeCellsWithTexts(const qvCellRange& range) {
  const qvUndoManager::Step as_one(GetUndoManager());
  if (!MergeCells(range)) return false;
  // The range may have grown by others it touched, so it is read again.
  const qvCellRange merged = GetMergedRange(range.first);
  const FString others = JoinTexts(merged);
  qvReportCell& cell = *GetCell(merged.first.row, merged.first.column);
  // A formula stays alone in its cell; the other texts remain in theirs.
  if (others.IsEmpty() || cell.HasFormula()) return true;
  FString text = *cell.GetFormattedText();
  // Without a text of its own the cell needs no separator in front.
  text.AppendText(text.IsEmpty() ? others.Mid(1, others.GetLength() - 1) : others);
  RecordChange(cell);
  cell.TakeText(text);
  return true;
}

bool qvTableGrid::SplitCellsWithTexts(const qvCellRange& range) {
  const qvUndoManager::Step as_one(GetUndoManager());
  // Gathered before the split, since the merged ranges can't be read afterwards.
  std::vector<std::pair<qvReportCell*, FString>> own;
  ForEachCell(range, [&](qvReportCell& cell, qvCellPosition at) {
    const qvCellRange merged = GetMergedRange(at);
    if (at != merged.first || merged.first == merged.last) return;
    const FString text = *cell.GetFormattedText(), others = JoinTexts(merged);
    const int start = text.GetLength() - others.GetLength();
    // Unless somebody has changed them since.
    const std::u16string all = text.GetPlainText().ToWide(), end = others.GetPlainText().ToWide();
    // From "a b\rc" the joined " b\rc" is cut off, which leaves "a".
    if (!end.empty() && all.ends_with(end)) own.emplace_back(&cell, text.Mid(0, start));
    // The first cell was empty when merged, so the text lacks the separator and becomes empty
    // again.
    if (!end.empty() && all == end.substr(1)) own.emplace_back(&cell, FString());
  });
  if (!SplitCells(range)) return false;
  for (const auto& [cell, text] : own) {
    RecordChange(*cell);
    cell->TakeText(text);
  }
  return true;
}
