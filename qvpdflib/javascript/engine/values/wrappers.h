// Objects that wrap a number, a boolean or a string: what `new Number(3)` makes, and what a
// plain value turns into where an object is needed.
#pragma once

#include "javascript/engine/values/object.h"

class JSNumberObject final : public JSObject {
 public:
  static constexpr JSClass kind = JSClass::Number;
  JSNumberObject(JSHeap& heap, double value);
  JSNumberObject(JSHeap& heap, double value, JSObject* prototype);
  double Value() const { return value_; }

 private:
  double value_;
};

class JSBooleanObject final : public JSObject {
 public:
  static constexpr JSClass kind = JSClass::Boolean;
  JSBooleanObject(JSHeap& heap, bool value);
  JSBooleanObject(JSHeap& heap, bool value, JSObject* prototype);
  bool Value() const { return value_; }

 private:
  bool value_;
};

// Has the property "length", in characters.
class JSStringObject final : public JSObject {
 public:
  static constexpr JSClass kind = JSClass::String;
  JSStringObject(JSHeap& heap, JSString* value);
  // The String prototype itself wraps the empty text and has no "length" of its own.
  JSStringObject(JSHeap& heap, JSString* value, JSObject* prototype);
  JSString* Value() const { return value_; }

 protected:
  void Mark(JSMarker& marker) const override;

 private:
  JSString* value_;
};
