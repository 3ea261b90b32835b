// The operators that rearrange the operand stack.
#include <algorithm>

#include "psinterpreter/operators/tables.h"

namespace {

// The span is the stack itself, so the two change places without a pop or a push.
void Exch(psInterpreter& ps) {
  const std::span<psObject> pair = ps.Operands(2);
  std::swap(pair[0], pair[1]);
}

void Dup(psInterpreter& ps) {
  ps.Push(ps.Top());
}

void Index(psInterpreter& ps) {
  // Counted once the number itself is gone: 0 copies the topmost object.
  const std::int32_t depth = ps.PopInteger();
  if (depth < 0) psThrow(psErrorCode::RangeCheck);
  ps.Push(ps.Top(static_cast<std::size_t>(depth)));
}

void Roll(psInterpreter& ps) {
  ps.Require(2);
  std::int32_t places = ps.PopInteger();
  const std::int32_t count = ps.PopInteger();
  // Both numbers are off the stack by now, so they don't count among the objects to roll.
  if (count < 0 || std::cmp_greater(count, ps.Count())) psThrow(psErrorCode::RangeCheck);
  if (count == 0) return;
  // Full turns are dropped and the sign stays: of 3 objects, 4 places become 1 and -4 become -1.
  // The iterators below would otherwise leave the span.
  if (places <= -count || places >= count) places %= count;
  const std::span<psObject> rolled = ps.Operands(static_cast<std::size_t>(count));
  // With a b c, one place brings c to the front, for c a b; minus one begins at b, for b c a.
  std::ranges::rotate(rolled, places > 0 ? rolled.end() - places : rolled.begin() - places);
}

void Clear(psInterpreter& ps) {
  ps.Drop(ps.Count());
}

// The number is taken before it is pushed, so it doesn't count itself.
void Count(psInterpreter& ps) {
  ps.PushInteger(static_cast<std::int64_t>(ps.Count()));
}

void CountToMark(psInterpreter& ps) {
  ps.PushInteger(static_cast<std::int64_t>(ps.CountToMark()));
}

constexpr psOperatorEntry stack_operators[] = {
    {"pop", psDropOperands<1>, psCalculator},
    {"exch", Exch, psCalculator},
    {"dup", Dup, psCalculator},
    {"index", Index, psCalculator},
    {"roll", Roll, psCalculator},
    {"clear", Clear, psCalculator},
    {"count", Count},
    {"count1", Count, psWeak},
    {"mark", psPushMark},
    {"cleartomark", psClearToMark},
    {"counttomark", CountToMark},
};

}  // namespace

psOperatorTable psStackOperators() {
  return stack_operators;
}
