// Which cells are selected, and which one is being edited. Hosts hear of each change and may do
// anything then, so lists are copied before they are gone through.
#include "report/document/report_doc.h"
#include "report/tables/table_grid.h"

void qvTableGrid::SelectAllCells(bool select) {
  // HasSelectedCells counts the selected objects of the document, so with none there is no row to
  // visit. Selecting goes on regardless of that count.
  if (!select && !HasSelectedCells()) return;
  for (const qvRef<qvReportRow>& row : Rows(rows_))
    row->SelectCells(select);
}

void qvTableGrid::SelectCell(qvReportCell& cell, bool keep_others) {
  // Deselecting the others tells hosts, who may delete this very cell; the reference keeps it
  // usable for the last line.
  const qvRef<qvReportCell> alive(&cell);
  if (!keep_others) SelectAllCells(false);
  cell.SetSelected(true);
}

std::vector<qvReportCell*> qvTableGrid::SelectCellsInRect(const qvRect& rect) {
  const qvRef<qvReportDoc> alive(&document_);
  qvRect area = rect.Normalized();
  // A click without a drag has no extent, so the area gets at least one unit each way: 50 to 50
  // becomes 50 to 51.
  area.right = std::max(area.right, area.left + 1);
  area.bottom = std::max(area.bottom, area.top + 1);
  qvReportRow::Cells cells;
  ForEachCell(everything, [&](qvReportCell& cell, qvCellPosition) { cells.emplace_back(&cell); });
  // Cells outside the area are deselected in the same pass, so the result replaces the former
  // selection.
  for (const qvRef<qvReportCell>& cell : cells)
    cell->SetSelected(cell->IntersectsRect(area));
  return GetSelectedCells();
}

bool qvTableGrid::HasSelectedCells() const {
  return document_.GetSelectedObjectCount() > 0;
}

std::vector<qvReportCell*> qvTableGrid::GetSelectedCells() const {
  std::vector<qvReportCell*> cells;
  if (!HasSelectedCells()) return cells;
  ForEachCell(everything, [&](qvReportCell& cell, qvCellPosition) {
    // Covered cells answer for their owner, so without the second test a merged area of two by two
    // would be listed four times.
    if (cell.GetSelected() && GetMergedCellOwner(cell) == &cell) cells.push_back(&cell);
  });
  return cells;
}

std::optional<qvCellRange> qvTableGrid::GetSelectedCellsBounds() const {
  std::optional<qvCellRange> bounds;
  for (const qvReportCell* const cell : GetSelectedCells()) {
    // The position can be read unchecked, since these cells come from a walk through this same
    // grid.
    const qvCellRange range = GetMergedRange(*GetCellPosition(*cell));
    bounds = bounds ? bounds->United(range) : range;
  }
  return bounds;
}

qvReportCell* qvTableGrid::GetActiveCell() const {
  qvReportCell* active = nullptr;
  ForEachCell(everything, [&](qvReportCell& cell, qvCellPosition) {
    if (cell.IsActive()) active = &cell;
  });
  return active;
}

void qvTableGrid::DeactivateCells() {
  if (!GetActiveCell()) return;
  for (const qvRef<qvReportRow>& row : Rows(rows_))
    row->DeactivateCells();
}
