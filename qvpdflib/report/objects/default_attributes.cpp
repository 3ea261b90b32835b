#include "report/objects/default_attributes.h"

#include "report/document/report_doc.h"
#include "report/objects/pdf_object_rows.h"

qvDefaultAttributes::qvDefaultAttributes(qvReportDoc* document)
    : qvPDFObject(qvObjectTypeDefaultAttributes, document) {
  qvDefaultAttributes::Init();
  SetName(qvString::FromWide(name));
}

template <auto Member>
constexpr AttributeAccess qvDefaultAttributes::Text() {
  return qvAccess<qvPDFObject>(
      [](const qvPDFObject& object) { return std::int32_t{object.GetTextStyle().*Member}; },
      [](qvPDFObject& object, AttributeValue&& value) {
        qvTextStyle style = object.GetTextStyle();
        style.*Member = static_cast<std::int16_t>(value.ToInteger());
        object.SetTextStyle(style);
      });
}

const AttributeTable& qvDefaultAttributes::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  using This = qvDefaultAttributes;
  using enum AttributeType;
  constexpr std::u16string_view fill_help = u"Fill (background) color";
  constexpr std::u16string_view widths = u"/0None/1Simple/2Double/3Triple/4Quadruple";
  static constexpr Attribute name_row = [] {
    Attribute row = Rows::Name;
    row.Default = name;
    row.Options = AttributeIsHidden | AttributeIsReadOnly;
    return row;
  }();
  static constexpr Attribute type = [] {
    Attribute row = Rows::ObjectTypeOf(qvObjectTypeDefaultAttributes);
    row.Options |= AttributeIsHidden;
    return row;
  }();
  // clang-format off
  static constexpr Attribute rows[] = {
      name_row, Rows::Left, Rows::Top, Rows::Right, Rows::Bottom,
      Rows::LeftF, Rows::TopF, Rows::RightF, Rows::BottomF, Rows::Page, type,
      {1, '*', u"BackColor", Color, -1, 0, fill_help, {}, qvAccessMember<&This::back_color_>()},
      Rows::WithId(Rows::BorderColor, 2),
      Rows::WithId(Rows::BorderWidth, 3),
      {4, '*', u"StrokeColor", Color, 0, 0, u"Stroke color", {}, qvAccessMember<&This::stroke_color_>()},
      {5, '*', u"StrokeStyle", Enum, 0, 0, u"Stroke style", u"/0Continuous/1Dashed/2Dotted", qvAccessMember<&This::stroke_style_>()},
      Rows::WithId(Rows::TextFont, 6),
      Rows::WithId(Rows::TextColor, 7),
      {8, 'E', u"HorzAlign", Enum, 1, 0, u"Horizontal text alignment", u"/1Left/2Center/3Right/4Justify", Text<&qvTextStyle::horizontal_alignment>()},
      {9, 'E', u"VertAlign", Enum, 1, 0, u"Vertical text alignment", u"/1Top/2Center/3Bottom", Text<&qvTextStyle::vertical_alignment>()},
      {10, 'E', u"TextGap", Enum, 0, 0, u"Gap between text and borders", u"/0None/1Thin/2Medium/3Thick", Text<&qvTextStyle::gap>()},
      {11, '*', u"StrokeWidth", Enum, 1, 0, u"Stroke width", widths, qvAccessMember<&This::stroke_width_>()},
      {12, '*', u"FillStyle", Enum, 0, 0, u"Fill style", u"/0None/1Solid fill/2Hatched/3Custom", qvAccessMember<&This::fill_style_>()},
      {13, '*', u"HighlightColor", Color, 0x00FFFF, 0, fill_help, {}, qvAccessMember<&This::highlight_color_>()}};
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

HRESULT qvDefaultAttributes::OnAttributeChanged(const Attribute& attribute) {
  SetModified(true);
  return qvPDFObject::OnAttributeChanged(attribute);
}
