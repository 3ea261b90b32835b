// A text that native code makes piece by piece. It counts as memory of the heap, and as work, from
// its first bytes on; the finished string takes them over.
#pragma once

#include <cstdint>
#include <string_view>

#include "javascript/engine/memory/heap.h"

struct JSTextBuffer;

class JSTextBuilder {
 public:
  explicit JSTextBuilder(JSLocalRoots& roots) : roots_(roots), memory_(roots.Heap()) {}
  ~JSTextBuilder();
  JSTextBuilder(const JSTextBuilder&) = delete;
  JSTextBuilder& operator=(const JSTextBuilder&) = delete;

  // Throws a RangeError beyond JSString::max_bytes, and as JSHeap::CountMemory does.
  JSTextBuilder& Append(std::string_view text);
  JSTextBuilder& AppendTimes(std::uint64_t times, std::string_view text);
  JSTextBuilder& AppendCharacter(std::uint32_t code);
  // Once, at the end.
  JSString* Finish();

 private:
  static constexpr std::size_t short_text = 160;

  void MakeRoom(std::uint64_t more);

  JSLocalRoots& roots_;
  JSWorkingMemory memory_;
  char first_[short_text];
  char* text_ = first_;
  std::size_t size_ = 0;
  std::size_t capacity_ = short_text;
  JSTextBuffer* buffer_ = nullptr;  // for more than short_text bytes
};
