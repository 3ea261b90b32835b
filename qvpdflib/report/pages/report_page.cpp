/*
 * Ties each page of the PDF part to a report page that holds its objects. Content is turned into
 * objects only when GetObjects or a placed insertion asks for it, while GetKnownObjects reads just
 * the annotations. ReleaseContent gives untouched objects up again and keeps their names
 * registered with the document until the next Interpret hands them back. Before a save,
 * PrepareContent writes what the objects have become.
 */
#include "report/pages/report_page.h"

#include <algorithm>
#include <ranges>

#include "pdf/syntax/reading/source.h"
#include "platform/page_work.h"
#include "report/content/reading/page_content.h"
#include "report/content/writing/editable_content.h"
#include "report/content/writing/hidden_content.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/document_file.h"
#include "report/document/host/external_document.h"
#include "report/document/report_doc.h"
#include "report/model/attributes/dynamic_attribute.h"
#include "report/objects/containers/form_xobject.h"

qvReportPdfPage::~qvReportPdfPage() = default;

void qvReportPdfPage::MakeReport(qvReportDoc* document) {
  report_ = qvMakeRef<qvReportPage>(document);
  report_->pdf_ = this;
}

qvRef<qvReportPdfPage> qvReportPdfPage::MakeNew(qvReportPdfDocument& document) {
  auto page = qvMakeRef<qvReportPdfPage>(document);
  page->MakeReport(&document.Report());
  return page;
}

// Made on first request. A page outside a report document gets a report without document and
// number.
qvReportPage& qvReportPdfPage::Report() {
  if (!report_) {
    const auto* const document = dynamic_cast<qvReportPdfDocument*>(GetDocument());
    MakeReport(document ? &document->Report() : nullptr);
    if (document) report_->SetPage(static_cast<std::int32_t>(document->GetPageIndex(this)));
  }
  return *report_;
}

// With a template document, the page shows the size of the template's page below it, and its own
// only where there is none. The report's number is preferred to looking the page up in the
// document.
qvPDFPage::Size qvReportPdfPage::GetShownSize() const {
  const auto* const document = dynamic_cast<const qvReportPdfDocument*>(GetDocument());
  if (!document || !document->Report().GetTemplateDocument()) return qvPDFPage::GetShownSize();
  const std::size_t index = report_ && report_->GetPage() != qvPDFObject::no_page
                                ? static_cast<std::size_t>(report_->GetPage())
                                : document->GetPageIndex(this);
  const qvReportPage* const below = document->Report().GetTemplatePage(index);
  return below && below->Pdf() ? below->Pdf()->GetShownSize() : qvPDFPage::GetShownSize();
}

// A page that was never asked for its report has nothing to write. Content is written even when
// the annotations failed, because &= evaluates both sides. Hidden content is cut last, from what
// has been prepared.
bool qvReportPdfPage::PrepareContent() {
  bool is_written = true;
  if (report_) {
    // Old appearances may call the resources of the page, of which the content leaves some out.
    is_written = report_->WriteAnnotations();
    is_written &= report_->WriteContent(qvReportPage::Number::With);
    report_->UpdateStructure();
  }
  if (GetDocument() && !GetDocument()->GetSaveSettings().has_layers) qvCutHiddenContent(*this);
  return is_written;
}

qvReportPage::qvReportPage(qvReportDoc* document) : qvPDFObject(qvObjectTypePage, document) {}

// By a host's own attributes, objects may lead to each other, and would never go.
static void PartFromOthers(const qvPDFObject& object) {
  // Relies on the ids of added attributes following each other without a gap: the first one
  // missing ends the loop.
  for (std::uint16_t id = AttributeId::FirstDynamic;; ++id) {
    DynamicAttribute* const own = object.FindDynamicAttribute(id);
    if (!own) return;
    if (own->Type == AttributeType::Object || own->Type == AttributeType::ObjArray) own->value = {};
  }
}

qvReportPage::~qvReportPage() {
  TakeNamesBack({});
  for (const qvRef<qvPDFObject>& object : PeekObjects())
    PartFromOthers(*object);
}

void qvReportPage::SetExternalSource(std::shared_ptr<IqvExternalDocument> package,
                                     std::size_t index) {
  package_ = std::move(package);
  index_in_package_ = index;
  interpreted_ = false;
}

// What was put on the page before lies on top of its content.
void qvReportPage::Interpret() {
  // The flag is set before reading, so a call that comes back here meanwhile returns at once.
  if (std::exchange(interpreted_, true) || !pdf_ || !GetDocument()) return;
  const qvPageWork work;
  const qvReportDoc::PageReading reading(*GetDocument(), GetPage());
  const auto package = std::move(package_);
  const qvLostReads lost(pdf_->GetSource());
  // Reads a page anew that its file failed to give: such a one has no content that could be lost.
  GetDocument()->Pdf().GetPagePtr(static_cast<std::size_t>(GetPage()));
  Objects content =
      package ? package->ConvertPage(index_in_package_, *this) : ReadContent(GetPage());
  // Incomplete content never reaches the list of objects. The page is noted once with the topmost
  // document as one that lacks parts.
  if (lost) {
    content_ = nullptr;
    interpreted_ = false;  // by whoever asks next
    std::vector<qvWeak<qvReportPage>>& pages =
        GetDocument()->topDocument().File().pages_without_parts;
    if (std::ranges::find(pages, qvWeak(this)) == pages.end()) pages.emplace_back(this);
    return;
  }
  TakeNamesBack(content);
  // ReleaseContent compares this count to learn whether the document has changed since.
  changes_when_read_ = GetDocument()->GetChangeCount();
  Objects& all = objects_.All();
  all.insert(all.begin(), content.begin(), content.end());
  // What was put on the page meanwhile has nothing to do with them.
  ReadAnnotations();
  NoteLinks(content);
}

// ---- Letting go ----

static bool IsUntouched(const qvRef<qvPDFObject>& object) {
  constexpr int own_holders = 2;  // the page's list and its content
  // Release returns the count that remains, so the pair reads it without changing it. An object
  // that only the list and the content hold gives 2; a third holder makes it 3, and the object has
  // to stay.
  object->AddRef();
  const bool is_held = object->Release() > own_holders || object->IsWatched();
  const bool has_inner_objects = object->GetType() == qvObjectTypeFormXObject &&
                                 static_cast<qvFormXObject&>(*object).HasContentDocument();
  // Reading the content again would lose whatever was set, selected, locked or added here.
  return !is_held && !has_inner_objects && !object->WasSet() && !object->GetSelected() &&
         !object->IsActive() && !object->IsLocked() && object->GetUndoEnabled() &&
         object->GetDynAttribCount() == 0;
}

// Gives up the objects of the content if reading it again would yield the same. It is all or
// nothing: one object that is held or touched keeps them all.
bool qvReportPage::ReleaseContent() {
  const qvReportDoc* const document = GetDocument();
  if (!interpreted_ || !document || !content_ || !content_->IsAsRead() ||
      document->GetChangeCount() != changes_when_read_ || content_->IsChanged(objects_.All()))
    return false;
  Objects& all = objects_.All();
  const auto is_content = [](const auto& object) { return !object->IsAnnotation(); };
  // The links have to go before the test, as their weak references would make linked objects count
  // as watched. If the objects stay, GetLinks builds them anew.
  links_ = nullptr;  // it watches them, and nothing has changed that it would know
  has_new_links_ = true;
  if (!std::ranges::all_of(all | std::views::filter(is_content), IsUntouched)) {
    GetLinks();
    return false;
  }

  released_count_ = 0;
  for (const qvRef<qvPDFObject>& object : all | std::views::filter(is_content)) {
    // Places count objects of the content only, without annotations, just as Interpret gets them
    // from reading. The name is registered for the page itself, so that it stays taken while its
    // object is gone.
    const std::size_t place = released_count_++;
    if (object->GetName().IsEmpty()) continue;
    released_names_.emplace_back(place, object->GetName());
    GetDocument()->GetNames().NameChanged(*this, {}, object->GetName());
  }
  std::erase_if(all, is_content);
  content_ = nullptr;
  drawn_.clear();
  interpreted_ = false;
  return true;
}

bool qvReportPage::HasReleased(const qvString& name) const {
  return std::ranges::any_of(released_names_,
                             [&](const auto& released) { return released.second.IsEqual(name); });
}

// In other content nothing has them any more.
void qvReportPage::TakeNamesBack(const Objects& content) {
  // Emptying the list first makes sure that names are handed back once. They return only if as
  // many objects came back as were released; with 12 then and 11 now, a place would no longer mean
  // the same object.
  for (const auto& [place, name] : std::exchange(released_names_, {})) {
    if (GetDocument()) GetDocument()->GetNames().NameChanged(*this, name, {});
    if (content.size() == released_count_) content[place]->SetName(name);
  }
}

const qvReportPage::Objects& qvReportPage::GetObjects() {
  Interpret();
  return GetKnownObjects();
}

const qvReportPage::Objects& qvReportPage::GetKnownObjects() {
  ReadAnnotations();
  return objects_.All();
}

// For null the cast gives null, and the type is never asked for.
bool qvReportPage::CanHold(const qvObject* object) {
  constexpr ObjectTypeConstants others[] = {
      qvObjectTypeDocument, qvObjectTypePage, qvObjectTypeFont, qvObjectTypeDefaultAttributes,
      qvObjectTypePageNumbers, qvObjectTypeLayer, qvObjectTypeError, qvObjectTypeAttachment,
      qvObjectTypeRow, qvObjectTypeCell,
      // Of a field, only its widgets lie on a page.
      qvObjectTypePlainFormField, qvObjectTypeTextFormField, qvObjectTypeButtonFormField,
      qvObjectTypeChoiceFormField, qvObjectTypeSignatureFormField};
  return dynamic_cast<const qvPDFObject*>(object) && !std::ranges::count(others, object->GetType());
}

void qvReportPage::AddObject(qvRef<qvPDFObject> object, std::size_t place) {
  object->SetDocument(GetDocument());
  has_new_links_ |= object->IsAnnotation();
  // A place counts within the whole list, so the content must be in it first. Adding on top needs
  // no reading. A place past the end gives null as the object to go below.
  if (place != on_top) Interpret();
  const Objects& all = objects_.All();
  objects_.Insert(std::move(object), place < all.size() ? all[place].get() : nullptr);
}

void qvReportPage::SetNumber(std::int32_t index) {
  if (HasNumber(index)) return;
  SetPage(index);
  for (const qvRef<qvPDFObject>& object : objects_.All())
    object->SetPage(index);
}

// The list is taken out first, so the page is already empty while its former objects are told.
// Everything derived from them goes too, and the next Interpret starts from the PDF part.
void qvReportPage::ForgetObjects() {
  for (const qvRef<qvPDFObject>& object : std::exchange(objects_.All(), {})) {
    object->SetSelected(false);
    object->SetPage(no_page);
  }
  TakeNamesBack({});
  links_ = nullptr;
  content_ = nullptr;
  package_ = nullptr;
  designed_.clear();
  if (pdf_) pdf_->DropPreparedContent();
  interpreted_ = false;
  listed_.clear();
  listed_count_ = 0;
}

void qvReportPage::Clear() {
  qvReportDoc* const document = GetDocument();
  if (!pdf_ || !document) return;
  // Walks a copy, since the list may change while objects hear of their removal. Content that was
  // never read isn't read for this.
  for (const qvRef<qvPDFObject>& object : Objects(GetKnownObjects()))
    object->OnRemoved();
  if (qvUndoManager* const undo = document->GetUndoManager()) undo->ForgetPage(*this);
  pdf_->Remove("Annots");
  NoteAnnotations({});  // the structure may still name them
  ForgetObjects();
  RemoveContent();
  document->ObjectChanged(*this);
  document->RefreshContainerEx(qvReportDoc::Reason::qvRefreshSelectedObjectsDeleted);
}

// Zero in both directions without a PDF part.
qvPoint qvReportPage::GetDisplayedSize() const {
  return pdf_ ? pdf_->GetPageFormat().GetShownSize() : qvPoint();
}

void qvReportPage::DrawContent(qvDC& dc) {
  qvReportDoc* const document = GetDocument();
  if (!document || !pdf_) return;
  // The index comes from where the PDF page is now, not from the number noted in the report.
  document->DrawPageObjects(dc, document->Pdf().GetPageIndex(pdf_.get()));
}
