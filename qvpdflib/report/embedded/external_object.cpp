/*
 * Lets a drawable object point to a table of attributes, by default a common one.
 */
#include "report/embedded/external_object.h"

#include "report/objects/pdf_object_rows.h"

const AttributeTable& qvExternalObject::GetCommonTable() {
  using Rows = qvPDFObjectRows;
  static constexpr auto rows = qvJoinRows(Rows::NameAndPlace, Rows::HyperLink, Rows::Locked,
                                          Rows::ObjectTypeOf(qvObjectTypeExternal), Rows::Hidden);
  static const AttributeTable table(rows);
  return table;
}

bool qvExternalObject::CopyFrom(qvObject& source) {
  // Only the pointer is copied; a source of another type leaves the table as it was.
  if (source.GetType() == GetType()) table_ = &source.GetAttributeTable();
  return qvPDFObject::CopyFrom(source);
}
