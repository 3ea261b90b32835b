/*
 * Carries a PDF annotation between the file, the attributes that hosts see and the screen. Reading
 * takes over the subtype and the appearance state, then adjusts pen, border or text style for two
 * subtypes that need it. Hosts can change both strings through the attribute table, and describing
 * the annotation puts the state back under the AS key. Drawing is left to the inherited DrawForms.
 */
#include "report/objects/annotation.h"

#include "pdf/document/annotex.h"
#include "report/document/reportdoc.h"
#include "report/objects/annotationsource.h"
#include "report/objects/appearance.h"
#include "report/objects/pdfobjectrows.h"

qvAnnotation::qvAnnotation(ObjectTypeConstants type, qvReportDoc* document)
    : qvPDFObject(type, document) {
  qvAnnotation::Init();
  SetHandlesMouseEvents(true);
}

// The event is a template argument, so the lambda captures nothing and the whole row can be a
// compile-time constant. The rows differ only in id, texts and the event passed to
// GetActionReference.
template <qvObjectEvent Event>
constexpr Attribute qvAnnotation::ActionRow(std::uint16_t id, std::u16string_view name,
                                            std::u16string_view help) {
  return {.Id = id,
          .Category = 'N',
          .Name = name,
          .Type = AttributeType::Object,
          .Options = AttributeIsSharedByName,
          .HelpString = help,
          .Access = qvAccessReference<qvPDFObject>([](qvPDFObject& object, bool make) {
            return object.GetActionReference(Event, make);
          })};
}

const AttributeTable& qvAnnotation::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  using enum qvObjectEvent;
  // A copy of the shared row, so that the default of 1 holds in this table alone.
  static constexpr Attribute annotation = [] {
    Attribute row = Rows::Annotation;
    row.Default = 1;
    return row;
  }();
  static constexpr Attribute rows[] = {
      Rows::Name,
      Rows::Left,
      Rows::Top,
      Rows::Right,
      Rows::Bottom,
      Rows::LeftF,
      Rows::TopF,
      Rows::RightF,
      Rows::BottomF,
      Rows::Page,
      Rows::Locked,
      Rows::ObjectTypeOf(qvObjectTypeAnnotation),
      Rows::Hidden,
      annotation,
      Rows::TextFont,
      {.Id = 203,
       .Name = u"State",
       .Type = AttributeType::String,
       .Access = qvAccessMember<&qvAnnotation::state_>()},
      {.Id = 204,
       .Name = u"AnnotationType",
       .Type = AttributeType::String,
       .Access = qvAccess<qvAnnotation>(
           [](const qvAnnotation& object) { return qvString::FromBytes(object.subtype_); },
           [](qvAnnotation& object, AttributeValue&& value) {
             object.subtype_ = value.ToString().ToUTF8();
           })},
      Rows::InCategory(Rows::WithId(Rows::LayerID, 205), 'L'),
      Rows::QuadPoints,
      ActionRow<MouseEnter>(65430, u"MouseEnterAction",
                            u"List of actions to take when the Mouse Enter event is triggered for "
                            u"this object"),
      ActionRow<MouseLeave>(65429, u"MouseLeaveAction",
                            u"List of actions to take when the Mouse Leave event is triggered for "
                            u"this object"),
      ActionRow<MouseDown>(65428, u"MouseDownAction",
                           u"List of actions to take when the Mouse Down event is triggered for "
                           u"this object"),
      ActionRow<MouseUp>(65427, u"MouseUpAction",
                         u"List of actions to take when the Mouse Up event is triggered for this "
                         u"object"),
      ActionRow<PageOpen>(65424, u"AnnotPageOpenAction",
                          u"An action to be performed when the page that is object belongs to "
                          u"becomes the current page"),
      ActionRow<PageClose>(65423, u"AnnotPageCloseAction",
                           u"An action to be performed when the page that is object belongs to is "
                           u"no longer the current page"),
      ActionRow<PageVisible>(65422, u"AnnotPageVisibleAction",
                             u"An action to be performed when the page that is object belongs to "
                             u"becomes visible"),
      ActionRow<PageInvisible>(65421, u"AnnotPageInvisibleAction",
                               u"An action to be performed when the page that is object belongs to "
                               u"is no longer visible")};
  // Built on the first call and then shared by the objects of this class, as no row depends on a
  // single object.
  static const AttributeTable table(rows);
  return table;
}

HRESULT qvAnnotation::OnAttributeChanged(const Attribute& attribute) {
  // The name is made unique before the base class hears of the change. An object without a
  // document keeps the name it was given.
  if (attribute.Id == AttributeId::Name && GetDocument())
    GetDocument()->MakeUniqueObjectName(*this);
  SetModified(true);
  return qvPDFObject::OnAttributeChanged(attribute);
}

void qvAnnotation::DrawContent(qvDC& dc) {
  DrawForms(dc);
}

HRESULT qvAnnotation::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  // Set before the base class reads, so that GetAnnotationSubtype and StretchesAppearance already
  // answer for this annotation while it does.
  subtype_ = std::string_view(annotation.Subtype);
  state_ = qvString::FromBytes(std::string_view(annotation.AS));
  const HRESULT result = qvPDFObject::ReadFromPDFAnnotation(annotation);
  // Done after the base class has read, so that the pen stays and the border is emptied whatever
  // was read before.
  if (subtype_ == "Ink") {  // what it calls a border is its line
    SetPen(qvAnnotationKeys(annotation).GetPen());
    SetBorder({});
  }
  if (subtype_ == "FreeText" && GetDocument()) {
    const auto look = qvReadDefaultAppearance(*GetDocument(), annotation.GetDefaultAppearance());
    // Starts from the style the object has, so only font and colour are replaced.
    qvTextStyle style = GetTextStyle();
    style.font = look.font_key;
    style.color = look.color;
    SetTextStyle(style);
  }
  return result;
}

void qvAnnotation::DescribeAnnotation(qvAnnotationDescription& description) const {
  qvPDFObject::DescribeAnnotation(description);
  if (state_.IsEmpty()) return;
  // In the case in which the picture has it.
  std::string state = state_.ToUTF8();
  const qvAnnotationSource* const source = GetAnnotationSource();
  for (const auto& picture : source ? source->AsRead().GetAppearances(PDFAppearance::Normal)
                                    : std::vector<qvPDFAnnot::Appearance>()) {
    // A match that ignores case is taken for now, and an exact one ends the search. With the state
    // "on" and pictures "ON" and "on", the first gives "ON", the second replaces it and stops.
    // With "On" alone the key becomes "On"; with no match the state is written as it stands.
    if (state_.IsEqualA(picture.state, false)) state = picture.state;
    if (state_.IsEqualA(picture.state, true)) break;
  }
  description.keys.Set("AS", qvVariant::Name(state));
}
