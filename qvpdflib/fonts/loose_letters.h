// Writings whose letters change places and make new figures beside each other, by rules that stand
// in their fonts. Nothing here follows these rules: texts of the engine's own show one letter after
// the other.
#pragma once

#include <algorithm>
#include <string_view>

// Whether the text has vowel signs or joined consonants of such a writing: that of India and its
// neighbours. Letters and digits alone are shown as they should be.
constexpr bool qvHasLooseLetters(std::u16string_view text) {
  struct Range {
    char16_t first;
    char16_t last;
  };
  constexpr Range ranges[] = {
      {0x093A, 0x093B}, {0x093E, 0x094F}, {0x09BE, 0x09CD}, {0x0A3E, 0x0A4D}, {0x0ABE, 0x0ACD},
      {0x0B3E, 0x0B4D}, {0x0BBE, 0x0BCD}, {0x0C3E, 0x0C4D}, {0x0CBE, 0x0CCD}, {0x0D3E, 0x0D4D},
      {0x0DCA, 0x0DDF}, {0x0F71, 0x0FBC}, {0x102B, 0x103E}, {0x17B6, 0x17D3}};
  return std::ranges::any_of(text, [&](char16_t c) {
    return c >= ranges[0].first && std::ranges::any_of(ranges, [&](const Range& range) {
             return c >= range.first && c <= range.last;
           });
  });
}
