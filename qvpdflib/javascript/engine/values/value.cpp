/*
 * Conversions and comparisons that need more than a look at the tag. The header settles the quick
 * cases, such as ToNumber of a number, and calls the Slow functions for the rest. An object first
 * becomes a primitive value through its DefaultValue, and the conversion then goes on with that
 * result. Reading long strings is counted on the heap.
 */
#include "javascript/engine/values/value.h"

#include <cmath>

#include "javascript/engine/values/error.h"
#include "javascript/engine/values/numbers.h"
#include "javascript/engine/values/wrappers.h"

JSType JSValue::Type() const {
  // A number has no tag and its upper bits vary, so all numbers are sent to 0, which no tag uses.
  // A hole ends in the default case and passes for undefined.
  switch (IsNumber() ? 0 : Tag()) {
    case 0:
      return JSType::Number;
    case tag_string:
      return JSType::String;
    case tag_object:
      return JSType::Object;
    case tag_boolean:
      return JSType::Boolean;
    case tag_null:
      return JSType::Null;
    default:
      return JSType::Undefined;
  }
}

std::string_view JSValue::TypeName() const {
  switch (Type()) {
    case JSType::Number:
      return "number";
    case JSType::String:
      return "string";
    case JSType::Boolean:
      return "boolean";
    case JSType::Null:
      return "null";
    case JSType::Object:
      return AsObject()->IsFunction() ? "function" : "object";
    default:
      return "undefined";
  }
}

bool JSValue::ToBoolean() const {
  if (IsBoolean()) return AsBoolean();
  // NaN is the one number that differs from itself, and -0 equals 0, so all three are false.
  if (IsNumber()) return AsNumber() != 0 && AsNumber() == AsNumber();
  if (IsString()) return !AsString()->IsEmpty();
  // An object is true whatever it wraps, even false.
  return IsObject();
}

double JSValue::ToNumberSlow(JSLocalRoots& roots) const {
  switch (Type()) {
    case JSType::Number:
      return AsNumber();
    case JSType::String:
      roots.Heap().CountWork(AsString()->ByteLength());
      return JSNumberFromText(AsString()->Text());
    case JSType::Boolean:
      return AsBoolean() ? 1 : 0;
    case JSType::Null:
      return 0;
    case JSType::Object:
      return ToPrimitive(roots, JSHint::Number).ToNumber(roots);
    default:
      return NAN;
  }
}

JSString* JSValue::ToStringSlow(JSLocalRoots& roots) const {
  if (IsObject()) {
    JSString* text = ToPrimitive(roots, JSHint::String).ToString(roots);
    roots.Heap().CountRead(text->ByteLength());  // as if it had been handed over (function.cpp)
    return text;
  }
  if (IsNumber()) return roots.NewString(JSNumberToText(AsNumber()));
  if (IsBoolean()) return roots.NewString(AsBoolean() ? "true" : "false");
  return roots.NewString(IsNull() ? "null" : "undefined");
}

JSValue JSValue::ToPrimitiveSlow(JSLocalRoots& roots, JSHint hint) const {
  return AsObject()->DefaultValue(hint, roots);
}

JSObject* JSValue::ToObject(JSLocalRoots& roots) const {
  switch (Type()) {
    case JSType::Object:
      return AsObject();
    case JSType::Number:
      // Each call makes a new wrapper, so converting one value twice gives two different objects.
      return roots.Make<JSNumberObject>(AsNumber());
    case JSType::String:
      return roots.Make<JSStringObject>(AsString());
    case JSType::Boolean:
      return roots.Make<JSBooleanObject>(AsBoolean());
    case JSType::Null:
      // Relies on JSThrowError not returning; there is no break before the next case.
      JSThrowError(JSErrorKind::TypeError, "Cannot convert 'null' to object", roots);
    default:
      JSThrowError(JSErrorKind::TypeError, "Cannot convert 'undefined' to object", roots);
  }
}

double JSValue::ToInteger(JSLocalRoots& roots) const {
  const double number = ToNumber(roots);
  // -2.7 gives -2; only NaN fails the comparison with itself.
  return number == number ? std::trunc(number) : 0;
}

bool JSValue::StrictlyEqual(JSValue a, JSValue b, JSHeap& heap) {
  // Numbers must come before the comparison of bits, which would find NaN equal to itself and 0
  // different from -0.
  if (a.IsNumber()) return b.IsNumber() && a.AsNumber() == b.AsNumber();
  if (a.bits_ == b.bits_) return true;
  // Objects at different addresses are unequal; only strings are compared by content.
  if (!a.IsString() || !b.IsString()) return false;
  const std::string_view text = a.AsString()->Text();
  if (text.size() != b.AsString()->Text().size()) return false;
  if (text.size() > JSHeap::read_at_once) heap.CountRead(text.size());
  return text == b.AsString()->Text();
}

bool JSValue::Equal(JSValue a, JSValue b, JSLocalRoots& roots) {
  // Each round converts one side, until the types match or a number meets a string. true == "1"
  // becomes 1 == "1", then 1 == 1. Booleans go first, so an object on the other side is converted
  // a round later. Null and undefined are never converted: null == 0 is false.
  for (;;) {
    if (a.Type() == b.Type()) return StrictlyEqual(a, b, roots.Heap());
    if (a.IsNullOrUndefined() || b.IsNullOrUndefined()) {
      return a.IsNullOrUndefined() && b.IsNullOrUndefined();
    }
    if (a.IsBoolean()) {
      a = a.ToNumber(roots);
    } else if (b.IsBoolean()) {
      b = b.ToNumber(roots);
    } else if (a.IsObject()) {
      a = a.ToPrimitive(roots);
    } else if (b.IsObject()) {
      b = b.ToPrimitive(roots);
    } else {
      // A number and a string.
      return a.ToNumber(roots) == b.ToNumber(roots);
    }
  }
}
