// Script text is UTF-8 from the source code to the last property name. These functions read
// and write single characters and never look beyond the end of the text they are given.
#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

// A failure of the engine itself, with a text. Where a native function was called by a script
// it turns into an Error that the script can catch.
class JSEngineException : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// Can a character begin with this byte?
constexpr bool JSIsLeadingByte(unsigned char byte) {
  return byte < 0x80 || (byte >= 0xC0 && byte < 0xFE);
}

struct JSCharacter {
  std::uint32_t code;
  std::uint32_t length;  // in bytes, never more than there were
};

// The character that begins at this byte; the text must not end there. A character cut off by
// the end of the text, or by the beginning of the next one, is U+FFFD. Throws JSEngineException
// for a byte that can't begin one.
JSCharacter JSDecodeUTF8(std::string_view text, std::size_t position = 0);

// Writes the character (1 to 4 bytes, lone surrogates too); answers how many bytes that were:
// 0 above 0x1FFFFF.
std::size_t JSEncodeUTF8(std::uint32_t code, char (&bytes)[4]);
// Appends it.
int JSEncodeUTF8(std::uint32_t code, std::string& text);

// Characters in the text. Throws JSEngineException as JSDecodeUTF8 does.
std::uint32_t JSCountCodePoints(std::string_view text);
// The same, much quicker, for a text that was counted before or is a part of such a one.
std::uint32_t JSCountKnownCodePoints(std::string_view text);

// How many bytes the white space at the beginning of the text takes, as parseInt and
// parseFloat skip it.
std::size_t JSSkipLeadingWhiteSpace(std::string_view text);
