// A plain drawable object whose attributes its maker chooses. One that a host makes has those that
// all objects on a page have, and gets more by AddAttribute.
#pragma once

#include "report/objects/pdf_object.h"

class qvExternalObject : public qvPDFObject {
 public:
  // The table outlives the object and its copies.
  explicit qvExternalObject(qvReportDoc* document, const AttributeTable& table = GetCommonTable())
      : qvPDFObject(qvObjectTypeExternal, document), table_(&table) {}

  const AttributeTable& GetAttributeTable() const override { return *table_; }
  // With the table.
  bool CopyFrom(qvObject& source) override;

 private:
  static const AttributeTable& GetCommonTable();

  const AttributeTable* table_;
};
