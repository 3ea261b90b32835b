// The Math object.
#include <cmath>
#include <limits>

#include "javascript/engine/library/library.h"
#include "javascript/engine/library/library_state.h"
#include "javascript/engine/values/numbers.h"

namespace {

// The nearest whole number, halves upwards.
JSValue Round(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  const double number = arguments[0].ToNumber(roots);
  const double below = std::floor(number);
  // Comparing the distance avoids adding 0.5 to the number, which can itself round up:
  // 0.49999999999999994 + 0.5 is 1. For -2.5 the floor is -3 and the distance 0.5, so the result
  // is -2. NaN and the infinities fail the comparison and come out unchanged.
  const double rounded = number - below >= 0.5 ? below + 1 : below;
  return rounded + 0.0;  // -0 becomes 0
}

// A multiple of 1/32767 below 1.
JSValue Random(JSEnvironment&, JSArguments, JSLocalRoots& roots) {
  // A reference, so that the addition below advances the state kept for this heap; other heaps
  // have sequences of their own.
  std::uint64_t& state = JSLibrary(roots.Heap())->random;
  // splitmix64
  std::uint64_t bits = state += 0x9E3779B97F4A7C15;
  // The shift binds tighter than the exclusive or. The products are meant to wrap around at 64
  // bits, which unsigned arithmetic guarantees.
  bits = (bits ^ bits >> 30) * 0xBF58476D1CE4E5B9;
  bits = (bits ^ bits >> 27) * 0x94D049BB133111EB;
  bits ^= bits >> 31;
  // The remainder is at most 32766, so 1 is never reached.
  return static_cast<double>(bits % 32767) / 32767.0;
}

// The argument that beats all others; NaN beats everything.
template <class Beats>
double Best(double best, JSArguments arguments, JSLocalRoots& roots, Beats beats) {
  // The starting value is also the answer for no arguments: Math.min() is Infinity. Every argument
  // is converted, even after a NaN, because a conversion can run script code.
  for (const JSValue argument : arguments) {
    const double number = argument.ToNumber(roots);
    // Only NaN differs from itself. Once it is the best it stays, since no comparison with NaN
    // holds.
    if (number != number || beats(number, best)) best = number;
  }
  return best;
}

JSValue Min(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  return Best(js_infinity, arguments, roots, [](double a, double b) {
    // The two zeros compare equal, so the sign bit has to decide: min(0, -0) is -0.
    return a < b || (a == b && std::signbit(a));  // -0 is less than 0
  });
}

JSValue Max(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  return Best(-js_infinity, arguments, roots,
              [](double a, double b) { return a > b || (a == b && !std::signbit(a)); });
}

JSValue Pow(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  const double base = arguments[0].ToNumber(roots);
  const double exponent = arguments[1].ToNumber(roots);
  // The C library calls these 1.
  if (std::isnan(exponent) || (std::abs(base) == 1 && std::isinf(exponent))) return js_not_a_number;
  return std::pow(base, exponent);
}

JSValue Atan2(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  // Converted in a statement of its own, because C++ leaves the order of a call's arguments open
  // and both conversions may run script code.
  const double y = arguments[0].ToNumber(roots);
  return std::atan2(y, arguments[1].ToNumber(roots));
}

// Lambdas without captures turn into plain function pointers, and each one settles on the double
// overload of its C++ function.
constexpr struct {
  std::string_view name;
  double (*function)(double);
} functions_of_one[] = {
    {"abs", [](double x) { return std::abs(x); }},
    {"ceil", [](double x) { return std::ceil(x); }},
    {"exp", [](double x) { return std::exp(x); }},
    {"floor", [](double x) { return std::floor(x); }},
    {"cos", [](double x) { return std::cos(x); }},
    {"sin", [](double x) { return std::sin(x); }},
    {"tan", [](double x) { return std::tan(x); }},
    {"acos", [](double x) { return std::acos(x); }},
    {"asin", [](double x) { return std::asin(x); }},
    {"atan", [](double x) { return std::atan(x); }},
    {"log", [](double x) { return std::log(x); }},
    {"sqrt", [](double x) { return std::sqrt(x); }},
};

constexpr JSMethod math_functions[] = {{"round", 1, Round}, {"random", 0, Random},
                                       {"min", 1, Min},     {"max", 1, Max},
                                       {"pow", 1, Pow},     {"atan2", 1, Atan2}};

// Most of them are given in single precision; scripts may compare against that.
constexpr struct {
  std::string_view name;
  double value;
} constants[] = {
    {"E", 2.7182817459106445},     {"LN10", 2.3025851249694824},    {"LN2", 0.6931471824645996},
    {"LOG2E", 1.4426950216293335}, {"LOG10E", 0.4342944622039795},  {"PI", 3.141592653589793},
    {"SQRT2", 1.4142135381698608}, {"SQRT1_2", 0.7071067811865476},
};

}  // namespace

JSObject* JSCreateMathObject(JSLocalRoots& roots) {
  JSObject* math = roots.NewObject();
  for (const auto& [name, function] : functions_of_one) {
    math->Put(name, roots.Make<JSSingleArgNativeMathFunction>(function), roots, JSDontEnum);
  }
  JSPutMethods(math, math_functions, JSDontEnum, roots);
  for (const auto& [name, value] : constants) {
    // Constants are locked, whereas the functions above are only hidden from enumeration and may
    // be replaced by scripts.
    math->Put(name, value, roots, JSReadOnly | JSDontEnum | JSDontDelete);
  }
  return math;
}
