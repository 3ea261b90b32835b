// Copies of a page. They share its content and resources, and get annotations of their own.
#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/structure/copied_tags.h"
#include "pdf/document/structure/structure.h"
#include "report/document/editing/annotation_copies.h"
#include "report/document/names/joined_ids.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/model/records/record_bundle.h"
#include "report/pages/page_design.h"
#include "report/pages/report_page.h"

namespace {

// Widgets have to join their fields, and what a host made knows more than its annotation says.
bool IsCopiedAsObject(const qvPDFAnnot& annotation) {
  // CopyFrom uses this test twice, once negated: what it refuses is copied with the PDF page, what
  // it accepts through objects. Both must use the same test, or an annotation would come twice or
  // not at all.
  return annotation.Subtype == "Widget" || !annotation.GetSource();
}

}  // namespace

qvRef<qvPDFPage> qvReportPage::MakeSnapshot() {
  // The content is prepared before it is copied; if that fails there is no snapshot, rather than
  // one with old content.
  if (!pdf_ || !GetDocument() || !pdf_->PrepareContent()) return nullptr;
  auto snapshot = qvMakeRef<qvPDFPage>(GetDocument()->Pdf());
  snapshot->CopyFrom(*pdf_.get());
  return snapshot;
}

bool qvReportPage::CopyFrom(qvObject& source) {
  auto* const other = dynamic_cast<qvReportPage*>(&source);
  qvReportDoc* const document = GetDocument();
  if (!other || !document || other->GetDocument() != document || !pdf_ || !other->pdf_)
    return false;
  if (other == this) return true;
  qvJoinedIds ids(*document);
  // Only an empty page can take a copy. The other page writes its pending changes first, since
  // what follows copies from its PDF part.
  if (!objects_.All().empty() || !other->WriteContent() || !other->WriteAnnotations()) return false;
  ForgetObjects();
  pdf_->CopyFrom(*other->Pdf());
  if (qvPDFStructTreeRoot* const structure = document->Pdf().GetCatalog().StructTreeRoot.Get())
    structure->lost_tags.Copy(*other->Pdf(), *pdf_.get());
  // Collects which annotation became which; the tags are written at the end, when the pairs of all
  // three ways of copying are known.
  qvCopiedTags tags(*other->Pdf(), *pdf_.get());
  CopyAddedAttributes(*other);
  const qvPDFPage::AnnotCopies same = pdf_->CopyAnnots(
      *other->Pdf(), [](const qvPDFAnnot& annotation) { return !IsCopiedAsObject(annotation); });
  qvCopiedTags::Annotations annotations(same.begin(), same.end());
  // A text that comes back from the content has no link of its own any more.
  qvLinkStandIns parted;
  for (qvRef<qvPDFAnnot>& link : qvMakeLinks(*other, &parted))
    pdf_->AddAnnot(std::move(link));
  for (const auto& [original, copies] : parted) {
    for (const qvRef<qvPDFAnnot>& copy : copies)
      annotations.emplace(original, copy);
  }

  // The design travels as records and is read back, so the copy gets objects of its own. CopyTexts
  // lists its texts in the order of these records.
  if (qvRecordWriter design; qvPageDesign(*other).WriteContent(design)) {
    const std::string bytes = qvPackRecords(design, *document);
    qvRecordBundle bundle(bytes, *document);
    if (bundle.GetRecords())
      qvPageDesign(*this).ReadContent(*bundle.GetRecords(), qvPageDesign(*other).CopyTexts());
  }
  qvRemoveLinks(PeekObjects(), *pdf_.get());
  NoteLinksAnew();
  Objects originals = other->GetKnownObjects();
  std::erase_if(originals, [](const qvRef<qvPDFObject>& object) {
    const qvRef<qvPDFAnnot>& annotation = object->GetSourceAnnotation();
    // Objects that have no annotation yet are kept as well, because the PDF page couldn't bring
    // them.
    return !object->IsAnnotation() || (annotation && !IsCopiedAsObject(*annotation));
  });
  const Objects copies = qvCopyAnnotations(originals, *this);
  for (std::size_t i = 0; i < copies.size(); ++i) {
    // Copies stand at the places of their originals, with null where none could be made, so both
    // lists share one index.
    if (!copies[i]) continue;
    document->AddObject(copies[i], static_cast<std::size_t>(GetPage()));
    ids.Adopt(*copies[i]);
    if (originals[i]->GetSourceAnnotation() && copies[i]->GetSourceAnnotation())
      annotations.emplace(originals[i]->GetSourceAnnotation().get(),
                          copies[i]->GetSourceAnnotation());
  }
  // Only now have all copies been adopted, so that ids which point from one to another can be
  // translated.
  ids.Translate();
  tags.annotations = std::move(annotations);
  tags.Write();
  return true;
}
