/*
 * Decides whether an object's text may be changed, and hands a changed text on to have its places
 * kept where that is wanted.
 */
#include "report/text/editable_text.h"

#include "pdf/document/encryption.h"
#include "report/document/reportdoc.h"
#include "report/fields/widget.h"
#include "report/text/kept_places.h"

void qvEditableText::KeepPlaces(FString& changed) const {
  if (keeps_places) qvKeepPlaces(text, changed, font, layout);
}

bool qvMayEditText(const qvPDFObject& object) {
  using enum PDFPermission;
  if (!object.GetDocument()) return false;
  const qvPDFDocument& file = object.GetDocument()->topDocument().Pdf();
  if (const auto* const widget = dynamic_cast<const qvFieldWidget*>(&object)) {
    // A form field goes by its own read-only flag, and any one of three permissions is enough for
    // it.
    return !widget->GetField().Has(PDFFieldFlag::ReadOnly) &&
           (file.Permits(Modify) || file.Permits(Annotate) || file.Permits(FillForms));
  }
  return !object.IsLocked() && file.Permits(object.IsAnnotation() ? Annotate : Modify);
}
