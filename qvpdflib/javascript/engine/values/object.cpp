/*
 * Finds, stores, deletes and lists the named properties of script objects and turns objects into
 * primitive values. The shape tells which slot a name has and slots_ holds the values, so the two
 * must change in step: slot n of one belongs to slot n of the other. A search asks each object for
 * its ordinary properties, then for its computed ones, and goes on to the prototype. Changes to
 * names or attributes end in ShapeChanged, which makes remembered look-ups start afresh when the
 * object serves as a prototype.
 */
#include "javascript/engine/values/object.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "javascript/engine/names/names.h"
#include "javascript/engine/values/array.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/function.h"
#include "javascript/engine/values/shape.h"

namespace {

// Indexed by the value of JSClass, so the order must follow that enum; the last "Object" stands
// for Host.
constexpr std::string_view class_names[] = {"Object", "Function", "Array",   "Arguments",
                                            "Error",  "Number",   "Boolean", "String",
                                            "Date",   "RegExp",   "Object"};

// Classes whose properties don't all stand in the shape are kept apart from plain objects, so
// that what is remembered for the one is never used for the other.
bool IsPlain(JSClass object_class) {
  // Host passes as plain: whether a host object computes properties shows only when
  // HasComputedProperties runs, and that call gives it a shape of its own.
  return object_class != JSClass::Array && object_class != JSClass::Arguments &&
         object_class != JSClass::Function && object_class != JSClass::RegExp;
}

}  // namespace

JSObject::JSObject(JSHeap& heap) : JSObject(heap, heap.GetObjectPrototype()) {}

// EmptyShape gets the heap as an argument because Heap() reads it from shape_, which isn't set
// yet.
JSObject::JSObject(JSHeap& heap, JSObject* prototype, JSClass object_class)
    : class_(object_class),
      computed_(object_class == JSClass::Array || object_class == JSClass::Arguments),
      shape_(EmptyShape(heap, prototype, object_class)) {}

JSObject::~JSObject() {
  if (slots_ != first_slots_) delete[] slots_;
}

JSShape* JSObject::EmptyShape(JSHeap& heap, JSObject* prototype, JSClass object_class) {
  if (prototype == nullptr) return heap.BareShape();
  if (!prototype->is_prototype_) {
    // Its own shape remembers that of its children and tells when one of its properties goes.
    prototype->OwnShape();
    // From now on ShapeChanged drops remembered look-ups for this object. The own shape had to
    // come first: a shared one would hand its empty children, which point to this prototype, to
    // other objects too.
    prototype->is_prototype_ = true;
  }
  return prototype->shape_->EmptyChild(prototype, !IsPlain(object_class));
}

std::string_view JSObject::ClassName() const {
  return class_names[static_cast<std::size_t>(class_)];
}

JSObject* JSObject::Prototype() const {
  return shape_->Prototype();
}

JSObject* JSObject::NextPrototype() const {
  constexpr std::size_t cost_of_step = 8;
  Heap().CountWork(cost_of_step);
  return Prototype();
}

JSHeap& JSObject::Heap() const {
  return shape_->Heap();
}

// ---- Ordinary properties ----

std::uint32_t JSObject::FindOwn(JSName name) {
  // Late properties are made before the shape is searched, so no search misses one. A name that
  // IsLate doesn't claim leaves them unmade.
  if (late_ && IsLate(name)) CompleteProperties();
  return shape_->Find(name);
}

void JSObject::CompleteProperties() {
  if (!late_) return;
  // Cleared before the call: if MakeLateProperties uses Put, that comes back through FindOwn and
  // would otherwise start over without end.
  late_ = false;
  MakeLateProperties();
}

void JSObject::OwnShape() {
  // The copy keeps names in the same slots, so the values can stay where they are.
  if (shape_->IsShared()) shape_ = shape_->CopyOwn();
}

// Whoever remembers what is found in this prototype has to look again.
void JSObject::ShapeChanged() {
  // An object that is nobody's prototype needs nothing here, since a removed or altered property
  // already shows in its new shape address.
  if (is_prototype_) Heap().ForgetLookups();
}

// Doubles the room, 4 to 8 to 16. The first four slots lie inside the object and must not be
// freed; later arrays belong to it and are.
void JSObject::Grow() {
  const std::uint32_t capacity = 2 * capacity_;
  Heap().CountMemory(capacity * sizeof(JSValue));
  auto* slots = new JSValue[capacity];
  std::copy_n(slots_, capacity_, slots);
  if (slots_ != first_slots_) delete[] slots_;
  slots_ = slots;
  capacity_ = capacity;
}

void JSObject::AddProperty(JSName name, JSValue value, unsigned flags) {
  // The new name gets slot Count(), so the count is read before Add. With 4 properties and a
  // capacity of 4, slot is 4 and Grow makes room for 8 before the shape promises a fifth value.
  // Nothing here looks for a duplicate; Put has searched already.
  const std::uint32_t slot = shape_->Count();
  if (slot == capacity_) Grow();
  shape_ = shape_->Add(name, flags);
  slots_[slot] = value;
  ShapeChanged();
}

JSValue JSObject::Get(JSName name, JSLocalRoots& roots) {
  for (JSObject* object = this; object != nullptr; object = object->NextPrototype()) {
    const std::uint32_t slot = object->FindOwn(name);
    if (slot != JSShape::none) return roots.Protect(object->slots_[slot]);
    JSValue value;
    if (object->computed_ && object->GetComputed(name, value, roots)) return roots.Protect(value);
  }
  return JSValue();
}

JSValue JSObject::Get(std::string_view name, JSLocalRoots& roots) {
  return Get(Heap().Name(name), roots);
}

JSValue JSObject::Get(std::uint32_t index, JSLocalRoots& roots) {
  if (class_ == JSClass::Array) {
    // Reads an element without making a name for its index. A hole falls through to the search by
    // name, which also reaches the prototypes.
    if (const JSValue* element = static_cast<JSArray*>(this)->Find(index)) {
      return roots.Protect(*element);
    }
  }
  return Get(Heap().IndexName(index), roots);
}

bool JSObject::CanPut(JSName name) {
  for (JSObject* object = this; object != nullptr; object = object->NextPrototype()) {
    const std::uint32_t slot = object->FindOwn(name);
    // The nearest object that has the name decides: a writable property hides a read-only one
    // further up the chain.
    if (slot != JSShape::none) return !((*object->shape_)[slot].flags & JSReadOnly);
    const int flags = object->computed_ ? object->ComputedFlags(name) : -1;
    if (flags >= 0) return !(flags & JSReadOnly);
  }
  return true;
}

void JSObject::Put(JSName name, JSValue value, JSLocalRoots& roots, unsigned flags, bool replace) {
  const std::uint32_t slot = FindOwn(name);
  if (slot != JSShape::none) {
    const unsigned old_flags = (*shape_)[slot].flags;
    // A refused store is silent; the caller gets no sign of it.
    if (!replace || (old_flags & JSReadOnly)) return;
    slots_[slot] = value;
    // New flags replace the old ones rather than adding to them. As 0 means "leave them", Put
    // can't clear the attributes of an existing property.
    if (flags != 0 && flags != old_flags) {
      // SetFlags moves the properties out of the shape it is called on, which would empty a shared
      // shape under the other objects that use it.
      OwnShape();
      shape_ = shape_->SetFlags(slot, flags);
      ShapeChanged();
    }
    return;
  }
  if (computed_) {
    if (!replace && ComputedFlags(name) >= 0) return;
    // True ends the store even when the class refused it; false lets the name become an ordinary
    // property.
    if (PutComputed(name, value, roots)) return;
  }
  // The object itself is known to lack the name by now, so the question starts at its prototype.
  if (Prototype() && !Prototype()->CanPut(name)) return;
  AddProperty(name, value, flags);
}

void JSObject::Put(std::string_view name, JSValue value, JSLocalRoots& roots, unsigned flags,
                   bool replace) {
  Put(Heap().Name(name), value, roots, flags, replace);
}

void JSObject::Put(std::uint32_t index, JSValue value, JSLocalRoots& roots) {
  // Takes no short cut to array elements, unlike Get: the index becomes a name and passes the same
  // checks as any other.
  Put(Heap().IndexName(index), value, roots);
}

bool JSObject::HasProperty(JSName name) {
  for (JSObject* object = this; object != nullptr; object = object->NextPrototype()) {
    if (object->HasOwnProperty(name)) return true;
  }
  return false;
}

bool JSObject::HasOwnProperty(JSName name) {
  // Asks for the attributes instead of the value, so that nothing has to be computed just to learn
  // that it exists.
  return FindOwn(name) != JSShape::none || (computed_ && ComputedFlags(name) >= 0);
}

bool JSObject::PropertyIsEnumerable(JSName name) {
  const std::uint32_t slot = FindOwn(name);
  if (slot != JSShape::none) return !((*shape_)[slot].flags & JSDontEnum);
  const int flags = computed_ ? ComputedFlags(name) : -1;
  return flags >= 0 && !(flags & JSDontEnum);
}

bool JSObject::Delete(JSName name) {
  const std::uint32_t slot = FindOwn(name);
  // A missing name counts as deleted, and prototypes aren't touched. For computed properties the
  // class decides.
  if (slot == JSShape::none) return !computed_ || DeleteComputed(name);
  if ((*shape_)[slot].flags & JSDontDelete) return false;
  Remove(slot);
  return true;
}

// The last property moves into the slot.
void JSObject::Remove(std::uint32_t slot) {
  // Needed first because the shape's Remove takes the properties out of the shape it is called on.
  OwnShape();
  shape_ = shape_->Remove(slot);
  // Count() is already one less and so names the old last slot: of four properties with slot 1
  // removed it is 3, and slots_[3] moves to slots_[1]. The value left behind is beyond the count,
  // where Mark doesn't look.
  slots_[slot] = slots_[shape_->Count()];
  ShapeChanged();
}

std::uint32_t JSObject::OrdinaryCount() const {
  // Late properties that haven't been made yet aren't counted.
  return shape_->Count();
}

void JSObject::RemoveOrdinary(const std::function<bool(JSName)>& fits) {
  constexpr std::size_t cost_of_name = 16;
  // Goes from the end because Remove fills the hole with the last property. Of five, when slot 2
  // goes, the one from slot 4 moves there, and it has been tested already. Going upwards would
  // skip it.
  for (std::uint32_t slot = shape_->Count(); slot-- > 0;) {
    Heap().CountWork(cost_of_name);
    if (fits((*shape_)[slot].name)) Remove(slot);
  }
}

bool JSObject::Delete(std::string_view name) {
  return Delete(Heap().Name(name));
}

// ---- Names in the order of for-in ----

namespace {

// Keeps the number beside the name so that sorting doesn't read the text again at each comparison.
struct ListedName {
  JSName name;
  std::optional<std::uint32_t> number;
};

// The number that a name is listed by, as a C program reads it: blanks and a sign may stand
// before it, a text without any digits but these is none, no text at all is 0.
std::optional<std::uint32_t> ListedNumber(JSName name) {
  if (name.IsIndex()) return name.Index();
  std::string_view text = name.Text();
  if (text.empty()) return 0;
  while (!text.empty() && (text[0] == ' ' || (text[0] >= '\t' && text[0] <= '\r'))) {
    text.remove_prefix(1);
  }
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  std::uint32_t value = 0;
  const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
  // Tested before the range, so "99999999999x" is no number while "99999999999" becomes the
  // greatest one. Blanks alone end here too, as no digit follows.
  if (result.ec == std::errc::invalid_argument || result.ptr != text.data() + text.size()) {
    return std::nullopt;
  }
  if (result.ec == std::errc::result_out_of_range) return 0xFFFFFFFF;
  // Wraps around as unsigned: "-1" is listed as 4294967295, behind the small numbers.
  return negative ? 0 - value : value;
}

// Names with equal numbers, such as "7" and "07", come neither before nor after each other, which
// makes them duplicates for GetPropertyNames.
bool ListedBefore(const ListedName& a, const ListedName& b) {
  if (a.number && b.number) return *a.number < *b.number;
  if (a.number || b.number) return a.number.has_value();
  return a.name.Text() < b.name.Text();
}

}  // namespace

std::vector<JSName> JSObject::GetPropertyNames() {
  constexpr std::size_t cost_of_comparison = 4;
  JSHeap& heap = Heap();
  std::vector<JSObject*> chain;
  for (JSObject* object = this; object != nullptr; object = object->NextPrototype()) {
    chain.push_back(object);
  }
  std::vector<JSName> names;
  // Of two names with one number the first counts, and those of the prototypes come first.
  for (auto object = chain.rbegin(); object != chain.rend(); ++object) {
    (*object)->AddOwnNames(names);
  }
  std::vector<ListedName> listed;
  listed.reserve(names.size());
  for (const JSName name : names) {
    heap.CountWork(name.Text().size());
    listed.push_back({name, ListedNumber(name)});
  }
  // Has to be stable: among names that count as equal, the one from the furthest prototype must
  // stay in front, since the first is kept.
  std::stable_sort(listed.begin(), listed.end(), [&heap](const ListedName& a, const ListedName& b) {
    heap.CountWork(cost_of_comparison);
    if (!a.number && !b.number)
      heap.CountRead(std::min(a.name.Text().size(), b.name.Text().size()));
    return ListedBefore(a, b);
  });
  names.clear();
  const ListedName* last = nullptr;
  for (const ListedName& name : listed) {
    heap.CountRead(name.name.Text().size());
    // After sorting, equal names stand side by side, so comparing with the one before finds every
    // duplicate. If the prototype lists "7" and the object "07", just "7" is returned.
    if (last == nullptr || ListedBefore(*last, name)) names.push_back(name.name);
    last = &name;
  }
  return names;
}

void JSObject::AddOwnNames(std::vector<JSName>& names) {
  // A listing needs the late properties as well, whatever their names.
  CompleteProperties();
  for (std::uint32_t slot = 0; slot < shape_->Count(); ++slot) {
    const JSShape::Property& property = (*shape_)[slot];
    if (!(property.flags & JSDontEnum)) names.push_back(property.name);
  }
  if (computed_) AddComputedNames(names);
}

// ---- Computed properties: none ----

bool JSObject::GetComputed(JSName, JSValue&, JSLocalRoots&) {
  return false;
}

bool JSObject::PutComputed(JSName, JSValue, JSLocalRoots&) {
  return false;
}

int JSObject::ComputedFlags(JSName) {
  // Not 0, which is a valid answer: a property without attributes.
  return -1;
}

bool JSObject::DeleteComputed(JSName) {
  return true;
}

void JSObject::AddComputedNames(std::vector<JSName>&) {}

void JSObject::HasComputedProperties() {
  computed_ = true;
  // The constructor gave the object a shape that plain objects may share. Look-ups remembered for
  // those would pass over the computed properties.
  OwnShape();
}

// ---- Calls and conversion ----

JSValue JSObject::Call(JSEnvironment&, JSArguments, JSLocalRoots& roots) {
  JSThrowError(JSErrorKind::TypeError, "object is not callable", roots);
}

JSValue JSObject::Construct(JSEnvironment&, JSArguments, JSLocalRoots& roots) {
  JSThrowError(JSErrorKind::TypeError, "object is not a constructor", roots);
}

JSValue JSObject::DefaultValue(JSHint hint, JSLocalRoots& roots) {
  // Without a wish, dates prefer to be text and everything else a number.
  const bool text_first =
      hint == JSHint::String || (hint == JSHint::None && class_ == JSClass::Date);
  const JSNames& names = Heap().Names();
  const JSName methods[2] = {text_first ? names.toString : names.valueOf,
                             text_first ? names.valueOf : names.toString};
  for (const JSName name : methods) {
    const JSValue method = Get(name, roots);
    // A method that is missing or primitive is passed over, but an object that can't be called
    // throws from Call instead of giving the other method a turn.
    if (!method.IsObject()) continue;
    JSEnvironment environment(Heap(), JSValue(this));
    const JSValue value = method.AsObject()->Call(environment, JSArguments(), roots);
    // An object as result is dropped and the second method tried. A date without a hint thus asks
    // toString, then valueOf.
    if (!value.IsObject()) return roots.Protect(value);
  }
  JSThrowError(JSErrorKind::TypeError, "Cannot convert object to primitive type", roots);
}

void JSObject::Mark(JSMarker& marker) const {
  marker.Mark(shape_);
  // Slots from the count on hold no live values. The prototype isn't marked here because the shape
  // marks it.
  const std::uint32_t count = shape_->Count();
  for (std::uint32_t slot = 0; slot < count; ++slot)
    marker.Mark(slots_[slot]);
  if (slots_ != first_slots_) marker.CountMemory(capacity_ * sizeof(JSValue));
}

JSObject* JSLocalRoots::NewObject() {
  return Make<JSObject>();
}
