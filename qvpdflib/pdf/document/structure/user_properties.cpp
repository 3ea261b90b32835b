/*
 * Describes the keys of user properties and of the attribute object that holds them, adds
 * properties to it, and records in the catalog whether the document has such properties.
 */
#include "pdf/document/structure/user_properties.h"

#include "pdf/document/catalog.h"
#include "pdf/syntax/reading/source.h"

std::span<const DictionaryEntries> qvPDFUserProperty::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<String, &qvPDFUserProperty::N>(1, "N", {.since = 16, .help = u"Name"}),
      Key<Value, &qvPDFUserProperty::V>(2, "V", {.since = 16, .help = u"Value"}),
      Key<String, &qvPDFUserProperty::F>(3, "F",
                                         {.since = 16, .help = u"The value as it is shown"}),
      Key<Boolean, &qvPDFUserProperty::H>(4, "H", {.since = 16, .help = u"Hidden?"}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvPDFUserProperties::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFUserProperties::O>(
          1, "O", {.standard = "UserProperties", .since = 16, .help = u"Who understands it"}),
      Key<Objects, &qvPDFUserProperties::P>(
          2, "P",
          {.object_type = "UserProperty", .in_place = true, .since = 16, .help = u"Properties"}),
  };
  return keys;
}

// The value is always stored as text, even when it looks like a number. A name that is there
// already isn't looked for, so adding it again gives a second entry.
void qvPDFUserProperties::Add(const qvString& name, const qvString& value) {
  auto property = qvMakeRef<qvPDFUserProperty>();
  property->N = name;
  property->V = qvVariant::Text(value);
  P.Add(std::move(property));
}

void qvMarkUserProperties(qvPDFCatalog& catalog, bool has_them) {
  qvPDFSource* const source = catalog.GetSource();
  // MarkInfo may be a reference into the file, which only the source can follow.
  const qvVariant known = source ? source->Resolve(catalog.MarkInfo) : catalog.MarkInfo;
  // Works on a copy, so that other entries survive; anything but a dictionary is replaced by a new
  // one.
  qvDictionary info = known.GetDictionary() ? *known.GetDictionary() : qvDictionary();
  info.Set("UserProperties", qvVariant::Boolean(has_them));
  // Without properties, Marked stays as it was, since a document can be tagged without them.
  if (has_them) info.Set("Marked", qvVariant::Boolean(true));  // they stand in tags
  catalog.MarkInfo = qvVariant::Dictionary(std::move(info));
}
