// The value of an attribute: nothing, a number, a text, an object, or a list of such. It is made
// from whatever a host has at hand, and asked for as what the host needs:
//   text.Attribute("Text").SetValue("Hello");
//   const int left = text.Attribute("Left").Value().ToInt();
#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "managed/export.h"
#include "managed/object.h"

namespace Varkel::Folvane {

class FOLVANE_API IqvValue {
 public:
  using Bytes = std::vector<std::uint8_t>;
  using Integers = std::vector<int>;  // also points: x, y, x, y ...
  using Floats = std::vector<float>;
  using Strings = std::vector<std::string>;
  using Objects = std::vector<IqvObject>;
  using Variant = std::variant<std::monostate, bool, int, double, std::string, IqvObject, Bytes,
                               Integers, Floats, Strings, Objects>;

  IqvValue() = default;
  IqvValue(std::same_as<bool> auto value) : value_(value) {}
  template <class Number>
  requires(std::is_integral_v<Number> && !std::same_as<Number, bool>) ||
      std::is_enum_v<Number> IqvValue(Number value) : value_(static_cast<int>(value)) {}
  IqvValue(std::floating_point auto value) : value_(static_cast<double>(value)) {}
  IqvValue(const char* text) : value_(std::string(text)) {}
  IqvValue(std::string_view text) : value_(std::string(text)) {}
  IqvValue(std::string text) : value_(std::move(text)) {}
  IqvValue(const IqvObject& object) : value_(object) {}
  IqvValue(Bytes bytes) : value_(std::move(bytes)) {}
  IqvValue(Integers numbers) : value_(std::move(numbers)) {}
  IqvValue(Floats numbers) : value_(std::move(numbers)) {}
  IqvValue(Strings texts) : value_(std::move(texts)) {}
  IqvValue(Objects objects) : value_(std::move(objects)) {}

  bool IsEmpty() const { return value_.index() == 0; }
  const Variant& Get() const { return value_; }

  // Numbers and texts become each other; all else gives false, 0 or nothing.
  bool ToBool() const;
  int ToInt() const;
  double ToDouble() const;
  std::string ToString() const;
  IqvObject ToObject() const { return Or<IqvObject>(); }
  Bytes ToBytes() const { return Or<Bytes>(); }
  Integers ToIntegers() const { return Or<Integers>(); }
  Floats ToFloats() const { return Or<Floats>(); }
  Strings ToStrings() const { return Or<Strings>(); }
  Objects ToObjects() const { return Or<Objects>(); }

  friend bool operator==(const IqvValue& a, const IqvValue& b) { return a.value_ == b.value_; }

 private:
  template <class T>
  T Or() const {
    const T* const value = std::get_if<T>(&value_);
    return value ? *value : T();
  }

  Variant value_;
};

}  // namespace Varkel::Folvane
