// The Object constructor and the methods that all objects have.
#include "javascript/engine/library/builtins.h"
#include "javascript/engine/names/names.h"
#include "javascript/engine/values/error.h"

namespace {

// Serves both Object(x) and new Object(x): null and undefined give a new empty object, a primitive
// its wrapper, and an object is handed back itself.
JSValue MakeObject(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  const JSValue value = arguments[0];
  return value.IsNullOrUndefined() ? roots.NewObject() : value.ToObject(roots);
}

JSValue ObjectToString(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  std::string text = "[object ";
  // The class name is the object's own, so an array passed through call gives "[object Array]".
  text.append(environment.This(roots)->ClassName()).append("]");
  return roots.NewString(text);
}

JSValue ValueOf(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  return environment.This(roots);
}

// Any value can be a name once it is text, so 1 and "1" ask for the same property.
JSName NameArgument(JSArguments arguments, JSLocalRoots& roots) {
  return roots.Heap().Name(arguments[0].ToString(roots));
}

JSValue HasOwnProperty(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSObject* object = environment.This(roots);
  return object->HasOwnProperty(NameArgument(arguments, roots));
}

// An object counts as its own prototype here.
JSValue IsPrototypeOf(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  if (!arguments[0].IsObject()) return false;
  const JSObject* prototype = environment.This(roots);
  // The walk starts at the argument itself rather than at its prototype, which is why
  // o.isPrototypeOf(o) is true. Running off the end of the chain leaves null, the answer false.
  const JSObject* link = arguments[0].AsObject();
  while (link != nullptr && link != prototype)
    link = link->NextPrototype();
  return link != nullptr;
}

JSValue PropertyIsEnumerable(JSEnvironment& environment, JSArguments arguments,
                             JSLocalRoots& roots) {
  const JSName name = NameArgument(arguments, roots);
  return environment.This(roots)->PropertyIsEnumerable(name);
}

// toLocaleString shares its function with toString.
constexpr JSMethod object_methods[] = {
    {"toString", 0, ObjectToString},
    {"toLocaleString", 0, ObjectToString},
    {"valueOf", 1, ValueOf},
    {"hasOwnProperty", 1, HasOwnProperty},
    {"isPrototypeOf", 1, IsPrototypeOf},
    {"propertyIsEnumerable", 1, PropertyIsEnumerable},
};

}  // namespace

// Also makes the Object constructor, which the other prototypes leave to the global object.
// GlobalObject reads it back from "constructor", so that property has to be in place before the
// global object is built.
void JSFillObjectPrototype(JSObject* prototype, JSLocalRoots& roots) {
  auto* constructor = roots.Make<JSNativeFunction>(MakeObject, 1, MakeObject);
  constructor->Put("prototype", prototype, roots, JSReadOnly | JSDontEnum | JSDontDelete);
  prototype->Put("constructor", constructor, roots, JSDontEnum);
  JSPutMethods(prototype, object_methods, JSDontEnum, roots);
}
