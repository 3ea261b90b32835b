/*
 * Keeps the rows and cells of a table in order, gives them their places and changes how many there
 * are. Sizes and places are whole numbers counted from the table's own corner; a matrix carries
 * them to the page, turned by quarters. Inserting and deleting take the merges out, move rows or
 * cells and put the merges back, except when a row is added at the end. Placing runs downwards and
 * to the right, because a place begins where the one before it ends. Afterwards the table gets its
 * rectangle from the last row and the greatest width.
 */
#include "report/tables/table_grid.h"

#include <algorithm>

#include "platform/rounding.h"
#include "report/document/report_doc.h"
#include "report/layers/document_layers.h"
#include "report/model/records/record.h"
#include "report/tables/table.h"

namespace {

// Far beyond any page; two of them can still be added.
constexpr std::int32_t farthest_in_table = (1 << 30) - 1;

// Places stop at the limit instead of overflowing: eight rows of the greatest size, 1 << 27, reach
// it, and any further ones begin there too.
std::int32_t Behind(std::int32_t start, std::int32_t size) {
  return std::min(start + size, farthest_in_table);
}

// The edges are rounded, not the sizes, so that they add up to the whole.
class Stretching {
 public:
  explicit Stretching(double factor) : factor_(factor) {}

  // With a factor of 1, three sizes of 1.4 have edges at 1.4, 2.8 and 4.2, rounded to 1, 3 and 4,
  // so the sizes become 1, 2 and 1. Rounded singly they would lose one. The exact size is kept
  // unrounded, so that stretching again doesn't pile up errors.
  void Next(float& exact, std::int32_t& size) {
    const std::int32_t start = qvRounded(static_cast<float>(sum_));
    exact = static_cast<float>(exact * factor_);
    sum_ += exact;
    size = qvTableGrid::PossibleSize(qvRounded(static_cast<float>(sum_)) - start);
  }

 private:
  double factor_;
  double sum_ = 0;
};

}  // namespace

// The bound on both counts comes first, so that the product below can't overflow 64 bits. One is
// added to the columns for the row itself, so rows without cells cost something too.
bool qvHasRoomForCells(qvReportDoc& document, std::size_t rows, std::size_t columns) {
  constexpr std::size_t most = 1 << 24;
  const Limits& limits = document.topDocument().Pdf().GetLimits();
  return rows < most && columns < most &&
         limits.Allows(rows * (columns + 1) * sizeof(qvReportCell));
}

qvTableGrid::qvTableGrid(qvReportDoc& document, qvTable& table)
    : document_(document), table_(&table) {}

qvTableGrid::~qvTableGrid() = default;

qvTable* qvTableGrid::GetTable() const {
  return table_.get();
}

bool qvTableGrid::IsInDocument() const {
  return table_ && table_->IsInDocument();
}

// A row that was taken out keeps its old index, where another row may stand by now; so the row
// itself is compared.
bool qvTableGrid::Holds(const qvReportRow& row) const {
  return row.index_ < rows_.size() && rows_[row.index_] == &row;
}

std::size_t qvTableGrid::GetColumnCount() const {
  std::size_t count = 0;
  for (const qvRef<qvReportRow>& row : rows_)
    count = std::max(count, row->cells_.size());
  return count;
}

std::int32_t qvTableGrid::PossibleSize(std::int32_t size) {
  return std::clamp(size, 0, 1 << 27);
}

// ---- Cells ----

qvReportCell* qvTableGrid::GetCell(std::size_t row, std::size_t column, Merges merges) const {
  // The column is checked against this very row, because rows may differ in length.
  if (row >= rows_.size() || column >= rows_[row]->cells_.size()) return nullptr;
  qvReportCell* const cell = rows_[row]->cells_[column].get();
  return merges == Merges::Resolve ? GetMergedCellOwner(*cell) : cell;
}

std::optional<qvCellPosition> qvTableGrid::GetCellPosition(const qvReportCell& cell) const {
  const qvReportRow* const row = cell.GetRow();
  // The stored numbers may be out of date, so they count only if this very cell is found there.
  // Merges are not resolved, which lets a covered cell find its own position.
  if (!row || GetCell(row->index_, cell.column_) != &cell) return std::nullopt;
  return qvCellPosition{row->index_, cell.column_};
}

// ---- Places ----

qvRect qvTableGrid::GetCellRangeRect(const qvCellRange& range) const {
  // The first cell must exist, while the last one is cut to what is there; a range that is open at
  // its end therefore works.
  if (!GetCell(range.first.row, range.first.column)) return {};
  const qvReportRow& top = *rows_[range.first.row];
  const qvReportRow& bottom = *rows_[std::min(range.last.row, rows_.size() - 1)];
  // Left and right are those of the top row, also where lower rows have other widths.
  const qvReportCell& last = *top.cells_[std::min(range.last.column, top.cells_.size() - 1)];
  return {top.cells_[range.first.column]->x_, top.y_, last.x_ + last.width_,
          bottom.y_ + bottom.height_};
}

qvRectF qvTableGrid::ToPage(const qvRect& rect) const {
  return to_page_.BoundsOf({static_cast<float>(rect.left), static_cast<float>(rect.top),
                            static_cast<float>(rect.right), static_cast<float>(rect.bottom)});
}

qvReportCell* qvTableGrid::RowFromPoint(qvPoint point, int* hit) const {
  const qvPointF inside = to_page_.Inverse()
                              .value_or(qvMatrix())
                              .Apply({static_cast<float>(point.x), static_cast<float>(point.y)});
  const std::int32_t x = qvRounded(inside.x), y = qvRounded(inside.y);
  if (hit) *hit = Inside;
  // Halving works because places never decrease from row to row. A point on an edge belongs to the
  // row above: with a bottom at 300, y = 300 still finds that row and 301 the next.
  const auto row = std::ranges::partition_point(
      rows_, [&](const auto& above) { return above->y_ + above->height_ < y; });
  if (x < 0 || y < 0 || row == rows_.end()) return nullptr;
  const auto cell = std::ranges::partition_point(
      (*row)->cells_, [&](const auto& before) { return before->x_ + before->width_ < x; });
  if (cell == (*row)->cells_.end()) return nullptr;

  constexpr std::int32_t reach = 40;
  // The edges are those of the whole merged range, although the cell returned is the one under the
  // point, even if another covers it.
  const qvRect rect = GetCellRangeRect(GetMergedRange({(*row)->index_, (*cell)->column_}));
  if (hit && rect.bottom - y <= reach) *hit = BottomEdge;
  // In the corner the right edge wins: with right at 1000 and bottom at 500, the point 980, 480 is
  // near both and reports RightEdge.
  if (hit && rect.right - x <= reach) *hit = RightEdge;
  return cell->get();
}

// The cells before the first one must already have their places, and the row its height and y.
// Merged cells get the rectangle of their single cell here; PlaceMergedCells widens it later.
void qvTableGrid::PlaceCells(qvReportRow& row, std::size_t first) {
  const std::int32_t page = table_ ? table_->GetPage() : qvPDFObject::no_page;
  const std::int32_t bottom = row.y_ + row.height_;
  for (std::size_t column = first; column < row.cells_.size(); ++column) {
    qvReportCell& cell = *row.cells_[column];
    const qvReportCell* const before = column > 0 ? row.cells_[column - 1].get() : nullptr;
    cell.column_ = static_cast<std::uint32_t>(column);
    cell.x_ = before ? Behind(before->x_, before->width_) : 0;
    cell.SetPage(page);
    cell.SetBoundRect(ToPage({cell.x_, row.y_, cell.x_ + cell.width_, bottom}));
  }
  row.SetPage(page);
  row.SetBoundRect(ToPage({0, row.y_, row.GetWidth(), bottom}));
  // Only grows here, since another row may be the widest. To let it shrink, callers set it to 0
  // first.
  width_ = std::max(width_, row.GetWidth());
}

// Ranges that begin further up may reach down into what has changed.
void qvTableGrid::PlaceMergedCells(std::size_t first_row) {
  ForEachCell({{first_row, 0}, everything.last}, [&](qvReportCell& cell, qvCellPosition position) {
    if (cell.merge_.option == 0) return;
    // The owner gets the rectangle as well, even above the first row: for a range over rows 1 to 3
    // and a change from row 2 on, the covered cells in row 2 bring the new size up to row 1.
    const qvCellRange range = GetMergedRange(position);
    cell.SetBoundRect(ToPage(GetCellRangeRect(range)));
    GetCell(range.first.row, range.first.column)->SetBoundRect(cell.GetBoundRect());
  });
}

// Rows above the first one keep their places and must be right already. Starting at 0 measures the
// width afresh; starting later keeps the width known so far.
void qvTableGrid::Place(std::size_t first_row) {
  if (first_row == 0) width_ = 0;
  for (std::size_t index = first_row; index < rows_.size(); ++index) {
    qvReportRow& row = *rows_[index];
    row.index_ = index;
    row.y_ = index > 0 ? Behind(rows_[index - 1]->y_, rows_[index - 1]->height_) : 0;
    PlaceCells(row, 0);
  }
  // Last, because a merged range needs the places of all its rows.
  PlaceMergedCells(first_row);
}

void qvTableGrid::Show() {
  if (!table_ || rows_.empty()) return;
  // The old rectangle is kept so that a table that got smaller is also redrawn where it no longer
  // is.
  const qvRectF before = table_->GetBoundRect();
  table_->SetBoundRect(ToPage({0, 0, width_, rows_.back()->y_ + rows_.back()->height_}));
  document_.ObjectChanged(*table_.get());
  if (IsInDocument())
    document_.InvalidateArea(before.United(table_->GetBoundRect()), table_->GetPage());
}

void qvTableGrid::Changed(std::size_t first_row) {
  // An unturned table takes its corner from its rectangle. A turned one keeps its matrix, so the
  // corner it starts from stays where it is while its size changes.
  if (table_ && quarter_turns_ == 0) FindMatrix(table_->GetBoundRect());
  Place(first_row);
  Show();
}

// Places only the cells of this row from the given one on, so filling a long table doesn't place
// all of it for each cell. Rows below aren't moved; a new height needs Changed instead.
void qvTableGrid::RowChanged(qvReportRow& row, std::size_t first_cell) {
  // Steps place everything at their end.
  if (!Holds(row) || open_steps_ > 0) return;
  // The only row is also the widest, so here the table may become narrower.
  if (rows_.size() == 1) width_ = 0;
  PlaceCells(row, first_cell);
  Show();
}

void qvTableGrid::FindMatrix(const qvRectF& rect) {
  // One matrix for each number of quarters, each starting from another corner. With one quarter
  // the table's origin lies at the left bottom, and its point 100, 0 goes to 100 above that.
  const qvMatrix turned[] = {{1, 0, 0, 1, rect.left, rect.top},
                             {0, -1, 1, 0, rect.left, rect.bottom},
                             {-1, 0, 0, -1, rect.right, rect.bottom},
                             {0, 1, -1, 0, rect.right, rect.top}};
  to_page_ = turned[quarter_turns_];
}

void qvTableGrid::FitInto(const qvRectF& rect) {
  FindMatrix(rect);
  double width = 0, height = 0;
  for (const qvRef<qvReportRow>& row : rows_) {
    double of_row = 0;
    for (const qvRef<qvReportCell>& cell : row->cells_)
      of_row += cell->exact_width_;
    width = std::max(width, of_row);
    height += row->exact_height_;
  }
  // A target below 1, or a table without extent, gives the factor 1: then the sizes stay and only
  // the corner follows.
  const auto factor = [](double from, float to) { return from > 0 && to >= 1 ? to / from : 1; };
  // On its side, the table's height runs along the width of the rectangle.
  const bool is_on_side = quarter_turns_ % 2 != 0;
  Stretching down(factor(height, is_on_side ? rect.Width() : rect.Height()));
  for (const qvRef<qvReportRow>& row : rows_) {
    down.Next(row->exact_height_, row->height_);
    // Starts anew for each row, but with the factor of the widest one: if that goes from 3000 to
    // 6000, a row of 1000 becomes 2000 and stays the shorter one.
    Stretching across(factor(width, is_on_side ? rect.Height() : rect.Width()));
    for (const qvRef<qvReportCell>& cell : row->cells_)
      across.Next(cell->exact_width_, cell->width_);
  }
  Place(0);
}

void qvTableGrid::Transform(const qvMatrix& matrix) {
  const qvMatrix now = to_page_.Then(matrix);
  // The larger part decides which quarter is nearest. A b of -1 means one quarter, an a of -1 two,
  // a b of 1 three.
  const bool is_on_side = std::fabs(now.b) > std::fabs(now.a);
  quarter_turns_ = is_on_side ? (now.b < 0 ? 1 : 3) : (now.a < 0 ? 2 : 0);
  // Measured on the new matrix alone, because the text already has the size that earlier ones gave
  // it; a mere turn leaves it as it is.
  if (const double scale = matrix.MeanScale(); std::fabs(scale - 1) > 1e-5)
    ForEachCell(everything, [&](qvReportCell& cell, qvCellPosition) { cell.ScaleText(scale); });
  // Reads the table's rectangle, which therefore must already be the transformed one.
  if (table_) FitInto(table_->GetBoundRect());
}

void qvTableGrid::SetPage(std::int32_t page) {
  for (const qvRef<qvReportRow>& row : rows_)
    row->SetPage(page);
  ForEachCell(everything, [&](qvReportCell& cell, qvCellPosition) { cell.SetPage(page); });
}

// ---- Rows and columns ----

qvRef<qvReportRow> qvTableGrid::NewRow(std::int32_t height, const qvReportRow* like) {
  auto row = qvMakeRef<qvReportRow>(&document_);
  // Takes over the number and widths of the cells of the other row, not what they hold.
  row->SetHeight(height == usual_height ? document_.GetSetting(u"RowHeight").ToInteger() : height);
  for (std::size_t column = 0; like && column < like->cells_.size(); ++column)
    row->cells_.push_back(row->NewCell(like->cells_[column]->width_));
  return row;
}

bool qvTableGrid::InsertRow(std::size_t index, std::int32_t height) {
  if (index > rows_.size()) return false;
  const qvRef<qvReportRow> row =
      NewRow(height, rows_.empty() ? nullptr : rows_[index > 0 ? index - 1 : 0].get());
  // Tables are built row by row, so that must not cost more than the row.
  if (index == rows_.size()) {
    // Nothing stands behind the end, so no merge and no formula has to move.
    RecordLayout();
    rows_.push_back(row);
    Changed(index);
    return true;
  }
  // Opened around the inner step, so that the formulas that follow and the new layout are undone
  // together.
  const qvUndoManager::Step with_formulas(GetUndoManager());
  FollowInserted(&qvCellPosition::row, index);
  const Step step(*this);
  // Taken while the old positions still hold; MergeAfterInsert then works out where each range
  // lies with the new row.
  std::vector<qvCellRange> merges = TakeMerges();
  rows_.insert(rows_.begin() + static_cast<std::ptrdiff_t>(index), row);
  MergeAfterInsert(merges, &qvCellPosition::row, index);
  return true;
}

bool qvTableGrid::InsertColumn(std::size_t index, std::int32_t width) {
  if (rows_.empty() || index > GetColumnCount()) return false;
  const qvUndoManager::Step with_formulas(GetUndoManager());
  FollowInserted(&qvCellPosition::column, index);
  const Step step(*this);
  std::vector<qvCellRange> merges = TakeMerges();
  for (const qvRef<qvReportRow>& row : rows_)
    row->InsertCell(index, width);
  MergeAfterInsert(merges, &qvCellPosition::column, index);
  return true;
}

bool qvTableGrid::DeleteRow(std::size_t index) {
  if (index >= rows_.size()) return false;
  const qvUndoManager::Step with_formulas(GetUndoManager());
  // Within an open step the caller has done this for all lines at once; doing it here too would
  // move the formulas twice.
  if (open_steps_ == 0) FollowDeleted(&qvCellPosition::row, {&index, 1});
  const Step step(*this);
  std::vector<qvCellRange> merges = TakeMerges();
  // Keeps the row alive after it leaves the list, so that its cells can still be deselected.
  const qvRef<qvReportRow> row = rows_[index];
  rows_.erase(rows_.begin() + static_cast<std::ptrdiff_t>(index));
  MergeAfterDelete(merges, &qvCellPosition::row, index);
  row->SelectCells(false);
  return true;
}

bool qvTableGrid::DeleteColumn(std::size_t index) {
  if (index >= GetColumnCount()) return false;
  const qvUndoManager::Step with_formulas(GetUndoManager());
  if (open_steps_ == 0) FollowDeleted(&qvCellPosition::column, {&index, 1});
  const Step step(*this);
  std::vector<qvCellRange> merges = TakeMerges();
  // The merges are out by now, so each row can lose its cell without regard to ranges that cross
  // the column.
  for (const qvRef<qvReportRow>& row : rows_)
    row->DeleteCell(index);
  MergeAfterDelete(merges, &qvCellPosition::column, index);
  return true;
}

bool qvTableGrid::SetSize(std::size_t rows, std::size_t columns) {
  if (!qvHasRoomForCells(document_, rows, columns)) return false;
  const Step step(*this);
  // The ranges are cut to the new size at the end: one over rows 1 to 4 becomes 1 to 2 when three
  // rows stay, and one that begins in row 3 is dropped.
  const std::vector<qvCellRange> merges = TakeMerges();
  while (rows_.size() > rows) {
    const qvRef<qvReportRow> last = std::move(rows_.back());
    rows_.pop_back();
    last->SelectCells(false);
  }
  for (const qvRef<qvReportRow>& row : rows_) {
    while (row->cells_.size() > columns)
      row->DeleteCell(row->cells_.size() - 1);
  }
  // New rows repeat the last one; if that is still too short, the loop below fills up both.
  while (rows_.size() < rows)
    rows_.push_back(NewRow(usual_height, rows_.empty() ? nullptr : rows_.back().get()));
  const std::int32_t width = document_.GetSetting(u"CellWidth").ToInteger();
  for (const qvRef<qvReportRow>& row : rows_) {
    while (row->cells_.size() < columns)
      row->cells_.push_back(row->NewCell(width));
  }
  for (const auto& [first, last] : merges) {
    if (first.row < rows && first.column < columns)
      Merge({first, {std::min(last.row, rows - 1), std::min(last.column, columns - 1)}});
  }
  return true;
}

bool qvTableGrid::SetColumnWidth(std::size_t column, std::int32_t width, Shift shift) {
  if (column >= GetColumnCount()) return false;
  // Holds back the placing until all rows have their new width.
  const Step step(*this);
  for (const qvRef<qvReportRow>& row : rows_)
    row->SetCellWidth(column, width, shift);
  return true;
}

bool qvTableGrid::SetRowHeight(std::size_t index, std::int32_t height, Shift shift) {
  if (index >= rows_.size()) return false;
  qvReportRow& row = *rows_[index];
  // Without shifting, only the border to the next row moves and what is below stays. Rows of 300
  // and 200 asked for 400 become 400 and 100; asked for 600, the first is cut to 500 and the next
  // gets 0.
  qvReportRow* const next =
      shift == Shift::No && index + 1 < rows_.size() ? rows_[index + 1].get() : nullptr;
  // Two rows change in the first case, so the whole layout is recorded.
  next ? RecordLayout() : RecordChange(row);
  const std::int32_t both = next ? row.height_ + next->height_ : 0;
  row.SetHeight(next ? std::min(height, both) : height);
  // Reckoned from the height the row has really taken, not from the one asked for.
  if (next) next->SetHeight(both - row.height_);
  Changed(index);
  return true;
}

// ---- Drawing ----

// By number, because a formula may change the table.
void qvTableGrid::DrawAllRows(qvDC& dc) {
  // Held for the whole drawing, because a formula may let go of the table.
  const qvRef<qvReportDoc> alive(&document_);
  // Text that is too large for its cell stands out of it.
  constexpr float overhang = 1440;
  const qvRectF shown = dc.visible.Inflated(overhang, overhang);
  const auto is_seen = [&](const qvRef<qvReportCell>& cell) {
    // The margin of 1 gives even a cell without width or height an area to be seen by.
    return !cell->GetBoundRect().Inflated(1, 1).Intersected(shown).IsEmpty();
  };
  for (std::size_t index = 0; index < rows_.size(); ++index) {
    // The reference keeps the row while its own cells are drawn, even if it is removed meanwhile.
    const qvRef<qvReportRow> row = rows_[index];
    // Rows are left out only when drawing to pixels with a known visible area; other output gets
    // all of them.
    if (dc.HasPixels() && !dc.visible.IsEmpty() && std::ranges::none_of(row->cells_, is_seen))
      continue;
    dc.StartRow(row->height_);
    row->DrawCells(dc);
    dc.EndRow();
  }
}

bool qvTableGrid::HasFormulas() const {
  return std::ranges::any_of(rows_, [](const qvRef<qvReportRow>& row) {
    return std::ranges::any_of(row->cells_, &qvReportCell::HasFormula);
  });
}

// ---- Records and copies ----

void qvTableGrid::Save(qvRecordWriter& writer) const {
  // Load reads in just this order: the turns as one byte, the number of rows, then the rows.
  writer.Write(static_cast<std::uint8_t>(quarter_turns_));
  writer.Write(static_cast<std::uint32_t>(rows_.size()));
  for (const qvRef<qvReportRow>& row : rows_)
    row->Save(writer);
}

bool qvTableGrid::Load(qvRecordReader& reader) {
  std::uint8_t turns = 0;
  std::uint32_t count = 0;
  if (!reader.Read(turns) || !reader.Read(count)) return false;
  // Read into a list of its own, so that a failure leaves the present rows as they are.
  Rows rows;
  for (std::size_t cells = 0; count > 0; --count) {
    rows.push_back(NewRow(0, nullptr));
    if (!rows.back()->Load(reader)) return false;
    // Checked after each row, so a huge count stops at the limit instead of using up memory. The
    // added one makes empty rows count as well.
    cells += rows.back()->cells_.size() + 1;
    if (!qvHasRoomForCells(document_, cells, 0)) return false;
  }
  // Before the old rows go, while their cells can still be reached.
  SelectAllCells(false);
  rows_ = std::move(rows);
  // Keeps the number within the four matrices: 5 becomes 1.
  quarter_turns_ = turns & 3;
  if (table_) FindMatrix(table_->GetBoundRect());
  Place(0);
  return true;
}

void qvTableGrid::CopyFrom(const qvTableGrid& other) {
  const auto count_of = [](const qvRef<qvReportRow>& row) { return row->cells_.size(); };
  // Compares the number of rows and the cells in each. Only if these differ are new rows made,
  // with the same shape but still without content.
  if (!std::ranges::equal(rows_, other.rows_, {}, count_of, count_of)) {
    SelectAllCells(false);
    rows_.clear();
    for (const qvRef<qvReportRow>& row : other.rows_)
      rows_.push_back(NewRow(0, row.get()));
  }
  for (std::size_t index = 0; index < rows_.size(); ++index) {
    rows_[index]->CopyFrom(*other.rows_[index]);
    rows_[index]->SetHeight(other.rows_[index]->height_);
  }
  ForEachCell(everything, [&](qvReportCell& cell, qvCellPosition at) {
    // Exists for certain, because both have the same shape by now; for the same reason the merging
    // can be taken over unchanged.
    qvReportCell& source = *other.GetCell(at.row, at.column);
    cell.CopyFrom(source);
    cell.SetWidth(source.width_);
    cell.merge_ = source.merge_;
  });
  // The matrix has to be there before placing, which derives the rectangles on the page from it.
  to_page_ = other.to_page_;
  quarter_turns_ = other.quarter_turns_;
  Place(0);
}
