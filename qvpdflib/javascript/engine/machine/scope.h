// The variables of a call that outlive it, or that code looks for by name: one link in the chain
// of scopes that a function was made in. At the chain's end stands the global scope object.
#pragma once

#include <cstdint>
#include <vector>

#include "javascript/engine/values/object.h"

class JSCode;

// What the slots of a scope are called.
struct JSScopeLayout {
  enum Kind : std::uint8_t { Function, Catch, With };
  struct Variable {
    JSName name;
    bool read_only;
  };
  Kind kind = Function;
  std::vector<Variable> variables;
};

class JSScope final : public JSCell {
 public:
  // The layout belongs to the code. For `with` there is an object instead of variables.
  static JSScope* Make(JSHeap& heap, const JSCode* code, const JSScopeLayout& layout,
                       JSScope* outer, JSObject* object = nullptr);

  JSScope* Outer() const { return outer_; }
  JSValue& operator[](std::uint32_t slot) { return values_[slot]; }

  // ---- By name ----
  struct Place {
    JSValue* value = nullptr;    // a variable, or
    JSObject* object = nullptr;  // the object that has the name: a property
    JSScope* scope = nullptr;    // that has either of them; null for the global scope
    bool is_receiver = false;    // `this` of a function that is called by the name alone
  };
  // The innermost scope that knows the name. Neither value nor object: none does, nor has the
  // global scope object the name.
  static Place Find(JSScope* innermost, JSName name, JSHeap& heap);
  // Sets the variable that was found here.
  void Put(JSName name, JSValue value, JSLocalRoots& roots);

  // Makes sure that the function around has a variable for a declaration in a text given to
  // eval. Neither value nor object when there is no function around.
  static Place Declare(JSScope* innermost, JSName name, JSLocalRoots& roots);

 protected:
  void Mark(JSMarker& marker) const override;

 private:
  JSScope(const JSCode* code, const JSScopeLayout& layout, JSScope* outer, JSObject* object);
  JSValue* FindVariable(JSName name);

  const JSCode* code_;
  const JSScopeLayout& layout_;
  JSScope* outer_;
  JSObject* object_;   // of `with`; else the variables that eval declared, or null
  JSValue values_[1];  // as many as the layout says
};
