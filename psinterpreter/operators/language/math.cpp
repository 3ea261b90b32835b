// Arithmetic, comparisons and logic. Integers compute exactly and become reals when they overflow;
// reals have single precision, and are equal within psTolerance.
#include <algorithm>
#include <functional>
#include <numbers>

#include "psinterpreter/operators/tables.h"

namespace {

// Callers compute in 64 bits and let this choose the type: 2147483647 + 1 arrives as 2147483648,
// is out of range and becomes a real.
psObject IntegerOrReal(std::int64_t value) {
  return std::in_range<std::int32_t>(value) ? psObject::Integer(static_cast<std::int32_t>(value))
                                            : psObject::Real(static_cast<double>(value));
}

bool AreIntegers(const psObject& a, const psObject& b) {
  return a.Is(psType::Integer) && b.Is(psType::Integer);
}

// Replaces the two topmost operands by what the function makes of them.
template <class Function>
void Binary(psInterpreter& ps, Function function) {
  const std::span<psObject> pair = ps.Operands(2);
  // The result overwrites the lower operand and the upper one is dropped after that. If the
  // function throws, both operands are still on the stack.
  pair[0] = function(pair[0], pair[1]);
  ps.Drop(1);
}

template <class Operation>
void Arithmetic(psInterpreter& ps) {
  Binary(ps, [](const psObject& a, const psObject& b) {
    // Widening the first operand is enough to make the operation 64 bits wide, where even the
    // largest product, 2 to the 62nd, fits. One real operand makes the result real: 1 and 2.0 add
    // up to 3.0.
    if (AreIntegers(a, b))
      return IntegerOrReal(Operation()(std::int64_t{a.AsInteger()}, b.AsInteger()));
    return psObject::Real(Operation()(a.AsNumber(), b.AsNumber()));
  });
}

// Here and for integers, dividing by 0 gives 0.
void Div(psInterpreter& ps) {
  Binary(ps, [](const psObject& a, const psObject& b) {
    const double dividend = a.AsNumber(), divisor = b.AsNumber();
    return psObject::Real(divisor == 0 ? 0 : dividend / divisor);
  });
}

template <class Operation>
void IntegerDivision(psInterpreter& ps) {
  Binary(ps, [](const psObject& a, const psObject& b) {
    // Division cuts towards zero and the remainder takes the dividend's sign: -7 by 2 gives -3 and
    // -1. The width matters for -2147483648 by -1, which would overflow in 32 bits and becomes a
    // real here.
    const std::int64_t dividend = a.AsInteger(), divisor = b.AsInteger();
    return IntegerOrReal(divisor == 0 ? 0 : Operation()(dividend, divisor));
  });
}

void Neg(psInterpreter& ps) {
  psObject& x = ps.Top();
  // Widened before the sign changes, since -2147483648 has no positive counterpart in 32 bits.
  x = x.Is(psType::Integer) ? IntegerOrReal(-std::int64_t{x.AsInteger()})
                            : psObject::Real(-x.AsNumber());
}

void Abs(psInterpreter& ps) {
  // Neg does the work, so the most negative integer becomes a real here as well.
  if (ps.Top().AsNumber() < 0) Neg(ps);
}

template <double (*rounded)(double)>
void Rounding(psInterpreter& ps) {
  psObject& x = ps.Top();
  // Integers have nothing to round. A real stays a real even when it is whole: 2.5 rounds to 3.0.
  if (!x.Is(psType::Integer)) x = psObject::Real(rounded(x.AsNumber()));
}

double RoundHalfUp(double x) {
  // Halves go up, not away from zero: 2.5 gives 3 and -2.5 gives -2, where std::round would give
  // -3.
  return std::floor(x + 0.5);
}

void Sqrt(psInterpreter& ps) {
  const double x = ps.PopNumber();
  if (x < 0) psThrow(psErrorCode::RangeCheck);
  ps.PushReal(std::sqrt(x));
}

double PopPositive(psInterpreter& ps) {
  const double x = ps.PopNumber();
  // Zero is refused along with negative numbers because it has no logarithm.
  if (x <= 0) psThrow(psErrorCode::RangeCheck);
  return x;
}

void Ln(psInterpreter& ps) {
  ps.PushReal(std::log(PopPositive(ps)));
}

void Log(psInterpreter& ps) {
  ps.PushReal(std::log10(PopPositive(ps)));
}

void Exp(psInterpreter& ps) {
  // The base lies below the exponent: 9 0.5 exp gives 3.
  const auto [base, exponent] = ps.PopPoint();
  ps.PushReal(std::pow(base, exponent));
}

void Sin(psInterpreter& ps) {
  // The angle is in degrees and is first brought within one turn, keeping its sign: 450 becomes 90
  // and -450 becomes -90.
  ps.PushReal(qvMatrix::Rotation(std::fmod(ps.PopNumber(), 360)).b);
}

void Cos(psInterpreter& ps) {
  ps.PushReal(qvMatrix::Rotation(std::fmod(ps.PopNumber(), 360)).a);
}

void Atan(psInterpreter& ps) {
  const auto [numerator, denominator] = ps.PopPoint();
  // Two zeros give no direction. A zero denominator alone is fine: 1 0 atan is 90.
  if (numerator == 0 && denominator == 0) psThrow(psErrorCode::RangeCheck);
  const double degrees = std::atan2(numerator, denominator) * 180 / std::numbers::pi;
  // std::atan2 answers from -180 to 180, so the negative half is moved up by a turn: -1 0 atan
  // gives -90, then 270.
  ps.PushReal(degrees < 0 ? degrees + 360 : degrees);
}

template <class IsBetter>
void Extreme(psInterpreter& ps) {
  Binary(ps, [](const psObject& a, const psObject& b) {
    // The winner is passed on as it is and keeps its type: the larger of 2 and 2.5 is the real
    // 2.5. On a tie the lower operand stays.
    return IsBetter()(b.AsNumber(), a.AsNumber()) ? b : a;
  });
}

// The minimal standard generator of Park and Miller.
constexpr std::int64_t random_modulus = 2147483647;

void Rand(psInterpreter& ps) {
  std::int32_t& seed = ps.registers.random_seed;
  // The product needs 64 bits before the remainder is taken. A seed of 1 gives 16807, then
  // 282475249. The modulus is prime, so a seed from 1 to modulus - 1 never leads to 0, where the
  // generator would stick.
  seed = static_cast<std::int32_t>(std::int64_t{seed} * 16807 % random_modulus);
  ps.PushInteger(seed);
}

void Srand(psInterpreter& ps) {
  // Read as unsigned and then clamped, every integer gives a seed the generator can use: 0 becomes
  // 1, and -1 becomes 4294967295 and then 2147483646.
  const std::int64_t seed = static_cast<std::uint32_t>(ps.PopInteger());
  ps.registers.random_seed =
      static_cast<std::int32_t>(std::clamp<std::int64_t>(seed, 1, random_modulus - 1));
}

void Rrand(psInterpreter& ps) {
  // The seed is also the number rand gave last, so handing it to srand later continues the same
  // sequence.
  ps.PushInteger(ps.registers.random_seed);
}

template <bool wanted>
void Equality(psInterpreter& ps) {
  Binary(ps, [](const psObject& a, const psObject& b) {
    return psObject::Boolean(psEqual(a, b) == wanted);
  });
}

template <class Relation>
void Ordering(psInterpreter& ps) {
  Binary(ps, [](const psObject& a, const psObject& b) {
    // Integers are compared exactly, without the tolerance that applies to reals.
    if (AreIntegers(a, b)) return psObject::Boolean(Relation()(a.AsInteger(), b.AsInteger()));
    if (a.IsText()) return psObject::Boolean(Relation()(a.AsText(), b.AsText()));
    const double difference = a.AsNumber() - b.AsNumber();
    // A difference within the tolerance counts as 0. Numbers that close satisfy ge and le but
    // neither gt nor lt.
    return psObject::Boolean(Relation()(std::fabs(difference) < psTolerance ? 0 : difference, 0));
  });
}

std::int32_t BitsOf(const psObject& object) {
  // Reals are refused; booleans take part as 0 and 1.
  if (object.Is(psType::Real)) psThrow(psErrorCode::TypeCheck);
  return object.Is(psType::Boolean) ? object.AsBoolean() : object.AsInteger();
}

template <class Operation>
void Logic(psInterpreter& ps) {
  Binary(ps, [](const psObject& a, const psObject& b) {
    const std::int32_t bits = Operation()(BitsOf(a), BitsOf(b));
    return b.Is(psType::Boolean) ? psObject::Boolean(bits != 0) : psObject::Integer(bits);
  });
}

void Not(psInterpreter& ps) {
  psObject& x = ps.Top();
  // Booleans need a case of their own: inverting the bits of 1 gives -2, which isn't 0 and would
  // count as true again.
  x = x.Is(psType::Boolean) ? psObject::Boolean(!x.AsBoolean()) : psObject::Integer(~BitsOf(x));
}

void Bitshift(psInterpreter& ps) {
  Binary(ps, [](const psObject& a, const psObject& b) {
    // The remainder keeps its sign and lies between -31 and 31, as a C++ shift of 32 bits demands.
    // Negative places shift right and carry the sign along: -8 by -1 gives -4.
    const std::int32_t bits = a.AsInteger(), places = b.AsInteger() % 32;
    return psObject::Integer(places > 0 ? bits << places : bits >> -places);
  });
}

constexpr psOperatorEntry math_operators[] = {
    {"add", Arithmetic<std::plus<>>, psCalculator},
    {"sub", Arithmetic<std::minus<>>, psCalculator},
    {"mul", Arithmetic<std::multiplies<>>, psCalculator},
    {"div", Div, psCalculator},
    {"idiv", IntegerDivision<std::divides<>>, psCalculator},
    {"mod", IntegerDivision<std::modulus<>>, psCalculator},
    {"abs", Abs, psCalculator},
    {"neg", Neg, psCalculator},
    {"ceiling", Rounding<std::ceil>, psCalculator},
    {"floor", Rounding<std::floor>, psCalculator},
    {"round", Rounding<RoundHalfUp>, psCalculator},
    {"truncate", Rounding<std::trunc>, psCalculator},
    {"sqrt", Sqrt, psCalculator},
    {"ln", Ln, psCalculator},
    {"log", Log, psCalculator},
    {"exp", Exp, psCalculator},
    {"sin", Sin, psCalculator},
    {"cos", Cos, psCalculator},
    {"atan", Atan, psCalculator},
    {"max", Extreme<std::greater<>>},
    {"min", Extreme<std::less<>>},
    {"rand", Rand},
    {"srand", Srand, psCalculator},
    {"rrand", Rrand},
    {"eq", Equality<true>, psCalculator},
    {"ne", Equality<false>, psCalculator},
    {"gt", Ordering<std::greater<>>, psCalculator},
    {"ge", Ordering<std::greater_equal<>>, psCalculator},
    {"lt", Ordering<std::less<>>, psCalculator},
    {"le", Ordering<std::less_equal<>>, psCalculator},
    {"and", Logic<std::bit_and<>>, psCalculator},
    {"or", Logic<std::bit_or<>>, psCalculator},
    {"xor", Logic<std::bit_xor<>>, psCalculator},
    {"not", Not, psCalculator},
    {"bitshift", Bitshift, psCalculator},
    {"true", psPushBoolean<true>, psCalculator},
    {"false", psPushBoolean<false>, psCalculator},
};

}  // namespace

psOperatorTable psMathOperators() {
  return math_operators;
}
