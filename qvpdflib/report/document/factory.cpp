/*
 * Creates report objects from a type number or from an annotation of a file, and answers questions
 * about types. One sorted table holds, for each type, the prefix of its names, the function that
 * makes it, the annotation it stands for and its trait. Lookups by type go through a binary
 * search; annotations first try stamps and form fields, then search the table by subtype. Whatever
 * annotation stays unknown becomes a general annotation object.
 */
#include "report/model/factory.h"

#include <algorithm>

#include "pdf/document/annotations/annot.h"
#include "report/document/files/attachment.h"
#include "report/document/report_doc.h"
#include "report/embedded/ole_object.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/kinds/choice_field.h"
#include "report/fields/kinds/text_field.h"
#include "report/fields/widgets/widget.h"
#include "report/model/ref_id.h"
#include "report/objects/actions/action.h"
#include "report/objects/annotations/annotation.h"
#include "report/objects/annotations/highlight.h"
#include "report/objects/annotations/sticky_note.h"
#include "report/objects/brushes/gradient_brush.h"
#include "report/objects/brushes/image_brush.h"
#include "report/objects/brushes/pattern_brush.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/containers/group.h"
#include "report/objects/containers/section.h"
#include "report/objects/default_attributes.h"
#include "report/objects/page_numbers.h"
#include "report/objects/pictures/barcode.h"
#include "report/objects/pictures/picture.h"
#include "report/objects/shapes/frame.h"
#include "report/objects/shapes/line.h"
#include "report/objects/shapes/polygon.h"
#include "report/pages/image_stamp.h"
#include "report/signing/signature_field.h"
#include "report/tables/table.h"
#include "report/text/object/text.h"

namespace {

using Maker = qvRef<qvObject> (*)(qvReportDoc*);

// The plain case, for classes whose constructor needs nothing but the document. A null document is
// passed on as it is, unlike in MakeTable and MakeDocument.
template <class T>
qvRef<qvObject> Make(qvReportDoc* document) {
  return qvMakeRef<T>(document);
}

// Several type numbers share the class qvFrame. The shape is a template argument so that each of
// them gets a function of its own that fits the Maker signature, which has room for the document
// only.
template <qvFrame::Shape shape>
qvRef<qvObject> MakeFrame(qvReportDoc* document) {
  return qvMakeRef<qvFrame>(document, shape);
}

template <qvPolygon::Kind kind>
qvRef<qvObject> MakePolygon(qvReportDoc* document) {
  return qvMakeRef<qvPolygon>(document, kind);
}

// The number goes on to the action's own factory, which chooses the class.
template <ObjectTypeConstants type>
qvRef<qvObject> MakeAction(qvReportDoc* document) {
  return qvAction::CreateByType(type, document);
}

template <ObjectTypeConstants type>
qvRef<qvObject> MakeEmbedded(qvReportDoc* document) {
  return qvMakeRef<qvOLEObject>(type, document);
}

// A table takes its document by reference, so without one there is nothing to make.
qvRef<qvObject> MakeTable(qvReportDoc* document) {
  if (!document) return nullptr;
  return qvMakeRef<qvTable>(*document);
}

// The new document is made from the top one, even when the call comes from a document inside of an
// object.
qvRef<qvObject> MakeDocument(qvReportDoc* document) {
  if (!document) return nullptr;
  return qvMakeRef<qvReportDoc>(document->topDocument(), DocumentUsage::Top);
}

// Rows may leave out the later members: no maker, no annotation and no trait are the defaults.
struct FactoryRow {
  ObjectTypeConstants type;
  std::u16string_view prefix;
  Maker make = nullptr;              // null: made by their owner
  std::string_view annotation = {};  // of a file, for which it stands
  qvTypeTrait trait = qvTypeTrait::None;
};

constexpr auto IsFigure = qvTypeTrait::Figure;
constexpr auto IsSolid = qvTypeTrait::Solid;
// By number. Types that don't stand here create nothing, and their names begin with "qvObject".
constexpr FactoryRow factory_rows[] = {
    {qvObjectTypeSignatureFormField, u"qvSignature", Make<qvSignatureField>},
    {qvObjectTypePlainFormField, u"qvFieldEx", Make<qvFieldEx>},
    {qvObjectTypeButtonFormField, u"qvCheckBox", Make<qvButtonField>},
    {qvObjectTypeChoiceFormField, u"qvSelection", Make<qvChoiceField>},
    {qvObjectTypeTextFormField, u"qvField", Make<qvTextField>},
    {qvObjectTypeLine, u"qvLine", Make<qvLine>, "Line", IsFigure},
    {qvObjectTypeFrame, u"qvFrame", MakeFrame<qvFrame::Shape::Rectangle>, "Square", IsFigure},
    {qvObjectTypeRoundFrame, u"qvFrame", MakeFrame<qvFrame::Shape::Rounded>},
    {qvObjectTypeEllipse, u"qvFrame", MakeFrame<qvFrame::Shape::Oval>, "Circle", IsFigure},
    {qvObjectTypeText, u"qvText", Make<qvText>},
    {qvObjectTypeField, u"qvField", Make<qvTextFieldWidget>},
    {qvObjectTypePicture, u"qvPicture", Make<qvPicture>, {}, IsFigure},
    {qvObjectTypePolygon, u"qvPolygon", MakePolygon<qvPolygon::Kind::PointByPoint>, "Polygon",
     IsFigure},
    {qvObjectTypeFreehand, u"qvPolygon", MakePolygon<qvPolygon::Kind::Freehand>},
    {qvObjectTypeSection, u"qvSection", Make<qvSection>, {}, IsSolid},
    {qvObjectTypeTable, u"qvTable", MakeTable, {}, IsSolid},
    {qvObjectTypeExcel, u"qvOLE", MakeEmbedded<qvObjectTypeExcel>},
    {qvObjectTypeWord, u"qvOLE", MakeEmbedded<qvObjectTypeWord>},
    {qvObjectTypeGraph, u"qvOLE", MakeEmbedded<qvObjectTypeGraph>},
    {qvObjectTypeOLE, u"qvOLE", MakeEmbedded<qvObjectTypeOLE>, {}, IsSolid},
    {qvObjectTypeCheckBox, u"qvCheckBox", Make<qvButtonFieldWidget>},
    {qvObjectTypeStickyNote, u"qvStickyNote", Make<qvStickyNote>, "Text", IsSolid},
    {qvObjectTypeHighlight, u"qvHighlight", Make<qvHighlight>, "Highlight", IsFigure},
    {qvObjectTypeSelection, u"qvSelection", Make<qvChoiceFieldWidget>},
    {qvObjectTypeGroup, u"qvGroup", Make<qvGroup>},
    {qvObjectTypeDocument, u"qvDocument", MakeDocument},
    {qvObjectTypePage, u"qvPage"},
    {qvObjectTypePageNumbers, u"qvObject", Make<qvPageNumbers>},
    {qvObjectTypeArrow, u"qvArrow", Make<qvArrow>, {}, IsFigure},
    {qvObjectTypeDefaultAttributes, u"qvDetaultAttributes", Make<qvDefaultAttributes>},
    {qvObjectTypeExternal, u"qvExternalObject", nullptr, {}, IsSolid},
    {qvObjectTypeSignature, u"qvSignature", Make<qvSignatureFieldWidget>, {}, IsFigure},
    {qvObjectTypeAnnotation, u"qvAnnot", Make<qvAnnotation>},
    {qvObjectTypeAttachment, u"qvObject", Make<qvReportAttachment>},
    {qvObjectTypeFormXObject, u"qvFormXObject", Make<qvFormXObject>},
    {qvObjectTypeBarcode, u"qvBarcode", Make<qvBarcode>, {}, IsSolid},
    {qvObjectTypeActionGoTo, u"qvObject", MakeAction<qvObjectTypeActionGoTo>},
    {qvObjectTypeActionHide, u"qvObject", MakeAction<qvObjectTypeActionHide>},
    {qvObjectTypeActionJavaScript, u"qvObject", MakeAction<qvObjectTypeActionJavaScript>},
    {qvObjectTypeActionForm, u"qvObject", MakeAction<qvObjectTypeActionForm>},
    {qvObjectTypeInternalField, u""},
    {qvObjectTypeRefID, u"qvObject", Make<qvRefID>},
    {qvObjectTypeBrush, u"", Make<qvBrush>},
    {qvObjectTypeGradientBrush, u"", Make<qvGradientBrush>},
    {qvObjectTypeImageBrush, u"", Make<qvImageBrush>},
    {qvObjectTypePatternBrush, u"", Make<qvPatternBrush>},
};
// FindRow's binary search needs this order, so a row put in the wrong place stops the build. Equal
// neighbours would pass, but the search reaches only the first of them; each type therefore gets a
// single row.
static_assert(std::is_sorted(std::begin(factory_rows), std::end(factory_rows),
                             [](const FactoryRow& a, const FactoryRow& b) {
                               return a.type < b.type;
                             }));

// The search gives the first row whose type isn't below the wanted one. For a number that has no
// row this is the next higher type or the end, hence the second check.
const FactoryRow* FindRow(ObjectTypeConstants type) {
  const FactoryRow* const row = std::lower_bound(
      std::begin(factory_rows), std::end(factory_rows), type,
      [](const FactoryRow& a, ObjectTypeConstants wanted) { return a.type < wanted; });
  return row != std::end(factory_rows) && row->type == type ? row : nullptr;
}

}  // namespace

// Null has three causes: the type has no row, its row has no maker, or the maker itself gave
// nothing, as for a table without a document.
qvRef<qvObject> qvCreateByType(ObjectTypeConstants type, qvReportDoc* document) {
  const FactoryRow* const row = FindRow(type);
  return row && row->make ? row->make(document) : nullptr;
}

// A row with an empty prefix answers that empty text; the general prefix is only for types without
// a row.
std::u16string_view qvTypeNamePrefix(ObjectTypeConstants type) {
  const FactoryRow* const row = FindRow(type);
  return row ? row->prefix : u"qvObject";
}

// A row holds one trait, and it is compared as a whole. Asked for None, this is true for a listed
// type without a trait and false for a type that isn't listed.
bool qvTypeHas(ObjectTypeConstants type, qvTypeTrait trait) {
  const FactoryRow* const row = FindRow(type);
  return row && row->trait == trait;
}

qvRef<qvPDFObject> qvMakeAnnotationObject(qvPDFAnnot& annotation, qvPDFPage& page,
                                          qvReportDoc& document) {
  // When no picture can be made of a stamp, it goes on through the steps below like other
  // annotations.
  if (annotation.Subtype == "Stamp") {
    if (qvRef<qvPicture> picture = qvMakeImageStamp(annotation, page, document)) return picture;
  }
  if (qvRef<qvFieldWidget> widget = qvFieldWidget::Make(document, annotation)) return widget;
  // Open and closed polygons share one row. The view refers to the annotation's own text and is
  // used only while that exists.
  const std::string_view kind =
      annotation.Subtype == "PolyLine" ? "Polygon" : annotation.Subtype.View();
  const auto row = std::ranges::find(factory_rows, kind, &FactoryRow::annotation);
  // Most rows have an empty annotation, so an empty subtype would match the first of them and
  // create a signature field. "Square" finds the frame's row, while "Ink" has none and becomes a
  // general annotation.
  const bool is_known = !kind.empty() && row != std::end(factory_rows);
  const qvRef<qvObject> object =
      qvCreateByType(is_known ? row->type : qvObjectTypeAnnotation, &document);
  return qvRef<qvPDFObject>(static_cast<qvPDFObject*>(object.get()));
}
