/*
 * Each wrapper keeps its value beside what JSObject holds; constructors called without a prototype
 * fetch the heap's own and pass it on to those that take one.
 */
#include "javascript/engine/values/wrappers.h"

#include "javascript/engine/names/names.h"

JSNumberObject::JSNumberObject(JSHeap& heap, double value)
    : JSNumberObject(heap, value, heap.GetNumberPrototype()) {}

JSNumberObject::JSNumberObject(JSHeap& heap, double value, JSObject* prototype)
    : JSObject(heap, prototype, JSClass::Number), value_(value) {}

JSBooleanObject::JSBooleanObject(JSHeap& heap, bool value)
    : JSBooleanObject(heap, value, heap.GetBooleanPrototype()) {}

JSBooleanObject::JSBooleanObject(JSHeap& heap, bool value, JSObject* prototype)
    : JSObject(heap, prototype, JSClass::Boolean), value_(value) {}

JSStringObject::JSStringObject(JSHeap& heap, JSString* value)
    : JSStringObject(heap, value, heap.GetStringPrototype()) {
  // The text is immutable, so a length set once stays right.
  AddProperty(heap.Names().length, value->Length(), JSReadOnly | JSDontEnum | JSDontDelete);
}

JSStringObject::JSStringObject(JSHeap& heap, JSString* value, JSObject* prototype)
    : JSObject(heap, prototype, JSClass::String), value_(value) {}

void JSStringObject::Mark(JSMarker& marker) const {
  JSObject::Mark(marker);
  // Without this a collection could free a text that only the wrapper still holds.
  marker.Mark(value_);
}
