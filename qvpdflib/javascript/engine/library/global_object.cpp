/*
 * Builds the object that holds the standard global names, and implements the plain functions among
 * them, such as parseInt and isNaN. The constructor of GlobalObject does all the assembly: it
 * takes prototypes from the heap, has the library's factories make the constructors, and links
 * each such pair in both directions. The two text parsers share small helpers that cut a view of
 * the text down from the front, so the order in which they are applied decides what is accepted.
 */
#include "javascript/engine/library/global_object.h"

#include <cmath>
#include <iostream>
#include <limits>

#include "javascript/engine/library/builtins.h"
#include "javascript/engine/library/library.h"
#include "javascript/engine/names/names.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/numbers.h"
#include "javascript/engine/values/utf8.h"
#include "platform/text.h"

namespace {

JSValue Alert(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  // The stream is flushed with each line, so a message shows even if the script then runs on for
  // long.
  std::cout << arguments[0].ToString(roots)->Text() << std::endl;
  return JSValue();
}

// Takes a sign off the text; answers -1 for a minus.
double TakeSign(std::string_view& text) {
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  return negative ? -1 : 1;
}

// Setting bit 0x20 turns "X" into "x", so both spellings count. The text is left alone when there
// is no mark.
bool TakeHexMark(std::string_view& text) {
  const bool marked = text.size() >= 2 && text[0] == '0' && (text[1] | 0x20) == 'x';
  if (marked) text.remove_prefix(2);
  return marked;
}

// The view points into the string's own text, so it is valid only as long as that string.
std::string_view WithoutBlanks(JSString* string) {
  return string->Text().substr(JSSkipLeadingWhiteSpace(string->Text()));
}

// Strips blanks, then the sign, then a hex mark, and reads digits up to the first character that
// isn't one: "12px" gives 12.
JSValue ParseInt(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  std::string_view text = WithoutBlanks(arguments[0].ToString(roots));
  const double sign = TakeSign(text);
  // A missing radix converts to 0, which leaves the choice to the text. Radix 1 and those outside
  // 2 to 36 give NaN.
  int radix = arguments[1].ToInt32(roots);
  if (radix < 0 || radix == 1 || radix > 36) return js_not_a_number;
  if (radix == 16) {
    TakeHexMark(text);
  } else if (radix == 0) {
    // A text with a leading zero is octal.
    radix = TakeHexMark(text) ? 16 : text.starts_with('0') ? 8 : 10;
  }
  // A double rather than an integer, so a long row of digits loses precision instead of
  // overflowing.
  double value = 0;
  bool found = false;
  for (; !text.empty() && DigitValue(text[0], radix) >= 0; text.remove_prefix(1)) {
    // The text can be of any length, so each digit is charged as work.
    roots.Heap().CountWork(1);
    value = value * radix + DigitValue(text[0], radix);
    found = true;
  }
  // Tells "0" from a text without digits, such as "" or "0x", which is NaN.
  return found ? sign * value : js_not_a_number;
}

JSValue ParseFloat(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  std::string_view text = WithoutBlanks(arguments[0].ToString(roots));
  double sign = TakeSign(text);
  // Only the beginning has to match, so "Infinity and more" is infinite as well.
  if (text.starts_with("Infinity")) return sign * js_infinity;
  // A second sign belongs to the number.
  sign *= TakeSign(text);
  return sign * JSReadDecimal(text);
}

JSValue IsNaN(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  // The argument is converted first, so isNaN("abc") is true although a string isn't a number.
  return std::isnan(arguments[0].ToNumber(roots));
}

JSValue IsFinite(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  return std::isfinite(arguments[0].ToNumber(roots));
}

constexpr JSMethod alert[] = {{"alert", 0, Alert}};
constexpr JSMethod number_functions[] = {{"parseInt", 2, ParseInt},
                                         {"parseFloat", 1, ParseFloat},
                                         {"isNaN", 1, IsNaN},
                                         {"isFinite", 1, IsFinite}};

// For links that scripts may neither replace, list nor delete.
constexpr unsigned locked = JSReadOnly | JSDontEnum | JSDontDelete;

}  // namespace

GlobalObject::GlobalObject(JSHeap& heap) : JSObject(heap) {
  JSLocalRoots roots(heap);
  const JSNames& names = heap.Names();
  // A constructor, its prototype and the way back.
  const auto put_constructor = [&](std::string_view name, JSObject* constructor, unsigned flags,
                                   JSObject* prototype, unsigned prototype_flags,
                                   unsigned constructor_flags) {
    Put(name, constructor, roots, flags);
    constructor->Put(names.prototype, prototype, roots, prototype_flags);
    prototype->Put(names.constructor, constructor, roots, constructor_flags);
  };

  JSPutMethods(this, alert, JSDontEnum, roots);
  // These are ordinary properties that can't be deleted; without JSReadOnly they can still be
  // assigned to.
  Put("null", JSValue::Null(), roots, JSDontDelete);
  Put("undefined", JSValue(), roots, JSDontDelete);
  Put("NaN", js_not_a_number, roots, JSDontDelete);
  Put("Infinity", js_infinity, roots, JSDontDelete);
  // Object needs no factory: JSFillObjectPrototype has already made its constructor and linked the
  // two, so it is fetched from the prototype.
  Put("Object", heap.GetObjectPrototype()->Get(names.constructor, roots), roots, JSDontEnum);
  put_constructor("Array", JSCreateArrayConstructor(roots), JSDontEnum, heap.GetArrayPrototype(),
                  locked, JSDontEnum);
  put_constructor("Boolean", JSCreateBooleanConstructor(roots), JSDontEnum,
                  heap.GetBooleanPrototype(), 0, JSDontEnum);
  put_constructor("String", JSCreateStringConstructor(roots), JSDontEnum, heap.GetStringPrototype(),
                  0, JSDontEnum);
  put_constructor("Number", JSCreateNumberConstructor(roots), JSDontEnum, heap.GetNumberPrototype(),
                  locked, JSDontEnum);
  put_constructor("Function", JSCreateFunctionConstructor(roots), 0, heap.GetFunctionPrototype(), 0,
                  0);
  put_constructor("Error", JSCreateErrorConstructor(roots), 0, heap.GetErrorPrototype(), locked, 0);
  // Each kind gets its own constructor and prototype, under the name that JSErrorName gives.
  for (const JSErrorKind kind :
       {JSErrorKind::TypeError, JSErrorKind::ReferenceError, JSErrorKind::EvalError,
        JSErrorKind::RangeError, JSErrorKind::SyntaxError}) {
    put_constructor(JSErrorName(kind), JSCreateNativeErrorConstructor(kind, roots), JSDontEnum,
                    heap.GetNativeErrorPrototype(kind), locked, JSDontEnum);
  }
  Put("Math", JSCreateMathObject(roots), roots, JSDontEnum);
  put_constructor("RegExp", JSCreateRegExpConstructor(roots), JSDontEnum, heap.GetRegExpPrototype(),
                  locked, locked);
  put_constructor("Date", JSCreateDateConstructor(roots), JSDontEnum, heap.GetDatePrototype(),
                  locked, locked);
  Put("eval", JSCreateEvalFunction(roots), roots, JSDontEnum);
  JSPutMethods(this, number_functions, JSDontEnum, roots);
  JSPutTimerFunctions(this, roots);
}
