// Key tables: how a class of PDF objects says which keys it knows. A class declares its members
// and one constant table; reading, writing, default values and the attributes that hosts see
// all walk that table. Keys that no row knows are kept beside the members and written back.
//
//   class qvPDFBox : public qvPDFCoreObject {
//    public:
//     qvPDFBox() { SetDefaults(); }
//     std::span<const DictionaryEntries> GetKeyTable() const override;
//     double W = 0;
//     qvName S;
//   };
//
//   std::span<const DictionaryEntries> qvPDFBox::GetKeyTable() const {
//     using enum KeyType;
//     static constexpr DictionaryEntries keys[] = {
//         ObjectIdKey(),
//         Key<Name, &qvPDFBox::S>(1, "S", {.standard = "S", .since = 13, .help = u"Style"}),
//         Key<Real, &qvPDFBox::W>(2, "W", {.standard = 1, .since = 13, .help = u"Width"}),
//     };
//     return keys;
//   }
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "core/filters/coder.h"
#include "core/text/string.h"
#include "core/values/array.h"
#include "core/values/variant.h"
#include "pdf/syntax/objects/link.h"

class qvPDFCoreObject;

// What a key holds, and the type of the member that holds it. Hosts see these numbers.
enum class KeyType : std::uint8_t {
  Name = 2,           // qvName
  Byte = 3,           // std::uint8_t
  Short = 4,          // std::uint16_t
  Integer = 5,        // std::int32_t
  Object = 6,         // qvPDFLink<Class>: a dictionary or stream
  Integers = 7,       // qvArray<std::int32_t>
  Names = 8,          // qvArray<qvName>: one name or an array of names
  Objects = 9,        // qvPDFObjArray<Class>
  Text = 10,          // std::string: a text string's bytes, UTF-16 where they begin with its mark
  Bytes = 11,         // std::string: a byte string
  Block = 12,         // std::string: a byte string that is written in hexadecimal
  Values = 13,        // CVariantArray: what is an array by its meaning
  NameOrText = 14,    // qvVariant
  Dictionary = 15,    // qvDictionary: one that no class reads
  Boolean = 16,       // bool
  Special = 17,       // no member: the class reads and writes it
  ObjectNumber = 18,  // std::uint32_t: an object of the same file that this class never reads
  Real = 19,          // double
  Reals = 21,         // qvArray<double>
  String = 23,        // qvString: a text string
  Date = 24,          // std::int64_t: seconds since 1970, 0 = none
  Value = 25,         // qvVariant: any value, as it stands
};

// What a key is when it is missing: a number, a name, a text; else 0 or empty.
struct KeyDefault {
  double number = 0;
  std::string_view text;

  constexpr KeyDefault() = default;
  constexpr KeyDefault(double value) : number(value) {}
  constexpr KeyDefault(const char* value) : text(value) {}
};

struct KeyOptions {
  KeyDefault standard = {};
  std::string_view values = {};       // Name: the only ones allowed, separated by commas
  std::string_view object_type = {};  // Object, Objects: the type name of the class table
  int count = 0;                      // Integers, Reals: the only number of elements allowed
  bool numbers = false;               // Values: all else in it is reported as damage
  bool always = false;                // written even when it is empty or has its default
  bool in_place = false;              // objects: written inside this one, not by reference
  bool read_only = false;             // never written
  bool bare_single = false;           // Objects: a single one is written without brackets
  std::uint8_t since = 10;            // PDF version that introduced the key, 17 = 1.7
  const char16_t* help = u"";
};

struct DictionaryEntries {
  static constexpr std::uint16_t object_id = 65535;

  std::uint16_t id;  // unique within the table
  std::string_view name;
  KeyType type;
  // Null: the value is not kept. It answers null for a member that has no room yet, unless that is
  // to be made; such a member has its default value.
  void* (*member)(qvPDFCoreObject& object, bool makes_room);
  KeyOptions options;

  // The member as the type that its KeyType says.
  template <class T>
  T& Member(qvPDFCoreObject& object) const {
    return *static_cast<T*>(member(object, true));
  }
  template <class T>
  const T& Member(const qvPDFCoreObject& object) const {
    return Member<T>(const_cast<qvPDFCoreObject&>(object));
  }
  bool HasRoom(const qvPDFCoreObject& object) const {
    return member(const_cast<qvPDFCoreObject&>(object), false) != nullptr;
  }
};

namespace keytable {

template <KeyType type>
constexpr auto MemberType() {
  using enum KeyType;
  if constexpr (type == Name) return std::type_identity<qvName>();
  if constexpr (type == Byte) return std::type_identity<std::uint8_t>();
  if constexpr (type == Short) return std::type_identity<std::uint16_t>();
  if constexpr (type == Integer) return std::type_identity<std::int32_t>();
  if constexpr (type == Object) return std::type_identity<qvPDFLinkBase>();
  if constexpr (type == Integers) return std::type_identity<qvArray<std::int32_t>>();
  if constexpr (type == Names) return std::type_identity<qvArray<qvName>>();
  if constexpr (type == Objects) return std::type_identity<qvPDFObjArrayBase>();
  if constexpr (type == Text || type == Bytes || type == Block)
    return std::type_identity<std::string>();
  if constexpr (type == Values) return std::type_identity<CVariantArray>();
  if constexpr (type == NameOrText || type == Value) return std::type_identity<qvVariant>();
  if constexpr (type == Dictionary) return std::type_identity<qvDictionary>();
  if constexpr (type == Boolean) return std::type_identity<bool>();
  if constexpr (type == ObjectNumber) return std::type_identity<std::uint32_t>();
  if constexpr (type == Real) return std::type_identity<double>();
  if constexpr (type == Reals) return std::type_identity<qvArray<double>>();
  if constexpr (type == String) return std::type_identity<qvString>();
  if constexpr (type == Date) return std::type_identity<std::int64_t>();
}

template <class Class, class Member>
Class ClassOf(Member Class::*);

}  // namespace keytable

// A row. A member of another type than the KeyType asks for doesn't compile.
template <KeyType type, auto member>
constexpr DictionaryEntries Key(std::uint16_t id, std::string_view name, KeyOptions options = {}) {
  using Class = decltype(keytable::ClassOf(member));
  using Member = typename decltype(keytable::MemberType<type>())::type;
  return {id, name, type,
          [](qvPDFCoreObject& object, bool) -> void* {
            Member* held = &(static_cast<Class&>(object).*member);
            return held;
          },
          options};
}

// The same for a member that stands in a qvOnDemand of the class. Its default is what the block
// declares.
template <KeyType type, auto block, auto member>
constexpr DictionaryEntries RareKey(std::uint16_t id, std::string_view name,
                                    KeyOptions options = {}) {
  using Class = decltype(keytable::ClassOf(block));
  using Member = typename decltype(keytable::MemberType<type>())::type;
  return {id, name, type,
          [](qvPDFCoreObject& object, bool makes_room) -> void* {
            auto& held = static_cast<Class&>(object).*block;
            if (!held && !makes_room) return nullptr;
            Member* rare = &(held.Edit().*member);
            return rare;
          },
          options};
}

// A key that the class reads and writes itself.
constexpr DictionaryEntries SpecialKey(std::uint16_t id, std::string_view name,
                                       KeyOptions options = {}) {
  return {id, name, KeyType::Special, nullptr, options};
}

// A key whose value is passed over, because the class makes it anew when it is written.
constexpr DictionaryEntries DroppedKey(std::uint16_t id, std::string_view name, KeyType type,
                                       KeyOptions options = {}) {
  return {id, name, type, nullptr, options};
}
