// The levels of undo of a table. None copies more than it has to: who fills ten thousand cells
// leaves ten thousand small levels, and the cells that were deleted are the ones that come back.
#include "report/document/report_doc.h"
#include "report/tables/table.h"

// Holds the layout that is not in force. Replay swaps it with the present one, so the same item
// serves for undo and then for redo.
class qvTableGrid::LayoutUndo : public qvUndoManager::qvStackItem {
 public:
  explicit LayoutUndo(qvTableGrid& grid) : document_(&grid.document_), other_(Read(grid)) {}

  void Replay() override {
    qvTableGrid& grid = *document_->GetGrid();
    if (!grid.IsInDocument()) return;
    // This goes through the present rows, so it has to come before they are replaced; cells about
    // to leave would otherwise stay selected.
    grid.SelectAllCells(false);
    // Read runs before the exchange stores its result, so the present layout is complete when the
    // loops below start to overwrite rows and cells.
    const std::vector<Row> rows = std::exchange(other_, Read(grid));
    grid.rows_.clear();
    for (const auto& [row, height, cells] : rows) {
      grid.rows_.push_back(row);
      row->SetHeight(height);
      row->cells_.clear();
      for (const auto& [cell, width, merge] : cells) {
        row->cells_.push_back(cell);
        cell->SetWidth(width);
        cell->merge_ = merge;
      }
    }
    grid.Changed();
  }

  // Without its grid, or with the table among the lost objects, the item has nothing left to
  // replay on.
  bool Forget(qvUndoManager::Lost& lost) override {
    const qvTableGrid* const grid = document_->GetGrid();
    return !grid || lost.objects.contains(grid->table_.get());
  }

 private:
  struct Cell {
    // A reference, no copy: a deleted cell lives on here and returns as the same object, which a
    // CellUndo for it still points to.
    qvRef<qvReportCell> cell;
    std::int32_t width;
    qvCellMerge merge;
  };
  struct Row {
    qvRef<qvReportRow> row;
    std::int32_t height;
    std::vector<Cell> cells;
  };

  static std::vector<Row> Read(const qvTableGrid& grid) {
    std::vector<Row> rows;
    for (const qvRef<qvReportRow>& row : grid.rows_) {
      std::vector<Cell>& cells = rows.emplace_back(Row{row, row->height_, {}}).cells;
      cells.reserve(row->cells_.size());
      for (const qvRef<qvReportCell>& cell : row->cells_)
        cells.push_back({cell, cell->width_, cell->merge_});
    }
    return rows;
  }

  qvRef<qvReportDoc> document_;
  std::vector<Row> other_;
};

class qvTableGrid::CellUndo : public qvUndoManager::qvStackItem {
 public:
  explicit CellUndo(qvReportCell& cell) : cell_(&cell), other_(Copy(cell)) {}

  void Replay() override {
    if (!cell_->IsInDocument()) return;
    // The present content is copied before the old one is written over it. The old copy lives
    // until the end of the statement.
    cell_->CopyFrom(*std::exchange(other_, Copy(*cell_)));
    cell_->GetGrid()->Show();
  }

  bool Forget(qvUndoManager::Lost& lost) override {
    const qvTableGrid* const grid = cell_->GetGrid();
    return !grid || lost.objects.contains(grid->table_.get());
  }

 private:
  static qvRef<qvReportCell> Copy(qvReportCell& cell) {
    auto copy = qvMakeRef<qvReportCell>(*cell.GetRow());
    copy->CopyFrom(cell);
    return copy;
  }

  qvRef<qvReportCell> cell_;
  qvRef<qvReportCell> other_;
};

class qvTableGrid::RowUndo : public qvUndoManager::qvStackItem {
 public:
  explicit RowUndo(qvReportRow& row) : row_(&row), other_(Copy(row)) {}

  void Replay() override {
    if (!row_->IsInDocument()) return;
    // Held in a local reference because other_ already has the new copy, while the content and the
    // height of the old one are still needed.
    const qvRef<qvReportRow> former = std::exchange(other_, Copy(*row_));
    row_->CopyFrom(*former);
    row_->SetHeight(former->height_);
    row_->GetGrid()->Changed(row_->index_);
  }

  bool Forget(qvUndoManager::Lost& lost) override {
    const qvTableGrid* const grid = row_->GetGrid();
    return !grid || lost.objects.contains(grid->table_.get());
  }

 private:
  static qvRef<qvReportRow> Copy(qvReportRow& row) {
    auto copy = row.GetGrid()->NewRow(row.height_, nullptr);
    copy->CopyFrom(row);
    return copy;
  }

  qvRef<qvReportRow> row_;
  qvRef<qvReportRow> other_;
};

qvUndoManager* qvTableGrid::GetUndoManager() const {
  // A table outside a document has no undo manager, and the three functions below then record
  // nothing.
  return IsInDocument() ? table_->GetDocument()->GetUndoManager() : nullptr;
}

void qvTableGrid::RecordLayout() {
  if (qvUndoManager* const undo = GetUndoManager()) undo->Record<LayoutUndo>(*this);
}

void qvTableGrid::RecordChange(qvReportCell& cell) {
  if (qvUndoManager* const undo = GetUndoManager()) undo->Record<CellUndo>(cell);
}

void qvTableGrid::RecordChange(qvReportRow& row) {
  if (qvUndoManager* const undo = GetUndoManager()) undo->Record<RowUndo>(row);
}

// The layout is recorded before the pause begins, as one level that stands for what is changed
// while the step is open.
qvTableGrid::Step::Step(qvTableGrid& grid) : document_(&grid.document_) {
  grid.RecordLayout();
  pause_.emplace(grid.GetUndoManager());
  ++grid.open_steps_;
}

qvTableGrid::Step::~Step() {
  qvTableGrid& grid = *document_->GetGrid();
  // Lowered first, so that Changed no longer counts this step as open. The pause still holds
  // during Changed, since members are destroyed after this body.
  --grid.open_steps_;
  grid.Changed();
}
