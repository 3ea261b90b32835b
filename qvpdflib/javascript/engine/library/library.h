// The built-in objects that stand in files of their own (Math, String, Date, regular
// expressions, timers): what the heap and the global object call to make them.
#pragma once

#include "javascript/engine/values/function.h"

struct JSScriptFailure;

// Prototypes with all their methods; the heap asks for each once, on first use. "constructor"
// is put there by the global object.
JSObject* JSCreateStringPrototype(JSLocalRoots& roots);
JSObject* JSCreateDatePrototype(JSLocalRoots& roots);
JSObject* JSCreateRegExpPrototype(JSLocalRoots& roots);

// Constructors with their own functions (String.fromCharCode, Date.parse ...); "prototype" is
// put there by the global object.
JSFunction* JSCreateStringConstructor(JSLocalRoots& roots);
JSFunction* JSCreateDateConstructor(JSLocalRoots& roots);
JSFunction* JSCreateRegExpConstructor(JSLocalRoots& roots);

JSObject* JSCreateMathObject(JSLocalRoots& roots);

// setInterval, clearInterval, setTimeout, clearTimeOut and sleep, put on the global object.
void JSPutTimerFunctions(JSObject* global, JSLocalRoots& roots);

// What a literal like /a+b/gi makes each time it is evaluated. Throws a SyntaxError for a
// pattern that doesn't compile.
struct JSRegExpFlags {
  bool global = false;
  bool ignore_case = false;
  bool multiline = false;
};
JSObject* JSCreateRegExp(JSString* pattern, JSRegExpFlags flags, JSLocalRoots& roots);

// Runs the timers of this heap that are due, on the calling thread. Answers the milliseconds
// until the next one, or -1 when none is left.
using JSFailureHandler = std::function<void(const JSScriptFailure&)>;
std::int64_t JSRunTimers(JSHeap& heap, JSFailureHandler on_failure = {});
