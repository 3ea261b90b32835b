// The value of any attribute on its way between an object and a host, a record or an undo.
// Conversions to what an attribute's type holds are made here, once for all of them.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "core/text/string.h"
#include "platform/com.h"
#include "platform/geometry.h"
#include "report/model/object.h"

struct qvSharedReference {
  qvRef<qvObject> object;
  std::string name;
};

class AttributeValue {
 public:
  using Objects = std::vector<qvRef<qvObject>>;
  using Data = std::vector<std::uint8_t>;
  using Points = std::vector<qvPoint>;
  using Integers = std::vector<std::int32_t>;
  using Floats = std::vector<float>;
  using Strings = std::vector<qvString>;

  AttributeValue() = default;
  AttributeValue(std::int32_t value) : value_(value) {}
  AttributeValue(std::uint32_t value) : value_(static_cast<std::int32_t>(value)) {}
  AttributeValue(bool value) : value_(std::int32_t{value}) {}
  AttributeValue(float value) : value_(value) {}
  AttributeValue(double value) : value_(static_cast<float>(value)) {}
  AttributeValue(qvString value) : value_(std::move(value)) {}
  AttributeValue(const char16_t* value) : value_(qvString::FromWide(value)) {}
  AttributeValue(const GUID& value) : value_(value) {}
  AttributeValue(qvRef<qvObject> value) : value_(std::move(value)) {}
  AttributeValue(Objects value) : value_(std::move(value)) {}
  AttributeValue(Data value) : value_(std::move(value)) {}
  AttributeValue(Points value) : value_(std::move(value)) {}
  AttributeValue(Integers value) : value_(std::move(value)) {}
  AttributeValue(Floats value) : value_(std::move(value)) {}
  AttributeValue(Strings value) : value_(std::move(value)) {}
  template <class E>
  requires std::is_enum_v<E> AttributeValue(E value) : value_(static_cast<std::int32_t>(value)) {}

  // From what hosts give; nothing when an attribute of this type can't take it.
  static std::optional<AttributeValue> FromVariant(const VARIANT& from, const Attribute& row);
  // From what users type; the same.
  static std::optional<AttributeValue> FromText(std::u16string_view text, const Attribute& row);
  VARIANT ToVariant(AttributeType type) const;

  // Makes it the kind of value that attributes of this type hold; false when it can't be.
  bool FitTo(AttributeType type);

  bool IsEmpty() const { return value_.index() == 0; }
  template <class T>
  const T* As() const {
    return std::get_if<T>(&value_);
  }
  // The value as that kind, or the kind's own nothing.
  template <class T>
  T Take() {
    T* const value = std::get_if<T>(&value_);
    return value ? std::move(*value) : T();
  }
  std::int32_t ToInteger() const;
  float ToFloat() const;
  qvString ToString() const;

  // Texts are the same in either width.
  friend bool operator==(const AttributeValue& a, const AttributeValue& b) {
    const auto* const text = a.As<qvString>();
    const auto* const other = b.As<qvString>();
    return text && other ? text->IsEqual(*other) : a.value_ == b.value_;
  }

 private:
  std::variant<std::monostate, std::int32_t, float, qvString, GUID, qvRef<qvObject>, Objects, Data,
               Points, Integers, Floats, Strings>
      value_;
};
