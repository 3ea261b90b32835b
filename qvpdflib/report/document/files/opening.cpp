// How a document comes by its content: opened, begun blank, or received piece by piece.
#include <algorithm>

#include "core/streams/kept_stream.h"
#include "core/text/unique_names.h"
#include "pdf/document/saving/copy_bytes.h"
#include "report/document/actions/document_actions.h"
#include "report/document/editing/edit_steps.h"
#include "report/document/files/design_data.h"
#include "report/document/files/document_file.h"
#include "report/document/files/file_kinds.h"
#include "report/document/navigation/web_address.h"
#include "report/document/report_doc.h"

namespace {

// Null when the stream can't be read to its end.
std::shared_ptr<qvIOBasic> CopyStream(qvIOBasic& stream) {
  // 64 << 20 is 67,108,864 bytes. A stream of exactly that length is still copied into memory, and
  // one byte more sends it to a temporary file.
  constexpr std::int64_t most_in_memory = 64 << 20;
  const std::int64_t length = stream.GetLength();
  std::shared_ptr<qvIOBasic> copy = std::make_shared<qvBasicStream>();
  if (length > most_in_memory) {
    const auto file = std::make_shared<qvFileStream>();
    // When no temporary file can be opened, the copy stays the memory stream made above, so a long
    // stream is still read.
    if (file->OpenTemporary() == 0) copy = file;
  }
  return qvCopyBytes(stream, 0, length, *copy) && copy->Flush() ? copy : nullptr;
}

// The host says of each page whether it wants it; none has to be read for that.
void OfferPages(qvReportDoc& document) {
  IqvControlContainer* const host = document.topDocument().GetContainer().Get();
  if (!host) return;
  document.File().is_loading = true;
  std::size_t index = 0;
  // The number counts the pages offered, the index those kept. With three pages and the answers 1,
  // 0, 1, page 2 is removed at index 1, the host is still asked about number 3, and the loop ends
  // with both index and page count at 2.
  for (int number = 1; index < document.GetPageCount() && !document.File().is_cancelled; ++number) {
    const int answer = host->Fire_LoadPage(number);
    if (answer < 0) break;
    if (answer > 0) {
      ++index;
    } else if (index < document.GetPageCount()) {
      qvEditSteps(document).RemovePage(index);
    }
  }
  // After a negative answer or a cancel, the pages from the index on were never accepted, so they
  // go, last one first.
  while (document.GetPageCount() > index)
    qvEditSteps(document).RemovePage(document.GetPageCount() - 1);
  // A document keeps at least one page, even if the host wanted none.
  if (index == 0) document.Pdf().SetPageCount(1);
  document.File().is_loading = document.File().is_cancelled = false;
}

}  // namespace

// Made at first use. Const methods can't call this, so they test file_ themselves.
qvDocumentFile& qvReportDoc::File() {
  if (!file_) file_ = std::make_unique<qvDocumentFile>();
  return *file_;
}

const std::string& qvReportDoc::GetDocumentId() {
  std::string& id = File().id;
  if (id.empty()) id = qvNewGuidString();
  return id;
}

void qvReportDoc::InitBlank() {
  // Read before ClearContent. Only a target without pages hands its format on; otherwise the blank
  // page gets the default one.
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
  return file_ ? file_->path : std::filesystem::path();
}

// ---- Opening ----

PDFOpenResult qvReportDoc::OpenFile(const std::filesystem::path& path, std::string_view password) {
  if (qvIsWebAddress(*this, path)) {
    qvHttpAnswer answer = qvHttpGet(path.native(), qvGetHttpOptions(*this));
    // A failed download or file goes on as a null stream, so the caller gets a result and the
    // views are refreshed as after any other opening.
    if (!answer.IsSuccess()) return Open(nullptr);
    return Open(qvBasicStream::Owning(std::move(answer.body)), password);
  }
  auto file = std::make_shared<qvKeptStream>();
  if (file->OpenFile(path) != 0) return Open(nullptr);
  return OpenFrom(std::move(file), password, path);
}

PDFOpenResult qvReportDoc::Open(std::shared_ptr<qvIOBasic> stream, std::string_view password,
                                KeepStream keep) {
  // Unless the caller lets the stream be kept, the document reads from its own copy. A copy that
  // fails is null and goes the way of a null stream.
  if (stream && keep == KeepStream::No) stream = CopyStream(*stream);
  return OpenFrom(std::move(stream), password, {});
}

PDFOpenResult qvReportDoc::OpenFrom(std::shared_ptr<qvIOBasic> stream, std::string_view password,
                                    const std::filesystem::path& path) {
  // Hosts and scripts run during the opening and may let go of their last reference to this
  // document.
  const qvRef<qvReportDoc> alive(this);
  qvReportDoc& target = GetLoadTarget();
  const PDFOpenResult result =
      qvReadFile(target, std::move(stream), password, qvDesignReading::AsSet, path);
  // Taken out of the file data, so that it is applied once, and before OfferPages removes any
  // page, while positions still count from page 0.
  qvReadDesign(target, std::exchange(target.File().design, {}), 0);
  const bool has_pages = result == PDFOpenResult::Opened || result == PDFOpenResult::Incomplete;
  if (has_pages) {
    target.File().path = path;
    OfferPages(target);
  }
  FollowTemplate();
  // Comes after the design and the removal of unwanted pages, so that neither leaves a freshly
  // opened document marked as modified.
  target.SetModified(false);
  RefreshContainerEx(Reason::qvRefreshDocumentOpened);
  // A document loaded into another target, such as a template, fires no open events here.
  if (has_pages && &target == this) GetActions().FireOpenEvents();
  target.as_its_file_says_.Opened();  // its own scripts do the same at each opening
  return result;
}

const std::string& qvReportDoc::GetOpenFailure() {
  return GetLoadTarget().File().failure;
}

// ---- Piece by piece ----

bool qvReportDoc::DataReceived(ByteView data) {
  qvReportDoc& target = GetLoadTarget();
  qvDocumentFile& file = target.File();
  if (data.empty() || file.is_cancelled) return false;
  file.is_loading = true;
  return target.Pdf().AddObjectData(data);
}

// The first page that arrives takes the place of a blank one.
bool qvReportDoc::PageReceived() {
  qvReportDoc* const target = FindLoadTarget();
  if (!target || target->File().is_cancelled) return false;
  const std::size_t count = target->GetPageCount();
  // A blank document has one page and none received: 0 >= 1 is false, so the first arrival fills
  // that page. For the second, 1 >= 1 holds and a page is added first.
  const bool needs_room = target->File().pages_received >= count;
  if (needs_room) target->Pdf().SetPageCount(count + 1);
  if (!target->Pdf().LoadPendingPage()) {
    // Takes back the page added above; without one, the count is the same as before.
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

void qvReportDoc::CancelLoading() {
  qvReportDoc* const target = FindLoadTarget();
  // Without a load target the mark goes on this document. OfferPages looks at it before each
  // further page, and DataReceived and PageReceived then return false.
  qvDocumentFile& file = (target ? *target : *this).File();
  file.is_cancelled = true;
  file.is_loading = false;
}
