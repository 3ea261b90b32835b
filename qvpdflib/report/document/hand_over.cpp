#include "report/document/hand_over.h"

#include <algorithm>
#include <chrono>

#include "core/streams/kept_stream.h"
#include "pdf/syntax/reading/source.h"
#include "report/document/files/document_file.h"
#include "report/pages/report_page.h"

// A network may be there again, and nothing was kept that was made without it.
static void TryAgain(qvReportDoc& document) {
  if (!document.HasPdf()) return;
  for (const auto& source : document.Pdf().GetSources()) {
    qvIOBasic& stream = source->GetMainStream().GetStream();
    // Asked first: what was written over must not be read in place of the document.
    if (!qvKeptStream::IsOverwritten(stream) && stream.Failed()) stream.TryAgain();
  }
}

qvLookOfUse::qvLookOfUse(qvReportDoc& document)
    : document_(&document.topDocument()), template_(document_->GetTemplateDocument()) {
  document_->CountHandOver(1);
  if (template_) template_->CountHandOver(1);
}

qvLookOfUse::~qvLookOfUse() {
  if (template_) template_->CountHandOver(-1);
  document_->CountHandOver(-1);
}

qvHandOver::qvHandOver(qvReportDoc& document, std::optional<qvDocumentEvent> event)
    : document_(&document.topDocument()), pause_(*document_) {
  if (event) goes_on_ = document_->FireDocumentEvent(*event);
  document_->DisactivateAllObjects();  // a script may have opened another editor
  template_ = qvRef<qvReportDoc>(document_->GetTemplateDocument());
  look_.emplace(*document_);
  TryAgain(*document_);
  if (template_) TryAgain(*template_);
}

qvHandOver::~qvHandOver() {
  look_.reset();
  // A view may have painted meanwhile.
  if (document_->IsEditing()) document_->InvalidatePageCache(*document_);
}

std::string qvHandOver::DescribeLoss() const {
  return qvDescribeLostBytes(*document_, template_.get());
}

// One that takes long to say that it still fails, as a network may, isn't asked at every click.
static void TryAgainNowAndThen(qvReportDoc& document) {
  using Clock = std::chrono::steady_clock;
  qvDocumentFile& file = document.File();
  const Clock::time_point begin = Clock::now();
  if (begin < file.next_try) return;
  TryAgain(document);
  const Clock::time_point end = Clock::now();
  if (end - begin > std::chrono::milliseconds(100)) file.next_try = end + 50 * (end - begin);
}

// Pages are read anew once their files give everything, but for those that somebody has changed, or
// of which a host holds an object.
static void ReadPagesAnew(qvReportDoc& document) {
  if (!qvDescribeLostBytes(document).empty()) return;
  std::erase_if(document.File().pages_without_parts, [](const qvWeak<qvReportPage>& page) {
    return !page || !page->IsInterpreted() || page->ReleaseContent();
  });
}

qvHostCall::qvHostCall(qvReportDoc& document) : document_(document) {
  const std::uint32_t lost_reads = document.Pdf().CountLostReads();
  if (lost_reads != 0) {
    TryAgainNowAndThen(document);
    ReadPagesAnew(document);
  }
  document.File().call_begin = {document.GetChangeCount(), lost_reads};
}

qvHostCall::~qvHostCall() {
  qvLacksParts(document_);
  document_.File().call_begin.reset();
}

// A document that was opened in this call knows of no beginning.
bool qvLacksParts(qvReportDoc& document) {
  qvDocumentFile& file = document.File();
  const auto is_read = [](const qvWeak<qvReportPage>& page) {
    return page && page->IsInterpreted();
  };
  if (file.call_begin && document.GetChangeCount() != file.call_begin->changes) {
    file.lacks_parts |= document.Pdf().CountLostReads() != file.call_begin->lost_reads ||
                        std::ranges::any_of(file.pages_without_parts, is_read);
  }
  return file.lacks_parts;
}

qvUnreadParts::qvUnreadParts(qvReportDoc& document) : document_(&document.topDocument()) {
  TryAgain(*document_);
  if (qvReportDoc* const below = document_->GetTemplateDocument()) TryAgain(*below);
}

HRESULT qvUnreadParts::Refuse() const {
  qvDocumentFile& file = document_->File();
  file.lacks_change = true;
  if (file.call_begin) file.call_begin->changes = document_->GetChangeCount();  // there was none
  return E_FAIL;
}

qvUnreadParts::operator bool() const {
  return !qvDescribeLostBytes(*document_, document_->GetTemplateDocument()).empty();
}

std::string qvDescribeLostBytes(qvReportDoc& document, qvReportDoc* below) {
  if (document.HasPdf()) {
    for (const auto& source : document.Pdf().GetSources()) {
      qvIOBasic& stream = source->GetMainStream().GetStream();
      if (qvKeptStream::IsOverwritten(stream))
        return "something has written over the document's own file";
      if (stream.Failed()) return "the document's own file cannot be read any more";
    }
    if (qvLacksParts(document))
      return "parts of the document's own file could not be read when they were needed";
  }
  return below ? qvDescribeLostBytes(*below) : std::string();
}

bool qvIsOverwritten(const qvReportDoc& document) {
  const auto is_it = [](const std::shared_ptr<qvPDFSource>& source) {
    return qvKeptStream::IsOverwritten(source->GetMainStream().GetStream());
  };
  if (document.HasPdf() && std::ranges::any_of(document.Pdf().GetSources(), is_it)) return true;
  const qvReportDoc* const below = document.GetTemplateDocument();
  return below && qvIsOverwritten(*below);
}
