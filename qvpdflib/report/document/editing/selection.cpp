// Which objects stand at a place, which are selected, and what can be done with those.
#include <algorithm>
#include <set>

#include "report/document/editing/edit_steps.h"
#include "report/document/editing/many_objects.h"
#include "report/document/editing/text_editor.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/document/showing/pointed_object.h"
#include "report/document/showing/report_view.h"
#include "report/ocr/page_recognizer.h"
#include "report/optimizer/document_optimizer.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

using Varkel::Folvane::IqvGetRectObjectsConstants;

namespace {

// Of the document and its template, in the order in which they are drawn.
qvReportPage::Objects FindSelected(qvReportDoc& document) {
  // The selection state names the pages that hold something selected, so the others needn't be
  // looked through. The set puts these pages in ascending order, and within a page the order of
  // its objects is kept. The template comes first, as it lies below.
  qvReportPage::Objects found;
  for (qvReportDoc* const part : {document.GetTemplateDocument(), &document}) {
    if (!part || part->GetSelectedObjectCount() == 0) continue;
    std::set<std::int32_t> pages;
    for (const qvRef<qvPDFObject>& object : part->GetSelectionState().GetSelected())
      pages.insert(object->GetPage());
    for (const std::int32_t index : pages) {
      const qvReportPage* const page = part->PeekPage(static_cast<std::size_t>(index));
      if (!page) continue;
      std::ranges::copy_if(page->PeekObjects(), std::back_inserter(found),
                           [](const auto& object) { return object->GetSelected(); });
    }
  }
  return found;
}

// These pointers don't keep the objects alive; the caller has to hold the references as long as it
// uses them.
qvUndoManager::Objects ToPointers(const qvReportPage::Objects& objects) {
  qvUndoManager::Objects pointers;
  for (const qvRef<qvPDFObject>& object : objects)
    pointers.push_back(object.get());
  return pointers;
}

// Objects later in the list are drawn over earlier ones, so `selected_first` sends the selection
// to the back. The partition is stable: where A and C of A, B, C, D are selected, bringing them to
// the front gives B, D, A, C.
void PartitionSelection(qvReportDoc& document, bool selected_first) {
  const std::size_t index = document.GetCurrentPageIndex();
  for (qvReportPage* const page : {document.GetTemplatePage(index), document.GetPage(index)}) {
    if (!page || page->GetDocument()->GetSelectedObjectCount() == 0) continue;
    qvReportPage::Objects objects = page->GetObjects();
    std::stable_partition(objects.begin(), objects.end(), [&](const auto& object) {
      return object->GetSelected() == selected_first;
    });
    // A page whose order stays the same gets no step to undo.
    if (objects == page->GetObjects()) continue;
    qvUndoManager* const undo = document.GetUndoManager();
    const qvUndoManager::RecordedChange as_a_whole(undo);
    // The order has to be recorded before it is set, or undoing would bring back the new one.
    if (undo) undo->RecordOrder(*page);
    qvEditSteps(*page->GetDocument()).SetOrder(*page, std::move(objects));
  }
}

}  // namespace

// ---- Places ----

qvPDFObject* qvReportDoc::ObjectFromPoint(std::size_t index, qvPoint point, int* handle) {
  const bool annotates = state_ == ReportState::qvReportStateAnnotate;
  qvPointedObject pointed(*this, point);
  const auto look_at = [&](qvReportPage& page, qvPDFObject& object) {
    // Nobody sees a link: who edits means its words.
    qvPDFObject* const words = annotates ? nullptr : page.FindWordsOf(object);
    if (!words) return pointed.LookAt(object);
    if (!words->IsLocked() && object.HitTestHandle(point) != Nowhere) pointed.Suggest(*words);
    return true;
  };
  // All loops share this: once an object ends the search, neither the other pass nor the next page
  // looks at anything more.
  bool looks_on = true;
  for (qvReportPage* const page : {GetTemplatePage(index), GetPage(index)}) {
    if (!page) continue;
    const qvReportPage::Objects& objects = annotates ? page->GetKnownObjects() : page->GetObjects();
    // Annotations lie above all others.
    for (const bool annotations : {true, false}) {
      if (annotates && !annotations) break;
      // Backwards, because what was drawn last lies on top.
      for (auto object = objects.rbegin(); looks_on && object != objects.rend(); ++object) {
        if ((*object)->IsAnnotation() == annotations && !(*object)->IsLocked())
          looks_on = look_at(*page, **object);
      }
    }
  }
  if (handle) *handle = pointed.GetHandle();
  return pointed.GetObject();
}

std::size_t qvReportDoc::GetObjectXY(std::size_t index, qvPoint point) {
  qvReportPage* const page = GetPage(index);
  if (!page) return no_object;
  const qvReportPage::Objects& objects = page->GetObjects();
  std::size_t found = no_object;
  // Goes from the top down. The first hit that is no annotation is only remembered, and from then
  // on just annotations are tested, since one of them wins even from below. If a text at 0, an
  // annotation at 1 and an image at 2 are all hit, the result is 1.
  for (std::size_t place = objects.size(); place-- > 0;) {
    if (found != no_object && !objects[place]->IsAnnotation()) continue;
    if (objects[place]->HitTestHandle(point) == Nowhere) continue;
    if (objects[place]->IsAnnotation()) return place;
    found = place;
  }
  return found;
}

std::vector<qvPDFObject*> qvReportDoc::GetObjectsInRect(const qvRect& rect,
                                                        IqvGetRectObjectsConstants flags,
                                                        std::size_t index) {
  using enum IqvGetRectObjectsConstants;
  const auto has = [&](IqvGetRectObjectsConstants flag) {
    return (static_cast<int>(flags) & static_cast<int>(flag)) != 0;
  };
  const bool in_template = has(qvGetRectObjectsInTemplateDocument);
  // Without a flag for either document, the main one is searched.
  const bool in_main = has(qvGetRectObjectsInMainDocument) || !in_template;
  const qvRect area = rect.Normalized();
  std::vector<qvPDFObject*> found;
  for (qvReportPage* const page :
       {in_template ? GetTemplatePage(index) : nullptr, in_main ? GetPage(index) : nullptr}) {
    if (!page) continue;
    for (const qvRef<qvPDFObject>& object : page->GetObjects()) {
      // Without the flag for intersecting, an object has to lie inside the area as a whole.
      if (has(qvGetRectObjectsIntersecting) ? object->IntersectsRect(area)
                                            : object->IsInsideRect(area))
        found.push_back(object.get());
    }
  }
  const auto is_text = [](const qvPDFObject* object) {
    return object->GetType() == qvObjectTypeText;
  };
  // Recognized words are added only if no text was found. Other objects that were found, like
  // images, stay in the result before them.
  if (has(qvGetRectObjectsUseOCRIfNoTextObjectsFound) && std::ranges::none_of(found, is_text)) {
    const qvRectF part{float(area.left), float(area.top), float(area.right), float(area.bottom)};
    for (const qvRef<qvPDFObject>& word : GetRecognizer().Look(index, part))
      found.push_back(word.get());
  }
  return has(qvGetRectObjectsOptimize) ? GetOptimizer().OptimizeCopies(found, area) : found;
}

// ---- Selecting ----

std::vector<qvRef<qvPDFObject>> qvSelectionState::GetSelected() const {
  // The map has no order, so the numbers given on selecting are sorted. They are unique, so the
  // pointers don't decide. An object that is selected again while it still is selected keeps its
  // old number, though it becomes the primary one.
  std::vector<std::pair<std::size_t, qvPDFObject*>> ordered;
  ordered.reserve(selected_.size());
  for (const auto& [object, number] : selected_)
    ordered.emplace_back(number, object);
  std::ranges::sort(ordered);
  std::vector<qvRef<qvPDFObject>> objects;
  objects.reserve(ordered.size());
  for (const auto& [number, object] : ordered)
    objects.emplace_back(object);
  return objects;
}

void qvSelectionState::ActiveChanged(qvPDFObject& object, bool active) {
  // Taking out the object first keeps it from being listed twice when it is activated again.
  // Entries whose objects are gone are dropped on the way.
  std::erase_if(active_, [&](const auto& one) { return !one || one.get() == &object; });
  if (!active) return;
  active_.emplace_back(&object);
  // Deactivating leaves this as it is, so true means only that it is worth looking;
  // SetMayHaveActive takes it back.
  may_have_active_ = true;
}

std::vector<qvRef<qvPDFObject>> qvSelectionState::GetActive(const qvReportDoc& document) const {
  std::vector<qvRef<qvPDFObject>> objects;
  for (const qvWeak<qvPDFObject>& one : active_) {
    // An entry may have outlived its object, or the object may have moved to another document or
    // off its page, so everything is asked again here.
    qvPDFObject* const object = one.get();
    if (object && object->IsActive() && object->GetDocument() == &document &&
        object->IsInDocument() && qvReportPage::CanHold(object))
      objects.emplace_back(object);
  }
  return objects;
}

std::vector<qvPDFObject*> qvReportDoc::GetSelectedObjects() {
  std::vector<qvPDFObject*> selected = ToPointers(FindSelected(*this));
  const auto last = std::ranges::find(selected, selection_.GetPrimary());
  // Puts the object that was selected last at the end, while the others keep the order of drawing:
  // A, B, C with A as the primary one becomes B, C, A. If the primary one isn't among them,
  // nothing moves.
  if (last != selected.end()) std::rotate(last, last + 1, selected.end());
  return selected;
}

void qvReportDoc::SelectObject(qvPDFObject& object, bool keep_others) {
  // Holds the object while the others are deselected, whatever is let go of meanwhile.
  const qvRef<qvPDFObject> alive(&object);
  if (!keep_others) SelectAllObjects(false);
  object.SetSelected(true);
}

void qvReportDoc::SelectAllOnPage(std::size_t index, bool select) {
  qvReportPage* const page = GetPage(index);
  if (!page) return;
  const bool annotates = state_ == ReportState::qvReportStateAnnotate;
  // Runs over a copy of the list, so a change to the page while objects are being selected doesn't
  // disturb the loop. With `select`, locked objects are deselected, and so is all but annotations
  // while annotating.
  for (const auto& object :
       qvReportPage::Objects(select ? page->GetObjects() : page->PeekObjects()))
    object->SetSelected(select && !object->IsLocked() && (!annotates || object->IsAnnotation()));
}

void qvReportDoc::SelectAllObjects(bool select) {
  // Selecting is for the current page only, whereas deselecting reaches the whole document and its
  // template.
  if (select) return SelectAllOnPage(GetCurrentPageIndex(), true);
  bool has_deselected = false;
  for (qvReportDoc* const part : {GetTemplateDocument(), this}) {
    if (!part) continue;
    // GetSelected returns a list of its own, so objects can leave the map while this loop runs.
    for (const qvRef<qvPDFObject>& object : part->selection_.GetSelected()) {
      if (!qvReportPage::CanHold(object.get())) continue;  // cells have a selection of their own
      object->SetSelected(false);
      has_deselected = true;
    }
  }
  // With a view, each object has told the host itself.
  if (has_deselected && !ResolveView()) topDocument().container_->Fire_SelectedObjectChange();
}

qvPDFObject* qvReportDoc::GetActiveObject() {
  if (!topDocument().selection_.MayHaveActive()) return nullptr;
  for (qvReportDoc* const part : {GetTemplateDocument(), this}) {
    if (!part) continue;
    // The top document lists the active objects of all its parts, so they have to be filtered for
    // this one.
    const auto active = part->topDocument().selection_.GetActive(*part);
    if (!active.empty()) return active.front().get();
  }
  return nullptr;
}

void qvReportDoc::DisactivateAllObjects(const qvPDFObject* but) {
  if (!topDocument().selection_.MayHaveActive()) return;
  IqvTextEditor* const editor = view_ ? view_->GetTextEditor() : nullptr;
  // Editing ends before the objects are deactivated, unless it is the edited object that shall
  // stay active.
  if (editor && editor->GetEditedObject() != but) editor->EndEdit();
  // The flag may go only if nothing stays active and this is no document within another. The loop
  // below still finds its objects, as GetActive doesn't ask the flag.
  if (!but && !GetParentDocument()) selection_.SetMayHaveActive(false);
  tables_.DeactivateCells(but);
  // A table stays active while one of its cells is edited.
  const qvTableGrid* const grid =
      but && but->GetDocument() ? but->GetDocument()->tables_.GetOwnGrid() : nullptr;
  const qvPDFObject* const around = grid ? grid->GetTable() : nullptr;
  for (qvReportDoc* const part : {GetTemplateDocument(), this}) {
    if (!part) continue;
    for (const qvRef<qvPDFObject>& object : part->topDocument().selection_.GetActive(*part)) {
      if (object != but && object != around) object->SetActive(false);
    }
  }
}

// ---- What is done with the selected ones ----

HRESULT qvReportDoc::SetAttributeForMultipleSelection(std::u16string_view name,
                                                      const VARIANT& value, Undoable undoable) {
  qvReportPage::Objects objects = FindSelected(*this);
  // Objects that don't know the attribute are left out, and it is a failure only if none knows it.
  // Those that have the value already are left out next; if none remains, that is a success
  // without a step to undo. Of three objects, where one lacks the attribute and one has the value,
  // just the third is changed.
  std::erase_if(objects, [&](const auto& object) { return !object->FindAttribute(name); });
  if (objects.empty()) return E_FAIL;
  std::erase_if(objects,
                [&](const auto& object) { return object->HasAttributeValue(name, value); });
  if (objects.empty()) return S_OK;
  const auto change = [&](qvPDFObject& object) { return object.SetAttribute(name, value); };
  return name == u"TextFont" ? qvChangeFonts(*this, objects, undoable, change)
                             : qvChangeTogether(*this, objects, undoable, change);
}

bool qvReportDoc::DeleteSelectedObjects() {
  if (FindSelected(*this).empty() || !topDocument().container_->Fire_BeforeDelete()) return false;
  // The selection is looked up again, because the host may have changed it while it was asked.
  const qvReportPage::Objects objects = FindSelected(*this);
  qvUndoManager* const undo = GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  // Recorded while the objects still stand in their places.
  if (undo) undo->DeleteObjectsAction(ToPointers(objects));
  SelectAllObjects(false);
  // From the last to the first, so that removing one doesn't shift the places of those that are
  // still to go.
  for (auto object = objects.rbegin(); object != objects.rend(); ++object)
    DeleteObject(**object);
  RefreshContainerEx(Reason::qvRefreshSelectedObjectsDeleted);
  return true;
}

void qvReportDoc::BringSelectionToFront() {
  PartitionSelection(*this, false);
}

void qvReportDoc::SendSelectionToBack() {
  PartitionSelection(*this, true);
}
