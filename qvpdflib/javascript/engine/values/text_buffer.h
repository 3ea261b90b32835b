// Bytes that several strings share: each holds a beginning, or a part, of them. Whoever holds
// everything that was written so far may go on writing behind it.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <new>
#include <string_view>

struct JSTextBuffer {
  std::uint32_t references;
  std::uint32_t capacity;
  std::uint32_t used;
  std::uint32_t counted_by;  // the last collection that saw it

  char* Text() { return reinterpret_cast<char*>(this + 1); }
  static JSTextBuffer* Make(std::size_t capacity) {
    void* memory = std::malloc(sizeof(JSTextBuffer) + capacity);
    if (memory == nullptr) throw std::bad_alloc();
    return new (memory) JSTextBuffer{0, static_cast<std::uint32_t>(capacity), 0, 0};
  }
  // The same bytes with room for more or fewer of them; for a buffer that nobody shares yet.
  static JSTextBuffer* Resize(JSTextBuffer* buffer, std::size_t capacity) {
    void* memory = std::realloc(static_cast<void*>(buffer), sizeof(JSTextBuffer) + capacity);
    if (memory == nullptr) throw std::bad_alloc();
    buffer = static_cast<JSTextBuffer*>(memory);
    buffer->capacity = static_cast<std::uint32_t>(capacity);
    return buffer;
  }
  void Append(std::string_view text) {
    used += static_cast<std::uint32_t>(text.copy(Text() + used, text.size()));
  }
};
