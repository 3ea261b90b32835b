#include "report/document/editing/annotation_copies.h"

#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/fields/widgets/widget.h"

namespace {

// One that is on a page of the form; others have a field of their own.
const qvFieldWidget* AsWidgetOfForm(const qvPDFObject& object) {
  const auto* const widget = dynamic_cast<const qvFieldWidget*>(&object);
  return widget && widget->GetField().IsInDocument() ? widget : nullptr;
}

qvRef<qvPDFObject> MakeWidget(qvPDFAcroFormField& keys, const qvPDFObject& like,
                              const qvReportPage& page) {
  const qvRef<qvFieldWidget> widget = qvFieldWidget::Make(*page.GetDocument(), keys);
  if (!widget) return nullptr;
  widget->SetPage(page.GetPage());
  widget->ReadFromPDFAnnotation(keys);
  widget->CopyAddedAttributes(like);
  return widget;
}

}  // namespace

// Each is finished before the first one lies on the page: that changes the fields of all others.
qvReportPage::Objects qvCopyAnnotations(const qvReportPage::Objects& originals,
                                        const qvReportPage& page) {
  qvReportDoc& document = *page.GetDocument();
  std::vector<const qvFieldWidget*> widgets;
  for (const qvRef<qvPDFObject>& object : originals) {
    if (const qvFieldWidget* const widget = AsWidgetOfForm(*object)) widgets.push_back(widget);
  }
  const auto dictionaries = document.GetForm().CopyWidgets(widgets);
  qvReportPage::Objects copies;
  for (auto dictionary = dictionaries.begin(); const qvRef<qvPDFObject>& object : originals) {
    qvRef<qvPDFObject> copy;
    if (AsWidgetOfForm(*object)) {
      copy = MakeWidget(**dictionary++, *object, page);
    } else if (const auto made = document.CreateObject(object->GetType(), object.get())) {
      copy = qvRef<qvPDFObject>(static_cast<qvPDFObject*>(made.get()));
      copy->MakeIndependent();
    }
    copies.push_back(copy);
  }
  return copies;
}
