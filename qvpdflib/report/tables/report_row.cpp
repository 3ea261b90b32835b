/*
 * Keeps the cells of a table row in order from left to right and tells the table's grid when they
 * change. Methods that add, drop or resize cells end in CellsChanged with the first column
 * concerned, since the grid decides where cells lie; x_, y_ and index_ are read here but not set.
 * Hosts and formulas may run while cells are selected, deactivated or drawn, so those loops hold
 * references to the cells. The attributes at the end open the same data to hosts, and the grid
 * records undo before a value changes.
 */
#include "report/tables/report_row.h"

#include <algorithm>
#include <unordered_set>

#include "dc/pdf/pdf_dc.h"
#include "platform/rounding.h"
#include "report/document/report_doc.h"
#include "report/layers/document_layers.h"
#include "report/objects/containers/section.h"
#include "report/objects/pdf_object_rows.h"
#include "report/pages/report_page.h"
#include "report/tables/table_grid.h"

qvReportRow::~qvReportRow() = default;

// Null when the row has no document or that document has no grid, so callers test the result
// before they use it.
qvTableGrid* qvReportRow::GetGrid() const {
  return GetDocument() ? GetDocument()->GetGrid() : nullptr;
}

// A row that was taken out can still have its document and reach the grid through it, so the grid
// is also asked whether it holds this row.
bool qvReportRow::IsInDocument() const {
  const qvTableGrid* const grid = GetGrid();
  return grid && grid->IsInDocument() && grid->Holds(*this);
}

// The right edge of the last cell, so it is right once the grid has placed the cells: a last cell
// at 1200 that is 800 wide gives 2000.
std::int32_t qvReportRow::GetWidth() const {
  return cells_.empty() ? 0 : cells_.back()->x_ + cells_.back()->width_;
}

// Both heights are set together, so that later scaling starts from the new height and not from an
// older exact one.
void qvReportRow::SetHeight(std::int32_t height) {
  height_ = qvTableGrid::PossibleSize(height);
  exact_height_ = static_cast<float>(height_);
}

void qvReportRow::Move(const qvRectF& rect) {
  if (!GetGrid() || !GetGrid()->Holds(*this)) return;
  const qvRectF size = rect.Normalized();
  // After an odd number of quarter turns the row's height runs across the page. A rectangle 300
  // wide and 5000 high then gives a height of 300, otherwise 5000.
  const bool is_on_side = GetGrid()->GetQuarterTurns() % 2 != 0;
  GetGrid()->SetRowHeight(index_, qvRounded(is_on_side ? size.Width() : size.Height()));
}

// ---- Its cells ----

qvRef<qvReportCell> qvReportRow::NewCell(std::int32_t width) {
  if (width == usual_width && GetDocument())
    width = GetDocument()->GetSetting(u"CellWidth").ToInteger();
  auto cell = qvMakeRef<qvReportCell>(*this);
  cell->SetWidth(width);
  return cell;
}

// The number is that of the first cell whose place may differ; those to the left of it keep
// theirs. A row without a grid has nobody to tell.
void qvReportRow::CellsChanged(std::size_t first) {
  if (qvTableGrid* const grid = GetGrid()) grid->RowChanged(*this, first);
}

void qvReportRow::SetCellCount(std::size_t count) {
  // Before the cells go, because they could not be deselected through the row afterwards.
  SelectCells(false);
  cells_.clear();
  if (count > 0 && GetDocument()) {
    qvReportDoc& top = GetDocument()->topDocument();
    const qvReportPage* const page = top.GetCurrentPage();
    const auto page_width = static_cast<std::size_t>(page ? page->GetDisplayedSize().x : 0);
    // Whole twips, and the remainder is left over: 11906 for 4 cells gives 2976 each and leaves 2.
    // Without a current page the width is 0. The division needs the test for a count above 0.
    const auto width = static_cast<std::int32_t>(page_width / count);
    top.KeepSetting(u"CellWidth", width);
    while (cells_.size() < count)
      cells_.push_back(NewCell(width));
  }
  CellsChanged(0);
}

bool qvReportRow::InsertCell(std::size_t index, std::int32_t width) {
  // An index equal to the count is allowed and appends the cell.
  if (index > cells_.size()) return false;
  cells_.insert(cells_.begin() + static_cast<std::ptrdiff_t>(index), NewCell(width));
  CellsChanged(index);
  return true;
}

bool qvReportRow::DeleteCell(std::size_t index) {
  if (index >= cells_.size()) return false;
  // The base class is called directly to clear the cell's own mark. The cell's override would act
  // on the covering cell where this one is covered.
  cells_[index]->qvPDFObject::SetSelected(false);
  cells_.erase(cells_.begin() + static_cast<std::ptrdiff_t>(index));
  CellsChanged(index);
  return true;
}

bool qvReportRow::SetCellWidth(std::size_t index, std::int32_t width, Shift shift) {
  if (index >= cells_.size()) return false;
  qvReportCell& cell = *cells_[index];
  qvReportCell* const next =
      shift == Shift::No && index + 1 < cells_.size() ? cells_[index + 1].get() : nullptr;
  // With Shift::No the two cells share what they have together, so the right edge of the next one
  // stays. Of 1000 and 600, a request for 1800 is cut to 1600. The last cell has no neighbour and
  // simply takes the width.
  const std::int32_t both = next ? cell.width_ + next->width_ : 0;
  cell.SetWidth(next ? std::min(width, both) : width);
  // Worked out from the width that the cell really has now, not from the one asked for, so that
  // the sum stays the same.
  if (next) next->SetWidth(both - cell.width_);
  CellsChanged(index);
  return true;
}

// Hosts hear of these, and may change the row.
void qvReportRow::SelectCells(bool select) {
  // The loop runs over a copy of the list, which keeps its place and the cells alive if a host
  // changes cells_ meanwhile.
  for (const qvRef<qvReportCell>& cell : Cells(cells_)) {
    cell->SetSelected(select);
    if (!select) cell->qvPDFObject::SetSelected(false);  // from before it was covered
  }
}

void qvReportRow::DeactivateCells() {
  for (const qvRef<qvReportCell>& cell : Cells(cells_))
    cell->Activate(false);
}

qvVisibility qvReportRow::VisibilityOf(const qvReportCell& cell) const {
  // The flags of row and cell are joined, and the cell counts as visible when neither of the two
  // is hidden.
  return {GetHidden() | cell.GetHidden(), !IsHidden() && !cell.IsHidden()};
}

// By number, because a formula may change the row.
void qvReportRow::DrawCells(qvDC& dc) {
  auto* const file = dc.IsForFile() ? dynamic_cast<qvPdfDC*>(&dc) : nullptr;
  // The grid and the count are tested again for each cell, and the reference keeps the current
  // cell alive even if its formula removes it from the row.
  for (std::size_t column = 0; GetGrid() && column < cells_.size(); ++column) {
    const qvRef<qvReportCell> cell = cells_[column];
    const qvVisibility visibility = VisibilityOf(*cell);
    dc.StartCell(cell->Describe());
    if (file) {
      // A PDF file gets hidden cells too, drawn within a scope that carries their visibility.
      // Other devices draw a cell or leave it out, but hear StartCell and EndCell either way, so
      // the pairs stay complete.
      const qvVisibleScope scope(*file, *cell, visibility);
      cell->Draw(dc);
    } else if (GetDocument()->GetLayers().ShowsAll() ||
               qvIsShown(*GetDocument(), visibility, dc.purpose)) {
      cell->Draw(dc);
    }
    dc.EndCell();
  }
}

std::vector<FormatTag> qvReportRow::GetTextSegments() const {
  std::vector<FormatTag> segments;
  for (const qvRef<qvReportCell>& cell : cells_)
    std::ranges::copy(cell->GetTextSegments(), std::back_inserter(segments));
  return segments;
}

// Only those that were made for this row, and each of them once.
void qvReportRow::TakeCells(const AttributeValue::Objects& cells) {
  std::unordered_set<const qvReportCell*> taken;
  // The list passed in holds its own references, so clearing first does not destroy cells that are
  // about to come back. The order of the list becomes that of the columns: B, A, B leaves B, A.
  cells_.clear();
  for (const qvRef<qvObject>& object : cells) {
    auto* const cell = dynamic_cast<qvReportCell*>(object.get());
    if (cell && cell->GetRow() == this && taken.insert(cell).second) cells_.emplace_back(cell);
  }
}

// ---- Attributes ----

struct qvReportRow::Rows : qvPDFObjectRows {
  static constexpr std::uint16_t height = 3, cells = 7;

  static constexpr AttributeAccess Y() {
    return qvAccess<qvReportRow>([](const qvReportRow& row) { return row.y_; });
  }
  static constexpr AttributeAccess Height() {
    return qvAccess<qvReportRow>(
        [](const qvReportRow& row) { return row.height_; },
        [](qvReportRow& row, AttributeValue&& value) { row.SetHeight(value.ToInteger()); });
  }
  static constexpr AttributeAccess Section() {
    return qvAccess<qvReportRow>(
        [](const qvReportRow& row) {
          // Reading makes the section, which is why section_ is mutable. Setting null or an object
          // of another kind empties it, and the next read makes a new one.
          if (!row.section_) row.section_ = qvMakeRef<qvSection>(row.GetDocument());
          return row.section_;
        },
        [](qvReportRow& row, AttributeValue&& value) {
          auto section = value.Take<qvRef<qvObject>>();
          row.section_ = dynamic_cast<qvSection*>(section.get()) ? std::move(section) : nullptr;
        });
  }
  static constexpr AttributeAccess CellArray() {
    return qvAccess<qvReportRow>(
        [](const qvReportRow& row) {
          return AttributeValue::Objects(row.cells_.begin(), row.cells_.end());
        },
        [](qvReportRow& row, AttributeValue&& value) {
          row.TakeCells(value.Take<AttributeValue::Objects>());
        });
  }
  static qvObject* NewElement(qvObject& row) {
    // The new cell belongs to this row, so TakeCells will accept it later. Detach passes the
    // reference on to the caller.
    return static_cast<qvReportRow&>(row).NewCell(0).Detach();
  }
};

const AttributeTable& qvReportRow::GetAttributeTable() const {
  using enum AttributeType;
  using This = qvReportRow;
  constexpr std::uint32_t hidden = AttributeIsHidden, read_only = AttributeIsReadOnly;
  constexpr auto section = static_cast<std::int32_t>(qvObjectTypeSection);
  // clang-format off
  static constexpr Attribute rows[] = {
      Rows::WithOptions(Rows::Name, read_only),
      Rows::WithDefault(Rows::Page, 0),
      {.Id = 2, .Name = u"yPos", .Type = Int32, .Options = read_only, .HelpString = u"Vertical position", .Access = Rows::Y()},
      {.Id = Rows::height, .Name = u"Height", .Type = Int32, .HelpString = u"Row height", .Access = Rows::Height(), .Check = qvIsNoLess<0>},
      {.Id = 4, .Name = u"NewPage", .Type = Boolean, .Options = hidden, .HelpString = u"Force new page at this row", .Access = qvAccessMember<&This::new_page_>()},
      {.Id = 5, .Name = u"Section", .Type = Object, .Default = section, .Options = hidden, .HelpString = u"Section associated with this row", .Access = Rows::Section()},
      {.Id = 6, .Name = u"RowType", .Type = Int32, .Options = hidden, .HelpString = u"Row type", .Access = qvAccessMember<&This::row_type_>()},
      {.Id = Rows::cells, .Name = u"CellArray", .Type = ObjArray, .Options = hidden, .HelpString = u"Cell array", .Access = Rows::CellArray(), .NewElement = Rows::NewElement},
      {.Id = 8, .Name = u"Title", .Type = String, .Options = hidden, .HelpString = u"Row title (headers, sections, ...)", .Access = qvAccessMember<&This::title_>()},
      Rows::ObjectTypeOf(qvObjectTypeRow),
      Rows::Hidden};
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

HRESULT qvReportRow::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue&) {
  // Replacing the cells changes the layout of the table, so the grid records that; for other
  // attributes a record of this row is enough.
  if (qvTableGrid* const grid = GetGrid())
    attribute.Id == Rows::cells ? grid->RecordLayout() : grid->RecordChange(*this);
  return S_OK;
}

HRESULT qvReportRow::OnAttributeChanged(const Attribute& attribute) {
  // A row that the grid doesn't hold has no valid index_ there, so it is treated as one without a
  // grid. A new height then answers E_FAIL, as it does for a row without cells.
  qvTableGrid* const grid = GetGrid() && GetGrid()->Holds(*this) ? GetGrid() : nullptr;
  if (grid) grid->Changed(index_);
  if (attribute.Id == Rows::height && (!grid || cells_.empty())) return E_FAIL;
  return qvPDFObject::OnAttributeChanged(attribute);
}

bool qvReportRow::CopyFrom(qvObject& source) {
  const auto* const other = dynamic_cast<const qvReportRow*>(&source);
  // Copying a row onto itself succeeds and does nothing; a source that is no row answers false.
  if (!other || other == this) return other != nullptr;
  row_type_ = other->row_type_;
  title_ = other->title_;
  new_page_ = other->new_page_;
  SetHidden(other->GetHidden());
  CopyAddedAttributes(*other);
  // The row gets a section of its own to copy into, so the two rows don't share one. If the source
  // has none, this row keeps what it has.
  if (other->section_ && !section_) section_ = qvMakeRef<qvSection>(GetDocument());
  if (other->section_) section_->CopyFrom(*other->section_);
  return true;
}
