// Upper and lower case of single characters, after the simple mappings of Unicode 6.3 for
// the Basic Multilingual Plane: a text keeps its number of characters when its case changes.
#pragma once

#include <cstdint>
#include <span>

char32_t JSToLowerCaseBeyondAscii(char32_t character);
inline char32_t JSToLowerCase(char32_t character) {
  if (character >= 0x80) return JSToLowerCaseBeyondAscii(character);
  return character - 'A' < 26 ? character + 32 : character;
}

// To title case, which differs from upper case in four digraphs only.
char32_t JSToUpperCaseBeyondAscii(char32_t character);
inline char32_t JSToUpperCase(char32_t character) {
  if (character >= 0x80) return JSToUpperCaseBeyondAscii(character);
  return character - 'a' < 26 ? character - 32 : character;
}

// The characters first, first + step ... last move by `distance` when their case changes.
struct JSCaseRun {
  char16_t first;
  char16_t last;
  std::int32_t distance;
  std::int32_t step;
};
// What JSToUpperCase changes, in order.
std::span<const JSCaseRun> JSUpperCaseRuns();
