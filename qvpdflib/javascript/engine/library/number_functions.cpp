// The Number and Boolean constructors and the methods of their objects.
#include <algorithm>
#include <cmath>
#include <limits>

#include "javascript/engine/library/builtins.h"
#include "javascript/engine/names/names.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/numbers.h"
#include "javascript/engine/values/wrappers.h"
#include "platform/text.h"

namespace {

// Gives, for example, "Number 'toFixed' method applied to an object which isn't a Number".
[[noreturn]] void ThrowWrongThis(const char* type, const char* method, JSLocalRoots& roots) {
  std::string message = type;
  message.append(" '").append(method).append("' method applied to an object which isn't a ");
  JSThrowError(JSErrorKind::TypeError, message.append(type), roots);
}

// Accepts both a bare number and a Number object as "this"; anything else throws, so callers can
// use the result unchecked.
double ThisNumber(const JSEnvironment& environment, const char* method, JSLocalRoots& roots) {
  if (environment.ThisValue().IsNumber()) return environment.ThisValue().AsNumber();
  const auto* object = JSCast<JSNumberObject>(environment.ThisValue());
  if (object == nullptr) ThrowWrongThis("Number", method, roots);
  return object->Value();
}

bool ThisBoolean(const JSEnvironment& environment, const char* method, JSLocalRoots& roots) {
  if (environment.ThisValue().IsBoolean()) return environment.ThisValue().AsBoolean();
  const auto* object = JSCast<JSBooleanObject>(environment.ThisValue());
  if (object == nullptr) ThrowWrongThis("Boolean", method, roots);
  return object->Value();
}

JSValue NumberFrom(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  // No argument and an undefined one differ: Number() is 0, but Number(undefined) is NaN.
  return arguments.Count() == 0 ? 0 : arguments[0].ToNumber(roots);
}

JSValue MakeNumber(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  // NumberFrom answers with a number in every case, which is what makes AsNumber valid here.
  return roots.Make<JSNumberObject>(NumberFrom(environment, arguments, roots).AsNumber());
}

// The whole part of a number in another base.
std::string WholeToText(double number, int radix) {
  constexpr std::string_view digits = "0123456789abcdefghijklmnopqrstuvwxyz";
  std::string text;
  // Works on the size alone and drops the fraction; the sign is added at the end.
  double rest = std::abs(std::trunc(number));
  // Digits come out lowest first and are reversed below. For 255 in base 16, the remainder 15
  // gives "f" and leaves 15, which gives another "f" and leaves 0. The body runs at least once, so
  // that 0 becomes "0" and not an empty text.
  do {
    text += digits[static_cast<std::size_t>(std::fmod(rest, radix))];
    rest = std::floor(rest / radix);
  } while (rest > 0);
  // Tested against -1 rather than 0, so that -0.5, whose whole part is 0, doesn't become "-0".
  if (number <= -1) text += '-';
  std::reverse(text.begin(), text.end());
  return text;
}

JSValue NumberToString(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  const double number = ThisNumber(environment, "toString", roots);
  const double radix = arguments[0].IsUndefined() ? 10 : std::trunc(arguments[0].ToNumber(roots));
  // Base 10 keeps its fraction, unlike the others. NaN and the infinities leave here too, before
  // the radix is checked, since WholeToText couldn't split them into digits.
  if (radix == 10 || !std::isfinite(number)) return roots.NewString(JSNumberToText(number));
  // Written as a negated range so that a NaN radix is refused as well.
  if (!(radix >= 2 && radix <= 36)) throw JSThrow{JSCreateError("Radix not valid", roots)};
  return roots.NewString(WholeToText(number, static_cast<int>(radix)));
}

// Between two that are equally near, the one further from zero.
std::string WriteFixed(double number, int decimals) {
  constexpr int all_decimals = 60;
  std::string exact, text;
  // Written out to many decimals first, to see whether the number lies exactly halfway. 1.005
  // doesn't: the nearest double is a little smaller, so with two decimals it becomes "1.00".
  WriteNumber(exact, number, NumberFormat::Fixed(all_decimals));
  // The index of the first digit to be dropped. For 0.125 with two decimals the point is at 1, so
  // this is 4, where the 5 stands.
  const std::size_t next = exact.find('.') + 1 + static_cast<std::size_t>(decimals);
  const bool is_between =
      exact[next] == '5' && exact.find_first_not_of('0', next + 1) == exact.npos;
  // A halfway number is moved to the next double away from zero, so that ordinary rounding goes
  // that way: 0.125 becomes "0.13" and -2.5 without decimals becomes "-3". Multiplying by infinity
  // gives the direction, with the number's own sign. Zero never gets here, having no digit 5.
  const double wanted = is_between ? std::nextafter(number, number * js_infinity) : number;
  WriteNumber(text, wanted, NumberFormat::Fixed(decimals));
  return text;
}

JSValue ToFixed(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  constexpr double most_decimals = 20;
  constexpr double largest = 1e21;
  const double number = ThisNumber(environment, "toFixed", roots);
  const double decimals = arguments[0].ToInteger(roots);
  // Checked before the number is looked at, so a wrong count throws even for NaN. The bound also
  // keeps the index in WriteFixed inside the decimals it has written.
  if (decimals < 0 || decimals > most_decimals)
    JSThrowError(JSErrorKind::RangeError, "toFixed takes 0 to 20 digits", roots);
  // From 1e21 on the usual notation is used. The negated test sends NaN the same way.
  if (!(std::abs(number) < largest)) return roots.NewString(JSNumberToText(number));
  return roots.NewString(WriteFixed(number, static_cast<int>(decimals)));
}

JSValue NumberValueOf(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  return ThisNumber(environment, "valueOf", roots);
}

JSValue BooleanFrom(JSEnvironment&, JSArguments arguments, JSLocalRoots&) {
  return arguments[0].ToBoolean();
}

JSValue MakeBoolean(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  // The result is an object, so new Boolean(false) itself counts as true in a condition; a plain
  // call of Boolean gives the bare value.
  return roots.Make<JSBooleanObject>(arguments[0].ToBoolean());
}

JSValue BooleanToString(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  return roots.NewString(ThisBoolean(environment, "toString", roots) ? "true" : "false");
}

JSValue BooleanValueOf(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  return ThisBoolean(environment, "valueOf", roots);
}

// Hidden from enumeration and kept from deletion, but scripts may replace these methods.
constexpr unsigned method_flags = JSDontEnum | JSDontDelete;
constexpr JSMethod number_methods[] = {
    {"toString", 0, NumberToString}, {"toFixed", 1, ToFixed}, {"valueOf", 0, NumberValueOf}};
constexpr JSMethod boolean_methods[] = {{"toString", 0, BooleanToString},
                                        {"valueOf", 0, BooleanValueOf}};

}  // namespace

void JSFillNumberPrototype(JSObject* prototype, JSLocalRoots& roots) {
  JSPutMethods(prototype, number_methods, method_flags, roots);
}

void JSFillBooleanPrototype(JSObject* prototype, JSLocalRoots& roots) {
  JSPutMethods(prototype, boolean_methods, method_flags, roots);
}

JSFunction* JSCreateNumberConstructor(JSLocalRoots& roots) {
  // A plain call converts its argument, while new wraps the result in an object.
  auto* constructor = roots.Make<JSNativeFunction>(NumberFrom, 1, MakeNumber);
  constexpr unsigned flags = JSReadOnly | JSDontEnum | JSDontDelete;
  using Limits = std::numeric_limits<double>;
  // MIN_VALUE is the smallest positive double, so it needs denorm_min; min() would give the
  // smallest normal one, which is far larger.
  constexpr struct {
    std::string_view name;
    double value;
  } constants[] = {
      {"MAX_VALUE", Limits::max()},
      {"MIN_VALUE", Limits::denorm_min()},
      {"NaN", Limits::quiet_NaN()},
      {"POSITIVE_INFINITY", Limits::infinity()},
      {"NEGATIVE_INFINITY", -Limits::infinity()},
  };
  for (const auto& constant : constants) {
    constructor->Put(constant.name, constant.value, roots, flags);
  }
  return constructor;
}

JSFunction* JSCreateBooleanConstructor(JSLocalRoots& roots) {
  return roots.Make<JSNativeFunction>(BooleanFrom, 1, MakeBoolean);
}
