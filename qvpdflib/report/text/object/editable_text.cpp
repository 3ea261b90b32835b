#include "report/text/object/editable_text.h"

#include "report/document/files/rights.h"
#include "report/fields/widgets/widget.h"

void qvEditableText::KeepPlaces(FString& changed, const qvTextOrigins* origins) const {
  if (keeps_places) qvKeepPlaces(text, changed, font, layout, origins);
}

bool qvMayEditText(const qvPDFObject& object) {
  qvReportDoc* const document = object.GetDocument();
  if (!document || object.IsLocked()) return false;
  const auto* const widget = dynamic_cast<const qvFieldWidget*>(&object);
  if (!widget) return qvMayChange(*document, object);
  return !widget->GetField().Has(PDFFieldFlag::ReadOnly) && qvMayFillForms(*document);
}
