/*
 * Makes the error objects of scripts and throws them as JSThrow. The prototype is picked by kind,
 * and the message is put on the finished object as a property.
 */
#include "javascript/engine/values/error.h"

#include "javascript/engine/names/names.h"

JSError::JSError(JSHeap& heap, JSObject* prototype) : JSObject(heap, prototype, JSClass::Error) {}

void JSError::SetPositionIfUnset(const JSPosition& position) {
  // Once a line is known, later calls change nothing.
  if (position_.line < 0) position_ = position;
}

std::string_view JSErrorName(JSErrorKind kind) {
  // The kind is the index, so the order here has to be that of JSErrorKind.
  constexpr std::string_view names[] = {"TypeError", "ReferenceError", "EvalError", "RangeError",
                                        "SyntaxError"};
  return names[static_cast<std::size_t>(kind)];
}

JSError* JSCreateNativeErrorNoMessage(JSErrorKind kind, JSLocalRoots& roots) {
  return roots.Make<JSError>(roots.Heap().GetNativeErrorPrototype(kind));
}

JSError* JSCreateNativeError(JSErrorKind kind, std::string_view message, JSLocalRoots& roots) {
  // Made through roots, so that the error is held while the message is allocated.
  JSError* error = JSCreateNativeErrorNoMessage(kind, roots);
  error->Put(roots.Heap().Names().message, roots.NewString(message), roots);
  return error;
}

JSError* JSCreateError(std::string_view message, JSLocalRoots& roots) {
  auto* error = roots.Make<JSError>(roots.Heap().GetErrorPrototype());
  error->Put(roots.Heap().Names().message, roots.NewString(message), roots);
  return error;
}

void JSThrowError(JSErrorKind kind, std::string_view message, JSLocalRoots& roots) {
  throw JSThrow{JSCreateNativeError(kind, message, roots)};
}
