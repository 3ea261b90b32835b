/*
 * Decides whether a change or a copy may go ahead, in two layers. The qvPermits functions ask only
 * the permissions of the top document's PDF, and the qvMay functions mostly add the "ReadOnly"
 * setting on top of them. Checks for single objects choose the right that fits the kind of object,
 * such as page, annotation or field, and those for users also look at locks. Nothing is stored
 * here, so each answer follows the document's present state.
 */
#include "report/document/files/rights.h"

#include <algorithm>

#include "pdf/document/encryption/encryption.h"
#include "report/document/attributes/file_attributes.h"
#include "report/document/report_doc.h"
#include "report/fields/field.h"
#include "report/fields/widgets/widget.h"

namespace {

bool IsReadOnly(qvReportDoc& document) {
  return document.GetSetting(u"ReadOnly").ToInteger() != 0;
}

// True for a field itself as well as for a widget that shows it.
bool BelongsToField(const qvObject& object) {
  return qvIsFieldType(object.GetType()) || dynamic_cast<const qvFieldWidget*>(&object);
}

}  // namespace

bool qvPermits(const qvReportDoc& document, qvRight right) {
  // The content of a table cell has a document of its own, so the permissions are taken from the
  // outermost one.
  const qvPDFDocument& pdf = const_cast<qvReportDoc&>(document).topDocument().Pdf();
  using enum PDFPermission;
  switch (right) {
    case qvRight::Modify:
      return pdf.Permits(Modify);
    case qvRight::Assemble:
      // The wider permission includes the narrower: a file that permits Modify but not Assemble
      // still lets its pages be rearranged.
      return pdf.Permits(Modify) || pdf.Permits(Assemble);
    case qvRight::Annotate:
      return pdf.Permits(Annotate);
    case qvRight::FillForms:
      return pdf.Permits(Modify) || pdf.Permits(Annotate) || pdf.Permits(FillForms);
    case qvRight::Copy:
      return pdf.Permits(Copy);
  }
  return false;
}

bool qvPermitsChange(const qvPDFObject& object) {
  const qvReportDoc* const document = object.GetDocument();
  // An object that is in no document yet is free. Fields and their widgets don't pass as
  // annotations here, so the permission to annotate alone doesn't let them be changed.
  return !document || qvPermits(*document, qvRight::Modify) ||
         (object.IsAnnotation() && !BelongsToField(object) &&
          qvPermits(*document, qvRight::Annotate));
}

bool qvPermitsChange(const qvObject& object, const Attribute& attribute) {
  // The document is asked first, as its own attributes are judged by whether they are part of what
  // the file holds.
  if (const auto* const document = dynamic_cast<const qvReportDoc*>(&object))
    return !qvIsPartOfDocument(attribute) || qvPermits(*document, qvRight::Modify);
  if (!object.GetDocument() || attribute.Is(AttributeIsGlobal | AttributeKeepsUnmodified))
    return true;
  // A field minds the values by itself, whoever sets them.
  const bool is_value =
      attribute.Id == FieldAttributeId::Value || attribute.Id == FieldAttributeId::EnteredValue;
  if (is_value && BelongsToField(object)) return true;
  // Must come before the test for drawn objects, which would demand Modify where Assemble is
  // enough for a page.
  if (object.GetType() == qvObjectTypePage)
    return qvPermits(*object.GetDocument(), qvRight::Assemble);
  const auto* const drawn = dynamic_cast<const qvPDFObject*>(&object);
  return drawn ? qvPermitsChange(*drawn) : qvPermits(*object.GetDocument(), qvRight::Modify);
}

bool qvMayModify(qvReportDoc& document) {
  return qvPermits(document, qvRight::Modify) && !IsReadOnly(document);
}

bool qvMayAssemble(qvReportDoc& document) {
  return qvPermits(document, qvRight::Assemble) && !IsReadOnly(document);
}

bool qvMayAnnotate(qvReportDoc& document) {
  return qvPermits(document, qvRight::Annotate) && !IsReadOnly(document);
}

bool qvMayFillForms(qvReportDoc& document) {
  return qvPermits(document, qvRight::FillForms) && !IsReadOnly(document);
}

bool qvMayCopy(qvReportDoc& document) {
  // "ReadOnly" isn't asked, since copying leaves the document as it is.
  return qvPermits(document, qvRight::Copy);
}

bool qvIsPageLocked(qvReportDoc& document, std::size_t page) {
  const qvPDFPage* const pdf = document.topDocument().Pdf().GetPagePtr(page);
  // An index without a page counts as not locked.
  return pdf && pdf->IsLocked();
}

// What lies in another object or on the template is changed where the view shows it.
bool qvIsOnLockedPage(qvReportDoc& document, const qvPDFObject& object) {
  if (object.GetPage() == qvPDFObject::no_page) return false;
  qvReportDoc& shown = document.topDocument();
  const qvReportDoc* const around = object.GetDocument();
  const bool is_own =
      around == &shown || (around && around->GetUsage() == DocumentUsage::TableCell);
  // The object's page number fits the shown document only if it lies there directly or in a table
  // cell. For one from a template, the page now in view decides.
  return qvIsPageLocked(
      shown, is_own ? static_cast<std::size_t>(object.GetPage()) : shown.GetCurrentPageIndex());
}

bool qvMayChange(qvReportDoc& document, const qvPDFObject& object) {
  // The lock comes before all rights, for annotations too.
  if (qvIsOnLockedPage(document, object)) return false;
  if (object.GetType() == qvObjectTypePage) return qvMayAssemble(document);
  return qvMayModify(document) || (object.IsAnnotation() && qvMayAnnotate(document));
}

bool qvMayChangeSelected(qvReportDoc& document) {
  const std::vector<qvPDFObject*> selected = document.GetSelectedObjects();
  // all_of is true for an empty list, so that case is ruled out first.
  return !selected.empty() && std::ranges::all_of(selected, [&](const qvPDFObject* object) {
    return qvMayChange(document, *object);
  });
}

bool qvMayEditText(const qvPDFObject& object) {
  qvReportDoc* const document = object.GetDocument();
  if (!document || object.IsLocked()) return false;
  const auto* const widget = dynamic_cast<const qvFieldWidget*>(&object);
  if (!widget) return qvMayChange(*document, object);
  // Typing into a widget needs just the right to fill in forms, so it works in a file that forbids
  // other changes, unless its field is read-only.
  return !widget->GetField().Has(PDFFieldFlag::ReadOnly) && qvMayFillForms(*document);
}
