/*
 * Makes the scopes of running code and finds variables in them by name. Find goes outwards from
 * the innermost scope, trying the slots first, then the scope's object, and at the end the global
 * scope object. Put expects a scope that Find or Declare gave for the same name.
 */
#include "javascript/engine/machine/scope.h"

#include <algorithm>
#include <new>

#include "javascript/engine/machine/code.h"

JSScope* JSScope::Make(JSHeap& heap, const JSCode* code, const JSScopeLayout& layout,
                       JSScope* outer, JSObject* object) {
  // The class itself has room for one value: three variables need two more. The maximum keeps zero
  // variables from wrapping around below zero.
  const std::size_t more = std::max<std::size_t>(layout.variables.size(), 1) - 1;
  void* place = heap.Allocate(sizeof(JSScope) + more * sizeof(JSValue));
  return new (place) JSScope(code, layout, outer, object);
}

JSScope::JSScope(const JSCode* code, const JSScopeLayout& layout, JSScope* outer, JSObject* object)
    : code_(code), layout_(layout), outer_(outer), object_(object) {
  std::uninitialized_fill_n(values_, std::max<std::size_t>(layout.variables.size(), 1), JSValue());
}

JSScope::Place JSScope::Find(JSScope* innermost, JSName name, JSHeap& heap) {
  for (JSScope* scope = innermost; scope != nullptr; scope = scope->outer_) {
    heap.CountWork(scope->layout_.variables.size() + 1);
    if (JSValue* value = scope->FindVariable(name)) return {value, nullptr, scope};
    if (scope->object_ && scope->object_->HasProperty(name)) {
      return {nullptr, scope->object_, scope, scope->layout_.kind == JSScopeLayout::With};
    }
  }
  JSObject* global = heap.GetGlobalScopeObject();
  return {nullptr, global->HasProperty(name) ? global : nullptr, nullptr};
}

void JSScope::Put(JSName name, JSValue value, JSLocalRoots& roots) {
  JSValue* variable = FindVariable(name);
  if (variable == nullptr) {
    // Without such a variable there must be an object; it isn't tested for null.
    object_->Put(name, value, roots);
  } else if (!layout_.variables[static_cast<std::size_t>(variable - values_)].read_only) {
    *variable = value;
  }
}

JSScope::Place JSScope::Declare(JSScope* innermost, JSName name, JSLocalRoots& roots) {
  JSScope* scope = innermost;
  // Catch and `with` scopes are passed over, since a declaration belongs to the whole function.
  while (scope != nullptr && scope->layout_.kind != JSScopeLayout::Function)
    scope = scope->outer_;
  if (scope == nullptr) return {};
  if (JSValue* value = scope->FindVariable(name)) return {value, nullptr, scope};
  // Made without a prototype, so that Find doesn't come upon inherited names such as toString in
  // it.
  if (scope->object_ == nullptr) scope->object_ = roots.Make<JSObject>(nullptr);
  scope->object_->Put(name, JSValue(), roots, 0, false);
  return {nullptr, scope->object_, scope};
}

JSValue* JSScope::FindVariable(JSName name) {
  const auto& variables = layout_.variables;
  for (std::size_t slot = 0; slot < variables.size(); ++slot) {
    if (variables[slot].name == name) return &values_[slot];
  }
  return nullptr;
}

void JSScope::Mark(JSMarker& marker) const {
  marker.Mark(code_);
  marker.Mark(outer_);
  marker.Mark(object_);
  for (std::size_t slot = 0; slot < layout_.variables.size(); ++slot)
    marker.Mark(values_[slot]);
}
