#include "report/model/ref_id.h"

#include "report/document/report_doc.h"
#include "report/model/factory.h"
#include "report/model/object_rows.h"
#include "report/model/records/record.h"

qvRefID::qvRefID(qvReportDoc* document, std::string name)
    : qvObject(qvObjectTypeRefID, document), name_(std::move(name)) {}

qvRefID::qvRefID(qvReportDoc* document, qvRef<qvObject> target)
    : qvObject(qvObjectTypeRefID, document),
      target_(std::move(target)),
      name_(target_->GetSharedName()) {}

qvRef<qvObject> qvRefID::Replace(qvRef<qvObject> loaded, qvReportDoc* document) {
  if (!loaded || loaded->GetType() != qvObjectTypeRefID || !document) return loaded;
  const std::string& name = static_cast<qvRefID&>(*loaded).name_;
  qvObject* const shared = document->GetSharedObjects().FindSharedObject(name);
  return shared ? qvRef<qvObject>(shared) : loaded;
}

const AttributeTable& qvRefID::GetAttributeTable() const {
  static constexpr Attribute rows[] = {
      qvObjectRows::Name,
      qvObjectRows::ObjectType,
      {.Id = 1,
       .Category = '0',
       .Name = u"RefID",
       .Type = AttributeType::NarrowString,
       .Options = AttributeIsHidden,
       .Access = qvAccess<qvRefID>(
           [](const qvRefID& object) { return qvString::FromBytes(object.name_); },
           [](qvRefID& object, AttributeValue&& value) {
             qvString name = value.ToString();
             name.ToMultiByte();
             object.name_ = name.Bytes();
           })}};
  static const AttributeTable table(rows);
  return table;
}

void qvRefID::Save(qvRecordWriter& writer) {
  qvObject::Save(writer);
  writer.Write(std::uint32_t{target_.get() != nullptr});
  if (target_) target_->Save(writer);
}

bool qvRefID::Load(qvRecordReader& reader) {
  if (!qvObject::Load(reader)) return false;
  target_ = nullptr;
  std::uint32_t has_target = 0;
  if (!reader.Read(has_target) || has_target == 0) return true;
  target_ = reader.ReadObject();
  if (target_ && GetDocument()) {
    target_->SetSharedObjects(&GetDocument()->GetSharedObjects(), name_);
  }
  return true;
}
