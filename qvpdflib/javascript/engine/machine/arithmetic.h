// What operators do to numbers.
#pragma once

#include <cmath>
#include <cstdint>

#include "javascript/engine/machine/opcodes.h"
#include "javascript/engine/values/value.h"

inline double JSRemainder(double left, double right) {
  // Whole numbers are what it is mostly used for, and much quicker.
  constexpr double limit = 9007199254740992.0;
  // Leaves zeros, negative numbers and NaN to fmod, which keeps the sign of the left side: -5 and
  // 3 give -2. A right side of at least 1 rules out a division by zero.
  if (left > 0 && right >= 1 && left < limit && right < limit) {
    const auto dividend = static_cast<std::int64_t>(left);
    const auto divisor = static_cast<std::int64_t>(right);
    // Only whole numbers survive the way there and back. 7 and 3 give 1 here, but 7.5 and 2 go to
    // fmod and give 1.5.
    if (static_cast<double>(dividend) == left && static_cast<double>(divisor) == right) {
      return static_cast<double>(dividend % divisor);
    }
  }
  return std::fmod(left, right);
}

inline double JSCompute(JSOpcode op, double left, double right) {
  // Only the low five bits count, so shifting by 33 shifts by 1.
  const auto shift = [right] { return static_cast<std::uint32_t>(JSValue::Int32(right)) & 31; };
  switch (op) {
    case JSOpcode::Subtract:
      return left - right;
    case JSOpcode::Multiply:
      return left * right;
    case JSOpcode::Divide:
      return left / right;
    case JSOpcode::Modulo:
      return JSRemainder(left, right);
    case JSOpcode::LShift:
      // Shifted without a sign, so that no bit overflows: 1 by 31 gives -2147483648.
      return static_cast<std::int32_t>(static_cast<std::uint32_t>(JSValue::Int32(left)) << shift());
    case JSOpcode::RShift:
      return JSValue::Int32(left) >> shift();
    case JSOpcode::ZeroFillRShift:
      // The result stays unsigned: -1 by 0 gives 4294967295.
      return static_cast<std::uint32_t>(JSValue::Int32(left)) >> shift();
    case JSOpcode::BitAnd:
      return JSValue::Int32(left) & JSValue::Int32(right);
    case JSOpcode::BitOr:
      return JSValue::Int32(left) | JSValue::Int32(right);
    case JSOpcode::BitXor:
      return JSValue::Int32(left) ^ JSValue::Int32(right);
    default:
      // Every opcode not named above adds.
      return left + right;
  }
}
