// What may be typed at a place of a mask like "999-AA" or of a date format like "mm/dd/yyyy".
#pragma once

#include <algorithm>
#include <string_view>

#include "platform/text.h"

constexpr bool AFIsLetter(char32_t character) {
  return (character | 0x20) >= 'a' && (character | 0x20) <= 'z';
}

// 9 and the letters of dates take a digit, A a letter, O either, X anything; all others themselves.
constexpr bool AFCharFitsPattern(char32_t typed, char32_t pattern) {
  switch (pattern) {
    case '9':
    case 'd':
    case 'm':
    case 'y':
      return qvIsAsciiDigit(typed);
    case 'A':
      return AFIsLetter(typed);
    case 'O':
      return AFIsLetter(typed) || qvIsAsciiDigit(typed);
    default:
      return pattern == 'X' || typed == pattern;
  }
}

constexpr bool AFIsMaskChar(char32_t character) {
  return std::u32string_view(U" 9AOX").find(character) != std::u32string_view::npos;
}

// An empty value passes too.
inline bool AFFillsPattern(std::u32string_view value, std::u32string_view pattern) {
  return value.empty() || std::ranges::equal(value, pattern, AFCharFitsPattern);
}
