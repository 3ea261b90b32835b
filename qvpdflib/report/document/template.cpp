// The second document, whose pages lie beneath those of this one.
#include "report/document/report_doc.h"

qvReportDoc* qvReportDoc::FindLoadTarget() {
  return template_.mode ? template_document_.get() : this;
}

qvReportDoc& qvReportDoc::GetLoadTarget() {
  if (qvReportDoc* const target = FindLoadTarget()) return *target;
  template_document_ = qvMakeRef<qvReportDoc>(*this, DocumentUsage::Top);
  template_document_->state_ = state_;
  return *template_document_;
}

// Each page of the template gets one above it; those that no file brought take its format.
void qvReportDoc::FollowTemplate() {
  if (!template_.mode || !template_document_) return;
  const std::size_t count = template_document_->GetPageCount();
  if (GetPageCount() < count) Pdf().SetPageCount(count);
  for (std::size_t index = 0; index < count; ++index) {
    qvPDFPage* const own = Pdf().GetPagePtr(index);
    qvPDFPage* const below = template_document_->Pdf().GetPagePtr(index);
    if (own && below && !own->GetSource()) own->GetPageFormat() = below->GetPageFormat();
  }
  ++changes_;
}

qvReportPage* qvReportDoc::GetTemplatePage(std::size_t index) {
  const std::size_t count = template_document_ ? template_document_->GetPageCount() : 0;
  if (count == 0) return nullptr;
  return template_document_->GetPage(template_.repeats ? index % count : index);
}
