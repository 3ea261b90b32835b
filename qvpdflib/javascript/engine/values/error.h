// Errors of scripts: the objects, and how native code throws them.
//
//   JSThrowError(JSErrorKind::TypeError, "call attempt over non-object value", roots);
//
// A thrown value travels through C++ as a JSThrow, by value. Native code that catches one keeps
// its value with roots.Protect before it calls anything else.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "javascript/engine/values/object.h"

struct JSThrow {
  JSValue value;
};

// Thrown through everything when a script has used up its time; no script can catch it.
struct JSInterrupted {};

// Where in a script something stands. Lines and columns (in bytes) count from 1.
struct JSPosition {
  std::int32_t line = -1;  // -1: not known
  std::int32_t column = 0;
  std::shared_ptr<const std::string> chunk;  // the name of the script
};

class JSError final : public JSObject {
 public:
  static constexpr JSClass kind = JSClass::Error;

  // The prototype says which kind of error it is.
  JSError(JSHeap& heap, JSObject* prototype);

  const JSPosition& Position() const { return position_; }
  // An error keeps the first position it gets: that of the innermost piece of script that it
  // leaves.
  void SetPositionIfUnset(const JSPosition& position);

 private:
  JSPosition position_;
};

std::string_view JSErrorName(JSErrorKind kind);
JSError* JSCreateNativeError(JSErrorKind kind, std::string_view message, JSLocalRoots& roots);
JSError* JSCreateNativeErrorNoMessage(JSErrorKind kind, JSLocalRoots& roots);
// A plain Error.
JSError* JSCreateError(std::string_view message, JSLocalRoots& roots);

[[noreturn]] void JSThrowError(JSErrorKind kind, std::string_view message, JSLocalRoots& roots);
