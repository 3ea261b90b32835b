#include "report/document/hand_over.h"

#include <algorithm>

#include "core/streams/kept_stream.h"
#include "pdf/syntax/reading/source.h"
#include "report/document/files/document_file.h"

// A network may be there again, and nothing was kept that was made without it. Only what opening
// has missed stays away.
static void TryAgain(qvReportDoc& document) {
  if (!document.HasPdf() || document.File().lacks_parts) return;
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

qvUnreadParts::qvUnreadParts(qvReportDoc& document) : document_(&document.topDocument()) {
  TryAgain(*document_);
  if (qvReportDoc* const below = document_->GetTemplateDocument()) TryAgain(*below);
}

HRESULT qvUnreadParts::Refuse() const {
  document_->File().lacks_change = true;
  return E_FAIL;
}

qvUnreadParts::operator bool() const {
  return !qvDescribeLostBytes(*document_, document_->GetTemplateDocument()).empty();
}

std::string qvDescribeLostBytes(const qvReportDoc& document, const qvReportDoc* below) {
  if (document.HasPdf()) {
    for (const auto& source : document.Pdf().GetSources()) {
      qvIOBasic& stream = source->GetMainStream().GetStream();
      if (qvKeptStream::IsOverwritten(stream))
        return "something has written over the document's own file";
      if (stream.Failed()) return "the document's own file cannot be read any more";
    }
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
