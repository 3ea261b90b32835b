#include "report/text/editable_text.h"

#include "report/document/rights.h"
#include "report/fields/widget.h"
#include "report/text/kept_places.h"

void qvEditableText::KeepPlaces(FString& changed) const {
  if (keeps_places) qvKeepPlaces(text, changed, font, layout);
}

bool qvMayEditText(const qvPDFObject& object) {
  qvReportDoc* const document = object.GetDocument();
  if (!document || object.IsLocked()) return false;
  const auto* const widget = dynamic_cast<const qvFieldWidget*>(&object);
  if (!widget) return qvMayChange(*document, object);
  return !widget->GetField().Has(PDFFieldFlag::ReadOnly) && qvMayFillForms(*document);
}
