// Stands for a shared object in a record: the name under which the document knows it, and, where
// the object has to come along, its own record.
#pragma once

#include "report/model/object.h"

class qvRefID : public qvObject {
 public:
  explicit qvRefID(qvReportDoc* document = nullptr, std::string name = {});
  // Carries the object as well.
  qvRefID(qvReportDoc* document, qvRef<qvObject> target);

  // The shared object for which a loaded one stands; any other object, and a name that nobody
  // knows yet, as it is.
  static qvRef<qvObject> Replace(qvRef<qvObject> loaded, qvReportDoc* document);

  const AttributeTable& GetAttributeTable() const override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;

 private:
  qvRef<qvObject> target_;
  std::string name_;
};
