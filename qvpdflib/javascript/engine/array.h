// Arrays: elements side by side, with room for holes; an element far beyond the others is kept
// as an ordinary property.
#pragma once

#include <span>
#include <vector>

#include "javascript/engine/object.h"

class JSArray final : public JSObject {
 public:
  static constexpr JSClass kind = JSClass::Array;

  // So many elements that don't exist yet.
  explicit JSArray(JSHeap& heap, std::uint32_t length = 0);
  // With these elements; JSValue::Hole() leaves one out.
  JSArray(JSHeap& heap, std::span<const JSValue> elements);
  JSArray(JSHeap& heap, const std::vector<JSValue>& elements)
      : JSArray(heap, std::span<const JSValue>(elements)) {}
  ~JSArray() override;

  std::uint32_t Length() const { return length_; }
  void Push(JSValue value);

 protected:
  bool GetComputed(JSName name, JSValue& value, JSLocalRoots& roots) override;
  bool PutComputed(JSName name, JSValue value, JSLocalRoots& roots) override;
  int ComputedFlags(JSName name) override;
  bool DeleteComputed(JSName name) override;
  void AddComputedNames(std::vector<JSName>& names) override;
  void Mark(JSMarker& marker) const override;

 private:
  friend class JSInterpreter;

  JSValue* elements_ = nullptr;
  std::uint32_t count_ = 0;  // elements there is a place for, holes among them
  std::uint32_t capacity_ = 0;
  std::uint32_t length_ = 0;
};
