/*
 * Offers the look of objects, such as colors, lines, font and alignment, as the attributes of one
 * object. Its table takes the rows that shapes have, gives them Ids of its own and points some of
 * them to members of this class. Each change through an attribute marks the object as modified.
 */
#include "report/objects/default_attributes.h"

#include "report/document/report_doc.h"
#include "report/objects/shapes/shape_rows.h"

qvDefaultAttributes::qvDefaultAttributes(qvReportDoc* document)
    : qvPDFObject(qvObjectTypeDefaultAttributes, document) {
  // Init() comes first, so that it can't undo the name set after it.
  qvDefaultAttributes::Init();
  SetName(qvString::FromWide(name));
}

const AttributeTable& qvDefaultAttributes::GetAttributeTable() const {
  using Rows = qvShapeRows;
  using This = qvDefaultAttributes;
  using enum AttributeType;
  // Takes over a shape's row but gives it another Id and another member: StrokeColor becomes Id 4
  // and works on stroke_color_. Rows that only pass through WithId() keep the access they have for
  // shapes.
  constexpr auto own = [](Attribute row, std::uint16_t id, AttributeAccess access) {
    return Rows::WithAccess(Rows::WithId(row, id), access);
  };
  // clang-format off
  static constexpr auto rows = qvJoinRows(
      Rows::WithOptions(Rows::WithDefault(Rows::Name, name), AttributeIsHidden | AttributeIsReadOnly),
      Rows::Edges,
      Rows::Page,
      Rows::WithOptions(Rows::ObjectTypeOf(qvObjectTypeDefaultAttributes), Rows::ObjectType.Options | AttributeIsHidden),
      own(Rows::WithDefault(Rows::BackColor, -1), 1, qvAccessMember<&This::back_color_>()),
      Rows::WithId(Rows::BorderColor, 2),
      Rows::WithId(Rows::BorderWidth, 3),
      own(Rows::StrokeColor, 4, qvAccessMember<&This::stroke_color_>()),
      own(Rows::StrokeStyle, 5, qvAccessMember<&This::stroke_style_>()),
      Rows::WithId(Rows::TextFont, 6),
      Rows::WithId(Rows::TextColor, 7),
      Rows::WithId(Rows::WithDefault(Rows::HorzAlign, 1), 8),
      Rows::WithId(Rows::WithDefault(Rows::VertAlign, 1), 9),
      Rows::WithId(Rows::TextGap, 10),
      Attribute{.Id = 11, .Category = '*', .Name = u"StrokeWidth", .Type = Enum, .Default = 1, .HelpString = u"Stroke width", .Values = Rows::StrokeWidth.Values, .Access = qvAccessMember<&This::stroke_width_>()},
      own(Rows::FillStyle, 12, qvAccessMember<&This::fill_style_>()),
      Attribute{.Id = 13, .Category = '*', .Name = u"HighlightColor", .Type = Color, .Default = 0x00FFFF, .HelpString = Rows::BackColor.HelpString, .Access = qvAccessMember<&This::highlight_color_>()});
  // clang-format on
  static const AttributeTable table(rows);
  // One table, built at the first call, serves all objects of this class.
  return table;
}

HRESULT qvDefaultAttributes::OnAttributeChanged(const Attribute& attribute) {
  // The object already counts as modified when the base class handles the change.
  SetModified(true);
  return qvPDFObject::OnAttributeChanged(attribute);
}
