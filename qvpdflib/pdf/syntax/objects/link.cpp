/*
 * Turns the value of a key into an object on demand. Dictionaries and arrays are parsed once and
 * replaced by their object, which the next Load returns at once; references stay as they are and
 * go through the source each time.
 */
#include "pdf/syntax/objects/link.h"

#include "pdf/syntax/objects/class_table.h"
#include "pdf/syntax/reading/source.h"

void qvPDFObjectReader::SetOrigin(qvPDFSource* source, std::string_view type_name) {
  source_ = qvWeak<qvPDFSource>(source);
  type_name_ = type_name;
}

qvPDFObjBase* qvPDFObjectReader::Load(qvVariant& value) const {
  using Tag = qvVariant::Tag;
  qvPDFSource* const source = source_.get();
  switch (value.GetTag()) {
    case Tag::Object:
      return value.GetObject();
    case Tag::Reference:
      return source ? source->LoadObject(value.GetNumber(), type_name_).get() : nullptr;
    case Tag::Name:
    case Tag::ByteString:
      if (!source) return nullptr;
      if (auto named = source->GetOwner().FindNamedObject(type_name_, value.Bytes()))
        return named.get();
      break;
    case Tag::Dictionary:
    case Tag::Array:
      break;
    default:
      return nullptr;
  }
  // A name that wasn't found gets here too. Without a source there is no class table, so a plain
  // qvPDFCoreObject does.
  qvRef<qvPDFCoreObject> object =
      source ? source->GetOwner().GetClassTable().CreateFor(type_name_, value, 0)
             : qvMakeRef<qvPDFCoreObject>();
  if (!object || !object->ReadValue(value, source)) return nullptr;
  value = qvVariant::Object(std::move(object));
  return value.GetObject();
}
