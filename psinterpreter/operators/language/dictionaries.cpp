// Dictionaries and their stack.
#include "psinterpreter/operators/tables.h"

namespace {

void Dict(psInterpreter& ps) {
  ps.MakeRoom(0);
  ps.Push(ps.Memory().NewDict(ps.PopInteger()));
}

// Of two pairs with the same key the first one counts.
void CloseDict(psInterpreter& ps) {
  // The span looks at the pairs where they lie on the stack, keys at even places and values at odd
  // ones. They stay there until the dictionary is complete, so an error on the way leaves the
  // operands in place.
  const std::span<const psObject> pairs = ps.Operands(ps.CountToMark());
  if (pairs.size() % 2 != 0) psThrow(psErrorCode::RangeCheck);
  psDict& dictionary = ps.Memory().NewDict();
  for (std::size_t i = 0; i < pairs.size(); i += 2) {
    // For << /a 1 /a 2 >> the second pair finds /a present and is passed over, so /a stays 1.
    if (!dictionary.Find(pairs[i])) dictionary.Put(pairs[i], pairs[i + 1]);
  }
  // The one more is the mark below the pairs: two pairs take five objects off.
  ps.Drop(pairs.size() + 1);
  ps.Push(dictionary);
}

void MaxLength(psInterpreter& ps) {
  ps.PushInteger(ps.PopDict().Capacity());
}

void Begin(psInterpreter& ps) {
  ps.Begin(ps.PopDict());
}

void End(psInterpreter& ps) {
  ps.End();
}

void ClearDictStack(psInterpreter& ps) {
  ps.EndAllAbove(0);
}

// The pair is only looked at until Put has succeeded, so a refusal leaves key and value on the
// stack. Def and Store differ only in the dictionary they pass.
void DefineIn(psInterpreter& ps, psDict& dictionary) {
  const std::span<const psObject> pair = ps.Operands(2);
  if (dictionary.Access() != psAccess::Unlimited) psThrow(psErrorCode::InvalidAccess);
  dictionary.Put(pair[0], pair[1]);
  ps.Drop(2);
}

void Def(psInterpreter& ps) {
  DefineIn(ps, ps.CurrentDict());
}

void Store(psInterpreter& ps) {
  // The key lies below the value. It is read in place because DefineIn still needs both.
  psDict* owner = ps.Where(ps.Top(1));
  // A weak operator counts as not defined: storing under its name makes an entry in the current
  // dictionary instead of aiming at systemdict.
  if (owner == ps.Dicts().systemdict && psIsWeakOperator(*owner->Find(ps.Top(1)))) owner = nullptr;
  DefineIn(ps, owner ? *owner : ps.CurrentDict());
}

void Load(psInterpreter& ps) {
  const psObject key = ps.Pop();
  const psObject* value = nullptr;
  // Names have a lookup of their own; a key of another type is searched for dictionary by
  // dictionary, and then once more in the one that holds it.
  if (key.Is(psType::Name)) {
    value = ps.Lookup(key.AsName());
  } else if (const psDict* owner = ps.Where(key)) {
    value = owner->Find(key);
  }
  if (!value) psThrow(psErrorCode::Undefined);
  ps.Push(*value);
}

void Undef(psInterpreter& ps) {
  const psObject key = ps.Pop();
  // The key is on top, so it has to come off before the dictionary, which must be writable.
  psWritable(ps.Pop()).AsDict().Remove(key);
}

void Known(psInterpreter& ps) {
  const psObject key = ps.Pop();
  ps.PushBoolean(ps.PopDict().Find(key) != nullptr);
}

void Where(psInterpreter& ps) {
  psDict* owner = ps.Where(ps.Pop());
  // A found key gives its dictionary with true above it; otherwise false stands alone.
  if (owner) ps.Push(*owner);
  ps.PushBoolean(owner != nullptr);
}

void CurrentDict(psInterpreter& ps) {
  ps.Push(ps.CurrentDict());
}

void CountDictStack(psInterpreter& ps) {
  ps.PushInteger(std::ssize(ps.DictStack()));
}

void DictStack(psInterpreter& ps) {
  // The array to fill is the operand, and what goes back is the result of the copy.
  ps.Push(psCopyIntoArray(ps.Pop(), psDictionaryStack(ps)));
}

void InternalDict(psInterpreter& ps) {
  constexpr std::int32_t published_key = 1183615869;
  if (ps.PopInteger() != published_key) psThrow(psErrorCode::InvalidAccess);
  ps.Push(*ps.Dicts().internaldict);
}

void SharedDict(psInterpreter& ps) {
  ps.Push(*ps.Dicts().globaldict);
}

constexpr psOperatorEntry dictionary_operators[] = {
    {"dict", Dict},
    {"<<", psPushMark},
    {">>", CloseDict},
    {"maxlength", MaxLength},
    {"begin", Begin},
    {"end", End},
    {"cleardictstack", ClearDictStack},
    {"def", Def},
    {"store", Store},
    {"load", Load},
    {"undef", Undef},
    {"known", Known},
    {"where", Where},
    {"currentdict", CurrentDict},
    {"countdictstack", CountDictStack},
    {"dictstack", DictStack},
    {"internaldict", InternalDict},
    {"shareddict", SharedDict},
};

}  // namespace

psOperatorTable psDictionaryOperators() {
  return dictionary_operators;
}

std::vector<psObject> psDictionaryStack(psInterpreter& ps) {
  std::vector<psObject> objects;
  // The objects refer to the dictionaries on the stack themselves, so a change made through one
  // shows at once. The order is that of ps.DictStack().
  for (psDict* dictionary : ps.DictStack())
    objects.push_back(psObject::Dict(dictionary));
  return objects;
}
