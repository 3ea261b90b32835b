/*
 * Keeps an array's elements in one block that realloc grows, and answers property lookups for them
 * and for "length". Of the block, capacity_ slots are allocated and count_ are in use, holes
 * included; length_ is what scripts see and is never below count_. An index that MakeRoom refuses
 * is left to the ordinary properties, so code that reads or cuts an array has to think of both
 * places.
 */
#include "javascript/engine/values/array.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <new>

#include "javascript/engine/names/names.h"
#include "javascript/engine/values/error.h"

namespace {

// The index that a name stands for when the length of its array is at stake: blanks, a plus and
// leading zeros don't count there.
std::uint32_t IndexOf(JSName name) {
  if (name.IsIndex()) return name.Index();
  std::string_view text = name.Text();
  while (!text.empty() && (text[0] == ' ' || (text[0] >= '\t' && text[0] <= '\r'))) {
    text.remove_prefix(1);
  }
  if (text.starts_with('+')) text.remove_prefix(1);
  std::uint32_t value = 0;
  const char* end = text.data() + text.size();
  // " +007" gives 7. "7x" leaves text over and "4294967296" overflows, so both are no index.
  const auto result = std::from_chars(text.data(), end, value);
  return result.ec == std::errc() && result.ptr == end ? value : JSName::not_an_index;
}

}  // namespace

JSArray::JSArray(JSHeap& heap, JSObject* prototype) : JSObject(heap, prototype, JSClass::Array) {}

JSArray::JSArray(JSHeap& heap, std::uint32_t length) : JSArray(heap, heap.GetArrayPrototype()) {
  length_ = length;
}

JSArray::JSArray(JSHeap& heap, std::span<const JSValue> elements)
    : JSArray(heap, heap.GetArrayPrototype()) {
  // For zero bytes realloc may answer null, which Reserve would take for lack of memory.
  if (elements.empty()) return;
  Reserve(static_cast<std::uint32_t>(elements.size()));
  std::copy(elements.begin(), elements.end(), elements_);
  count_ = length_ = static_cast<std::uint32_t>(elements.size());
}

JSArray::~JSArray() {
  std::free(elements_);
}

void JSArray::Push(JSValue value) {
  // The short way needs the new index to be right behind the block; with a gap before length_, Put
  // has to find the place. Pushing onto an empty array grows the capacity to 8, 12, 18, 27.
  if (count_ == length_ && length_ < greatest_length - 1) {
    if (count_ == capacity_) Reserve(std::max(capacity_ + capacity_ / 2, 8u));
    elements_[count_++] = value;
    ++length_;
    return;
  }
  JSLocalRoots roots(Heap());
  Put(length_, value, roots);
}

bool JSArray::Pop(JSValue& value) {
  if (count_ == 0 || count_ != length_ || elements_[count_ - 1].IsHole()) return false;
  value = elements_[--count_];
  --length_;
  return true;
}

void JSArray::Reverse() {
  std::reverse(elements_, elements_ + count_);
}

void JSArray::Reserve(std::uint32_t capacity) {
  // The capacity must not shrink, or this unsigned difference wraps around. If realloc fails, the
  // old block is still there and still owned.
  Heap().CountMemory((capacity - capacity_) * sizeof(JSValue));
  void* memory = std::realloc(static_cast<void*>(elements_), capacity * sizeof(JSValue));
  if (memory == nullptr) throw std::bad_alloc();
  elements_ = static_cast<JSValue*>(memory);
  capacity_ = capacity;
}

// Makes sure that there is a place for the element, with holes before it, unless that would be
// mostly holes.
bool JSArray::MakeRoom(std::uint32_t index) {
  constexpr std::uint32_t some_holes = 1024;
  constexpr std::uint32_t foreseeable = 1 << 20;
  // With 3000 slots in use, index 5999 is near (2999 < 3000) and 6000 is not.
  const bool near = index < some_holes || index / 2 < count_;
  const bool foreseen = index < length_ && length_ <= foreseeable;
  if (!near && !foreseen) return false;
  if (index >= capacity_) Reserve(std::max({index + 1, capacity_ + capacity_ / 2, 8u}));
  // The slot of the index itself becomes a hole too, so nothing below count_ is left unwritten.
  std::fill(elements_ + count_, elements_ + index + 1, JSValue::Hole());
  count_ = index + 1;
  return true;
}

bool JSArray::PutElement(std::uint32_t index, JSValue value) {
  // The length grows even when the element finds no room in the block, since it then lives on as
  // an ordinary property.
  if (index >= length_) length_ = index + 1;
  if (index >= count_ && !MakeRoom(index)) return false;
  elements_[index] = value;
  return true;
}

bool JSArray::MayHaveFarElements() const {
  return OrdinaryCount() != 0;
}

void JSArray::SetLength(JSValue value, JSLocalRoots& roots) {
  // This -1 survives when the conversion throws, and the negated test below also catches NaN, so
  // both end in the RangeError. The text "3" gives 3; 1.5 is refused.
  double length = -1;
  if (value.IsNumber()) {
    length = value.AsNumber();
  } else {
    try {
      length = JSValue(value.ToString(roots)).ToNumber(roots);
    } catch (const JSThrow&) {
      // Whatever went wrong, it isn't a length.
    }
  }
  if (!(length >= 0 && length <= greatest_length && length == std::floor(length))) {
    JSThrowError(JSErrorKind::RangeError, "Invalid array length", roots);
  }
  Truncate(static_cast<std::uint32_t>(length));
}

void JSArray::Truncate(std::uint32_t length) {
  if (length < length_) {
    count_ = std::min(count_, length);
    // Far elements go as well, and so do names that only IndexOf reads as an index. A greater
    // length skips all this and allocates nothing.
    RemoveOrdinary([length](JSName name) {
      const std::uint32_t index = IndexOf(name);
      return index != JSName::not_an_index && index >= length;
    });
  }
  length_ = length;
}

bool JSArray::GetComputed(JSName name, JSValue& value, JSLocalRoots&) {
  if (name.IsIndex()) {
    const JSValue* element = Find(name.Index());
    if (element) value = *element;
    return element != nullptr;
  }
  if (!(name == Heap().Names().length)) return false;
  value = length_;
  return true;
}

bool JSArray::PutComputed(JSName name, JSValue value, JSLocalRoots& roots) {
  if (name == Heap().Names().length) {
    SetLength(value, roots);
    return true;
  }
  if (name.IsIndex()) return PutElement(name.Index(), value);
  const std::uint32_t index = IndexOf(name);
  // Such a name can lengthen the array without being an element: if it reads as 7 and the length
  // is 3, the length becomes 8, and false leaves the value to be stored under the name itself.
  if (index != JSName::not_an_index && index >= length_) length_ = index + 1;
  return false;
}

int JSArray::ComputedFlags(JSName name) {
  if (name == Heap().Names().length) return JSDontEnum | JSDontDelete;
  return name.IsIndex() && Find(name.Index()) ? 0 : -1;
}

bool JSArray::DeleteComputed(JSName name) {
  if (name == Heap().Names().length) return false;
  // Only a hole is left. count_ and length_ stay, so Pop refuses when this was the last element.
  if (name.IsIndex() && name.Index() < count_) elements_[name.Index()] = JSValue::Hole();
  return true;
}

void JSArray::AddComputedNames(std::vector<JSName>& names) {
  for (std::uint32_t index = 0; index < count_; ++index) {
    if (!elements_[index].IsHole()) names.push_back(Heap().IndexName(index));
  }
}

void JSArray::Mark(JSMarker& marker) const {
  JSObject::Mark(marker);
  // Slots from count_ on may never have been written, so the marker must not see them.
  for (std::uint32_t index = 0; index < count_; ++index)
    marker.Mark(elements_[index]);
  marker.CountMemory(capacity_ * sizeof(JSValue));
}
