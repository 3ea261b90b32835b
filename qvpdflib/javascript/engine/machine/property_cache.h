// What one place in a script's code remembers about the property it reads or writes: for objects
// of the same shape the look-up is done with a comparison. The collector empties all caches.
#pragma once

#include "javascript/engine/values/object.h"
#include "javascript/engine/values/shape.h"

struct JSPropertyCache {
  explicit JSPropertyCache(JSName property) : name(property) {}

  // The value when it is remembered where it stands, else null.
  const JSValue* Find(const JSObject* object, const JSHeap& heap) const {
    if (object->shape_ != shape) return nullptr;
    if (holder == nullptr) return &object->slots_[slot];
    return age == heap.LookupAge() ? &holder->slots_[slot] : nullptr;
  }
  // Looks the property up and remembers the place. False when no object has it.
  bool Get(JSObject* object, JSValue& value, JSLocalRoots& roots);

  // Stores the value when it is remembered where it belongs.
  bool Store(JSObject* object, JSValue value, const JSHeap& heap) const {
    if (object->shape_ != shape) return false;
    if (successor != nullptr) {
      if (age != heap.LookupAge() || slot >= object->capacity_) return false;
      object->shape_ = successor;
    }
    object->slots_[slot] = value;
    return true;
  }
  void Put(JSObject* object, JSValue value, JSLocalRoots& roots);

  void Forget() const { shape = nullptr; }
  bool MayCompute(JSObject* object) const;

  JSName name;
  mutable JSShape* shape = nullptr;  // of the objects this holds for
  JSObject* holder = nullptr;        // the prototype that has the property; null: the object itself
  JSShape* successor = nullptr;      // of an object that gets the property by a store
  std::uint32_t slot = 0;
  std::uint32_t age = 0;  // JSHeap::LookupAge
};
