// `bind`, what the interpreter says about itself, and the names of what it hasn't got: an
// interactive executive, and the contexts and view clips of display systems.
#include <unordered_set>

#include "platform/system/clock.h"
#include "psinterpreter/operators/tables.h"

namespace {

// A procedure inside becomes read-only once it is bound, which ends every circle; packed ones are
// read-only from the start, and are remembered instead.
void Bind(psInterpreter& ps) {
  if (!ps.Top().Is(psType::Array)) psThrow(psErrorCode::TypeCheck);
  const auto can_change = [](const psObject& array) {
    // Packed arrays are let in although they are read-only, since names inside them are replaced
    // too.
    return array.IsWritable() || array.IsPacked();
  };
  // Procedures still to be visited wait in a list of their own, so deep nesting costs no C++
  // stack.
  std::vector<psObject> waiting;
  if (can_change(ps.Top())) waiting.push_back(ps.Top());
  // Holds the places of packed elements already met. Their access looks the same before and after
  // binding, so it can't tell whether they are done.
  std::unordered_set<const psObject*> seen;
  for (unsigned count = 1; !waiting.empty(); ++count) {
    const psObject procedure = waiting.back();
    waiting.pop_back();
    for (std::uint32_t i = 0; i < procedure.Length(); ++i) {
      const psObject element = procedure.AsArray()[i];
      if (element.IsProcedure() && can_change(element)) {
        // Only the stored element becomes read-only. The copy that goes on the waiting list keeps
        // its old access, which lets its own elements be replaced when its turn comes.
        procedure.Set(i, element.WithAccess(psAccess::ReadOnly));
        if (!element.IsPacked() || seen.insert(&procedure.AsArray()[i]).second)
          waiting.push_back(element);
      } else if (element.Is(psType::Name) && element.IsExecutable()) {
        // A name is replaced only if it stands for an executable operator right now. In {add x},
        // with x a procedure or undefined, add becomes the operator and x is still looked up when
        // the procedure runs. Weak operators stay names too, so a program may define them later.
        const psObject* value = ps.Lookup(element.AsName());
        if (value && value->Is(psType::Operator) && value->IsExecutable() &&
            !psIsWeakOperator(*value)) {
          procedure.Set(i, *value);
        }
      }
    }
    // Counted by procedures: the time is checked after every 64th.
    if (count % 64 == 0) ps.CheckTime();
  }
}

void Null(psInterpreter& ps) {
  ps.Push(psObject());
}

void Version(psInterpreter& ps) {
  // A new string for every call, so a program that writes into its copy doesn't change the next
  // answer.
  ps.Push(ps.Memory().NewString("3010"));
}

// Programs that find this operator ask it whether the device has colours.
void DeviceInfo(psInterpreter& ps) {
  psDict& information = ps.Memory().NewDict();
  for (const std::string_view key : {"Colors", "processcolors"})
    information.Put(key, psObject::Integer(25));
  ps.Push(information);
}

void RealTime(psInterpreter& ps) {
  // The mask keeps the low 31 bits: the result is never negative and starts again from 0 after
  // 2147483647.
  ps.PushInteger(qvTicks() & INT32_MAX);
}

void UserTime(psInterpreter& ps) {
  // Counted from registers.created, so it differs from realtime in where it starts.
  ps.PushInteger(qvTicks() - ps.registers.created);
}

// The weak entries are names that programs like to use for themselves: bind leaves them alone and
// store doesn't take them for existing definitions. Calling one of the unimplemented ones still
// ends in an error.
constexpr psOperatorEntry miscellaneous_operators[] = {
    {"bind", Bind, psCalculator},
    {"null", Null},
    {"product", psPushProduct},
    {"version", Version},
    {"revision", psPushIntegers<5>},
    {"serialnumber", psPushIntegers<0>},
    {"realtime", RealTime},
    {"usertime", UserTime},
    {"echo", psOperatorNotImplemented, psWeak},
    {"executive", psOperatorNotImplemented, psWeak},
    {"prompt", psOperatorNotImplemented, psWeak},
    {"condition", psOperatorNotImplemented, psWeak},
    {"currentcontext", psOperatorNotImplemented, psWeak},
    {"currenthalftonephase", psOperatorNotImplemented, psWeak},
    {"defineusername", psOperatorNotImplemented, psWeak},
    {"detach", psOperatorNotImplemented, psWeak},
    {"deviceinfo", DeviceInfo, psWeak},
    {"eoviewclip", psOperatorNotImplemented, psWeak},
    {"fork", psOperatorNotImplemented, psWeak},
    {"initviewclip", psOperatorNotImplemented, psWeak},
    {"join", psOperatorNotImplemented, psWeak},
    {"lock", psOperatorNotImplemented, psWeak},
    {"monitor", psOperatorNotImplemented, psWeak},
    {"notify", psOperatorNotImplemented, psWeak},
    {"rectviewclip", psOperatorNotImplemented, psWeak},
    {"sethalftonephase", psOperatorNotImplemented, psWeak},
    {"viewclip", psOperatorNotImplemented, psWeak},
    {"viewclippath", psOperatorNotImplemented, psWeak},
    {"wait", psOperatorNotImplemented, psWeak},
    {"wtranslation", psOperatorNotImplemented, psWeak},
    {"yield", psOperatorNotImplemented, psWeak},
};

}  // namespace

psOperatorTable psMiscellaneousOperators() {
  return miscellaneous_operators;
}

void psPushProduct(psInterpreter& ps) {
  ps.Push(ps.Memory().NewString("Folvane PostScript interpreter 3010"));
}
