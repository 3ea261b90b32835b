// How a document comes by its content: opened, begun blank, or received piece by piece.
#include <algorithm>

#include "core/streams/stream.h"
#include "core/text/unique_names.h"
#include "pdf/document/catalog.h"
#include "pdf/document/saving/copy_bytes.h"
#include "report/document/editing/text_editor.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/document_file.h"
#include "report/document/host/document_services.h"
#include "report/document/host/external_document.h"
#include "report/document/navigation/web_address.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/fields/form.h"
#include "report/layers/document_layers.h"
#include "report/objects/pictures/picture_document.h"
#include "report/pages/report_page.h"
#include "report/search/text_search.h"

namespace {

// Attributes that say something about one file, and don't hold for the next.
constexpr std::u16string_view attributes_of_file[] = {
    u"OwnerPassword", u"UserPassword", u"PdfVersion", u"Metadata",
    u"Log",           u"PageSequence", u"XAML"};

// Null when the stream can't be read to its end.
std::shared_ptr<qvIOBasic> CopyStream(qvIOBasic& stream) {
  // That is 67,108,864 bytes. Longer streams go to a temporary file; if none can be opened, the
  // copy is made in memory after all.
  constexpr std::int64_t most_in_memory = 64 << 20;
  const std::int64_t length = stream.GetLength();
  std::shared_ptr<qvIOBasic> copy = std::make_shared<qvBasicStream>();
  if (length > most_in_memory) {
    const auto file = std::make_shared<qvFileStream>();
    if (file->OpenTemporary() == 0) copy = file;
  }
  return qvCopyBytes(stream, 0, length, *copy) && copy->Flush() ? copy : nullptr;
}

bool BeginsWith(qvIOBasic& stream, std::string_view sign) {
  qvBasicStream head;
  return qvCopyBytes(stream, 0, std::ssize(sign), head) && std::ranges::equal(head.Data(), sign);
}

// `about` is the document's own File(), which ClearContent destroys, so the document must not be
// cleared while this runs.
PDFOpenResult ReadRtfFile(qvReportDoc& document, qvIOBasic& stream, qvDocumentFile& about) {
  qvBasicStream file;
  PDFOpenResult result = PDFOpenResult::CannotRead;
  if (qvCopyIntoMemory(stream, document.Pdf().GetLimits(), file))
    result = document.GetServices().OpenRtf(document, file.Data(), about.failure);
  if (result != PDFOpenResult::Opened) document.Pdf().SetPageCount(1);
  return result;
}

// A job may have the header of a PDF file among its first comments.
bool MayBePostScript(PDFOpenResult as_pdf, qvIOBasic& stream) {
  return as_pdf == PDFOpenResult::NotPDF ||
         (as_pdf == PDFOpenResult::Damaged && BeginsWith(stream, "%!"));
}

PDFOpenResult ReadPostScript(qvReportDoc& document, qvIOBasic& stream, qvDocumentFile& about) {
  const std::int64_t length = stream.GetLength();
  qvBasicStream file;
  // A job over the limit is answered like a file of unknown kind, and the errors of the PDF
  // attempt stay in the list.
  if (!document.Pdf().GetLimits().Allows(static_cast<std::uint64_t>(length)))
    return PDFOpenResult::NotPDF;
  if (!qvCopyBytes(stream, 0, length, file)) return PDFOpenResult::CannotRead;
  // That a job is no PDF file is nothing wrong with it.
  AttributeValue::Objects errors_as_pdf = std::exchange(about.errors, {});
  const PDFOpenResult result =
      document.GetServices().OpenPostScript(document, file.Data(), about.failure);
  // Without this, a file that is neither PDF nor PostScript would lose what the PDF attempt had to
  // say about it.
  if (result == PDFOpenResult::NotPDF) about.errors = std::move(errors_as_pdf);
  return result;
}

}  // namespace

// Made on first use and destroyed by ForgetContent, so a reference to it must not be kept across a
// clearing.
qvDocumentFile& qvReportDoc::File() {
  if (!file_) file_ = std::make_unique<qvDocumentFile>();
  return *file_;
}

// The id lives in File(): it stays the same while the content does, and new content gets a new
// one.
const std::string& qvReportDoc::GetDocumentId() {
  std::string& id = File().id;
  if (id.empty()) id = qvNewGuidString();
  return id;
}

// ---- Clearing ----

// What the strands made of the catalog; they read it anew when they are asked next.
void qvReportDoc::ForgetStrands() {
  if (form_) form_->ReadAgain();
  actions_.reset();
  if (search_) search_->ClearLastMatch();
  // Whatever was stored along with an older count, such as the places in File(), is out of date
  // from here on.
  ++changes_;
}

// All but the PDF part.
void qvReportDoc::ForgetContent() {
  if (IqvTextEditor* const editor = view_ ? view_->GetTextEditor() : nullptr)
    editor->ClearDocument();
  if (qvUndoManager* const undo = GetUndoManager()) undo->Clear();
  // A page that somebody still holds lives on, but without objects and without a place in the
  // document.
  for (const qvRef<qvReportPage>& page : GetKnownPages()) {
    page->ForgetObjects();
    page->SetNumber(no_page);
  }
  layers_.reset();
  form_.reset();
  page_numbers_ = nullptr;
  ForgetStrands();
  loose_objects_.clear();
  optimized_copies_.clear();
  optimization_flags_ = 0;
  // Settings are kept by attribute id. The name must be in the attribute table, as the result is
  // used without a test; the same goes for the names in attributes_of_file.
  settings_.erase(FindAttribute(u"OptimizationLevel")->Id);
  shared_objects_.RemoveAll();
  next_number_.clear();
  for (const std::u16string_view name : attributes_of_file)
    settings_.erase(FindAttribute(name)->Id);
  // Path, id, loading flags, unread design and helpers go in one step; the next call of File()
  // begins with defaults.
  file_.reset();
  OnContentForgotten();
}

void qvReportDoc::ClearContent() {
  // Fired before anything is dropped, so whoever listens still finds the content. A document
  // without pages has nothing to close.
  if (GetPageCount() > 0) FireDocumentEvent(qvDocumentEvent::WillClose);
  ForgetContent();
  if (pdf_) pdf_->ClearContent();
  SetModified(false);
}

void qvReportDoc::ClearAllButErrors() {
  // The list is taken out first because ClearContent destroys the File() that holds it.
  AttributeValue::Objects errors = GetErrors();
  ClearContent();
  File().errors = std::move(errors);
  Pdf().SetPageCount(1);
}

void qvReportDoc::InitBlank() {
  qvReportDoc& target = GetLoadTarget();
  // A host may have set the size before there was a page.
  const qvPageFormat format = target.GetPageCount() ? qvPageFormat() : target.Pdf().GetPageFormat();
  target.ClearContent();
  target.Pdf().GetPageFormat() = format;
  target.Pdf().SetPageCount(1);
  FollowTemplate();
  RefreshContainerEx(Reason::qvRefreshDocumentOpened);
}

std::filesystem::path qvReportDoc::GetFilePath() const {
  // Reads file_ itself, as File() would make one and can't be called on a const document.
  return file_ ? file_->path : std::filesystem::path();
}

// ---- Opening ----

PDFOpenResult qvReportDoc::OpenFile(const std::filesystem::path& path, std::string_view password) {
  if (qvIsWebAddress(*this, path)) {
    qvHttpAnswer answer = qvHttpGet(path.native(), qvGetHttpOptions(*this));
    // Opening null is not without effect: it empties the document, leaves one blank page and
    // answers CannotRead.
    if (!answer.IsSuccess()) return Open(nullptr);
    return Open(qvBasicStream::Owning(std::move(answer.body)), password);
  }
  auto file = std::make_shared<qvFileStream>();
  if (file->OpenFile(path, StreamAccess::Read) != 0) return Open(nullptr);
  return OpenFrom(std::move(file), password, path);
}

PDFOpenResult qvReportDoc::Open(std::shared_ptr<qvIOBasic> stream, std::string_view password,
                                KeepStream keep) {
  // With a copy, the document doesn't depend on the caller's stream later on. If copying fails,
  // the stream is null and the result is CannotRead.
  if (stream && keep == KeepStream::No) stream = CopyStream(*stream);
  return OpenFrom(std::move(stream), password, {});
}

PDFOpenResult qvReportDoc::OpenFrom(std::shared_ptr<qvIOBasic> stream, std::string_view password,
                                    const std::filesystem::path& path) {
  // The host is called below and may let go of its last reference; this one keeps the document
  // until the end.
  const qvRef<qvReportDoc> alive(this);
  qvReportDoc& target = GetLoadTarget();
  const PDFOpenResult result = target.Read(std::move(stream), password, Design::AsSet);
  // The exchange leaves the stored design empty, so it is turned into objects once. Page 0 means
  // that the file's settings are taken in as well.
  target.ReadDesign(std::exchange(target.File().design, {}), 0);
  if (result == PDFOpenResult::Opened) {
    // Set after Read, which replaces File() when it clears the document.
    target.File().path = path;
    // Comes before FollowTemplate, which needs the number of pages that are left when the host has
    // chosen.
    target.OfferPages();
  }
  FollowTemplate();
  target.SetModified(false);
  RefreshContainerEx(Reason::qvRefreshDocumentOpened);
  // A file that was loaded as the template fires no open events.
  if (result == PDFOpenResult::Opened && &target == this) FireOpenEvents();
  target.has_changes_ = false;  // its own scripts do the same at each opening
  return result;
}

// Tells the kinds of files apart. Each but PDF has a converter that fills a blank document.
PDFOpenResult qvReportDoc::Read(std::shared_ptr<qvIOBasic> stream, std::string_view password,
                                Design design) {
  // Must precede the line below, since clearing would throw away the flag that it sets.
  ClearContent();
  File().reads_design =
      design == Design::Wanted || !GetSetting(u"IgnoreDesignInformationOnOpen").ToInteger();
  if (!stream) {
    Pdf().SetPageCount(1);
    return PDFOpenResult::CannotRead;
  }
  // The first kind that fits wins. Packages are tried whatever this setting says; pictures, RTF
  // and PostScript depend on it.
  if (GetSetting(u"OpenOtherThanPDF").ToInteger() && qvIsPictureFile(*stream))
    return OpenImageFileAsDocument(*this, *stream);
  if (GetSetting(u"OpenOtherThanPDF").ToInteger() && BeginsWith(*stream, "{\\rtf"))
    return ReadRtfFile(*this, *stream, File());
  if (const auto package = qvIsPackage(*stream) ? GetServices().CreateXpsPackage(*this) : nullptr)
    return qvOpenExternalDocument(*this, package, *stream);
  const PDFOpenResult result = Pdf().Open(stream, password);
  // PostScript has no sure sign, so it is asked for last.
  if (GetSetting(u"OpenOtherThanPDF").ToInteger() && MayBePostScript(result, *stream))
    return ReadPostScript(*this, *stream, File());
  if (GetSetting(u"IgnoreStructElements").ToInteger()) {
    Pdf().GetCatalog().StructTreeRoot.Clear();
    Pdf().GetCatalog().MarkInfo = {};
  }
  return result;
}

const std::string& qvReportDoc::GetOpenFailure() {
  return GetLoadTarget().File().failure;
}

// The host says of each page whether it wants it; none has to be read for that.
void qvReportDoc::OfferPages() {
  // Without a host nobody can refuse, so all pages stay.
  IqvControlContainer* const host = topDocument().container_.Get();
  if (!host) return;
  File().is_loading = true;
  std::size_t index = 0;
  // `number` counts the pages offered, `index` those kept. A removed page lets the next one slide
  // into its index: with three pages and the answers 1, 0, 1, number 3 is asked about index 1, and
  // two pages stay.
  for (int number = 1; index < GetPageCount() && !File().is_cancelled; ++number) {
    const int answer = host->Fire_LoadPage(number);
    // A negative answer ends the offer; this page and those behind it are removed below.
    if (answer < 0) break;
    if (answer > 0) {
      // The count is looked at again, as the host may have changed the pages during its call.
      ++index;
    } else if (index < GetPageCount()) {
      RemovePage(index);
    }
  }
  // A cancelled load comes here too and keeps just the pages accepted so far. Going from the end
  // leaves their indexes as they are.
  while (GetPageCount() > index)
    RemovePage(GetPageCount() - 1);
  if (index == 0) Pdf().SetPageCount(1);
  File().is_loading = File().is_cancelled = false;
}

// ---- Piece by piece ----

bool qvReportDoc::DataReceived(ByteView data) {
  qvReportDoc& target = GetLoadTarget();
  qvDocumentFile& file = target.File();
  if (data.empty() || file.is_cancelled) return false;
  // Stays set until a page is complete or the loading is cancelled.
  file.is_loading = true;
  return target.Pdf().AddObjectData(data);
}

// The first page that arrives takes the place of a blank one.
bool qvReportDoc::PageReceived() {
  // Unlike GetLoadTarget, this makes no template document: if there is none, no data has come for
  // it.
  qvReportDoc* const target = template_.mode ? template_document_.get() : this;
  if (!target || target->File().is_cancelled) return false;
  const std::size_t count = target->GetPageCount();
  // A blank document has one page and has received none, so 0 >= 1 is false and the first arrival
  // fills that page. For the second, 1 >= 1 adds one.
  const bool needs_room = target->File().pages_received >= count;
  if (needs_room) target->Pdf().SetPageCount(count + 1);
  if (!target->Pdf().LoadPendingPage()) {
    // Takes back the room that was added; if none was, the count is the same as before.
    target->Pdf().SetPageCount(count);
    return false;
  }
  ++target->File().pages_received;
  target->File().is_loading = false;
  ++changes_;
  FollowTemplate();
  RefreshContainerEx(Reason::qvRefreshPageAdded);
  return true;
}

bool qvReportDoc::IsLoading() const {
  return (file_ && file_->is_loading) || (template_document_ && template_document_->IsLoading());
}

// The mark stays until the document is cleared or OfferPages ends, and DataReceived and
// PageReceived refuse until then. Set during the host's answer to a page, it stops OfferPages
// before the next one.
void qvReportDoc::CancelLoading() {
  qvDocumentFile& file =
      (template_.mode && template_document_ ? *template_document_ : *this).File();
  file.is_cancelled = true;
  file.is_loading = false;
}

// ---- The template ----

qvReportDoc& qvReportDoc::GetLoadTarget() {
  if (!template_.mode) return *this;
  if (!template_document_) {
    template_document_ = qvMakeRef<qvReportDoc>(*this, DocumentUsage::Top);
    template_document_->state_ = state_;
  }
  return *template_document_;
}

// Each page of the template gets one above it; those that no file brought take its format.
void qvReportDoc::FollowTemplate() {
  if (!template_.mode || !template_document_) return;
  const std::size_t count = template_document_->GetPageCount();
  // Pages are added but not taken away: five pages above a template of three stay five.
  if (GetPageCount() < count) Pdf().SetPageCount(count);
  for (std::size_t index = 0; index < count; ++index) {
    qvPDFPage* const own = Pdf().GetPagePtr(index);
    qvPDFPage* const below = template_document_->Pdf().GetPagePtr(index);
    // A page without a source came from no file, so it has no format of its own to keep.
    if (own && below && !own->GetSource()) own->GetPageFormat() = below->GetPageFormat();
  }
  ++changes_;
}

qvReportPage* qvReportDoc::GetTemplatePage(std::size_t index) {
  // The test for zero also guards the remainder below. With three template pages that repeat,
  // index 7 gets page 7 % 3 = 1.
  const std::size_t count = template_document_ ? template_document_->GetPageCount() : 0;
  if (count == 0) return nullptr;
  return template_document_->GetPage(template_.repeats ? index % count : index);
}
