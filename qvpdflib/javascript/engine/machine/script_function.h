// A function written in a script: its code, and the variables around the place where it was made.
#pragma once

#include "javascript/engine/machine/scope.h"
#include "javascript/engine/values/function.h"

class JSStandardFunction final : public JSFunction {
 public:
  JSStandardFunction(JSHeap& heap, JSCode* code, JSScope* scope);

  JSValue Call(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) override;
  JSValue Construct(JSEnvironment& environment, JSArguments arguments,
                    JSLocalRoots& roots) override;

 protected:
  void Mark(JSMarker& marker) const override;

 private:
  friend class JSInterpreter;
  JSScope* scope_;
};

// What a function sees as `arguments`. Where the function changes its parameters, or could change
// them through this object, both share the variables in the function's scope.
class JSArgumentsObject final : public JSObject {
 public:
  static constexpr JSClass kind = JSClass::Arguments;

  JSArgumentsObject(JSHeap& heap, JSFunction* callee, std::span<const JSValue> values);
  // The slots of the first arguments; the code that owns the list belongs to the callee.
  void Share(JSScope* scope, const std::vector<std::uint32_t>& slots);

 protected:
  bool GetComputed(JSName name, JSValue& value, JSLocalRoots& roots) override;
  bool PutComputed(JSName name, JSValue value, JSLocalRoots& roots) override;
  int ComputedFlags(JSName name) override;
  bool DeleteComputed(JSName name) override;
  void AddComputedNames(std::vector<JSName>& names) override;
  void Mark(JSMarker& marker) const override;

 private:
  friend class JSInterpreter;
  // Null when there is no such argument, or it was deleted.
  JSValue* Find(JSName name);
  JSValue* Find(std::uint32_t index);

  static constexpr std::uint32_t not_shared = 0xFFFFFFFF;
  std::vector<JSValue> values_;        // holes where one was deleted or is shared
  std::vector<std::uint32_t> shared_;  // slots of the scope
  JSScope* scope_ = nullptr;
};
