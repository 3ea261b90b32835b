// Sets of characters, as regular expressions name them: [a-z], \s.
#pragma once

#include <initializer_list>
#include <vector>

// Holds ranges in order that neither touch nor overlap.
class JSCharacterSet {
 public:
  static constexpr char32_t last_character = 0x10FFFF;
  struct Range {
    char32_t first;
    char32_t last;
  };

  JSCharacterSet() = default;
  JSCharacterSet(std::initializer_list<Range> ranges) : ranges_(ranges) {}

  void Add(char32_t first, char32_t last);
  void Add(const JSCharacterSet& other);
  bool Contains(char32_t character) const { return Overlaps(character, character); }
  // Has a member between these, both included.
  bool Overlaps(char32_t first, char32_t last) const;
  JSCharacterSet Complement() const;
  // With every character that differs from a member only in case.
  JSCharacterSet WithoutCase() const;
  const std::vector<Range>& Ranges() const { return ranges_; }

 private:
  std::vector<Range> ranges_;
};
