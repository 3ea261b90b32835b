// Property names that the engine itself looks up often, made once for each heap.
#pragma once

#include "javascript/engine/values/string.h"

// clang-format off
#define JS_NAMES(NAME)                                                                      \
  NAME(arguments) NAME(callee) NAME(constructor) NAME(length) NAME(message) NAME(name)      \
  NAME(prototype) NAME(toString) NAME(valueOf)                                              \
  NAME(global) NAME(ignoreCase) NAME(lastIndex) NAME(multiline) NAME(source)                \
  NAME(lastMatch) NAME(leftContext) NAME(rightContext)                                      \
  NAME(boolean) NAME(function) NAME(null) NAME(number) NAME(object) NAME(string)            \
  NAME(undefined)
// clang-format on

struct JSNames {
#define NAME(text) JSName text;
  JS_NAMES(NAME)
#undef NAME
  JSName empty;
};
