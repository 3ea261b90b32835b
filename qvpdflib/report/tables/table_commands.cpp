/*
 * Finds the selected cells and runs menu commands on them, or sets one attribute on each. All
 * three entry points ask the document for the grid with selected cells and give up when there is
 * none. Running a command doesn't ask again whether it is possible, so the caller has to do that
 * first. A command's changes are recorded as a whole, and the view is refreshed only afterwards.
 */
#include "report/tables/table_commands.h"

#include <algorithm>

#include "report/document/report_doc.h"
#include "report/tables/table_grid.h"

namespace {

// The rows or columns in which cells are selected, the last one first.
std::vector<std::size_t> FindSelectedLines(const qvTableGrid& grid,
                                           std::size_t qvCellPosition::*axis) {
  // The longer of both counts, so that the same flags serve rows as well as columns.
  std::vector<bool> is_selected(std::max(grid.GetRows().size(), grid.GetColumnCount()));
  for (const qvReportCell* const cell : grid.GetSelectedCells()) {
    const auto [first, last] = grid.GetMergedRange(*grid.GetCellPosition(*cell));
    for (std::size_t index = first.*axis; index <= last.*axis; ++index)
      is_selected[index] = true;
  }
  std::vector<std::size_t> lines;
  for (std::size_t index = is_selected.size(); index-- > 0;) {
    if (is_selected[index]) lines.push_back(index);
  }
  return lines;
}

bool RunCellCommand(qvTableGrid& grid, qvCellCommand command, const qvCellRange& bounds) {
  const auto [row, column] = bounds.first;
  switch (command) {
    case qvCellCommand::Merge:
      return grid.MergeCellsWithTexts(bounds);
    case qvCellCommand::Split:
      return grid.SplitCellsWithTexts(bounds);
    case qvCellCommand::InsertColumn:
      return grid.InsertColumnLikeNext(column);
    case qvCellCommand::InsertRow:
      return grid.InsertRowLikeNext(row);
    case qvCellCommand::RemoveColumn:
    case qvCellCommand::RemoveRow:
      break;
  }
  const bool of_rows = command == qvCellCommand::RemoveRow;
  const qvTableGrid::Axis axis = of_rows ? &qvCellPosition::row : &qvCellPosition::column;
  const auto lines = FindSelectedLines(grid, axis);
  // Only now, because the lines were read from the selection.
  grid.SelectAllCells(false);
  const qvUndoManager::Step with_formulas(grid.GetUndoManager());
  // Needs the lines still in place, since their texts move on to cells that stay.
  grid.KeepMergedTexts(axis, lines);
  if (grid.IsMadeOfPage()) {
    for (const std::size_t index : lines)
      of_rows ? grid.DeleteRowAndCloseGap(index) : grid.DeleteColumnAndCloseGap(index);
    return true;
  }
  // Once for all lines and before the step opens; DeleteRow and DeleteColumn leave the formulas
  // alone while a step is open.
  grid.FollowDeleted(axis, lines);
  const qvTableGrid::Step step(grid);
  return std::ranges::all_of(lines, [&](std::size_t index) {
    return of_rows ? grid.DeleteRow(index) : grid.DeleteColumn(index);
  });
}

}  // namespace

bool qvCanDoCellCommand(qvReportDoc& document, qvCellCommand command) {
  const qvTableGrid* const grid = document.FindSelectedCells();
  const std::vector<qvReportCell*> cells =
      grid ? grid->GetSelectedCells() : std::vector<qvReportCell*>();
  if (cells.empty()) return false;
  switch (command) {
    case qvCellCommand::Merge:
      return cells.size() > 1;
    case qvCellCommand::Split:
      return std::ranges::any_of(cells, [](auto* cell) { return cell->GetMerge().option != 0; });
    case qvCellCommand::RemoveColumn:
      // One column has to stay: with 3 of 3 selected, 3 < 3 refuses.
      return FindSelectedLines(*grid, &qvCellPosition::column).size() < grid->GetColumnCount();
    case qvCellCommand::RemoveRow:
      return FindSelectedLines(*grid, &qvCellPosition::row).size() < grid->GetRows().size();
    case qvCellCommand::InsertColumn:
    case qvCellCommand::InsertRow:
      break;
  }
  // Asks for one more row and one more column at once, whichever of them is inserted.
  return qvHasRoomForCells(document, grid->GetRows().size() + 1, grid->GetColumnCount() + 1);
}

HRESULT qvDoCellCommand(qvReportDoc& document, qvCellCommand command) {
  qvTableGrid* const grid = document.FindSelectedCells();
  const auto bounds = grid ? grid->GetSelectedCellsBounds() : std::nullopt;
  if (!bounds) return E_FAIL;
  // The grid belongs to the document of its cells, which may not be the one passed in. Declared
  // before the recorded change, this reference outlives it.
  const qvRef<qvReportDoc> alive(grid->GetRows().front()->GetDocument());
  const qvUndoManager::RecordedChange as_a_whole(grid->GetUndoManager());
  if (!RunCellCommand(*grid, command, *bounds)) return E_FAIL;
  document.RefreshContainerEx(qvReportDoc::Reason::qvRefreshReasonUnknown);
  return S_OK;
}

HRESULT qvSetAttributeOfSelectedCells(qvReportDoc& document, std::u16string_view name,
                                      const VARIANT& value, qvReportDoc::Undoable undoable) {
  const qvTableGrid* const grid = document.FindSelectedCells();
  if (!grid) return E_FAIL;
  // Taken before the first change, so the loop doesn't depend on what setting an attribute does to
  // the selection.
  std::vector<qvRef<qvReportCell>> cells;
  for (qvReportCell* const cell : grid->GetSelectedCells())
    cells.emplace_back(cell);
  const qvRef<qvReportDoc> alive(&document);
  HRESULT result = S_OK;
  {
    qvUndoManager* const undo = grid->GetUndoManager();
    const qvUndoManager::RecordedChange as_a_whole(undo);
    const qvUndoManager::Step one_level(undo);
    // The manager is handed to the pause only when the change is not to be undoable.
    const qvUndoManager::Pause unrecorded(undoable == qvReportDoc::Undoable::No ? undo : nullptr);
    for (const qvRef<qvReportCell>& cell : cells) {
      // A refusal doesn't stop the others: if the second of three cells fails, the third is still
      // set and the second's error is returned.
      if (const HRESULT own = cell->SetAttribute(name, value); FAILED(own)) result = own;
    }
  }
  document.RefreshContainerEx(qvReportDoc::Reason::qvRefreshObjectSetAttributeValue);
  return result;
}
