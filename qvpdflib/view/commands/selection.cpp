/*
 * Finds what a command or a drag is about, checks whether it may change, moves it, or hands it to
 * the host's property list. Selected objects come before selected cells, which count only while no
 * object is selected. Moving and recording the move are two steps: qvRecordMoveOfSelection reads
 * the selection afresh, so it must run while the moved objects are still selected.
 */
#include "view/commands/selection.h"

#include <algorithm>

#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/pages/report_page.h"
#include "report/tables/table_grid.h"
#include "view/window/report_view_wnd.h"

namespace {

qvPDFObject* FindSubjectOfProperties(qvReportDoc& document, qvReportView::Command command) {
  using enum qvReportView::Command;
  if (command == qvCommandToolDocumentProperties) return &document;
  if (command == qvCommandToolPageProperties) return document.GetCurrentPage();
  return qvFindChiefOfSelection(document);
}

bool ShowInProperties(IqvProperties& properties, qvReportDoc& document, qvPDFObject* shown) {
  // Null arrives here when nothing is selected or there is no current page; the host's list is
  // then left as it was.
  const qvRef<qvPDFObject> subject(shown);
  if (!subject) return false;
  // Named before the names are gathered, so that the loop below can find one for the subject too.
  if (qvReportPage::CanHold(subject.get())) subject->NeedName();
  // Objects have no name before somebody has asked for their page.
  std::vector<qvString> names;
  for (const qvRef<qvReportPage>& page : document.GetKnownPages()) {
    for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
      if (!object->GetName().IsEmpty()) names.push_back(object->GetName());
    }
  }
  properties.InitObjectList();
  for (const qvString& name : names)
    properties.AddObject(name);
  properties.SetObject(*subject);
  return true;
}

}  // namespace

void qvSelectOnly(qvReportDoc& document, qvPDFObject& object) {
  // The object may itself be a cell, so the cells are cleared before it is selected, not after.
  document.SelectAllCells(false);
  document.SelectObject(object, false);
}

qvPDFObject* qvFindChiefOfSelection(qvReportDoc& document) {
  const std::vector<qvPDFObject*> selected = document.GetSelectedObjects();
  if (!selected.empty()) return selected.back();
  const qvTableGrid* const grid = document.FindSelectedCells();
  const std::vector<qvReportCell*> cells =
      grid ? grid->GetSelectedCells() : std::vector<qvReportCell*>();
  return cells.empty() ? nullptr : cells.front();
}

bool qvMayChangeSelection(qvReportDoc& document) {
  return document.IsEditing() && qvMayChangeSelected(document);
}

bool qvMoveSelection(qvReportDoc& document, qvPoint by) {
  if (by == qvPoint() || !qvMayChangeSelection(document)) return false;
  const std::vector<qvPDFObject*> selected = document.GetSelectedObjects();
  // The objects are held in a list of their own, so the loop doesn't depend on the selection while
  // links are settled and objects move.
  const qvReportPage::Objects objects(selected.begin(), selected.end());
  qvSettleLinks(objects);  // each object goes its own way from where it is shown
  for (const qvRef<qvPDFObject>& object : objects)
    object->Move(static_cast<float>(by.x), static_cast<float>(by.y));
  return true;
}

void qvRecordMoveOfSelection(qvReportDoc& document, qvPoint by) {
  if (qvUndoManager* const undo = document.GetUndoManager())
    undo->RecordMove(document.GetSelectedObjects(), by);
}

bool qvDoPropertiesCommand(qvReportViewWnd& view, qvReportView::Command command) {
  // The copied pointer keeps the list alive even if view.properties is replaced while the host's
  // code runs.
  const std::shared_ptr<IqvProperties> properties = view.properties;
  if (!properties) return false;
  // The host hears of the command before its subject is looked up, so also when there turns out to
  // be nothing to show.
  properties->AnnounceCommand(command);
  qvReportDoc& document = view.GetDocument();
  if (!ShowInProperties(*properties, document, FindSubjectOfProperties(document, command)))
    return false;
  properties->GetAlwaysVisible() ? properties->DoModeless() : properties->DoModal();
  return true;
}

bool qvShowProperties(qvReportViewWnd& view, qvPDFObject& object, bool modal) {
  const std::shared_ptr<IqvProperties> properties = view.properties;
  if (!properties || !ShowInProperties(*properties, view.GetDocument(), &object)) return false;
  modal ? properties->DoModal() : properties->DoModeless();
  return true;
}

void qvFollowSelectionInProperties(qvReportViewWnd& view) {
  if (const std::shared_ptr<IqvProperties> properties = view.properties)
    ShowInProperties(*properties, view.GetDocument(), qvFindChiefOfSelection(view.GetDocument()));
}
