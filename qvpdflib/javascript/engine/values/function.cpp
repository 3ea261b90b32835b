/*
 * Implements what functions share, and the native ones. A call of a JSNativeFunction first checks
 * the stack and counts its work, then enters the C++ callback. The properties "length" and
 * "prototype" are made late: the constructor only announces them, IsLate names them, and
 * MakeLateProperties adds them, so these three have to agree.
 */
#include "javascript/engine/values/function.h"

#include "javascript/engine/machine/code.h"
#include "javascript/engine/names/names.h"
#include "javascript/engine/values/error.h"

JSFunction::JSFunction(JSHeap& heap, std::uint32_t length, JSCode* code)
    : JSObject(heap, heap.GetFunctionPrototype(), JSClass::Function), length_(length), code_(code) {
  HasLateProperties();
}

JSFunction::JSFunction(JSHeap& heap, JSObject* prototype)
    : JSObject(heap, prototype, JSClass::Function) {}

bool JSFunction::IsLate(JSName name) const {
  const JSNames& names = Heap().Names();
  return name == names.length || name == names.prototype;
}

void JSFunction::MakeLateProperties() {
  JSHeap& heap = Heap();
  JSLocalRoots roots(heap);
  JSObject* prototype = roots.NewObject();
  // Function and prototype refer to each other. The new object hangs on roots alone until the last
  // line ties it to the function.
  prototype->Put(heap.Names().constructor, this, roots, JSDontEnum);
  AddProperty(heap.Names().length, length_, JSReadOnly | JSDontEnum | JSDontDelete);
  AddProperty(heap.Names().prototype, prototype, JSDontDelete);
}

bool JSFunction::HasInstance(JSValue value, JSLocalRoots& roots) {
  // Plain values are turned away before "prototype" is read, so a bad one throws only when an
  // object is tested.
  if (!value.IsObject()) return false;
  const JSValue prototype = Get(Heap().Names().prototype, roots);
  if (!prototype.IsObject()) {
    JSThrowError(JSErrorKind::TypeError,
                 "'prototype' property of the function object is not an object", roots);
  }
  // The walk starts one link above the value: a function's own prototype object is not an instance
  // of it merely by being that object.
  const JSObject* link = value.AsObject()->Prototype();
  while (link != nullptr && link != prototype.AsObject())
    link = link->NextPrototype();
  return link != nullptr;
}

void JSFunction::Mark(JSMarker& marker) const {
  JSObject::Mark(marker);
  marker.Mark(code_);
}

namespace {

// Native code may look through every text that it is handed. What takes longer than that it counts
// itself.
void CountCall(const JSEnvironment& environment, JSArguments arguments, JSHeap& heap) {
  constexpr std::size_t cost_of_call = 64;
  constexpr std::size_t cost_of_argument = 16;
  const auto size = [](JSValue value) -> std::size_t {
    return value.IsString() ? value.AsString()->ByteLength() : 0;
  };
  // Only strings add their length. A receiver of 1000 bytes with two numbers as arguments makes
  // 1000 + 2 * 16 = 1032 bytes, which are divided by read_at_once and added to the 64 for the
  // call.
  std::size_t bytes = size(environment.ThisValue());
  for (const JSValue argument : arguments)
    bytes += cost_of_argument + size(argument);
  heap.CountWork(cost_of_call + bytes / JSHeap::read_at_once);
}

}  // namespace

JSNativeFunction::JSNativeFunction(JSHeap& heap, JSNativeCallback call, std::uint32_t length,
                                   JSNativeCallback construct)
    : JSFunction(heap, length), call_(call), construct_(construct) {}

JSValue JSNativeFunction::Call(JSEnvironment& environment, JSArguments arguments,
                               JSLocalRoots& roots) {
  roots.Heap().CheckStack(roots);
  CountCall(environment, arguments, roots.Heap());
  return call_(environment, arguments, roots);
}

JSValue JSNativeFunction::Construct(JSEnvironment& environment, JSArguments arguments,
                                    JSLocalRoots& roots) {
  // Without a callback the base class decides, and neither the stack nor the work is looked at
  // here.
  if (construct_ == nullptr) return JSFunction::Construct(environment, arguments, roots);
  roots.Heap().CheckStack(roots);
  CountCall(environment, arguments, roots.Heap());
  return construct_(environment, arguments, roots);
}

JSSingleArgNativeMathFunction::JSSingleArgNativeMathFunction(JSHeap& heap,
                                                             double (*function)(double))
    : JSFunction(heap, 1), function_(function) {}

JSValue JSSingleArgNativeMathFunction::Call(JSEnvironment&, JSArguments arguments,
                                            JSLocalRoots& roots) {
  // A missing argument reads as undefined and converts to NaN, which the function then gets.
  return function_(arguments[0].ToNumber(roots));
}

void JSPutMethods(JSObject* target, std::span<const JSMethod> methods, unsigned flags,
                  JSLocalRoots& roots) {
  for (const JSMethod& method : methods) {
    // Roots of its own for each turn let go of the function once the target holds it, so a long
    // table doesn't pile them up. The target itself must be held by the caller.
    JSLocalRoots turn(roots.Heap());
    target->Put(method.name, turn.Make<JSNativeFunction>(method.call, method.length), turn, flags);
  }
}
