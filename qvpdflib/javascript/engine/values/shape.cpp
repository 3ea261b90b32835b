/*
 * Assigns slot numbers to names and answers the shape an object has after a change, which the
 * caller must store. A shared shape keeps its properties as they are: Add leads to a successor or
 * to a private copy. An own shape grows in place, while removal and new attributes move its
 * contents to a fresh shape, so that its old address stops matching.
 */
#include "javascript/engine/values/shape.h"

#include <algorithm>

#include "javascript/engine/values/object.h"

JSShape::JSShape(JSHeap& heap, JSObject* prototype, bool shared)
    : heap_(heap), prototype_(prototype), shared_(shared) {}

std::uint32_t JSShape::Find(JSName name) const {
  if (!index_.empty()) return index_[Place(name)];
  for (std::uint32_t slot = 0; slot < properties_.size(); ++slot) {
    if (properties_[slot].name == name) return slot;
  }
  return none;
}

// Answers the place of the name or the free one where it belongs. The size must be a power of two
// for the mask to work, and some place must be free or the loop wouldn't end; Add keeps at least
// half of them free.
std::size_t JSShape::Place(JSName name) const {
  const std::size_t mask = index_.size() - 1;
  std::size_t place = name.Hash() & mask;
  while (index_[place] != none && !(properties_[index_[place]].name == name)) {
    place = (place + 1) & mask;
  }
  return place;
}

// Empties a place and closes the gap for those that were put further on because of it.
void JSShape::Unindex(std::size_t place) {
  const std::size_t mask = index_.size() - 1;
  std::size_t gap = place;
  for (std::size_t next = (gap + 1) & mask; index_[next] != none; next = (next + 1) & mask) {
    const std::size_t home = properties_[index_[next]].name.Hash() & mask;
    // An entry may move back only if that doesn't put it before its home. With the gap at 10 and
    // next at 11, home 10 gives 1 >= 1 and moves; home 11 gives 0 >= 1 and stays.
    if (((next - home) & mask) >= ((next - gap) & mask)) {
      index_[gap] = index_[next];
      gap = next;
    }
  }
  index_[gap] = none;
}

void JSShape::Reindex() {
  constexpr std::size_t worth_an_index = 8;
  index_.clear();
  // Shared and small shapes are searched from slot to slot.
  if (shared_ || properties_.size() < worth_an_index) return;
  // Eight properties get 64 places, which last until the 33rd makes 2 * 33 exceed 64.
  std::size_t size = 4 * worth_an_index;
  while (size < 2 * properties_.size())
    size *= 2;
  // Room to grow before the next time.
  index_.assign(2 * size, none);
  for (std::uint32_t slot = 0; slot < properties_.size(); ++slot) {
    index_[Place(properties_[slot].name)] = slot;
  }
}

JSShape* JSShape::Add(JSName name, unsigned flags) {
  if (shared_) {
    if (JSShape* successor = Successor(name, flags)) return successor;
    return CopyOwn()->Add(name, flags);
  }
  // The address stays the same when an own shape grows, so those who remember a missing name must
  // be told.
  if (absence_remembered_) {
    heap_.ForgetLookups();
    absence_remembered_ = false;
  }
  properties_.push_back({name, flags});
  if (2 * properties_.size() > index_.size()) {
    Reindex();
  } else {
    index_[Place(name)] = Count() - 1;
  }
  return this;
}

JSShape* JSShape::Successor(JSName name, unsigned flags) {
  for (JSShape* successor : successors_) {
    const Property& last = successor->properties_.back();
    if (last.name == name && last.flags == flags) return successor;
  }
  // Null makes Add fall back to an own copy.
  if (Count() >= most_shared_properties || successors_.size() >= most_successors ||
      !heap_.MayShareShape()) {
    return nullptr;
  }
  auto* successor = heap_.Make<JSShape>(prototype_, true);
  successor->properties_.reserve(properties_.size() + 1);
  successor->properties_ = properties_;
  successor->properties_.push_back({name, flags});
  successors_.push_back(successor);
  return successor;
}

JSShape* JSShape::CopyOwn() const {
  auto* copy = heap_.Make<JSShape>(prototype_, false);
  copy->properties_ = properties_;
  copy->Reindex();
  return copy;
}

JSShape* JSShape::TakeOver() {
  // Leaves this shape empty, so it must not be shared. The children go along, and new objects keep
  // getting the same empty shapes.
  auto* heir = heap_.Make<JSShape>(prototype_, false);
  heir->properties_ = std::move(properties_);
  heir->index_ = std::move(index_);
  std::copy(std::begin(empty_children_), std::end(empty_children_), heir->empty_children_);
  return heir;
}

JSShape* JSShape::Remove(std::uint32_t slot) {
  JSShape* heir = TakeOver();
  const Property last = heir->properties_.back();
  if (!heir->index_.empty()) {
    // Comes before the properties move, since Unindex reads their names. If the removed one was
    // the last, its entry must not be written again.
    heir->Unindex(heir->Place(heir->properties_[slot].name));
    if (slot != heir->Count() - 1) heir->index_[heir->Place(last.name)] = slot;
  }
  heir->properties_[slot] = last;
  heir->properties_.pop_back();
  return heir;
}

JSShape* JSShape::SetFlags(std::uint32_t slot, unsigned flags) {
  JSShape* heir = TakeOver();
  heir->properties_[slot].flags = flags;
  return heir;
}

JSShape* JSShape::EmptyChild(JSObject* owner, bool computed) {
  JSShape*& child = empty_children_[computed];
  if (child == nullptr) child = heap_.Make<JSShape>(owner, true);
  return child;
}

void JSShape::Mark(JSMarker& marker) const {
  marker.Mark(prototype_);
  for (const Property& property : properties_)
    marker.Mark(property.name);
  for (const JSShape* successor : successors_)
    marker.Mark(successor);
  for (const JSShape* child : empty_children_)
    marker.Mark(child);
  marker.CountMemory(properties_.capacity() * sizeof(Property) +
                     index_.capacity() * sizeof(std::uint32_t));
}
