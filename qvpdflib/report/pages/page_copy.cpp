// Copies of a page. They share its content and resources, and get annotations of their own.
#include "pdf/document/annotations/annot.h"
#include "report/document/names/joined_ids.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/model/records/record_bundle.h"
#include "report/pages/page_design.h"
#include "report/pages/report_page.h"

namespace {

// A widget as it looks now, without the field that goes on changing.
qvRef<qvPDFAnnot> Freeze(const qvPDFAnnot& widget) {
  const qvRef<qvPDFResource> appearance = widget.FindAppearanceByState();
  if (!appearance) return nullptr;
  auto frozen = qvMakeRef<qvPDFAnnot>("Stamp");
  constexpr std::int32_t read_only = 64;
  frozen->Rect = widget.Rect;
  frozen->F = widget.F | read_only;
  frozen->AP = qvVariant::Dictionary({{"N", qvVariant::Object(appearance)}});
  return frozen;
}

// Widgets have to join their fields, and what a host made knows more than its annotation says.
bool IsCopiedAsObject(const qvPDFAnnot& annotation) {
  return annotation.Subtype == "Widget" || !annotation.GetSource();
}

}  // namespace

qvRef<qvPDFPage> qvReportPage::MakeSnapshot() {
  if (!pdf_ || !GetDocument() || !pdf_->PrepareContent()) return nullptr;
  auto snapshot = qvMakeRef<qvPDFPage>(GetDocument()->Pdf());
  snapshot->CopyFrom(*pdf_.get());
  snapshot->CopyAnnots(*Pdf(), [](const qvPDFAnnot& other) { return other.Subtype != "Widget"; });
  for (std::size_t i = 0; i < pdf_->GetAnnotCount(); ++i) {
    const qvPDFAnnot* const widget = pdf_->GetAnnot(i);
    if (!widget || widget->Subtype != "Widget") continue;
    if (qvRef<qvPDFAnnot> frozen = Freeze(*widget)) snapshot->AddAnnot(std::move(frozen));
  }
  qvAddLinks(objects_.All(), *snapshot);
  return snapshot;
}

qvRef<qvPDFPage> qvReportPage::MakeTwin() {
  auto twin = qvMakeRef<qvPDFPage>(GetDocument()->Pdf());
  twin->CopyFrom(*pdf_.get());
  for (std::size_t i = 0; i < pdf_->GetAnnotCount(); ++i) {
    if (qvPDFAnnot* const annotation = pdf_->GetAnnot(i))
      twin->AddAnnot(qvRef<qvPDFAnnot>(annotation));
  }
  qvAddLinks(objects_.All(), *twin);
  return twin;
}

bool qvReportPage::CopyFrom(qvObject& source) {
  auto* const other = dynamic_cast<qvReportPage*>(&source);
  qvReportDoc* const document = GetDocument();
  if (!other || !document || other->GetDocument() != document || !pdf_ || !other->pdf_)
    return false;
  if (other == this) return true;
  qvJoinedIds ids(*document);
  if (!objects_.All().empty() || !other->WriteContent() || !other->WriteAnnotations()) return false;
  ForgetObjects();
  pdf_->CopyFrom(*other->Pdf());
  CopyAddedAttributes(*other);
  pdf_->CopyAnnots(*other->Pdf(),
                   [](const qvPDFAnnot& annotation) { return !IsCopiedAsObject(annotation); });

  if (qvRecordWriter design; qvPageDesign(*other).WriteContent(design)) {
    const std::string bytes = qvPackRecords(design, *document);
    qvRecordBundle bundle(bytes, *document);
    if (bundle.GetRecords()) qvPageDesign(*this).ReadContent(*bundle.GetRecords());
  }
  for (const qvRef<qvPDFObject>& object : Objects(other->GetKnownObjects())) {
    const qvRef<qvPDFAnnot>& annotation = object->GetSourceAnnotation();
    if (!object->IsAnnotation() || (annotation && !IsCopiedAsObject(*annotation))) continue;
    const qvRef<qvObject> made = document->CreateObject(object->GetType(), object.get());
    if (!made) continue;
    const qvRef<qvPDFObject> copy(static_cast<qvPDFObject*>(made.get()));
    copy->MakeIndependent();
    document->AddObject(copy, static_cast<std::size_t>(GetPage()));
    ids.Adopt(*copy);
  }
  ids.Translate();
  return true;
}
