// All property names of a heap, each text once.
#pragma once

#include <string_view>
#include <vector>

#include "javascript/engine/values/string.h"

class JSNameTable {
 public:
  explicit JSNameTable(JSHeap& heap);

  JSName Find(std::string_view text);
  // The string itself becomes the name when there is none with its text.
  JSName Find(JSString* string);
  JSName Find(std::uint32_t index);

  // Between marking and sweeping: forgets the names that nobody uses.
  void DropUnmarked();

 private:
  static constexpr std::uint32_t first_indexes = 1024;

  std::uint32_t Hash(std::string_view text) const;
  JSString*& Place(std::string_view text, std::uint32_t hash);
  void Enter(JSString*& place, JSString* string, std::uint32_t hash);
  void Grow();

  JSHeap& heap_;
  std::uint64_t seed_;  // so that no script can choose names that get in each other's way
  std::vector<JSString*> places_;  // open addressing; a power of two
  std::size_t count_ = 0;
  std::vector<JSString*> indexes_;  // the names "0", "1" ... once they were used
};
