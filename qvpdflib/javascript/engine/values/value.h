// What a script computes with: one 8-byte value, passed by value. Numbers, booleans, undefined
// and null are held in it; strings and objects live on a heap (heap.h) and are pointed to.
//
// Conversions that may run script code (valueOf, toString) take the caller's local roots; they
// throw JSThrow (error.h) when the script throws.
#pragma once

#include <bit>
#include <concepts>
#include <cstdint>
#include <string_view>

class JSCell;
class JSHeap;
class JSLocalRoots;
class JSObject;
class JSString;

enum class JSType : std::uint8_t { Number, String, Boolean, Undefined, Null, Object };

// What an object prefers to turn into. None is Number for all objects but dates.
enum class JSHint : std::uint8_t { Number, String, None };

class JSValue {
 public:
  constexpr JSValue() : bits_(tag_undefined) {}
  constexpr JSValue(double number)
      : bits_(number == number ? std::bit_cast<std::uint64_t>(number) : canonical_nan) {}
  template <std::integral T>
  constexpr JSValue(T number) : JSValue(static_cast<double>(number)) {}
  constexpr JSValue(bool value) : bits_(tag_boolean | static_cast<std::uint64_t>(value)) {}
  JSValue(const JSString* string) : bits_(tag_string | Address(string)) {}
  JSValue(const JSObject* object) : bits_(tag_object | Address(object)) {}
  template <class T>
  requires std::derived_from<T, JSObject> JSValue(const T* object)
      : JSValue(static_cast<const JSObject*>(object)) {}
  // Text becomes a value through JSLocalRoots::NewString.
  JSValue(const char*) = delete;

  static constexpr JSValue Null() { return JSValue(Bits{tag_null}); }
  // The mark of a hole in an array literal or argument list; no script ever sees it.
  static constexpr JSValue Hole() { return JSValue(Bits{tag_hole}); }

  constexpr bool IsNumber() const { return bits_ < tag_string; }
  constexpr bool IsString() const { return Tag() == tag_string; }
  constexpr bool IsBoolean() const { return Tag() == tag_boolean; }
  constexpr bool IsUndefined() const { return bits_ == tag_undefined; }
  constexpr bool IsNull() const { return bits_ == tag_null; }
  constexpr bool IsObject() const { return Tag() == tag_object; }
  constexpr bool IsHole() const { return bits_ == tag_hole; }
  constexpr bool IsNullOrUndefined() const { return IsUndefined() || IsNull(); }
  constexpr bool IsCell() const { return IsString() || IsObject(); }
  JSType Type() const;
  // What typeof answers: "number", "object", "function" ...
  std::string_view TypeName() const;

  // Only for a value of that type.
  constexpr double AsNumber() const { return std::bit_cast<double>(bits_); }
  constexpr bool AsBoolean() const { return bits_ & 1; }
  JSString* AsString() const { return reinterpret_cast<JSString*>(bits_ & address_mask); }
  JSObject* AsObject() const { return reinterpret_cast<JSObject*>(bits_ & address_mask); }
  JSCell* AsCell() const { return reinterpret_cast<JSCell*>(bits_ & address_mask); }

  // ---- Conversions ----
  bool ToBoolean() const;
  double ToNumber(JSLocalRoots& roots) const {
    return IsNumber() ? AsNumber() : ToNumberSlow(roots);
  }
  JSString* ToString(JSLocalRoots& roots) const {
    return IsString() ? AsString() : ToStringSlow(roots);
  }
  JSValue ToPrimitive(JSLocalRoots& roots, JSHint hint = JSHint::None) const {
    return IsObject() ? ToPrimitiveSlow(roots, hint) : *this;
  }
  // TypeError for undefined and null; a wrapper object for other primitive values.
  JSObject* ToObject(JSLocalRoots& roots) const;
  // Truncated towards zero; NaN gives 0, the infinities stay.
  double ToInteger(JSLocalRoots& roots) const;
  std::int32_t ToInt32(JSLocalRoots& roots) const { return Int32(ToNumber(roots)); }
  std::uint32_t ToUint32(JSLocalRoots& roots) const {
    return static_cast<std::uint32_t>(Int32(ToNumber(roots)));
  }
  std::uint16_t ToUint16(JSLocalRoots& roots) const {
    return static_cast<std::uint16_t>(Int32(ToNumber(roots)));
  }

  // Modulo 2 to the 32nd; 0 for NaN, the infinities and whatever needs more than 63 bits.
  static std::int32_t Int32(double number) {
    constexpr double limit = 9223372036854775808.0;
    if (!(number > -limit && number < limit)) return 0;
    return static_cast<std::int32_t>(static_cast<std::int64_t>(number));
  }

  // ===, which converts nothing.
  static bool StrictlyEqual(JSValue a, JSValue b, JSHeap& heap);
  // ==
  static bool Equal(JSValue a, JSValue b, JSLocalRoots& roots);

  // The same bits: NaN is itself, 0 isn't -0, equal strings may differ.
  constexpr bool IsSame(JSValue other) const { return bits_ == other.bits_; }

 private:
  friend class JSInterpreter;
  struct Bits {
    std::uint64_t value;
  };
  constexpr explicit JSValue(Bits bits) : bits_(bits.value) {}

  // Whatever is not a number hides among the bit patterns of negative NaNs that no arithmetic
  // produces: a tag in the upper 16 bits, an address or a small value below.
  static constexpr std::uint64_t canonical_nan = 0x7FF8'0000'0000'0000;
  static constexpr std::uint64_t tag_string = 0xFFF9'0000'0000'0000;
  static constexpr std::uint64_t tag_object = 0xFFFA'0000'0000'0000;
  static constexpr std::uint64_t tag_boolean = 0xFFFB'0000'0000'0000;
  static constexpr std::uint64_t tag_undefined = 0xFFFC'0000'0000'0000;
  static constexpr std::uint64_t tag_null = 0xFFFD'0000'0000'0000;
  static constexpr std::uint64_t tag_hole = 0xFFFE'0000'0000'0000;
  static constexpr std::uint64_t address_mask = 0x0000'FFFF'FFFF'FFFF;

  constexpr std::uint64_t Tag() const { return bits_ & ~address_mask; }
  static std::uint64_t Address(const void* cell) {
    return reinterpret_cast<std::uintptr_t>(cell) & address_mask;
  }
  double ToNumberSlow(JSLocalRoots& roots) const;
  JSString* ToStringSlow(JSLocalRoots& roots) const;
  JSValue ToPrimitiveSlow(JSLocalRoots& roots, JSHint hint) const;

  std::uint64_t bits_;
};
