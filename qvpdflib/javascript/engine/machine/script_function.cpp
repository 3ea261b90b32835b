/*
 * Ties script functions to the interpreter and implements their `arguments` object. Call and
 * Construct only pass on to the interpreter. The arguments object keeps copies of the values, and
 * after Share its first indexes lead to variables in the scope instead; reading, writing and
 * listing all go through Find, which decides between the two.
 */
#include "javascript/engine/machine/script_function.h"

#include <algorithm>

#include "javascript/engine/machine/code.h"
#include "javascript/engine/machine/interpreter.h"
#include "javascript/engine/names/names.h"

JSStandardFunction::JSStandardFunction(JSHeap& heap, JSCode* code, JSScope* scope)
    : JSFunction(heap, code->parameters, code), scope_(scope) {}

JSValue JSStandardFunction::Call(JSEnvironment& environment, JSArguments arguments,
                                 JSLocalRoots& roots) {
  return environment.Heap().Interpreter().Call(this, environment.ThisValue(), arguments, roots);
}

JSValue JSStandardFunction::Construct(JSEnvironment& environment, JSArguments arguments,
                                      JSLocalRoots& roots) {
  return environment.Heap().Interpreter().Construct(this, arguments, roots);
}

void JSStandardFunction::Mark(JSMarker& marker) const {
  JSFunction::Mark(marker);
  marker.Mark(scope_);
}

// ---- The arguments object ----

JSArgumentsObject::JSArgumentsObject(JSHeap& heap, JSFunction* callee,
                                     std::span<const JSValue> values)
    : JSObject(heap, heap.GetObjectPrototype(), JSClass::Arguments),
      values_(values.begin(), values.end()) {
  heap.CountMemory(values.size() * sizeof(JSValue));
  AddProperty(heap.Names().callee, callee, JSDontEnum);
  // An ordinary property, set once: deleting an argument doesn't change it.
  AddProperty(heap.Names().length, values.size(), JSDontEnum);
}

void JSArgumentsObject::Share(JSScope* scope, const std::vector<std::uint32_t>& slots) {
  scope_ = scope;
  // Only arguments that were really passed are shared. With two slots listed and one argument
  // given, index 1 stays absent.
  const std::size_t count = std::min(slots.size(), values_.size());
  shared_.assign(slots.begin(), slots.begin() + static_cast<std::ptrdiff_t>(count));
}

JSValue* JSArgumentsObject::Find(std::uint32_t index) {
  // The shared variable goes before the copy, which may be out of date once the function has
  // changed its parameter.
  if (index < shared_.size() && shared_[index] != not_shared) return &(*scope_)[shared_[index]];
  return index < values_.size() && !values_[index].IsHole() ? &values_[index] : nullptr;
}

JSValue* JSArgumentsObject::Find(JSName name) {
  return name.IsIndex() ? Find(name.Index()) : nullptr;
}

bool JSArgumentsObject::GetComputed(JSName name, JSValue& value, JSLocalRoots&) {
  const JSValue* place = Find(name);
  if (place) value = *place;
  return place != nullptr;
}

bool JSArgumentsObject::PutComputed(JSName name, JSValue value, JSLocalRoots&) {
  JSValue* place = Find(name);
  if (place) *place = value;
  return place != nullptr;
}

int JSArgumentsObject::ComputedFlags(JSName name) {
  // No flags at all for an argument that exists; -1 means there is none.
  return Find(name) ? 0 : -1;
}

bool JSArgumentsObject::DeleteComputed(JSName name) {
  if (!name.IsIndex()) return true;
  // Both steps are needed: with the sharing cut alone, Find would fall back to the old copy and
  // the argument would reappear.
  if (name.Index() < shared_.size()) shared_[name.Index()] = not_shared;
  if (name.Index() < values_.size()) values_[name.Index()] = JSValue::Hole();
  return true;
}

void JSArgumentsObject::AddComputedNames(std::vector<JSName>& names) {
  // Going through values_ is enough, because Share never makes shared_ longer.
  for (std::uint32_t index = 0; index < values_.size(); ++index) {
    if (Find(index)) names.push_back(Heap().IndexName(index));
  }
}

void JSArgumentsObject::Mark(JSMarker& marker) const {
  JSObject::Mark(marker);
  for (const JSValue value : values_)
    marker.Mark(value);
  marker.Mark(scope_);
  marker.CountMemory(values_.capacity() * sizeof(JSValue));
}
