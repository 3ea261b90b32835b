// Between a page's content and its objects. The page's own content never changes by a save: what
// the objects make of it is prepared beside it, so that each save starts from the same bytes.
#include "report/document/reportdoc.h"
#include "report/pages/editablecontent.h"
#include "report/pages/pagecontent.h"
#include "report/pages/reportpage.h"

// Starts from the same matrix as drawing does, so objects lie in twips. The source only views the
// bytes, so the caller has to hold them while it is in use.
static qvEditableContent::Source SourceOf(qvPDFPage& page, ByteView content) {
  qvContentState start;
  start.ctm = qvPageToTwips(page);
  return {std::make_shared<qvContentContext>(page), content, page.GetResourceMap(), start};
}

qvEditableContent& qvReportPage::Content() {
  if (!content_) content_ = std::make_unique<qvEditableContent>();
  return *content_;
}

qvReportPage::Objects qvReportPage::ReadContent(std::int32_t index) {
  const Bytes content = pdf_->GetContent();
  return Content().Read(SourceOf(*pdf_.get(), content), GetDocument(), index);
}

// The page number joins a copy of the list: it is drawn on top but never becomes an object of the
// page. Unchanged content needs no preparation, which counts as success.
bool qvReportPage::WriteContent(Number number) {
  if (!pdf_) return false;
  pdf_->DropPreparedContent();
  Objects objects = objects_;
  if (qvReportDoc* const document = GetDocument();
      number == Number::With && document && document->HasPageNumbers()) {
    const std::size_t index = document->Pdf().GetPageIndex(pdf_.get());
    if (auto shown = document->GetPageNumber(index)) objects.push_back(std::move(shown));
  }
  if (!Content().IsChanged(objects)) return true;
  const Bytes content = pdf_->GetContent();
  auto written = content_->Write(SourceOf(*pdf_.get(), content), objects, GetDisplayedSize().y);
  if (!written) return false;
  // The page's own bytes can stay when the new ones merely follow them. The q in front saves the
  // graphics state as it was at the start.
  if (written->is_appended && !content.empty()) {
    pdf_->PrepareAround({'q', '\n'}, std::move(written->bytes), std::move(written->resources));
  } else {
    pdf_->PrepareInstead(std::move(written->bytes), std::move(written->resources));
  }
  return true;
}

// Makes the prepared content the page's own. Its objects then belong to bytes that are gone, so
// they leave the page, annotations stay, and the next Interpret reads the new bytes.
bool qvReportPage::CommitContent() {
  if (!WriteContent()) return false;
  pdf_->TakePreparedContent(*pdf_.get());
  std::erase_if(objects_, [](const qvRef<qvPDFObject>& object) {
    if (object->IsAnnotation()) return false;
    object->SetSelected(false);
    object->SetPage(no_page);
    return true;
  });
  content_ = nullptr;
  interpreted_ = false;
  return true;
}
