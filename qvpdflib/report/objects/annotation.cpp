#include "report/objects/annotation.h"

#include "pdf/document/annotex.h"
#include "report/document/reportdoc.h"
#include "report/objects/pdfobjectrows.h"
#include "report/pages/pagecontent.h"

qvAnnotation::qvAnnotation(qvReportDoc* document) : qvPDFObject(qvObjectTypeAnnotation, document) {
  qvAnnotation::Init();
}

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
  static const AttributeTable table(rows);
  return table;
}

HRESULT qvAnnotation::OnAttributeChanged(const Attribute& attribute) {
  if (attribute.Id == AttributeId::Name && GetDocument())
    GetDocument()->MakeUniqueObjectName(*this);
  SetModified(true);
  return qvPDFObject::OnAttributeChanged(attribute);
}

void qvAnnotation::DrawContent(qvDC& dc) {
  const qvRef<qvPDFAnnot> annotation = GetSourceAnnotation();
  qvReportDoc* const document = GetDocument();
  if (!annotation || !document) return;
  qvPDFPage* const page = document->Pdf().GetPagePtr(static_cast<std::size_t>(GetPage()));
  if (!page) return;
  for (const qvPDFAnnot::Appearance& picture : annotation->GetAppearances(PDFAppearance::Normal)) {
    const bool is_shown =
        picture.state.empty() || state_.IsEmpty() || state_.IsEqualA(picture.state, false);
    if (!is_shown) continue;
    qvDrawAppearance(*page, *picture.form, GetBoundRect().Normalized(), dc);
    return;
  }
}

HRESULT qvAnnotation::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  subtype_ = std::string_view(annotation.Subtype);
  state_ = qvString::FromBytes(std::string_view(annotation.AS));
  return qvPDFObject::ReadFromPDFAnnotation(annotation);
}

// The pictures stay as they are: readers fit them into the rectangle.
void qvAnnotation::WriteAnnotation(qvPDFAnnot& annotation) {
  const qvMatrix to_file = GetDocument()->GetPageMatrix(GetPage()).Inverse().value_or(qvMatrix());
  const qvRectF box = to_file.BoundsOf(GetBoundRect().Normalized());
  annotation.Rect = CVariantArray();
  for (const float edge : {box.left, box.top, box.right, box.bottom})
    annotation.Rect.AddFloat(edge);
  for (const qvPDFAnnot::Appearance& picture : annotation.GetAppearances(PDFAppearance::Normal)) {
    if (state_.IsEqualA(picture.state, false)) annotation.AS = std::string_view(picture.state);
  }
  qvPDFObject::WriteAnnotation(annotation);
}
