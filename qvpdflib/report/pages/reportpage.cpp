/*
 * Ties a PDF page to the drawable object that stands for what lies on it, and fills that object
 * only when asked. The PDF page makes its report page on first use and keeps it. GetObjects reads
 * the content and then the annotations, GetKnownObjects only the annotations, and PrepareContent
 * writes both back.
 */
#include "report/pages/reportpage.h"

#include <algorithm>

#include "report/document/reportdoc.h"
#include "report/pages/editablecontent.h"
#include "report/pages/pagecontent.h"

qvReportPdfPage::~qvReportPdfPage() = default;

qvReportPage& qvReportPdfPage::Report() {
  if (!report_) {
    const auto* const document = dynamic_cast<qvReportPdfDocument*>(GetDocument());
    report_ = qvMakeRef<qvReportPage>(document ? &document->Report() : nullptr);
    report_->pdf_ = this;
  }
  return *report_;
}

bool qvReportPdfPage::PrepareContent() {
  // Without a report page no object was made from the content, so nothing has to be written back.
  if (!report_) return true;
  const bool is_written = report_->WriteContent();
  report_->WriteAnnotations();
  return is_written;
}

qvReportPage::qvReportPage(qvReportDoc* document) : qvPDFObject(qvObjectTypePage, document) {}

qvReportPage::~qvReportPage() = default;

// What was put on the page before lies on top of its content.
void qvReportPage::Interpret() {
  // The flag is set before anything is read, so a call that comes back here during ReadContent
  // returns at once instead of reading twice.
  if (std::exchange(interpreted_, true) || !pdf_ || !pdf_->GetDocument()) return;
  const std::size_t index = pdf_->GetDocument()->GetPageIndex(pdf_.get());
  Objects content = ReadContent(static_cast<std::int32_t>(index));
  objects_.insert(objects_.begin(), std::make_move_iterator(content.begin()),
                  std::make_move_iterator(content.end()));
}

const qvReportPage::Objects& qvReportPage::GetObjects() {
  Interpret();
  return GetKnownObjects();
}

const qvReportPage::Objects& qvReportPage::GetKnownObjects() {
  ReadAnnotations();
  return objects_;
}

void qvReportPage::AddObject(qvRef<qvPDFObject> object, std::size_t place) {
  object->SetDocument(GetDocument());
  // A place counts from the bottom of the whole list. Place 0 on an unread page would otherwise
  // end up above the content, which Interpret puts in front later.
  if (place != on_top) Interpret();
  // Taken after Interpret, which may have lengthened the list; on_top is the largest number there
  // is and becomes the end.
  place = std::min(place, objects_.size());
  objects_.insert(objects_.begin() + static_cast<std::ptrdiff_t>(place), std::move(object));
}

qvRef<qvPDFObject> qvReportPage::RemoveObject(const qvPDFObject& object) {
  const auto found = std::find(objects_.begin(), objects_.end(), &object);
  if (found == objects_.end()) return nullptr;
  qvRef<qvPDFObject> removed = std::move(*found);
  objects_.erase(found);
  return removed;
}

qvPoint qvReportPage::GetDisplayedSize() const {
  if (!pdf_) return {};
  const qvPageFormat& format = pdf_->GetPageFormat();
  return {format.GetDisplayedWidth(), format.GetDisplayedLength()};
}

void qvReportPage::DrawContent(qvDC& dc) {
  qvReportDoc* const document = GetDocument();
  if (!document || !pdf_) return;
  document->DrawPageObjects(dc, document->Pdf().GetPageIndex(pdf_.get()));
}
