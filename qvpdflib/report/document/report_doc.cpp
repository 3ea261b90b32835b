/*
 * Holds the document's core: its links to the documents around it, its state, and the way in which
 * changes reach view and host. A nested document finds the view, the services and the undo manager
 * by climbing through its parents. ObjectChanged climbs in the same way, until the top document
 * has the page drawn anew on which the outermost object stands. RefreshContainerEx gathers its
 * reasons in the top document, where the host can read them.
 */
#include "report/document/report_doc.h"

#include <algorithm>
#include <cmath>

#include "fonts/appearance_fonts.h"
#include "platform/rounding.h"
#include "report/content/reading/page_content.h"
#include "report/document/actions/document_actions.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/document_file.h"
#include "report/document/host/document_services.h"
#include "report/document/showing/report_view.h"
#include "report/fields/form.h"
#include "report/layers/document_layers.h"
#include "report/optimizer/document_optimizer.h"
#include "report/pages/report_page.h"
#include "report/tables/table_grid.h"

qvReportDoc::qvReportDoc(const qvPDFClassTable& classes)
    : qvPDFObject(qvObjectTypeDocument),
      classes_(classes),
      own_link_(qvMakeRef<qvDocumentLink>(this)) {}

qvReportDoc::qvReportDoc(qvReportDoc& parent, DocumentUsage usage)
    : qvPDFObject(qvObjectTypeDocument, &parent),
      classes_(parent.classes_),
      own_link_(qvMakeRef<qvDocumentLink>(this)),
      usage_(usage) {}

qvReportDoc::~qvReportDoc() {
  // Objects that outlive the document find none from here on.
  own_link_->document = nullptr;
  // Comes after the link is cut, so whatever is released here finds no document any more.
  shared_objects_.RemoveAll();
}

qvReportPdfDocument& qvReportDoc::Pdf() const {
  if (!pdf_) {
    pdf_ = std::make_unique<qvReportPdfDocument>(classes_, const_cast<qvReportDoc&>(*this));
  }
  return *pdf_;
}

qvPDFDocument* qvReportDoc::GetPdfDocument() const {
  return &Pdf();
}

int qvReportDoc::GetPageHeight() const {
  // Asks pdf_ and not Pdf(), so that a mere question doesn't make the PDF part.
  return pdf_ ? pdf_->GetCurrentPageHeight() : 0;
}

qvMatrix qvReportDoc::GetPageMatrix(std::int32_t page) const {
  const std::size_t index =
      page == no_page ? Pdf().GetCurrentPageIndex() : static_cast<std::size_t>(page);
  const qvPDFPage* const pdf_page = Pdf().GetPagePtr(index);
  // Without a page: 20 twips to the point, and y turned downwards, so (10, 5) becomes (200, -100).
  if (!pdf_page) return {20, 0, 0, -20, 0, 0};
  return qvPageToTwips(*pdf_page);
}

// ---- The documents around it ----

qvReportDoc& qvReportDoc::topDocument() {
  qvReportDoc* top = this;
  while (qvReportDoc* const parent = top->GetParentDocument())
    top = parent;
  return *top;
}

const IqvDocumentServices& qvReportDoc::GetServices() {
  // Stands in where no services are set, so callers get a reference in any case.
  static const IqvDocumentServices none;
  const IqvDocumentServices* const services = topDocument().services_;
  return services ? *services : none;
}

qvReportView* qvReportDoc::ResolveView() const {
  const qvReportDoc* document = this;
  while (document && !document->view_)
    document = document->GetParentDocument();
  return document ? document->view_ : nullptr;
}

// ---- State ----

HRESULT qvReportDoc::SetReportState(ReportState state) {
  if (state < ReportState::qvReportStateRun || state > ReportState::qvReportStateAnnotate) {
    return E_INVALIDARG;
  }
  if (state == state_) return S_OK;
  // Editing and selections end while the old state still holds.
  DisactivateAllObjects();
  SelectAllObjects(false);
  SelectAllCells(false);
  state_ = state;
  // Pages may look different now, so pictures kept with the old number are out of date, though the
  // document doesn't count as modified.
  ++changes_;
  if (template_document_) template_document_->SetReportState(state);
  // Has to follow the assignment of state_, since it does nothing unless the document runs.
  EvaluateObjects();
  RefreshContainerEx(Reason::qvRefreshReportStateChange);
  return S_OK;
}

void qvReportDoc::EvaluateObjects() {
  if (state_ != ReportState::qvReportStateRun) return;
  // Only pages that somebody has asked for, so a change of state doesn't read the rest of the
  // file.
  for (const qvRef<qvReportPage>& page : GetKnownPages()) {
    for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(page->PeekObjects()))
      object->Evaluate();
  }
}

void qvReportDoc::SetRefreshEventReason(Reason reason, bool add) {
  // Reasons are bits: 4 added to 1 gives 5, while without add only 4 remains.
  const int before = add ? static_cast<int>(refresh_reason_) : 0;
  refresh_reason_ = static_cast<Reason>(before | static_cast<int>(reason));
}

void qvReportDoc::RefreshContainerEx(Reason reason) {
  if (usage_ != DocumentUsage::Top) return;
  qvReportDoc& top = topDocument();
  // Set before the host is called, so that it can ask for the reason during the event; cleared
  // after that. Without automatic refresh the function returns in between, and reasons add up.
  top.SetRefreshEventReason(reason, true);
  if (qvReportView* const view = ResolveView()) view->Refresh(reason);
  if (!top.container_->GetAutoRefresh()) return;
  top.container_->Fire_Refresh();
  top.refresh_reason_ = Reason::qvRefreshReasonUnknown;
}

qvUndoManager* qvReportDoc::GetUndoManager() {
  if (usage_ != DocumentUsage::Top && usage_ != DocumentUsage::Form) return nullptr;
  qvUndoManager* const undo = topDocument().container_->GetUndoManager();
  return undo && GetSetting(u"UndoRedoEnabled").ToInteger() ? undo : nullptr;
}

void qvReportDoc::RecordUndo(qvPDFObject& object) {
  if (!qvReportPage::CanHold(&object) && &object != page_numbers_) return;
  if (qvUndoManager* const undo = GetUndoManager()) undo->RecordChange({&object});
}

void qvReportDoc::ObjectChanged(qvObject& object) {
  // SetModified counts once more, so the number may rise by two; it only tells whether something
  // has changed, not how often.
  ++changes_;
  if (!GetParentDocument()) InvalidatePageCache(object);
  SetModified(true);
  // A table that isn't in the document yet changes nothing around it.
  if (const qvTableGrid* const grid = tables_.GetOwnGrid(); grid && !grid->IsInDocument()) return;
  // What lies in a form or a pattern changes the page on which that stands.
  if (qvReportDoc* const parent = GetParentDocument()) parent->ObjectChanged(*this);
}

void qvReportDoc::ObjectMoved(qvPDFObject& object, const qvRectF& from, const qvRectF& to) {
  // A part of a picture of the page can't be renewed.
  if (GetParentDocument() || GetSetting(u"DrawAsImage").ToInteger()) return ObjectChanged(object);
  ++changes_;
  SetModified(true);
  // Both places are needed: the old one to remove the object, the new one to show it.
  InvalidateArea(from, object.GetPage());
  InvalidateArea(to, object.GetPage());
}

void qvReportDoc::InvalidateArea(const qvRectF& area, std::int32_t page) const {
  qvReportView* const view = ResolveView();
  if (!view) return;
  if (const qvTableGrid* const grid = tables_.GetOwnGrid()) {
    if (grid->IsInDocument()) GetParentDocument()->InvalidateArea(area, page);
    return;
  }
  // Only the top document counts pages and places as the view does.
  if (GetParentDocument()) return view->InvalidatePage(std::nullopt);
  constexpr float margin = 70;  // for handles and frames
  // Put in order first, as swapped sides would make the margin shrink the area. The edges are then
  // rounded outwards: 100.4 to 200.2 becomes 30 to 271, so no partly covered strip is left out.
  const qvRectF all = area.Normalized().Inflated(margin, margin);
  view->InvalidatePageRect(
      {qvRounded(std::floor(all.left)), qvRounded(std::floor(all.top)),
       qvRounded(std::ceil(all.right)), qvRounded(std::ceil(all.bottom))},
      page == no_page ? GetCurrentPageIndex() : static_cast<std::size_t>(page));
}

void qvReportDoc::InvalidatePageCache(const qvObject& object) const {
  qvReportView* const view = ResolveView();
  if (!view) return;
  const auto* const drawn = dynamic_cast<const qvPDFObject*>(&object);
  // The page number of an object in a nested document means nothing to the view, so then all pages
  // are drawn anew.
  const bool is_on_page = drawn && drawn->GetPage() != no_page && !GetParentDocument();
  view->InvalidatePage(is_on_page ? std::optional<std::size_t>(drawn->GetPage()) : std::nullopt);
}
