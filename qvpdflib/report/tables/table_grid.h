// The rows of a table, and all that is done to several cells at once. The document inside of a
// qvTable owns it (qvReportDoc::GetGrid). Rows and columns count from 0; rows may differ in the
// number and the widths of their cells.
//
// While the table lies on a page, each change is one step of undo and has the table drawn anew.
// Cells and rows stay who they are through all of it.
#pragma once

#include <functional>
#include <optional>
#include <span>

#include "report/document/editing/undo_manager.h"
#include "report/tables/report_row.h"

class qvTable;
struct qvShiftOfRows;

struct qvCellPosition {
  std::size_t row = 0;
  std::size_t column = 0;

  friend bool operator==(const qvCellPosition&, const qvCellPosition&) = default;
};

// The last row and column belong to it.
struct qvCellRange {
  qvCellPosition first;
  qvCellPosition last;

  bool Contains(qvCellPosition position) const;
  qvCellRange United(const qvCellRange& other) const;
  friend bool operator==(const qvCellRange&, const qvCellRange&) = default;
};

// Whether the limits of the document allow so many.
bool qvHasRoomForCells(qvReportDoc& document, std::size_t rows, std::size_t columns);

class qvTableGrid {
 public:
  using Rows = std::vector<qvRef<qvReportRow>>;
  using Shift = qvReportRow::Shift;
  using Axis = std::size_t qvCellPosition::*;  // rows or columns

  qvTableGrid(qvReportDoc& document, qvTable& table);
  ~qvTableGrid();

  // Null for a document that has outlived it.
  qvTable* GetTable() const;
  bool IsInDocument() const;
  const Rows& GetRows() const { return rows_; }
  bool Holds(const qvReportRow& row) const;
  std::size_t GetColumnCount() const;  // of the longest row
  // Within what a row or a column can measure.
  static std::int32_t PossibleSize(std::int32_t size);

  // ---- Cells ----
  // Null outside of the table. Resolved, a covered cell gives way to the one that covers it.
  enum class Merges { Ignore, Resolve };
  qvReportCell* GetCell(std::size_t row, std::size_t column, Merges merges = Merges::Ignore) const;
  std::optional<qvCellPosition> GetCellPosition(const qvReportCell& cell) const;
  // The cell itself unless another one covers it.
  qvReportCell* GetMergedCellOwner(qvReportCell& cell) const;
  // The cell alone when it isn't merged, or when what it says about that makes no sense.
  qvCellRange GetMergedRange(qvCellPosition position) const;

  // ---- Places ----
  // From the table's own top left corner, as far as the range lies inside of it.
  qvRect GetCellRangeRect(const qvCellRange& range) const;
  // From there to the page; the table turns with its page, counter-clockwise by so many quarters.
  const qvMatrix& GetMatrix() const { return to_page_; }
  int GetQuarterTurns() const { return quarter_turns_; }
  // The cell at a point of the page; null when there is none. Numbers as the view knows them.
  enum Hit { Inside = 0, RightEdge = 2, BottomEdge = 4 };
  qvReportCell* RowFromPoint(qvPoint point, int* hit = nullptr) const;

  // ---- Rows and columns: false for an index that isn't there ----
  // With empty cells as wide as those of its neighbour.
  static constexpr std::int32_t usual_height = -1;  // the document's "RowHeight"
  bool InsertRow(std::size_t index, std::int32_t height = usual_height);
  bool InsertColumn(std::size_t index, std::int32_t width = qvReportRow::usual_width);
  bool DeleteRow(std::size_t index);
  bool DeleteColumn(std::size_t index);
  // Adds and deletes at the ends. False when that would be too many cells.
  bool SetSize(std::size_t rows, std::size_t columns);
  bool SetColumnWidth(std::size_t column, std::int32_t width, Shift shift = Shift::Yes);
  bool SetRowHeight(std::size_t row, std::int32_t height, Shift shift = Shift::Yes);

  // ---- As a user wants it (grid_growth.cpp): what stands below the table makes room ----
  // False where the page has no room for that; then nothing changes.
  bool GrowRow(std::size_t row, std::int32_t by);
  // They look like those that were there and give way to them.
  bool InsertRowLikeNext(std::size_t index);
  bool InsertColumnLikeNext(std::size_t index);
  // What the cells say stays to be read; splitting them gives each its own words back.
  bool MergeCellsWithTexts(const qvCellRange& range);
  bool SplitCellsWithTexts(const qvCellRange& range);

  // What comes after it goes on there. Only for a table that was made of what a page shows.
  void DeleteRowAndCloseGap(std::size_t index);
  void DeleteColumnAndCloseGap(std::size_t index);
  bool IsMadeOfPage() const;

  // Before rows or columns go: what merged cells say goes on to those that stay and say nothing.
  void KeepMergedTexts(Axis axis, std::span<const std::size_t> lines);

  // ---- Room on the page (grid_room.cpp) ----
  // Between which places of the page there are neither other words nor lines, around one in a cell.
  struct Sides {
    float left;
    float right;
  };
  Sides FindRoomAround(const qvReportCell& cell, float x) const;
  // Longer texts beside a cell may have gone on over it while it was blank.
  void KeepOthersApart(const qvReportCell& cell);
  // Empty cells get the writing of their columns.
  void LendWriting();

  // ---- Formulas (grid_formulas.cpp) ----
  // They call objects by other names from now on.
  void ChangeNames(const qvNameChange& change);
  // Before rows or columns go inside of a Step: formulas of all tables that read cells behind them
  // follow, and those that read one of them fail. Without a Step, deleting does so itself.
  void FollowDeleted(Axis axis, std::span<const std::size_t> lines);

  // ---- Merging (grid_merging.cpp) ----
  // The range grows until it cuts through no merged one. What the covered cells hold comes back
  // when they are split. False for a single cell, and where a row is too short.
  bool MergeCells(qvCellRange range);
  // False when none in the range is merged.
  bool SplitCells(const qvCellRange& range);

  // ---- Selecting (grid_selection.cpp) ----
  void SelectAllCells(bool select);
  void SelectCell(qvReportCell& cell, bool keep_others);
  // Selects the cells that the rectangle of the page touches, and no others.
  std::vector<qvReportCell*> SelectCellsInRect(const qvRect& rect);
  bool HasSelectedCells() const;
  // Row by row, without the covered ones; and the range around them.
  std::vector<qvReportCell*> GetSelectedCells() const;
  std::optional<qvCellRange> GetSelectedCellsBounds() const;
  qvReportCell* GetActiveCell() const;
  void DeactivateCells();

  // ---- Drawing ----
  void DrawAllRows(qvDC& dc);
  bool HasFormulas() const;
  // Whether a row or a cell is to be drawn there.

  // ---- Undo (grid_undo.cpp); before the change ----
  // Null while the table lies on no page.
  qvUndoManager* GetUndoManager() const;
  // Which rows and cells there are, their sizes and their merging.
  void RecordLayout();
  void RecordChange(qvReportCell& cell);
  void RecordChange(qvReportRow& row);
  // All changes of the layout while it lives are one step, and are shown at its end.
  class Step {
   public:
    explicit Step(qvTableGrid& grid);
    ~Step();
    Step(const Step&) = delete;
    Step& operator=(const Step&) = delete;

   private:
    qvRef<qvReportDoc> document_;
    std::optional<qvUndoManager::Pause> pause_;
  };

  // ---- For the table, its rows and its cells ----
  // After a change from that row on: everything gets its place, and the table its size.
  void Changed(std::size_t first_row = 0);
  void RowChanged(qvReportRow& row, std::size_t first_cell);
  // The rows and columns are stretched to fill it; without an area they only follow its corner.
  void FitInto(const qvRectF& rect);
  void Transform(const qvMatrix& matrix);
  void SetPage(std::int32_t page);
  void Save(qvRecordWriter& writer) const;
  bool Load(qvRecordReader& reader);
  // Where both have as many cells in each row, its own stay who they are.
  void CopyFrom(const qvTableGrid& other);

 private:
  class LayoutUndo;
  class CellUndo;
  class RowUndo;

  qvRef<qvReportRow> NewRow(std::int32_t height, const qvReportRow* like);
  void Place(std::size_t first_row);
  void PlaceCells(qvReportRow& row, std::size_t first);
  void PlaceMergedCells(std::size_t first_row);
  void FindMatrix(const qvRectF& rect);
  qvRectF ToPage(const qvRect& rect) const;
  void Show();

  // While rows or columns come and go, the cells know nothing of their merging.
  std::vector<qvCellRange> TakeMerges();
  void Merge(const qvCellRange& range);
  FString JoinTexts(const qvCellRange& range) const;
  struct Blanks;
  Blanks FindBlanks(std::size_t first) const;
  bool MoveRows(std::size_t first, std::int32_t by, std::size_t beside);
  void Follow(const qvShiftOfRows& shift, std::size_t first);
  bool HasOthersBelow(const qvReportCell& cell, std::size_t row) const;
  void TakeLookOfNext(Axis axis, std::size_t index);
  using NewIndex = std::function<std::size_t(std::size_t index)>;
  void FollowInserted(Axis axis, std::size_t index);
  void FollowLines(Axis axis, const NewIndex& new_index);
  void MergeAfterInsert(std::span<qvCellRange> ranges, Axis axis, std::size_t index);
  void MergeAfterDelete(std::span<qvCellRange> ranges, Axis axis, std::size_t index);
  template <class Visit>
  void ForEachCell(const qvCellRange& range, Visit visit) const {
    for (std::size_t row = range.first.row; row <= range.last.row && row < rows_.size(); ++row) {
      const std::size_t count = rows_[row]->cells_.size();
      for (std::size_t at = range.first.column; at <= range.last.column && at < count; ++at)
        visit(*rows_[row]->cells_[at], qvCellPosition{row, at});
    }
  }
  static constexpr qvCellRange everything{{0, 0}, {SIZE_MAX, SIZE_MAX}};

  qvReportDoc& document_;
  qvWeak<qvTable> table_;
  Rows rows_;
  qvMatrix to_page_;
  int quarter_turns_ = 0;
  std::int32_t width_ = 0;  // of the widest row
  int open_steps_ = 0;
  bool keeps_apart_ = false;
};

// In all tables of the document, formulas call objects by other names from now on.
void qvChangeNamesInFormulas(qvReportDoc& document, const qvNameChange& change);
