/*
 * Pieces collect in an array inside the builder until they outgrow it, then in an allocated
 * buffer; text_ points to whichever is in use. MakeRoom checks the length limit and counts the
 * memory before it allocates. Finish gives the buffer to a string; otherwise the destructor frees
 * it.
 */
#include "javascript/engine/values/text_builder.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "javascript/engine/values/error.h"
#include "javascript/engine/values/string.h"
#include "javascript/engine/values/text_buffer.h"
#include "javascript/engine/values/utf8.h"

JSTextBuilder::~JSTextBuilder() {
  std::free(buffer_);
}

JSTextBuilder& JSTextBuilder::Append(std::string_view text) {
  constexpr std::size_t cost_of_piece = 8;
  roots_.Heap().CountWork(text.size() + cost_of_piece);
  if (text.size() > capacity_ - size_) MakeRoom(text.size());
  size_ += text.copy(text_ + size_, text.size());
  return *this;
}

JSTextBuilder& JSTextBuilder::AppendTimes(std::uint64_t times, std::string_view text) {
  // Also keeps the division below from dividing by zero.
  if (text.empty()) return *this;
  // The whole at once, so that it fails before the work is done.
  if (times > (capacity_ - size_) / text.size()) {
    // A huge count goes in as it is, since the product could overflow; MakeRoom refuses it anyway.
    MakeRoom(times > JSString::max_bytes ? times : times * text.size());
  }
  for (; times > 0; --times)
    Append(text);
  return *this;
}

JSTextBuilder& JSTextBuilder::AppendCharacter(std::uint32_t code) {
  char bytes[4];
  return Append({bytes, JSEncodeUTF8(code, bytes)});
}

void JSTextBuilder::MakeRoom(std::uint64_t more) {
  if (more > JSString::max_bytes - size_) {
    JSThrowError(JSErrorKind::RangeError, "Invalid string length", roots_);
  }
  const std::size_t capacity =
      std::clamp<std::size_t>(capacity_ + capacity_ / 2, size_ + more, JSString::max_bytes);
  // The array was never counted: growing from 160 to 240 takes 240, from there to 360 only 120.
  memory_.Take(capacity - (buffer_ ? capacity_ : 0));
  if (buffer_ == nullptr) {
    buffer_ = JSTextBuffer::Make(capacity);
    std::memcpy(buffer_->Text(), first_, size_);
  } else {
    buffer_ = JSTextBuffer::Resize(buffer_, capacity);
  }
  text_ = buffer_->Text();
  capacity_ = capacity;
}

JSString* JSTextBuilder::Finish() {
  if (buffer_ == nullptr) return roots_.NewString({first_, size_});
  // What a string holds for good has no spare room.
  buffer_ = JSTextBuffer::Resize(buffer_, size_);
  // Append writes through text_, so the buffer's own count is still 0 here.
  buffer_->used = static_cast<std::uint32_t>(size_);
  JSString* text = roots_.Heap().MakeString(buffer_);
  // The string uses the buffer now, so the destructor must not free it.
  buffer_ = nullptr;
  memory_.HandOver();
  return roots_.Protect(text);
}
