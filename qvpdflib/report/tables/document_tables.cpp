/*
 * Gathers the tables on the known pages of a document and of its template and passes selecting and
 * deactivating on to their grids. An own grid, once made, comes before any search on the pages,
 * and NoteSheet opens the search for a sheet on the current page. The lists hold references, so
 * the tables live on while their grids are called. The part for the document builds a new table
 * document on its first page and finds the document inside of an active table.
 */
#include "report/tables/document_tables.h"

#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

namespace {

void CollectTables(const qvReportPage* page, std::vector<qvRef<qvTable>>& tables) {
  if (!page) return;
  for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
    if (object->GetType() == qvObjectTypeTable)
      tables.emplace_back(static_cast<qvTable*>(object.get()));
  }
}

std::vector<qvRef<qvTable>> TablesOf(const qvReportPage* page) {
  std::vector<qvRef<qvTable>> tables;
  CollectTables(page, tables);
  return tables;
}

// Also those of the template.
std::vector<qvRef<qvTable>> AllTablesOf(qvReportDoc& document) {
  std::vector<qvRef<qvTable>> tables;
  for (const qvReportDoc* const part : {document.GetTemplateDocument(), &document}) {
    if (!part) continue;
    for (const qvRef<qvReportPage>& page : part->GetKnownPages())
      CollectTables(page.get(), tables);
  }
  return tables;
}

}  // namespace

qvDocumentTables::qvDocumentTables(qvReportDoc& document) : document_(document) {}

qvDocumentTables::~qvDocumentTables() = default;

void qvDocumentTables::MakeOwnGrid(qvTable& table) {
  own_grid_ = std::make_unique<qvTableGrid>(document_, table);
}

qvTableGrid* qvDocumentTables::GetGrid() const {
  if (own_grid_ || !may_have_sheet_) return own_grid_.get();
  for (const qvRef<qvTable>& table : TablesOf(document_.GetCurrentPage())) {
    if (table->IsSheet()) return &table->GetGrid();
  }
  return nullptr;
}

// Asks the active document first: with an active table that is its inside, whose own grid answers.
// Otherwise the first match counts, with the template's tables ahead of the document's.
qvTableGrid* qvDocumentTables::FindSelectedCells() const {
  qvTableGrid* const own = document_.GetActiveDocument().GetGrid();
  if (own && own->HasSelectedCells()) return own;
  for (const qvRef<qvTable>& table : AllTablesOf(document_)) {
    if (table->GetGrid().HasSelectedCells()) return &table->GetGrid();
  }
  return nullptr;
}

void qvDocumentTables::SelectAllCells(bool select) {
  if (qvTableGrid* const own = GetGrid()) own->SelectAllCells(select);
  // Selecting stays within the one grid, while clearing goes on to all known tables.
  if (select) return;
  for (const qvRef<qvTable>& table : AllTablesOf(document_))
    table->GetGrid().SelectAllCells(false);
}

void qvDocumentTables::DeactivateCells(const qvPDFObject* but) {
  for (const qvRef<qvTable>& table : AllTablesOf(document_)) {
    // With null, this spares just the grids that have no active cell.
    if (table->GetGrid().GetActiveCell() != but) table->GetGrid().DeactivateCells();
  }
}

// ---- The document's side ----

HRESULT qvReportDoc::InitTable(std::size_t rows, std::size_t columns) {
  if (rows == 0 || columns == 0) return E_INVALIDARG;
  qvReportDoc& target = GetLoadTarget();
  // Both refusals come before InitBlank, so the document keeps its content then.
  if (!qvHasRoomForCells(*this, rows, columns)) return E_OUTOFMEMORY;
  InitBlank();
  const auto sheet = qvMakeRef<qvTable>(target);
  qvTableGrid& grid = sheet->GetGrid();
  grid.InsertRow(0);
  grid.GetRows().front()->SetCellCount(columns);
  grid.SetSize(rows, columns);
  sheet->SetSheet(true);
  sheet->SetLocked(true);

  // No row is to lie beyond the paper.
  const qvUndoManager::Pause part_of_beginning(GetUndoManager());
  qvReportPage& page = *target.GetPage(0);
  const std::int32_t length = sheet->GetIntegerRect().bottom;
  if (const qvPoint size = page.GetDisplayedSize(); length > size.y)
    page.SetDisplayedSize({size.x, length});
  // The pause lasts until the return and so covers the new object too.
  target.AddObject(sheet, 0);
  SetModified(false);
  RefreshContainerEx(Reason::qvRefreshDocumentOpened);
  return S_OK;
}

qvReportDoc& qvReportDoc::GetActiveDocument() {
  const auto* const table = dynamic_cast<qvTable*>(GetActiveObject());
  return table ? table->GetContentDocument() : *this;
}
