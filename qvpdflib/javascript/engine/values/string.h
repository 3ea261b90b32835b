// Text of a script: immutable UTF-8. Positions and lengths that scripts see count characters
// (code points); ByteOffset and CharacterIndex translate, at no cost for ASCII text.
//
// Strings are made through JSLocalRoots (heap.h). A string that grows by appending shares one
// buffer with its shorter beginnings, so a loop that appends costs time in proportion to the
// text's final length.
#pragma once

#include <cstdint>
#include <string_view>

#include "javascript/engine/memory/heap.h"

struct JSTextBuffer;

class JSString final : public JSCell {
 public:
  std::string_view Text() const { return {text_, bytes_}; }
  std::uint32_t ByteLength() const { return bytes_; }
  // In characters.
  std::uint32_t Length() const { return characters_; }
  bool IsEmpty() const { return bytes_ == 0; }
  // One byte a character.
  bool IsAscii() const { return ascii_; }

  // Bytes of the first n characters, at most the byte length. Walking forward through a text
  // is cheap: the last position is remembered.
  std::uint32_t ByteOffset(std::uint32_t characters) const;
  // Characters in the first n bytes. Throws JSEngineException beyond the end and inside a
  // character.
  std::uint32_t CharacterIndex(std::uint32_t bytes) const;

  // The longest text that a script can make. To go through it once takes less than a tenth of a
  // second.
  static constexpr std::uint32_t max_bytes = (1u << 26) - 1;

 private:
  friend class JSHeap;
  friend class JSLocalRoots;
  friend class JSNameTable;
  friend class JSName;

  // Shares the buffer when there is one.
  JSString(std::string_view text, std::uint32_t characters, bool ascii, JSTextBuffer* buffer);
  ~JSString() override;
  void Mark(JSMarker& marker) const override;

  const char* text_;          // behind this record, or in the buffer
  JSTextBuffer* buffer_;      // shared; null for text behind this record
  JSString* name_ = nullptr;  // the same text as a property name, once it was used as one
  std::uint32_t bytes_;
  std::uint32_t characters_;
  std::uint32_t hash_ = 0;                    // names only
  std::uint32_t index_ = 0;                   // names only: JSName::Index
  mutable std::uint32_t last_character_ = 0;  // a position that was asked for lately
  mutable std::uint32_t last_byte_ = 0;
  bool ascii_;
};

// A property name: there is one string for each text on a heap, so names are compared by
// address. Names last as long as something uses them; what a native function gets from its
// roots or from JSNames is safe.
class JSName {
 public:
  JSName() = default;

  JSString* String() const { return string_; }
  std::string_view Text() const { return string_->Text(); }
  explicit operator bool() const { return string_ != nullptr; }
  friend bool operator==(JSName a, JSName b) { return a.string_ == b.string_; }

  // Array indexes are names written like "12": without sign, blanks or leading zeros, and less
  // than 4294967295.
  static constexpr std::uint32_t not_an_index = 0xFFFFFFFF;
  std::uint32_t Index() const { return string_->index_; }
  bool IsIndex() const { return Index() != not_an_index; }
  std::uint32_t Hash() const { return string_->hash_; }

 private:
  friend class JSNameTable;
  explicit JSName(JSString* string) : string_(string) {}

  JSString* string_ = nullptr;
};
