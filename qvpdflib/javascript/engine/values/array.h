// Arrays: elements side by side, with room for holes; an element far beyond the others is kept
// as an ordinary property.
#pragma once

#include <span>
#include <vector>

#include "javascript/engine/values/object.h"

class JSArray final : public JSObject {
 public:
  static constexpr JSClass kind = JSClass::Array;

  // So many elements that don't exist yet.
  explicit JSArray(JSHeap& heap, std::uint32_t length = 0);
  // With these elements; JSValue::Hole() leaves one out.
  JSArray(JSHeap& heap, std::span<const JSValue> elements);
  JSArray(JSHeap& heap, const std::vector<JSValue>& elements)
      : JSArray(heap, std::span<const JSValue>(elements)) {}
  // The Array prototype itself.
  JSArray(JSHeap& heap, JSObject* prototype);
  ~JSArray() override;

  std::uint32_t Length() const { return length_; }
  // Throws a RangeError for what isn't a length.
  void SetLength(JSValue value, JSLocalRoots& roots);
  void Push(JSValue value);
  // Takes the last element off; false when there is none, or it is a hole or far from the others.
  bool Pop(JSValue& value);
  void Reverse();  // Elements(), which must be all there are
  // An element that is there, else null.
  const JSValue* Find(std::uint32_t index) const {
    return index < count_ && !elements_[index].IsHole() ? &elements_[index] : nullptr;
  }
  // The elements that stand side by side from 0 on; holes among them.
  std::span<const JSValue> Elements() const { return {elements_, count_}; }
  // Beyond Elements() there may be others only when there are ordinary properties.
  bool MayHaveFarElements() const;

  static constexpr std::uint32_t greatest_length = 0xFFFFFFFF;

 protected:
  bool GetComputed(JSName name, JSValue& value, JSLocalRoots& roots) override;
  bool PutComputed(JSName name, JSValue value, JSLocalRoots& roots) override;
  int ComputedFlags(JSName name) override;
  bool DeleteComputed(JSName name) override;
  void AddComputedNames(std::vector<JSName>& names) override;
  void Mark(JSMarker& marker) const override;

 private:
  friend class JSInterpreter;

  // False when the element is too far away to stand with the others.
  bool PutElement(std::uint32_t index, JSValue value);
  bool MakeRoom(std::uint32_t index);
  void Reserve(std::uint32_t capacity);
  void Truncate(std::uint32_t length);

  JSValue* elements_ = nullptr;
  std::uint32_t count_ = 0;
  std::uint32_t capacity_ = 0;
  std::uint32_t length_ = 0;
};
