// What instructions do when it isn't simple: calls of native code, properties that have to be
// looked for, operators on other things than numbers.
#include <algorithm>
#include <string>

#include "javascript/engine/machine/arithmetic.h"
#include "javascript/engine/machine/interpreter.h"
#include "javascript/engine/names/name_list.h"
#include "javascript/engine/names/names.h"
#include "javascript/engine/values/array.h"
#include "javascript/engine/values/error.h"

// ---- Calls of native code ----

void JSInterpreter::SetCaller(JSEnvironment& environment) {
  // Only code marked has_eval hands on its scope and the slot just below its base, where the
  // running call keeps its receiver.
  if (frame_->code->has_eval) environment.SetCaller(frame_->scope, frame_->base[-1]);
}

// The receiver isn't a parameter: it is read from arguments[-1], so it must lie right below the
// first argument, even when count is 0. An object that can't be called gets past the test here;
// its own Call has to deal with that.
JSValue JSInterpreter::CallObject(JSValue callee, JSValue* arguments, std::uint32_t count) {
  JSLocalRoots roots(heap_);
  if (!callee.IsObject()) {
    JSThrowError(JSErrorKind::TypeError, "call attempt over non-object value", roots);
  }
  JSEnvironment environment(heap_, arguments[-1]);
  SetCaller(environment);
  return callee.AsObject()->Call(environment, std::span<const JSValue>(arguments, count), roots);
}

JSValue JSInterpreter::ConstructObject(JSValue callee, JSValue* arguments, std::uint32_t count) {
  JSLocalRoots roots(heap_);
  if (!callee.IsObject()) {
    JSThrowError(JSErrorKind::TypeError, "call attempt over non-object value", roots);
  }
  // Unlike in CallObject no receiver is handed over, and arguments[-1] isn't read.
  JSEnvironment environment(heap_);
  SetCaller(environment);
  return callee.AsObject()->Construct(environment, std::span<const JSValue>(arguments, count),
                                      roots);
}

// The receiver of the running call as an object; the same one each time.
JSValue JSInterpreter::This(JSValue& receiver) {
  // The object is written back through the reference. A receiver of 5 becomes a number object
  // once, and the next use of `this` finds that object, so properties set on it aren't lost in
  // between. Null and undefined become the global scope object.
  JSLocalRoots roots(heap_);
  receiver = receiver.IsNullOrUndefined() ? JSValue(heap_.GetGlobalScopeObject())
                                          : JSValue(receiver.ToObject(roots));
  return receiver;
}

// ---- Properties ----

// Where the methods of a plain value are found, without an object being made for it.
JSObject* JSInterpreter::Primitive(JSValue value, JSLocalRoots& roots) {
  // Good for reading only: PutField and PutElement take ToObject instead, because a store into
  // what this returns would change the prototype that all strings, numbers or booleans share.
  if (value.IsString()) return heap_.GetStringPrototype();
  if (value.IsNumber()) return heap_.GetNumberPrototype();
  if (value.IsBoolean()) return heap_.GetBooleanPrototype();
  return value.ToObject(roots);
}

JSObject* JSInterpreter::ToObject(JSValue value) {
  JSLocalRoots roots(heap_);
  return value.ToObject(roots);
}

// Find answers when the shape is the remembered one; otherwise Get walks the prototypes and fills
// the cache for the next run of this instruction. The result of Get isn't needed: when no object
// has the property, value is still undefined, which is what a script reads.
JSValue JSInterpreter::GetField(JSValue object, JSPropertyCache& property) {
  JSLocalRoots roots(heap_);
  JSObject* place = object.IsObject() ? object.AsObject() : Primitive(object, roots);
  if (const JSValue* known = property.Find(place, heap_)) return *known;
  JSValue value;
  property.Get(place, value, roots);
  return value;
}

// The long way of a store. Put stores the value and also notes the shape and slot, so that the
// cache's Store can do it alone for the next object of that shape.
void JSInterpreter::PutField(JSValue object, JSPropertyCache& property, JSValue value) {
  JSLocalRoots roots(heap_);
  property.Put(object.ToObject(roots), value, roots);
}

// Turns a key into a name without making a text for whole numbers: 7 becomes the index name 7 at
// once, while 1.5, -1 and NaN go through their text. The range is tested before the cast, since
// converting a double that doesn't fit is undefined in C++. Negative zero passes as index 0, the
// same as its text "0".
JSName JSInterpreter::Name(JSValue key, JSLocalRoots& roots) {
  if (key.IsNumber()) {
    const double number = key.AsNumber();
    if (number >= 0 && number < JSName::not_an_index) {
      const auto index = static_cast<std::uint32_t>(number);
      if (index == number) return heap_.IndexName(index);
    }
  }
  return heap_.Name(key.ToString(roots));
}

JSValue JSInterpreter::GetElement(JSValue object, JSValue key) {
  JSLocalRoots roots(heap_);
  // The prototype that stands in for a plain string can't know the length of this one, so it is
  // answered before the look-up.
  if (object.IsString() && key.IsString() && key.AsString()->Text() == "length") {
    return object.AsString()->Length();
  }
  // A short cut that makes no name. Int32 may wrap or cut the number, so the index counts only if
  // it equals the key: 1.5 gives 1 and -1 gives 4294967295, and both are refused. A deleted or
  // absent argument isn't the end either, as a prototype may still have the name.
  if (object.IsObject() && key.IsNumber() && object.AsObject()->class_ == JSClass::Arguments) {
    const double number = key.AsNumber();
    const auto index = static_cast<std::uint32_t>(JSValue::Int32(number));
    auto* arguments = static_cast<JSArgumentsObject*>(object.AsObject());
    const JSValue* value = index == number ? arguments->Find(index) : nullptr;
    if (value) return *value;
  }
  JSObject* place = object.IsObject() ? object.AsObject() : Primitive(object, roots);
  return place->Get(Name(key, roots), roots);
}

void JSInterpreter::PutElement(JSValue object, JSValue key, JSValue value) {
  JSLocalRoots roots(heap_);
  JSObject* place = object.ToObject(roots);
  if (place->class_ == JSClass::Array && key.IsNumber()) {
    // A new element at the end, unless a prototype or another property stands in its way.
    auto* array = static_cast<JSArray*>(place);
    // With three elements and a length of 3, key 3 is pushed. Key 5, or an array whose length is
    // greater than its count, takes the general Put, as does a key that replaces an element.
    if (key.AsNumber() == array->count_ && array->count_ == array->length_) {
      array->Push(value);
      return;
    }
  }
  place->Put(Name(key, roots), value, roots);
}

JSValue JSInterpreter::DeleteElement(JSValue object, JSValue key) {
  JSLocalRoots roots(heap_);
  JSObject* place = object.ToObject(roots);
  return place->Delete(Name(key, roots));
}

// ---- Variables outside of the function ----

void JSInterpreter::Undeclared(JSName name, bool to_change) {
  // Always throws, and callers rely on it: DeleteByName uses a pointer right after that would be
  // null otherwise. The name is left out of the message when the variable was to be changed or
  // deleted.
  JSLocalRoots roots(heap_);
  std::string message = "undeclared identifier";
  if (!to_change) message.append(": ").append(name.Text());
  JSThrowError(JSErrorKind::ReferenceError, message, roots);
}

void JSInterpreter::NoReference() {
  JSLocalRoots roots(heap_);
  JSThrowError(JSErrorKind::ReferenceError, "invalid left hand side of assignment", roots);
}

JSValue JSInterpreter::GetGlobal(JSPropertyCache& property, JSOpcode reading) {
  JSLocalRoots roots(heap_);
  JSValue value;
  const bool found = property.Get(heap_.GetGlobalScopeObject(), value, roots);
  // Asking for the type of an unknown name is no error and gives undefined; any other reading
  // throws.
  if (!found && reading != JSOpcode::GetGlobalType) {
    Undeclared(property.name, reading == JSOpcode::GetGlobalToChange);
  }
  return value;
}

// Doesn't ask whether the name exists: assigning to an unknown one adds a property to the global
// scope object.
void JSInterpreter::PutGlobal(JSPropertyCache& property, JSValue value) {
  JSLocalRoots roots(heap_);
  property.Put(heap_.GetGlobalScopeObject(), value, roots);
}

JSValue JSInterpreter::GetByName(JSValue text, JSOpcode reading, JSValue* receiver) {
  const JSName name = heap_.Name(text.AsString());
  const JSScope::Place place = JSScope::Find(frame_->scope, name, heap_);
  // Set before the value is read. For `with (o) f()` the receiver is o if o has f; otherwise it is
  // undefined, which This later turns into the global scope object.
  if (receiver) *receiver = place.is_receiver ? JSValue(place.object) : JSValue();
  if (place.value) return *place.value;
  if (place.object) {
    JSLocalRoots roots(heap_);
    return place.object->Get(name, roots);
  }
  if (reading != JSOpcode::GetByNameType) {
    Undeclared(name, reading == JSOpcode::GetByNameToChange);
  }
  return JSValue();
}

// The two halves can also be used apart. PutFound goes straight to the scope it is given, so the
// target stays the same even if a nearer scope gets the name in the meantime.
void JSInterpreter::PutByName(JSValue text, JSValue value) {
  PutFound(FindByName(text), text, value);
}

// Undefined stands for the global scope.
JSValue JSInterpreter::FindByName(JSValue text) {
  // Find gives no scope both when the global scope object has the name and when nothing has it.
  // PutFound treats the two alike, so an unknown name becomes a global property.
  const JSScope* scope = JSScope::Find(frame_->scope, heap_.Name(text.AsString()), heap_).scope;
  return scope ? Cell(scope) : JSValue();
}

void JSInterpreter::PutFound(JSValue scope, JSValue text, JSValue value) {
  JSLocalRoots roots(heap_);
  const JSName name = heap_.Name(text.AsString());
  // A scope wrapped by Cell passes as an object here although it is no JSObject, so it has to be
  // taken out with AsCell and never with AsObject.
  if (scope.IsObject()) {
    static_cast<JSScope*>(scope.AsCell())->Put(name, value, roots);
  } else {
    heap_.GetGlobalScopeObject()->Put(name, value, roots);
  }
}

JSValue JSInterpreter::DeleteByName(JSValue text) {
  const JSName name = heap_.Name(text.AsString());
  const JSScope::Place place = JSScope::Find(frame_->scope, name, heap_);
  // Variables in slots can't be deleted. Those that eval declared stand in the scope's object
  // without JSDontDelete, so they get to the Delete below.
  if (place.value) return false;
  if (place.object == nullptr) Undeclared(name, true);
  return place.object->Delete(name);
}

// A declaration outside of all functions: of a variable, unless there is one, or of a function.
void JSInterpreter::Declare(JSValue text, const JSValue* function) {
  JSLocalRoots roots(heap_);
  const JSName name = heap_.Name(text.AsString());
  const bool is_eval = frame_->code->is_eval;
  // Text given to eval declares in the function around it. JSScope::Declare finds or makes the
  // variable there, and only a function has a value to store at once. If no function is around,
  // the place is empty and the declaration goes on to the global scope object.
  if (is_eval) {
    const JSScope::Place place = JSScope::Declare(frame_->scope, name, roots);
    if (function && place.value) *place.value = *function;
    if (function && place.object) place.object->Put(name, *function, roots);
    if (place.value || place.object) return;
  }
  JSObject* global = heap_.GetGlobalScopeObject();
  // A global that eval declares may be deleted later; one declared by the script itself may not.
  const unsigned flags = is_eval ? 0u : unsigned{JSDontDelete};
  if (function) {
    global->Put(name, *function, roots, flags);
    return;
  }
  // The standard names may stand in a prototype of the global object: `var Date` changes nothing.
  for (JSObject* object = global; object && object != heap_.GetObjectPrototype();
       object = object->Prototype()) {
    // The walk ends before the prototype of all objects, so `var toString` still makes a global
    // variable of its own.
    if (object->HasOwnProperty(name)) return;
  }
  global->Put(name, JSValue(), roots, flags);
}

// ---- Operators on other things than numbers ----

JSValue JSInterpreter::Add(JSValue left, JSValue right) {
  if (left.IsString() && right.IsString()) {
    return heap_.Concatenate(left.AsString(), right.AsString());
  }
  JSLocalRoots roots(heap_);
  // Both sides become plain values before either is tested for a string, because an object may
  // turn into one: 1 + "2" gives "12", true + 1 gives 2, and [1, 2] + 3 gives "1,23".
  left = left.ToPrimitive(roots);
  right = right.ToPrimitive(roots);
  if (left.IsString() || right.IsString()) {
    JSString* first = left.ToString(roots);
    return heap_.Concatenate(first, right.ToString(roots));
  }
  // The left side is converted in a statement of its own. C++ leaves the order within one
  // expression open, and a script can notice it when conversions run its code or throw.
  const double number = left.ToNumber(roots);
  return number + right.ToNumber(roots);
}

JSValue JSInterpreter::Arithmetic(JSOpcode op, JSValue left, JSValue right) {
  if (op == JSOpcode::Add) return Add(left, right);
  JSLocalRoots roots(heap_);
  // Converted ahead of the call for the same reason as in Add: the order in which C++ evaluates
  // arguments isn't fixed.
  const double number = left.ToNumber(roots);
  return JSCompute(op, number, right.ToNumber(roots));
}

JSValue JSInterpreter::ToNumber(JSValue value) {
  if (value.IsNumber()) return value;
  JSLocalRoots roots(heap_);
  return value.ToNumber(roots);
}

bool JSInterpreter::Compare(JSOpcode op, JSValue left, JSValue right) {
  // Each operator has its own comparison, as none can be had by negating another: with NaN on
  // either side all four are false.
  const auto compare = [op](const auto& x, const auto& y) {
    switch (op) {
      case JSOpcode::Less:
        return x < y;
      case JSOpcode::LessEqual:
        return x <= y;
      case JSOpcode::Greater:
        return x > y;
      default:
        return x >= y;
    }
  };
  if (left.IsNumber() && right.IsNumber()) return compare(left.AsNumber(), right.AsNumber());
  JSLocalRoots roots(heap_);
  left = left.ToPrimitive(roots, JSHint::Number);
  right = right.ToPrimitive(roots, JSHint::Number);
  // Texts are compared only if both sides are strings: "10" < "9" is true, but "10" < 9 compares
  // numbers and is false.
  if (left.IsString() && right.IsString()) {
    const std::string_view first = left.AsString()->Text();
    const std::string_view second = right.AsString()->Text();
    // A comparison reads no further than the end of the shorter text, so no more than that is
    // counted.
    heap_.CountRead(std::min(first.size(), second.size()));
    return compare(first, second);
  }
  const double number = left.ToNumber(roots);
  return compare(number, right.ToNumber(roots));
}

bool JSInterpreter::Equal(JSValue left, JSValue right) {
  JSLocalRoots roots(heap_);
  return JSValue::Equal(left, right, roots);
}

bool JSInterpreter::In(JSValue name, JSValue object) {
  JSLocalRoots roots(heap_);
  // Tested before the name is converted, so a wrong right operand throws without running any code
  // of the script for the left one.
  if (!object.IsObject()) {
    JSThrowError(JSErrorKind::TypeError, "Non-object used as right operand of an 'in' operator",
                 roots);
  }
  return object.AsObject()->HasProperty(Name(name, roots));
}

bool JSInterpreter::InstanceOf(JSValue value, JSValue function) {
  JSLocalRoots roots(heap_);
  if (auto* constructor = JSCast<JSFunction>(function)) {
    return constructor->HasInstance(value, roots);
  }
  JSThrowError(JSErrorKind::TypeError,
               "Non-function object used as right operand of an 'instanceof' operator", roots);
}

JSValue JSInterpreter::TypeOf(JSValue value) {
  const JSNames& names = heap_.Names();
  switch (value.Type()) {
    case JSType::Number:
      return names.number.String();
    case JSType::String:
      return names.string.String();
    case JSType::Boolean:
      return names.boolean.String();
    case JSType::Null:
      return names.null.String();
    case JSType::Object:
      // Functions have the type Object too, and only IsFunction tells them apart.
      return (value.AsObject()->IsFunction() ? names.function : names.object).String();
    default:
      return names.undefined.String();
  }
}

JSValue JSInterpreter::ListNames(JSValue object) {
  JSLocalRoots roots(heap_);
  // The list is wrapped by Cell, as FindByName does with a scope, so that it can be handed around
  // as a value.
  return Cell(heap_.Make<JSNameList>(object.ToObject(roots)));
}

JSObject* JSInterpreter::MakeRegExp(const JSCode::RegExp& literal) {
  JSLocalRoots roots(heap_);
  return JSCreateRegExp(literal.pattern, literal.flags, roots);
}
