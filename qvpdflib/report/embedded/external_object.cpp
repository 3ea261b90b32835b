#include "report/embedded/external_object.h"

#include "report/objects/pdf_object_rows.h"

const AttributeTable& qvExternalObject::GetCommonTable() {
  using Rows = qvPDFObjectRows;
  // clang-format off
  static constexpr Attribute rows[] = {
      Rows::Name, Rows::Left, Rows::Top, Rows::Right, Rows::Bottom,
      Rows::LeftF, Rows::TopF, Rows::RightF, Rows::BottomF, Rows::Page,
      Rows::HyperLink, Rows::Locked, Rows::ObjectTypeOf(qvObjectTypeExternal), Rows::Hidden};
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

bool qvExternalObject::CopyFrom(qvObject& source) {
  if (source.GetType() == GetType()) table_ = &source.GetAttributeTable();
  return qvPDFObject::CopyFrom(source);
}
