/*
 * Lists the dictionary keys of character collections and encodings, and turns an encoding object
 * into a character map. GetCMap starts ReadCMap at level 0: a bare name is looked up among the
 * known maps, while a stream is parsed on top of the map that UseCMap gives. That one is either
 * found by name or read from another encoding object, by the same method one level deeper.
 */
#include "fonts/codes/font_encoding.h"

#include "pdf/syntax/reading/source.h"

std::span<const DictionaryEntries> CIDSystemInfo::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Bytes, &CIDSystemInfo::Registry>(1, "Registry", {.help = u"Who defines the collection"}),
      Key<Bytes, &CIDSystemInfo::Ordering>(2, "Ordering", {.help = u"Name of the collection"}),
      Key<Integer, &CIDSystemInfo::Supplement>(
          3, "Supplement", {.always = true, .help = u"Number of the supplement"}),
  };
  return keys;
}

qvRef<CIDSystemInfo> CIDSystemInfo::MakeIdentity() {
  auto info = qvMakeRef<CIDSystemInfo>();
  info->Registry = "Adobe";
  info->Ordering = "Identity";
  return info;
}

std::span<const DictionaryEntries> qvPDFFontEncoding::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFFontEncoding::Type>(1, "Type", {.help = u"Encoding or CMap"}),
      Key<Name, &qvPDFFontEncoding::BaseEncoding>(2, "BaseEncoding",
                                                  {.help = u"What holds beside the differences"}),
      Key<Values, &qvPDFFontEncoding::Differences>(3, "Differences",
                                                   {.help = u"Codes and the names from there on"}),
      Key<Name, &qvPDFFontEncoding::CMapName>(4, "CMapName", {.help = u"Name of the map"}),
      Key<Object, &qvPDFFontEncoding::SystemInfo>(
          5, "CIDSystemInfo",
          {.object_type = "CIDSystemInfo", .in_place = true, .help = u"The character collection"}),
      Key<Integer, &qvPDFFontEncoding::WMode>(6, "WMode", {.help = u"1 for upright lines"}),
      Key<Value, &qvPDFFontEncoding::UseCMap>(7, "UseCMap", {.help = u"The map below this one"}),
  };
  return keys;
}

qvCMap::Ref qvPDFFontEncoding::GetCMap() {
  return ReadCMap(0);
}

qvCMap::Ref qvPDFFontEncoding::ReadCMap(int nesting) {
  // Levels 0 to 8 are read. At level 9 a stream gives null and the map above it is parsed without
  // a base, so a chain that leads back to itself comes to an end.
  constexpr int max_nesting = 8;  // a map may be made on itself
  if (GetContent().IsName()) return qvCMap::Find(GetContent().Bytes());
  const auto data = IsStream() ? GetBody().GetData() : std::nullopt;
  if (!data || nesting > max_nesting) return nullptr;
  qvCMap::Ref base;
  if (UseCMap.IsName()) {
    base = qvCMap::Find(UseCMap.Bytes());
  } else if (UseCMap.IsReference() && GetSource()) {
    const auto below = GetSource()->Load<qvPDFFontEncoding>(UseCMap.GetNumber(), "CMap");
    // A reference that can't be loaded leaves the base null; the map's own stream is still parsed.
    if (below) base = below->ReadCMap(nesting + 1);
  }
  return qvCMap::Parse({reinterpret_cast<const char*>(data->data()), data->size()}, base);
}
