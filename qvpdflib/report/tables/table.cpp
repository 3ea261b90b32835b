/*
 * Puts a table on a page as one object, while its rows and cells live in the grid of an inner
 * document that the table owns. Place, page, modified state and drawing are handled for the table
 * itself and passed on to the grid or the inner document, so the two have to be kept in step. A
 * new table is empty until OnPlaced gives it cells or a record or copy fills it. Attributes reach
 * the grid too: the counts resize it, and a moved edge makes it fit the new rectangle.
 */
#include "report/tables/table.h"

#include <algorithm>

#include "platform/rounding.h"
#include "report/document/files/document_file.h"
#include "report/document/report_doc.h"
#include "report/model/records/record.h"
#include "report/objects/pdf_object_rows.h"

namespace {

// Named because OnBeforeSetAttribute has to tell these two from the attributes of the table
// itself.
constexpr std::uint16_t column_count_id = 24, row_count_id = 25;

HRESULT HasRoomFor(const qvTable& table, int rows, int columns) {
  // This comes before the casts, as a negative count would turn into a huge unsigned one.
  if (rows < 1 || columns < 1) return E_INVALIDARG;
  return qvHasRoomForCells(table.GetContentDocument(), static_cast<std::size_t>(rows),
                           static_cast<std::size_t>(columns))
             ? S_OK
             : E_OUTOFMEMORY;
}
HRESULT HasRoomForRows(qvObject& object, AttributeValue& value) {
  const auto& table = static_cast<const qvTable&>(object);
  // The count that isn't being set is taken as at least 1, just as the setters do. An empty table
  // asked for 3 rows is checked for 3 by 1.
  return HasRoomFor(table, value.ToInteger(),
                    std::max(static_cast<int>(table.GetGrid().GetColumnCount()), 1));
}
HRESULT HasRoomForColumns(qvObject& object, AttributeValue& value) {
  const auto& table = static_cast<const qvTable&>(object);
  return HasRoomFor(table, std::max(static_cast<int>(table.GetGrid().GetRows().size()), 1),
                    value.ToInteger());
}

}  // namespace

qvTable::qvTable(qvReportDoc& document)
    : qvPDFObject(qvObjectTypeTable, &document),
      content_(qvMakeRef<qvReportDoc>(document, DocumentUsage::TableCell)) {
  // GetGrid dereferences the grid without a test, so the inner document must have it before
  // anything else uses the table.
  content_->GetTables().MakeOwnGrid(*this);
  document.topDocument().File().calls_objects = true;
  SetBorder({.color = 0});
}

qvTable::~qvTable() = default;

qvTableGrid& qvTable::GetGrid() const {
  return *content_->GetGrid();
}

void qvTable::SetSheet(bool is_sheet) {
  is_sheet_ = is_sheet;
  // The document is told when a table becomes a sheet, but not when it stops being one.
  if (is_sheet && GetDocument()) GetDocument()->GetTables().NoteSheet();
}

void qvTable::SetDocument(qvReportDoc* document) {
  // The base class goes first, so that SetSheet at the end finds the new document and tells it of
  // a sheet. Null is allowed and detaches the inner document as well.
  qvPDFObject::SetDocument(document);
  content_->setTopDocument(document);
  if (document) document->topDocument().File().calls_objects = true;
  SetSheet(is_sheet_);
}

void qvTable::SetPage(std::int32_t page) {
  if (HasNumber(page)) return;
  qvPDFObject::SetPage(page);
  GetGrid().SetPage(page);
}

bool qvTable::IsModified() const {
  return qvPDFObject::IsModified() || content_->IsModified();
}

bool qvTable::IsWrittenAnew() const {
  // Formulas are enough on their own, even when nothing has been modified.
  return IsModified() || GetGrid().HasFormulas();
}

void qvTable::SetModified(bool modified) {
  qvPDFObject::SetModified(modified);
  // Both marks are set, because IsModified joins them: clearing the table's alone would leave it
  // modified through its content.
  content_->SetModified(modified);
}

// ---- Place ----

void qvTable::Move(const qvRectF& rect) {
  // The edges are put in order for both calls, so a rectangle dragged from right to left or
  // upwards works as well.
  GetGrid().FitInto(rect.Normalized());
  qvPDFObject::Move(rect.Normalized());
}

void qvTable::Transform(const qvMatrix& matrix) {
  qvPDFObject::Transform(matrix);
  GetGrid().Transform(matrix);
}

int qvTable::HitTestHandle(qvPoint point) const {
  // A sheet offers no handles to drag.
  return is_sheet_ ? Nowhere : qvPDFObject::HitTestHandle(point);
}

HRESULT qvTable::Activate(bool activate) {
  // Hosts may hear of cells being deactivated and deselected and let go of the table, so this
  // reference keeps it until the end.
  const qvRef<qvTable> alive(this);
  if (!activate) OnRemoved();
  if (activate) SetSelected(false);
  SetActive(activate);
  return S_OK;
}

void qvTable::OnPlaced() {
  qvTableGrid& grid = GetGrid();
  // A table that was loaded or copied already has its rows, and keeps them.
  if (!grid.GetRows().empty()) return;
  // Copied before the cells are made, because new columns widen the table. Afterwards the
  // rectangle is restored and the 2 by 2 cells are fitted into it; if it is empty, they keep their
  // usual size.
  const qvRectF rect = GetBoundRect().Normalized();
  // Lasts until the method returns, so the grid records no undo of its own for making and fitting
  // the cells.
  const qvUndoManager::Pause part_of_placing(grid.GetUndoManager());
  grid.SetSize(2, 2);
  if (rect.IsEmpty()) return;
  SetBoundRect(rect);
  grid.FitInto(rect);
}

void qvTable::OnRemoved() {
  // Activate(false) comes through here as well, so leaving a table also ends the editing and
  // selection of its cells.
  GetGrid().DeactivateCells();
  GetGrid().SelectAllCells(false);
}

void qvTable::DrawContent(qvDC& dc) {
  dc.StartTable(GetBorder().width, qvRounded(GetBoundRect().left), qvRounded(GetBoundRect().top));
  GetGrid().DrawAllRows(dc);
  dc.EndTable();
}

// ---- Attributes ----

const AttributeTable& qvTable::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  using enum AttributeType;
  static constexpr auto columns = qvAccess<qvTable>(
      [](const qvTable& table) {
        return static_cast<std::int32_t>(table.GetGrid().GetColumnCount());
      },
      [](qvTable& table, AttributeValue&& value) {
        qvTableGrid& grid = table.GetGrid();
        // An empty table has 0 rows and would stay without cells, so at least 1 is used: setting 3
        // columns makes it 1 by 3. The attribute's check refuses values below 1, which the cast
        // could not take.
        grid.SetSize(std::max<std::size_t>(grid.GetRows().size(), 1),
                     static_cast<std::size_t>(value.ToInteger()));
      });
  static constexpr auto row_count = qvAccess<qvTable>(
      [](const qvTable& table) {
        return static_cast<std::int32_t>(table.GetGrid().GetRows().size());
      },
      [](qvTable& table, AttributeValue&& value) {
        qvTableGrid& grid = table.GetGrid();
        grid.SetSize(static_cast<std::size_t>(value.ToInteger()),
                     std::max<std::size_t>(grid.GetColumnCount(), 1));
      });
  static constexpr auto row_array = qvAccess<qvTable>([](const qvTable& table) {
    // The list holds references of its own, so a host can keep rows that the grid has dropped
    // since.
    const qvTableGrid::Rows& all = table.GetGrid().GetRows();
    return AttributeValue::Objects(all.begin(), all.end());
  });
  // Not saved as attributes, because Save has the grid write its rows and cells itself.
  constexpr std::uint32_t of_grid = AttributeHasNoDefault | AttributeIsNotSaved;
  // clang-format off
  static constexpr auto rows = qvJoinRows(
      Rows::Name,
      Rows::Edges,
      Rows::Border,
      Rows::Page,
      Rows::Locked,
      Attribute{.Id = column_count_id, .Category = '*', .Name = u"Columns", .Type = Int32, .Options = of_grid, .HelpString = u"Column count; new columns make the table wider", .Access = columns, .Check = HasRoomForColumns},
      Attribute{.Id = row_count_id, .Category = '*', .Name = u"Rows", .Type = Int32, .Options = of_grid, .HelpString = u"Row count", .Access = row_count, .Check = HasRoomForRows},
      Attribute{.Id = 27, .Name = u"RowArray", .Type = ObjArray, .Options = of_grid | AttributeIsHidden | AttributeIsReadOnly, .HelpString = u"Row array", .Access = row_array},
      Rows::WithId(Rows::CanActivate, 26),
      Rows::ObjectTypeOf(qvObjectTypeTable),
      Rows::Hidden,
      Rows::Visible,
      Rows::WithId(Rows::LayerID, 103));
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

HRESULT qvTable::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue&) {
  const bool is_of_grid = attribute.Id == row_count_id || attribute.Id == column_count_id;
  // The counts are left out, because they change the grid and not the table's own state.
  if (!is_of_grid && GetUndoEnabled()) qvPDFObject::RecordUndo();
  return S_OK;
}

HRESULT qvTable::OnAttributeChanged(const Attribute& attribute) {
  // One edge may change at a time, and the rows and columns follow each time to fill the new
  // rectangle.
  if (IsEdge(attribute)) GetGrid().FitInto(GetBoundRect());
  SetModified(true);
  return qvPDFObject::OnAttributeChanged(attribute);
}

// ---- Records and copies ----

void qvTable::Save(qvRecordWriter& writer) {
  qvPDFObject::Save(writer);
  writer.Write(std::uint8_t{is_sheet_});
  // Tells Load whether a grid follows. A sheet in a document gives the bytes 1 and 1 and then its
  // grid; in a record for a copy they are 1 and 0, and the grid is left out.
  writer.Write(std::uint8_t{!writer.IsForCopy()});
  if (!writer.IsForCopy()) GetGrid().Save(writer);
}

bool qvTable::Load(qvRecordReader& reader) {
  std::uint8_t is_sheet = 0;
  std::uint8_t has_rows = 0;
  // A record leaves out the edges that are 0.
  SetBoundRect(qvRectF());
  // Read in the order in which Save writes. When a read fails the answer is false, but what was
  // read before it stays in the table.
  if (!qvPDFObject::Load(reader) || !reader.Read(is_sheet) || !reader.Read(has_rows)) return false;
  SetSheet(is_sheet != 0);
  return !has_rows || GetGrid().Load(reader);
}

bool qvTable::CopyFrom(qvObject& source) {
  if (!qvPDFObject::CopyFrom(source)) return false;
  // The cast checks nothing, so the source must be a table by now. A table copied onto itself
  // leaves its grid alone.
  if (&source != this) GetGrid().CopyFrom(static_cast<qvTable&>(source).GetGrid());
  return true;
}
