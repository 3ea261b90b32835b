/*
 * Fills the cache after a look-up or store done the long way, so that Find and Store can repeat it
 * by comparing shapes. Get walks the prototypes; Put compares the object's shape before and after
 * to tell replacing from adding.
 */
#include "javascript/engine/machine/property_cache.h"

#include "javascript/engine/names/names.h"

// May this object answer the name one day with a value that doesn't stand in a slot?
bool JSPropertyCache::MayCompute(JSObject* object) const {
  if (!object->computed_) return false;
  const bool has_elements =
      object->class_ == JSClass::Array || object->class_ == JSClass::Arguments;
  if (has_elements) return name.IsIndex() || name == object->Heap().Names().length;
  return object->ComputedFlags(name) >= 0;
}

bool JSPropertyCache::Get(JSObject* object, JSValue& value, JSLocalRoots& roots) {
  JSHeap& heap = roots.Heap();
  bool certain = true;
  for (JSObject* place = object; place != nullptr; place = place->NextPrototype()) {
    const std::uint32_t found = place->FindOwn(name);
    if (found != JSShape::none) {
      value = place->slots_[found];
      if (!certain) return true;
      shape = object->shape_;
      holder = place == object ? nullptr : place;
      slot = found;
      age = heap.LookupAge();
      if (holder && !shape->IsShared()) shape->RememberAbsence();
      return true;
    }
    if (place->computed_ && place->GetComputed(name, value, roots)) return true;
    // An object passed on the way may compute the name later and hide the slot found behind it, so
    // that slot is used but not remembered.
    if (MayCompute(place)) certain = false;
  }
  return false;
}

void JSPropertyCache::Put(JSObject* object, JSValue value, JSLocalRoots& roots) {
  JSShape* before = object->shape_;
  object->Put(name, value, roots);
  JSShape* after = object->shape_;
  // Remember replacing a value, and adding a property to an object that grows like others.
  const bool added = after != before;
  const std::uint32_t found = after->Find(name);
  // Store checks no flags, so a read-only property must not be remembered.
  if (found == JSShape::none || ((*after)[found].flags & JSReadOnly)) return;
  // The new property must come last: if the shape had two, it takes slot 2.
  if (added && (!after->IsShared() || found != before->Count())) return;
  shape = before;
  successor = added ? after : nullptr;
  slot = found;
  age = roots.Heap().LookupAge();
}
