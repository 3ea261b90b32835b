// How objects come onto pages, and leave them.
#include <algorithm>

#include "report/document/editing/edit_steps.h"
#include "report/document/editing/object_parcel.h"
#include "report/document/editing/object_request.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/attachment.h"
#include "report/document/names/joined_ids.h"
#include "report/document/report_doc.h"
#include "report/embedded/external_object.h"
#include "report/fields/form.h"
#include "report/fields/widgets/widget.h"
#include "report/layers/document_layers.h"
#include "report/model/factory.h"
#include "report/model/records/record_bundle.h"
#include "report/objects/default_attributes.h"
#include "report/optimizer/reading_order.h"
#include "report/pages/report_page.h"
#include "report/signing/unasked_changes.h"

namespace {

// The attribute that says which kind of its type an object is.
constexpr std::u16string_view sub_type_names[] = {u"ButtonType", u"SelectionType", u"PolygonType",
                                                  u"FrameType"};

// The names are tried in order and the first one that the object accepts takes the number, so the
// caller need not know which kind of object it has. With 0 nothing is set and the object keeps its
// usual kind; the same happens, without a report, when it refuses all four.
void SetSubType(qvObject& object, int sub_type) {
  for (const std::u16string_view name : sub_type_names) {
    if (sub_type != 0 && SUCCEEDED(object.SetAttribute(name, sub_type))) return;
  }
}

// The cast is unchecked and rests on CanHold alone. What a page can't hold becomes null, which
// callers take to mean that the object has no place on a page.
qvRef<qvPDFObject> AsPageObject(qvObject* object) {
  return qvRef<qvPDFObject>(qvReportPage::CanHold(object) ? static_cast<qvPDFObject*>(object)
                                                          : nullptr);
}

// Texts in the order in which they are read, above all else.
void SortTexts(qvReportPage::Objects& objects, bool in_rows) {
  // For columns, x and y change places, so that the same sort by rows goes down one column after
  // the other. A text at left 100, top 500, right 300, bottom 520 is then sorted as left 500, top
  // 100, right 520, bottom 300.
  const auto box = [&](const qvRef<qvPDFObject>& object) {
    const qvRectF r = object->GetBoundRect().Normalized();
    return in_rows ? r : qvRectF{r.top, r.left, r.bottom, r.right};
  };
  // What isn't text keeps its own order and goes to the front of the list; only the texts behind
  // it are sorted.
  const auto texts = std::stable_partition(objects.begin(), objects.end(), [](const auto& object) {
    return object->GetType() != qvObjectTypeText;
  });
  qvSortInRows(texts, objects.end(), box);
}

}  // namespace

// ---- Onto a page ----

void qvReportDoc::AddObject(qvRef<qvPDFObject> object, std::size_t page) {
  // Pages count from 0 here. An unknown page or a null object is passed over silently.
  qvReportPage* const to = GetPage(page);
  if (to && object) qvEditSteps(*this).PlaceObject(std::move(object), *to, nullptr);
}

// Gives an object that is on no page and has no name of its own choosing yet; placing and naming
// are left to the caller. Null when the type can't be made or the copy fails.
qvRef<qvObject> qvReportDoc::CreateObject(ObjectTypeConstants type, qvObject* like) {
  qvRef<qvObject> object = qvCreateByType(type, this);
  if (type == qvObjectTypeExternal) object = qvMakeRef<qvExternalObject>(this);
  if (!object || !like) return object;
  // It lies nowhere yet, whatever it notes about itself.
  const qvUnaskedChanges unasked(topDocument());
  if (!object->CopyFrom(*like)) return nullptr;
  if (auto* const drawable = dynamic_cast<qvPDFObject*>(object.get())) drawable->SetPage(no_page);
  return object;
}

// Only what the host has changed there: each class has a look of its own to begin with.
void qvReportDoc::ApplyDefaultAttributes(qvObject& object) {
  // Without such an object the host has changed nothing. Otherwise its values are compared with
  // those of a fresh one, and only the differing ones are handed on.
  qvObject* const defaults = names_.FindByName(std::u16string(qvDefaultAttributes::name));
  if (!defaults) return;
  const auto untouched = qvMakeRef<qvDefaultAttributes>();
  for (const Attribute& row : defaults->GetAttributeTable().Rows()) {
    AttributeValue value, usual;
    if (row.Is(AttributeIsHidden) || FAILED(defaults->GetAttribute(row, value))) continue;
    untouched->GetAttribute(row, usual);
    // A highlight takes its BackColor from the default HighlightColor. The default BackColor is
    // skipped for it, as it would otherwise compete for the same attribute.
    const bool is_highlight = object.GetType() == qvObjectTypeHighlight;
    if (value == usual || (is_highlight && row.Name == u"BackColor")) continue;
    object.SetAttribute(is_highlight && row.Name == u"HighlightColor" ? u"BackColor" : row.Name,
                        std::move(value));
  }
}

// Page and name are checked before anything is made, and the object is placed only once it has its
// attributes and name. On every failure the result stays null.
HRESULT qvReportDoc::CreateObject(const qvObjectRequest& request, qvRef<qvObject>& object) {
  object = nullptr;
  // The template is a document of its own, so the whole request goes there, with a plain page
  // number: index 2 becomes 3. That number is never on_template, so this happens just once.
  if (request.page_number == request.on_template) {
    qvReportPage* const below = GetTemplatePage(GetCurrentPageIndex());
    if (!below) return E_INVALIDARG;
    qvObjectRequest there = request;
    there.page_number = below->GetPage() + 1;
    return template_document_->CreateObject(there, object);
  }
  // For on_no_page, 0 - 1 wraps around to the largest size_t, where there is no page; the next
  // check lets that case pass. Other numbers without a page are refused.
  const qvRef<qvReportPage> page(request.page_number == request.on_current_page
                                     ? GetCurrentPage()
                                     : GetPage(static_cast<std::size_t>(request.page_number) - 1));
  if (!page && request.page_number != request.on_no_page) return E_INVALIDARG;
  if (page) page->GetKnownObjects();  // their names count
  const bool name_is_taken = names_.FindByName(request.name.ToWide());
  if (name_is_taken && !GetSetting(u"ForceNewNameWhenConflicting").ToInteger()) return E_INVALIDARG;

  qvUndoManager* const undo = GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  // A source decides the type, even if the request names another one.
  const qvRef<qvObject> made =
      CreateObject(request.source ? request.source->GetType() : request.type, request.source);
  if (!made) return E_INVALIDARG;
  const qvRef<qvPDFObject> drawable = AsPageObject(made.get());
  // Defaults and sub type are for new objects only; on a copy they would overwrite what came from
  // the source.
  if (!request.source) {
    ApplyDefaultAttributes(*made);
    SetSubType(*made, request.sub_type);
  } else if (drawable) {
    qvTellWords(static_cast<const qvPDFObject&>(*request.source), *drawable);
    drawable->MakeIndependent();
  }
  made->SetName(request.name);
  // Under a name that a field has, a widget would join that field.
  auto* const widget = dynamic_cast<qvFieldWidget*>(made.get());
  // A taken name gets this far only when new names may be forced, so the inner check is for names
  // that only a field has. Returning here is still harmless to the page, as the object hasn't been
  // placed.
  if (widget && !request.name.IsEmpty() && (name_is_taken || FindFieldByFullName(request.name))) {
    if (!GetSetting(u"ForceNewNameWhenConflicting").ToInteger()) return E_INVALIDARG;
    made->SetName(GetForm().MakeFreeName(request.name, widget->GetField()));
  }

  // A copy says of itself what the original says of itself.
  const auto follow_name = [&] {
    // Has to run after the object has got its final name, since references to the source's name
    // are turned into that one. New objects have nothing to translate.
    if (!request.source || !drawable) return;
    qvJoinedIds ids(*this);
    ids.Renamed(request.source->GetName(), drawable->GetName());
    ids.Adopt(*drawable);
    ids.Translate();
  };
  // Objects without a page are kept by the names of the document instead, and no undo step is
  // recorded for them here. This also holds for an undrawable object when a page was asked for.
  if (!page || !drawable) {
    if (auto* const layer = dynamic_cast<qvLayer*>(made.get()))
      GetLayers().Add(qvRef<qvLayer>(layer));
    names_.AddLoose(made);
    MakeUniqueObjectName(*made);
    follow_name();
    object = made;
    return S_OK;
  }
  qvEditSteps(*this).PlaceObject(drawable, *page, nullptr);
  follow_name();
  if (undo) undo->RecordAddObject(*drawable);
  SetRefreshEventReason(Reason::qvRefreshObjectCreated, true);
  object = made;
  return S_OK;
}

// ---- Off a page ----

qvRef<qvPDFObject> qvReportDoc::DeleteObject(const qvPDFObject& object, Undoable undoable) {
  // Objects of the template are deleted by the document that holds them.
  qvReportDoc* const own = object.GetDocument();
  if (own && own == template_document_.get()) return own->DeleteObject(object, undoable);
  // This reference keeps the object alive when the page lets go of it, and is what the caller gets
  // back.
  const qvRef<qvPDFObject> deleted(const_cast<qvPDFObject*>(&object));
  if (auto* const attachment = dynamic_cast<qvReportAttachment*>(deleted.get())) {
    // Both removals have to run, so neither is inside the condition. An attachment that was only
    // loose counts as deleted too.
    const bool was_new = names_.RemoveLoose(object);
    const bool is_gone = attachment->Remove(undoable == Undoable::Yes ? GetUndoManager() : nullptr);
    return is_gone || was_new ? deleted : nullptr;
  }
  // Loose objects lie on no page, so there is nothing to redraw or to record.
  if (names_.RemoveLoose(object)) return deleted;
  if (own != this) return nullptr;
  if (auto* const field = dynamic_cast<qvFieldEx*>(deleted.get()))
    return DeleteField(*field, undoable) ? deleted : nullptr;
  // Hosts and scripts hear of these, and may do anything.
  deleted->SetActive(false);
  deleted->SetSelected(false);

  // Read only after the two calls above, as a handler may have moved the object or deleted it.
  const std::int32_t index = object.GetPage();
  qvReportPage* const page = GetPage(static_cast<std::size_t>(index));
  if (!page) return nullptr;
  qvUndoManager* const undo = undoable == Undoable::Yes ? GetUndoManager() : nullptr;
  const qvUndoManager::RecordedChange as_a_whole(undo);
  // Recorded before the removal, while the object still has its place on the page.
  if (undo) undo->DeleteObjectsAction({deleted.get()});
  if (!page->RemoveObject(object)) return nullptr;
  deleted->OnRemoved();
  ObjectChanged(*deleted);
  InvalidateArea(deleted->GetBoundRect(), index);
  // Given up last, so that the calls above still find the page noted in the object.
  deleted->SetPage(no_page);
  return deleted;
}

void qvReportDoc::DeleteObjectsAt(std::size_t index, std::span<const std::size_t> places) {
  qvReportPage* const page = GetPage(index);
  if (!page) return;
  // A copy of the list: the places keep their meaning and the objects stay alive while the page's
  // own list shrinks.
  const qvReportPage::Objects objects = page->GetObjects();
  std::vector<std::size_t> from_top(places.begin(), places.end());
  // Places 2, 7 and 5 are deleted as 7, 5, 2. Those beyond the end are ignored.
  std::ranges::sort(from_top, std::greater());
  for (const std::size_t place : from_top) {
    if (place < objects.size()) DeleteObject(*objects[place]);
  }
}

// ---- All of them ----

std::vector<qvPDFObject*> qvReportDoc::CollectAllObjects(Collect collect) {
  // The pointers own nothing and are good only as long as the pages keep their objects. The first
  // index without a page ends the search.
  std::vector<qvPDFObject*> all;
  for (std::size_t index = 0; qvReportPage* const page = GetPage(index); ++index) {
    for (const auto& object :
         collect == Collect::Known ? page->GetKnownObjects() : page->GetObjects())
      all.push_back(object.get());
  }
  return all;
}

void qvReportDoc::LockAllObjects(bool locked) {
  SelectAllObjects(false);
  for (qvPDFObject* const object : CollectAllObjects(Collect::Interpret)) {
    if (object->IsLocked() == locked) continue;
    object->SetLocked(locked);
    SetModified(true);
  }
}

void qvReportDoc::SortObjects(std::size_t index, SortOrder order) {
  qvReportPage* const page = GetPage(index);
  if (!page) return;
  qvReportPage::Objects objects = page->GetObjects();
  SortTexts(objects, order == SortOrder::Rows);
  // An order that is right already makes no editing step.
  if (objects != page->GetObjects()) qvEditSteps(*this).SetOrder(*page, std::move(objects));
}

// ---- Records ----

std::string qvReportDoc::WriteObject(qvPDFObject& object) {
  qvRecordWriter writer;
  object.Save(writer);
  return qvPackRecords(writer, *this);
}

qvRef<qvPDFObject> qvReportDoc::AddObjectFromStream(std::string_view bytes) {
  qvRef<qvPDFObject> object;
  // The bundle lives only inside this block, so shared references are resolved here, while its
  // records are still at hand.
  if (qvRecordBundle bundle(bytes, *this); qvRecordReader* const reader = bundle.GetRecords()) {
    object = AsPageObject(reader->ReadObject().get());
    if (object) object->ResolveSharedReferences();
  }
  if (!object) return nullptr;

  // Must be read before the page is reset. A negative number becomes a huge one, so it falls back
  // to the current page just as page 7 does in a document of 5.
  const auto own = static_cast<std::size_t>(object->GetPage());
  const std::size_t index = own < GetPageCount() ? own : GetCurrentPageIndex();
  object->SetPage(no_page);
  SetCurrentPage(index);
  qvReportPage* const page = GetPage(index);
  if (!page) return nullptr;
  object->MakeIndependent();
  qvEditSteps(*this).PlaceObject(object, *page, nullptr);
  return object;
}
