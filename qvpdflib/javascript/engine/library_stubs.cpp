// Stands in for parts of the library that are still being written.
#include "javascript/engine/library.h"
#include "javascript/engine/wrappers.h"

namespace {
// Serves as the body of all three constructors below; it ignores its arguments and never throws.
JSValue Nothing(JSEnvironment&, JSArguments, JSLocalRoots&) {
  return JSValue();
}
}  // namespace

// A real String object, though without methods. string_functions.cpp defines this function too, so
// a program can link only one of the two.
JSObject* JSCreateStringPrototype(JSLocalRoots& roots) {
  return roots.Make<JSStringObject>(roots.NewString(""), roots.Heap().GetObjectPrototype());
}
JSObject* JSCreateDatePrototype(JSLocalRoots& roots) {
  return roots.NewObject();
}
JSObject* JSCreateRegExpPrototype(JSLocalRoots& roots) {
  return roots.NewObject();
}
JSFunction* JSCreateStringConstructor(JSLocalRoots& roots) {
  return roots.Make<JSNativeFunction>(Nothing, 0);
}
JSFunction* JSCreateDateConstructor(JSLocalRoots& roots) {
  return roots.Make<JSNativeFunction>(Nothing, 0);
}
JSFunction* JSCreateRegExpConstructor(JSLocalRoots& roots) {
  return roots.Make<JSNativeFunction>(Nothing, 0);
}
JSObject* JSCreateMathObject(JSLocalRoots& roots) {
  return roots.NewObject();
}
// Leaves the global object as it is, so scripts find no timer functions there.
void JSPutTimerFunctions(JSObject*, JSLocalRoots&) {}
// Pattern and flags are dropped; the answer is a plain object, not an expression.
JSObject* JSCreateRegExp(JSString*, JSRegExpFlags, JSLocalRoots& roots) {
  return roots.NewObject();
}
std::int64_t JSRunTimers(JSHeap&) {
  return -1;
}
