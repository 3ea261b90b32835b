// Functions that scripts can call: native ones, written in C++, and those of scripts. This is
// the header that built-in functions and host methods are written against:
//
//   JSValue CharAt(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
//     JSString* text = environment.ThisValue().ToString(roots);
//     const double position = arguments[0].ToInteger(roots);
//     ...
//     return roots.Substring(text, begin, end);
//   }
//
// A native function returns its result (JSValue() when there is none) and throws with
// JSThrowError (error.h). What it throws, or a script it calls throws, passes through it as a
// C++ exception and arrives in the calling script.
#pragma once

#include <span>
#include <string_view>

#include "javascript/engine/values/object.h"

// The arguments of a call. One that was not given reads as undefined. Good until the call ends.
class JSArguments {
 public:
  JSArguments() = default;
  JSArguments(std::span<const JSValue> values) : values_(values) {}
  JSArguments(const std::vector<JSValue>& values) : values_(values) {}

  std::size_t Count() const { return values_.size(); }
  JSValue operator[](std::size_t index) const {
    return index < values_.size() ? values_[index] : JSValue();
  }
  // Those from a position on.
  JSArguments From(std::size_t index) const {
    return index < values_.size() ? JSArguments(values_.subspan(index)) : JSArguments();
  }
  auto begin() const { return values_.begin(); }
  auto end() const { return values_.end(); }

 private:
  std::span<const JSValue> values_;
};

class JSCode;
class JSScope;

// In what surroundings code is called: what `this` is, and which variables it sees.
class JSEnvironment {
 public:
  // Without a receiver, `this` is the global scope object.
  explicit JSEnvironment(JSHeap& heap, JSValue receiver = JSValue())
      : heap_(heap), this_(receiver) {
    if (receiver.IsNullOrUndefined() && GetGlobalScopeObject()) this_ = GetGlobalScopeObject();
  }

  JSHeap& Heap() const { return heap_; }
  // The receiver as it was written before the dot: a method of strings called on a plain string
  // gets that string, without a wrapper object being made for it.
  JSValue ThisValue() const { return this_; }
  // The receiver as an object, as scripts see `this`.
  JSObject* This(JSLocalRoots& roots) const { return this_.ToObject(roots); }
  JSObject* GetGlobalScopeObject() const { return heap_.GetGlobalScopeObject(); }
  // The variables around the calling code, where a function has some and might want to show them
  // (eval); null for the global ones alone. And what is `this` there.
  JSScope* Scope() const { return scope_; }
  JSValue CallerThis() const { return caller_this_; }
  void SetCaller(JSScope* scope, JSValue caller_this) {
    scope_ = scope;
    caller_this_ = caller_this;
  }

 private:
  JSHeap& heap_;
  JSValue this_;
  JSScope* scope_ = nullptr;
  JSValue caller_this_;
};

using JSNativeCallback = JSValue (*)(JSEnvironment& environment, JSArguments arguments,
                                     JSLocalRoots& roots);

// Every function has the properties "length" and "prototype"; they are made when something
// first looks at the function's properties.
class JSFunction : public JSObject {
 public:
  static constexpr JSClass kind = JSClass::Function;

  // instanceof
  bool HasInstance(JSValue value, JSLocalRoots& roots);

 protected:
  JSFunction(JSHeap& heap, std::uint32_t length, JSCode* code = nullptr);
  // The Function prototype itself has no such properties.
  JSFunction(JSHeap& heap, JSObject* prototype);

  bool IsLate(JSName name) const override;
  void MakeLateProperties() override;
  void Mark(JSMarker& marker) const override;

 private:
  friend class JSInterpreter;
  std::uint32_t length_ = 0;
  JSCode* code_ = nullptr;  // of a script function
};

class JSNativeFunction : public JSFunction {
 public:
  // Without a construct callback, `new` throws a TypeError.
  JSNativeFunction(JSHeap& heap, JSNativeCallback call, std::uint32_t length,
                   JSNativeCallback construct = nullptr);

  JSValue Call(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) override;
  JSValue Construct(JSEnvironment& environment, JSArguments arguments,
                    JSLocalRoots& roots) override;

 private:
  friend class JSInterpreter;
  JSNativeCallback call_;
  JSNativeCallback construct_;
};

// A function from a number to a number: Math.sin and its like.
class JSSingleArgNativeMathFunction final : public JSFunction {
 public:
  JSSingleArgNativeMathFunction(JSHeap& heap, double (*function)(double));

  JSValue Call(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) override;

 private:
  friend class JSInterpreter;
  double (*function_)(double);
};

// A table of methods, put on an object with the same attributes.
struct JSMethod {
  std::string_view name;
  std::uint32_t length;
  JSNativeCallback call;
};
void JSPutMethods(JSObject* target, std::span<const JSMethod> methods, unsigned flags,
                  JSLocalRoots& roots);
