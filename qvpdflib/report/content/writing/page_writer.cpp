// Between a page's content and its objects. The page's own content never changes by a save: what
// the objects make of it is prepared beside it, so that each save starts from the same bytes.
#include <algorithm>
#include <unordered_set>

#include "colorspace/shadings/pattern.h"
#include "dc/pdf/content.h"
#include "pdf/document/catalog.h"
#include "pdf/document/structure/structure.h"
#include "platform/page_work.h"
#include "report/content/reading/content_context.h"
#include "report/content/reading/page_content.h"
#include "report/content/writing/editable_content.h"
#include "report/document/editing/edit_steps.h"
#include "report/document/files/document_file.h"
#include "report/document/navigation/content_move.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/objects/containers/form_xobject.h"
#include "report/pages/report_page.h"

// The start matrix makes the content come out in twips, as the objects have it. The source is
// given a view, so callers hold the bytes in a variable until they are done with it.
static qvEditableContent::Source SourceOf(qvPDFPage& page, ByteView content) {
  qvContentState start;
  start.ctm = qvPageToTwips(page);
  return {std::make_shared<qvContentContext>(page), content, page.GetResourceMap(), start};
}

qvEditableContent& qvReportPage::Content() {
  // Made at first use and again after ForgetContentObjects has let go of it.
  if (!content_) content_ = std::make_unique<qvEditableContent>();
  return *content_;
}

qvReportPage::Objects qvReportPage::ReadContent(std::int32_t index) {
  const Bytes content = pdf_->GetContent();
  return Content().Read(SourceOf(*pdf_.get(), content), GetDocument(), index);
}

static qvLostTagsOfPages* LostTagsOf(const qvReportPage& page) {
  qvReportDoc* const document = page.GetDocument();
  qvPDFStructTreeRoot* const structure =
      document ? document->Pdf().GetCatalog().StructTreeRoot.Get() : nullptr;
  // Null for a page without a document and for a document without a structure tree; callers test
  // for it.
  return structure ? &structure->lost_tags : nullptr;
}

bool qvReportPage::WriteContent(Number number) {
  if (!pdf_) return false;
  // A file needs the objects of a package only while their content is written, but its records name
  // them.
  Objects objects;
  if (number == Number::With && GetDocument() && !GetDocument()->File().saves_design)
    objects = qvEditSteps(*GetDocument()).ConvertOnce(*this);
  else
    ConvertExternalSource();
  // What an earlier call prepared goes first, with its lost tags and ranges. If this one returns
  // early, the page is left with its own content and nothing stale beside it.
  pdf_->DropPreparedContent();
  qvLostTagsOfPages* const lost_tags = LostTagsOf(*this);
  if (lost_tags) lost_tags->SetPrepared(*pdf_.get(), {});
  drawn_.clear();
  // Behind the objects converted for this one save, and before the page number, which is put last.
  std::ranges::copy(objects_.All(), std::back_inserter(objects));
  if (qvReportDoc* const document = GetDocument();
      number == Number::With && document && document->HasPageNumbers()) {
    const std::size_t index = document->Pdf().GetPageIndex(pdf_.get());
    if (auto shown = document->GetPageNumber(index)) objects.push_back(std::move(shown));
  }
  // The page's own content already shows these objects, so there is nothing to prepare. The call
  // also makes content_, which is used directly further down.
  if (!Content().IsChanged(objects)) return true;
  const qvPageWork work;
  // What is wrong with the content is then known as what was reported when it was read.
  std::optional<qvReportDoc::PageReading> reading;
  if (GetDocument()) reading.emplace(*GetDocument(), GetPage());
  const Bytes content = pdf_->GetContent();
  auto written = content_->Write(SourceOf(*pdf_.get(), content), objects, GetDisplayedSize().y,
                                 qvEditableContent::Streams::Many);
  if (!written) {
    // A failure for want of room is reported as a problem of the content; in either case nothing
    // has been prepared.
    if (qvPageWork::TakeLoss())
      qvContentContext(*pdf_.get()).Report(qvContentProblem::TooMuch, "Painting");
    return false;
  }
  const auto length = static_cast<std::uint32_t>(written->bytes.size());
  for (const auto& [object, range] : written->ranges)
    drawn_[object] = {length - range.start, length - range.end};
  if (written->is_appended && !content.empty()) {
    // The q ahead saves the state that the page starts with, so that the appended bytes can return
    // to it whatever the content does in between.
    pdf_->PrepareAround({'q', '\n'}, std::move(written->bytes), std::move(written->resources));
  } else {
    pdf_->PrepareInstead(std::move(written->bytes), std::move(written->resources));
  }
  if (lost_tags) {
    qvLostTags lost = content_->FindLostTags(objects);
    // The places are found in twips, but the structure is kept in the coordinates of the file. A
    // matrix without an inverse leaves them as they are.
    const qvMatrix in_file = qvPageToTwips(*pdf_.get()).Inverse().value_or(qvMatrix());
    for (qvRectF& place : lost.unmarked_places)
      place = in_file.BoundsOf(place);
    lost_tags->SetPrepared(*pdf_.get(), std::move(lost));
  }
  return true;
}

void qvReportPage::UpdateStructure() {
  for (const qvRef<qvPDFObject>& object : objects_.All()) {
    if (object->GetType() == qvObjectTypeFormXObject)
      static_cast<qvFormXObject&>(*object).UpdateStructure(*pdf_.get());
  }
}

// Links whose words have gone would pass for some that never had any.
void qvReportPage::RemoveLostLinks() {
  std::unordered_set<const qvPDFAnnot*> lost;
  std::erase_if(objects_.All(), [&](const qvRef<qvPDFObject>& object) {
    if (!object->IsAnnotation() || !FindLinkPlaces(*object)) return false;
    lost.insert(object->GetSourceAnnotation().get());
    object->SetSelected(false);
    object->SetPage(no_page);
    return true;
  });
  // From the last to the first, so that removing one doesn't shift the numbers of those still to
  // be looked at.
  for (std::size_t i = lost.empty() ? 0 : pdf_->GetAnnotCount(); i-- > 0;) {
    if (lost.contains(pdf_->GetAnnot(i))) pdf_->RemoveAnnot(i);
  }
}

void qvReportPage::ForgetContentObjects() {
  // The new links are made while the objects and the old links are still there, and added after
  // the lost ones have been removed.
  const std::vector<qvRef<qvPDFAnnot>> links = qvMakeLinks(*this);
  RemoveLostLinks();
  links_ = nullptr;
  has_new_links_ = true;
  for (const qvRef<qvPDFAnnot>& link : links)
    pdf_->AddAnnot(link);
  // Annotations are no part of the content and stay. The others are deselected and taken off the
  // page first, as someone else may still hold them.
  std::erase_if(objects_.All(), [&](const qvRef<qvPDFObject>& object) {
    if (object->IsAnnotation()) return false;
    object->SetSelected(false);
    object->SetPage(no_page);
    return true;
  });
  TakeNamesBack({});
  content_ = nullptr;
  // With content_ gone as well, the page counts as not read.
  interpreted_ = false;
}

// Needs a page that belongs to a document. The structure is told as well, since its marks would
// otherwise point into a content that is gone.
void qvReportPage::RemoveContent() {
  package_ = nullptr;
  pdf_->SetContent({});
  pdf_->GetResourceMap().RemoveAll();
  pdf_->DropPreparedContent();
  if (qvPDFStructTreeRoot* const structure = GetDocument()->Pdf().GetCatalog().StructTreeRoot.Get())
    structure->RemoveMarkedContent(*pdf_.get());
}

bool qvReportPage::CommitContent() {
  // The objects are given up only after their content has been written and taken over; if writing
  // fails, they stay.
  if (!WriteContent()) return false;
  pdf_->TakePreparedContent(*pdf_.get());
  if (qvLostTagsOfPages* const lost = LostTagsOf(*this)) lost->Keep(*pdf_.get());
  ForgetContentObjects();
  return true;
}

void qvReportPage::ReplaceContent(Bytes content, qvResourceMap resources) {
  // Comes first because it goes through the form objects, which the next call removes.
  UpdateStructure();
  ForgetContentObjects();
  std::erase_if(designed_, [](const auto& object) { return !object->IsAnnotation(); });
  drawn_.clear();
  if (qvLostTagsOfPages* const lost = LostTagsOf(*this)) lost->Keep(*pdf_.get());
  pdf_->DropPreparedContent();
  pdf_->SetContent(std::move(content));
  pdf_->GetResourceMap() = std::move(resources);
}

const qvContentMark* qvReportPage::GetMarkedContent(const qvPDFObject& object) const {
  // Before the content has been read there is no mark, and the two searches below come back empty.
  return content_ ? content_->GetMark(object) : nullptr;
}

qvActualTexts qvReportPage::FindActualTexts() const {
  return content_ ? content_->FindActualTexts(PeekObjects()) : qvActualTexts();
}

qvGlyphWords qvReportPage::FindGlyphWords(const qvText& text) const {
  return content_ ? content_->FindGlyphWords(text) : qvGlyphWords();
}

void qvReportPage::TransformContents(const qvMatrix& matrix) {
  if (!pdf_) return;
  ConvertExternalSource();
  const qvMatrix in_file = qvInFile(*pdf_.get(), matrix);
  const std::string before = qvExactConcatenation(in_file);
  // Nothing to put before the content means nothing to move, so the objects stay where they are
  // too.
  if (before.empty()) return;
  pdf_->AddContent({before.begin(), before.end()}, {});
  // The matrix of a pattern starts from the coordinates of the page and not from the current
  // matrix, so the operator put before the content wouldn't move it.
  qvTransformPatterns(pdf_->GetResourceMap(), in_file);
  if (content_) content_->Shift(before.size() + 1);  // a line end joins the streams
  if (links_) links_->Transform(matrix);
  // The objects follow by hand, since they are not read again; annotations are not drawn by the
  // content and keep their place.
  for (const qvRef<qvPDFObject>& object : objects_.All()) {
    if (!object->IsAnnotation()) object->Transform(matrix);
  }
  if (qvReportDoc* const document = GetDocument()) document->ObjectChanged(*this);
}
