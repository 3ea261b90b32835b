// Types, attributes, and conversions between numbers, names and strings.
#include "psinterpreter/execution/scanner.h"
#include "psinterpreter/files/file.h"
#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/operators/tables.h"

namespace {

void Type(psInterpreter& ps) {
  ps.Top() = ps.Name(psTypeName(ps.Top())).Executable();
}

// A string is scanned as program text and its first token takes its place, so (12) serves cvi and
// cvr as the number 12. A string that yields no token is a syntax error. Other objects pass
// through unchanged, which leaves it to the caller's AsInteger or AsNumber to judge what comes
// out.
psObject PopNumberOrItsText(psInterpreter& ps) {
  psObject object = ps.Pop();
  if (!object.Is(psType::String)) return object;
  const std::optional<psObject> token = psNextToken(ps, object);
  if (!token) psThrow(psErrorCode::SyntaxError);
  return *token;
}

void Cvi(psInterpreter& ps) {
  ps.PushInteger(PopNumberOrItsText(ps).AsInteger());
}

void Cvr(psInterpreter& ps) {
  ps.PushReal(PopNumberOrItsText(ps).AsNumber());
}

void Cvn(psInterpreter& ps) {
  const psObject text = ps.Pop();
  const psObject name = ps.Name(text.AsText());
  // The name takes over whether the string was executable.
  ps.Push(text.IsExecutable() ? name.Executable() : name);
}

void Cvs(psInterpreter& ps) {
  ps.Require(2);
  const psObject string = ps.Pop(psType::String);
  ps.Push(psCopyIntoString(string, psObjectToText(ps.Pop())));
}

void Cvrs(psInterpreter& ps) {
  constexpr std::string_view digits = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
  ps.Require(3);
  const psObject string = ps.Pop(psType::String);
  // Made unsigned, a negative radix turns into a huge one (-1 becomes 4294967295), so the upper
  // bound below catches it too.
  const auto radix = static_cast<std::uint32_t>(ps.PopInteger());
  const psObject number = ps.Pop();
  if (!number.IsNumber()) psThrow(psErrorCode::TypeCheck);
  if (radix < 2 || radix > digits.size()) psThrow(psErrorCode::RangeCheck);
  // Base 10 gives the same text as cvs, with sign and fraction. The other bases write the
  // integer's 32 bits as an unsigned number, so -1 in base 16 is FFFFFFFF.
  if (radix == 10) return ps.Push(psCopyIntoString(string, psObjectToText(number)));
  std::string text;
  // Digits come out lowest first and go in at the front: 255 in base 16 leaves 15, then 15 again,
  // giving FF. The test for empty text lets 0 through once, as "0".
  for (auto rest = static_cast<std::uint32_t>(number.AsInteger()); rest > 0 || text.empty();
       rest /= radix)
    text.insert(text.begin(), digits[rest % radix]);
  ps.Push(psCopyIntoString(string, text));
}

void Cvlit(psInterpreter& ps) {
  ps.Top() = ps.Top().Literal();
}

void Cvx(psInterpreter& ps) {
  ps.Top() = ps.Top().Executable();
}

void Xcheck(psInterpreter& ps) {
  ps.PushBoolean(ps.Pop().IsExecutable());
}

// Access is only ever taken away.
template <psAccess access>
void Restrict(psInterpreter& ps) {
  psObject& object = ps.Top();
  const bool is_dict = object.Is(psType::Dict);
  if (!object.Storage() || (is_dict && access == psAccess::ExecuteOnly))
    psThrow(psErrorCode::TypeCheck);
  // This counts on psAccess rising as rights shrink. An object already as strict as asked, or
  // stricter, stays as it is.
  if (object.Access() >= access) return;
  // A dictionary carries its access itself, so everything that refers to it is restricted. For
  // other types only the object on the stack is replaced.
  if (is_dict) return object.AsDict().SetAccess(access);
  object = object.WithAccess(access);
}

void Rcheck(psInterpreter& ps) {
  ps.PushBoolean(ps.Pop().IsReadable());
}

void Wcheck(psInterpreter& ps) {
  const psObject object = ps.Pop();
  if (!object.Storage()) psThrow(psErrorCode::TypeCheck);
  ps.PushBoolean(object.IsWritable() && (!object.Is(psType::File) || object.AsFile().CanWrite()));
}

constexpr psOperatorEntry conversion_operators[] = {
    {"type", Type},
    {"cvi", Cvi, psCalculator},
    {"cvr", Cvr, psCalculator},
    {"cvn", Cvn},
    {"cvs", Cvs},
    {"cvrs", Cvrs},
    {"cvlit", Cvlit},
    {"cvx", Cvx},
    {"xcheck", Xcheck},
    {"readonly", Restrict<psAccess::ReadOnly>},
    {"executeonly", Restrict<psAccess::ExecuteOnly>},
    {"noaccess", Restrict<psAccess::None>},
    {"rcheck", Rcheck},
    {"wcheck", Wcheck},
};

}  // namespace

psOperatorTable psConversionOperators() {
  return conversion_operators;
}
