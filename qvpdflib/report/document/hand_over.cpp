#include "report/document/hand_over.h"

#include <algorithm>

#include "pdf/syntax/reading/source.h"

// A network may be there again, and nothing was kept that was made without it.
static void TryAgain(const qvReportDoc& document) {
  if (!document.HasPdf()) return;
  for (const auto& source : document.Pdf().GetSources()) {
    if (source->GetMainStream().Failed()) source->GetMainStream().GetStream().TryAgain();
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
    : document_(&document.topDocument()) {
  document_->DisactivateAllObjects();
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

static bool IsReadable(const qvReportDoc& document) {
  return !document.HasPdf() ||
         std::ranges::none_of(document.Pdf().GetSources(),
                              [](const auto& source) { return source->GetMainStream().Failed(); });
}

bool qvHandOver::IsComplete() const {
  return IsReadable(*document_) && (!template_ || IsReadable(*template_));
}
