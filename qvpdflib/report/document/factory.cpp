#include "report/model/factory.h"

#include <algorithm>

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
#include "report/signing/signature_field.h"
#include "report/tables/table.h"
#include "report/text/object/text.h"

namespace {

using Maker = qvRef<qvObject> (*)(qvReportDoc*);

template <class T>
qvRef<qvObject> Make(qvReportDoc* document) {
  return qvMakeRef<T>(document);
}

template <qvFrame::Shape shape>
qvRef<qvObject> MakeFrame(qvReportDoc* document) {
  return qvMakeRef<qvFrame>(document, shape);
}

template <qvPolygon::Kind kind>
qvRef<qvObject> MakePolygon(qvReportDoc* document) {
  return qvMakeRef<qvPolygon>(document, kind);
}

template <ObjectTypeConstants type>
qvRef<qvObject> MakeAction(qvReportDoc* document) {
  return qvAction::CreateByType(type, document);
}

template <ObjectTypeConstants type>
qvRef<qvObject> MakeEmbedded(qvReportDoc* document) {
  return qvMakeRef<qvOLEObject>(type, document);
}

qvRef<qvObject> MakeTable(qvReportDoc* document) {
  if (!document) return nullptr;
  return qvMakeRef<qvTable>(*document);
}

qvRef<qvObject> MakeDocument(qvReportDoc* document) {
  if (!document) return nullptr;
  return qvMakeRef<qvReportDoc>(document->topDocument(), DocumentUsage::Top);
}

struct FactoryRow {
  ObjectTypeConstants type;
  std::u16string_view prefix;
  Maker make = nullptr;  // null: made by their owner
};

// By number. Types that don't stand here create nothing, and their names begin with "qvObject".
constexpr FactoryRow factory_rows[] = {
    {qvObjectTypeSignatureFormField, u"qvSignature", Make<qvSignatureField>},
    {qvObjectTypePlainFormField, u"qvFieldEx", Make<qvFieldEx>},
    {qvObjectTypeButtonFormField, u"qvCheckBox", Make<qvButtonField>},
    {qvObjectTypeChoiceFormField, u"qvSelection", Make<qvChoiceField>},
    {qvObjectTypeTextFormField, u"qvField", Make<qvTextField>},
    {qvObjectTypeLine, u"qvLine", Make<qvLine>},
    {qvObjectTypeFrame, u"qvFrame", MakeFrame<qvFrame::Shape::Rectangle>},
    {qvObjectTypeRoundFrame, u"qvFrame", MakeFrame<qvFrame::Shape::Rounded>},
    {qvObjectTypeEllipse, u"qvFrame", MakeFrame<qvFrame::Shape::Oval>},
    {qvObjectTypeText, u"qvText", Make<qvText>},
    {qvObjectTypeField, u"qvField", Make<qvTextFieldWidget>},
    {qvObjectTypePicture, u"qvPicture", Make<qvPicture>},
    {qvObjectTypePolygon, u"qvPolygon", MakePolygon<qvPolygon::Kind::PointByPoint>},
    {qvObjectTypeFreehand, u"qvPolygon", MakePolygon<qvPolygon::Kind::Freehand>},
    {qvObjectTypeSection, u"qvSection", Make<qvSection>},
    {qvObjectTypeTable, u"qvTable", MakeTable},
    {qvObjectTypeExcel, u"qvOLE", MakeEmbedded<qvObjectTypeExcel>},
    {qvObjectTypeWord, u"qvOLE", MakeEmbedded<qvObjectTypeWord>},
    {qvObjectTypeGraph, u"qvOLE", MakeEmbedded<qvObjectTypeGraph>},
    {qvObjectTypeOLE, u"qvOLE", MakeEmbedded<qvObjectTypeOLE>},
    {qvObjectTypeCheckBox, u"qvCheckBox", Make<qvButtonFieldWidget>},
    {qvObjectTypeStickyNote, u"qvStickyNote", Make<qvStickyNote>},
    {qvObjectTypeHighlight, u"qvHighlight", Make<qvHighlight>},
    {qvObjectTypeSelection, u"qvSelection", Make<qvChoiceFieldWidget>},
    {qvObjectTypeGroup, u"qvGroup", Make<qvGroup>},
    {qvObjectTypeDocument, u"qvDocument", MakeDocument},
    {qvObjectTypePage, u"qvPage"},
    {qvObjectTypePageNumbers, u"qvObject", Make<qvPageNumbers>},
    {qvObjectTypeArrow, u"qvArrow", Make<qvArrow>},
    {qvObjectTypeDefaultAttributes, u"qvDetaultAttributes", Make<qvDefaultAttributes>},
    {qvObjectTypeExternal, u"qvExternalObject"},
    {qvObjectTypeSignature, u"qvSignature", Make<qvSignatureFieldWidget>},
    {qvObjectTypeAnnotation, u"qvAnnot", Make<qvAnnotation>},
    {qvObjectTypeAttachment, u"qvObject", Make<qvReportAttachment>},
    {qvObjectTypeFormXObject, u"qvFormXObject", Make<qvFormXObject>},
    {qvObjectTypeBarcode, u"qvBarcode", Make<qvBarcode>},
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
static_assert(std::is_sorted(std::begin(factory_rows), std::end(factory_rows),
                             [](const FactoryRow& a, const FactoryRow& b) {
                               return a.type < b.type;
                             }));

const FactoryRow* FindRow(ObjectTypeConstants type) {
  const FactoryRow* const row = std::lower_bound(
      std::begin(factory_rows), std::end(factory_rows), type,
      [](const FactoryRow& a, ObjectTypeConstants wanted) { return a.type < wanted; });
  return row != std::end(factory_rows) && row->type == type ? row : nullptr;
}

}  // namespace

qvRef<qvObject> qvCreateByType(ObjectTypeConstants type, qvReportDoc* document) {
  const FactoryRow* const row = FindRow(type);
  return row && row->make ? row->make(document) : nullptr;
}

std::u16string_view qvTypeNamePrefix(ObjectTypeConstants type) {
  const FactoryRow* const row = FindRow(type);
  return row ? row->prefix : u"qvObject";
}
