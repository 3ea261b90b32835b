// The base of every script object: named properties with attributes, and a prototype where
// names are looked for that the object itself lacks.
//
// Properties are ordinary unless a class computes some of them: a host object that answers
// "numPages" from its document overrides the Computed functions and leaves everything else
// (prototypes, attributes, enumeration) to this class.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "javascript/engine/memory/heap.h"
#include "javascript/engine/values/string.h"

class JSArguments;
class JSEnvironment;
class JSShape;
struct JSPropertyCache;

// Attributes of a property; they add up.
enum JSPropertyFlags : unsigned { JSReadOnly = 1, JSDontEnum = 2, JSDontDelete = 4 };

// What kind of object it is, for the engine's own classes; every host class is Host.
enum class JSClass : std::uint8_t {
  Object,
  Function,
  Array,
  Arguments,
  Error,
  Number,
  Boolean,
  String,
  Date,
  RegExp,
  Host,
};

class JSObject : public JSCell {
 public:
  // With the heap's Object prototype.
  explicit JSObject(JSHeap& heap);
  // The prototype may be null.
  JSObject(JSHeap& heap, JSObject* prototype, JSClass object_class = JSClass::Object);
  ~JSObject() override;

  JSClass Class() const { return class_; }
  // What Object.prototype.toString shows: "Object", "Array", "Doc".
  virtual std::string_view ClassName() const;
  bool IsFunction() const { return class_ == JSClass::Function; }
  JSObject* Prototype() const;
  // The same as one step of a search, which counts: a script can make chains of any length.
  JSObject* NextPrototype() const;

  // ---- Properties ----
  // The value, looked for along the prototypes; undefined where no object has the name.
  JSValue Get(JSName name, JSLocalRoots& roots);
  JSValue Get(std::string_view name, JSLocalRoots& roots);
  JSValue Get(std::uint32_t index, JSLocalRoots& roots);

  // Does nothing where the property is read-only, here or in a prototype, and for an existing
  // one when replace is false. Flags of 0 leave those of an existing property as they are.
  void Put(JSName name, JSValue value, JSLocalRoots& roots, unsigned flags = 0,
           bool replace = true);
  void Put(std::string_view name, JSValue value, JSLocalRoots& roots, unsigned flags = 0,
           bool replace = true);
  void Put(std::uint32_t index, JSValue value, JSLocalRoots& roots);

  bool CanPut(JSName name);
  bool HasProperty(JSName name);
  bool HasOwnProperty(JSName name);
  bool PropertyIsEnumerable(JSName name);
  // False when the property is there and stays.
  bool Delete(JSName name);
  bool Delete(std::string_view name);
  // The names that for-in visits, those of the prototypes included: numbers first, by value,
  // then the others in the order of their bytes.
  std::vector<JSName> GetPropertyNames();

  // ---- Calls ----
  // Throw a TypeError here; functions override them. The environment is the caller's, with the
  // receiver as `this` (function.h).
  virtual JSValue Call(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots);
  virtual JSValue Construct(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots);

  // The primitive value that stands for the object: by valueOf, then toString, or the other way
  // round for the hint String.
  JSValue DefaultValue(JSHint hint, JSLocalRoots& roots);

 protected:
  // ---- Computed properties, for classes that have some ----
  // A class that overrides these calls HasComputedProperties() in its constructor. They are
  // asked after the object's ordinary properties and before its prototype. Scripts remember
  // which names have no flags here; when that changes, call Heap().ForgetLookups().

  void HasComputedProperties();
  // Fills in the value; false when it isn't one of them.
  virtual bool GetComputed(JSName name, JSValue& value, JSLocalRoots& roots);
  // True when the store is done, or silently refused.
  virtual bool PutComputed(JSName name, JSValue value, JSLocalRoots& roots);
  // The attributes of a computed property, -1 when it isn't one.
  virtual int ComputedFlags(JSName name);
  // False when the property stays.
  virtual bool DeleteComputed(JSName name);
  virtual void AddComputedNames(std::vector<JSName>& names);

  // A class that puts off making some ordinary properties calls HasLateProperties(); it is asked
  // to make them when something first looks for one of these names, or for all names.
  void HasLateProperties() { late_ = true; }
  virtual bool IsLate(JSName) const { return false; }
  virtual void MakeLateProperties() {}

  // Puts an ordinary property on the object that it doesn't have yet.
  void AddProperty(JSName name, JSValue value, unsigned flags);
  // How many ordinary properties there are; takes away those whose name fits, whatever their
  // attributes.
  std::uint32_t OrdinaryCount() const;
  void RemoveOrdinary(const std::function<bool(JSName)>& fits);

  JSHeap& Heap() const;

  void Mark(JSMarker& marker) const override;

 private:
  friend class JSInterpreter;
  friend struct JSPropertyCache;
  static constexpr std::uint32_t inline_slots = 4;

  static JSShape* EmptyShape(JSHeap& heap, JSObject* prototype, JSClass object_class);
  std::uint32_t FindOwn(JSName name);
  void CompleteProperties();
  void AddOwnNames(std::vector<JSName>& names);
  void OwnShape();
  void Grow();
  void ShapeChanged();
  void Remove(std::uint32_t slot);

  JSClass class_;
  bool computed_ = false;
  bool late_ = false;
  bool is_prototype_ = false;
  std::uint32_t capacity_ = inline_slots;
  JSShape* shape_;  // which names stand in which slots
  JSValue* slots_ = first_slots_;
  JSValue first_slots_[inline_slots];
};

// The object of an engine class behind a value, null for anything else:
//   JSDate* date = JSCast<JSDate>(value);
// The class names its kind in a constant: static constexpr JSClass kind = JSClass::Date.
template <class T>
T* JSCast(JSValue value) {
  if (!value.IsObject() || value.AsObject()->Class() != T::kind) return nullptr;
  return static_cast<T*>(value.AsObject());
}
