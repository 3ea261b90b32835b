// What objects with the same properties have in common: which name stands in which slot, with
// which attributes, and the prototype. Objects that grow alike share their shapes, so a look-up
// that succeeded once can be repeated by comparing one address.
//
// Objects with many properties, with properties taken away or changed in their attributes, and
// prototypes have a shape of their own, found by hashing.
#pragma once

#include <cstdint>
#include <vector>

#include "javascript/engine/values/string.h"

class JSShape final : public JSCell {
 public:
  struct Property {
    JSName name;
    unsigned flags;
  };
  static constexpr std::uint32_t none = 0xFFFFFFFF;

  JSShape(JSHeap& heap, JSObject* prototype, bool shared);

  JSHeap& Heap() const { return heap_; }
  JSObject* Prototype() const { return prototype_; }
  bool IsShared() const { return shared_; }

  std::uint32_t Count() const { return static_cast<std::uint32_t>(properties_.size()); }
  const Property& operator[](std::uint32_t slot) const { return properties_[slot]; }
  // The slot of a name, or none.
  std::uint32_t Find(JSName name) const;

  // The shape of an object of this shape with one more property, in slot Count(). A shared shape
  // answers another one, an own shape itself.
  JSShape* Add(JSName name, unsigned flags);

  // ---- For shapes that belong to one object ----
  // Each change that could mislead somebody who remembers this shape answers a new one, which
  // takes the properties over.
  JSShape* CopyOwn() const;
  JSShape* Remove(std::uint32_t slot);  // the last property moves into the slot
  JSShape* SetFlags(std::uint32_t slot, unsigned flags);

  // Somebody remembers that names are missing here and found in a prototype.
  void RememberAbsence() { absence_remembered_ = true; }

  // The shape of objects without properties that have the owner of this (own) shape as their
  // prototype. Objects that compute some of their properties are kept apart.
  JSShape* EmptyChild(JSObject* owner, bool computed);

 protected:
  void Mark(JSMarker& marker) const override;

 private:
  static constexpr std::uint32_t most_shared_properties = 32;
  static constexpr std::size_t most_successors = 64;

  JSShape* Successor(JSName name, unsigned flags);
  JSShape* TakeOver();
  void Reindex();
  // Where the name's slot number stands in the index, or belongs.
  std::size_t Place(JSName name) const;
  void Unindex(std::size_t place);

  JSHeap& heap_;
  JSObject* prototype_;
  std::vector<Property> properties_;
  std::vector<JSShape*> successors_;  // shared: with one property more
  std::vector<std::uint32_t> index_;  // own: slots by hash, with open addressing
  JSShape* empty_children_[2] = {};
  bool shared_;
  bool absence_remembered_ = false;
};
