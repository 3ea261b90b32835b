/*
 * Turns UTF-8 bytes into code points and back. Decoding and strict counting share two steps: the
 * first byte tells how many bytes a character should have, then the continuation bytes that are
 * really there are counted. Both therefore move over cut-off characters in the same way. The quick
 * count checks nothing and relies on an earlier strict one.
 */
#include "javascript/engine/values/utf8.h"

#include <bit>
#include <cstring>

namespace {

constexpr std::uint32_t replacement_character = 0xFFFD;

// As many bytes as the first one has leading ones, 1 for ASCII.
std::uint32_t LengthFromLead(unsigned char lead) {
  if (lead < 0x80) return 1;
  if (!JSIsLeadingByte(lead)) throw JSEngineException("Invalid leading UTF8 character byte");
  // 0xE2 is 11100010 and gives 3; leads of five and six bytes are taken too.
  return static_cast<std::uint32_t>(std::countl_one(lead));
}

// How many of the bytes of a character are there.
std::uint32_t PresentLength(std::string_view text, std::size_t position, std::uint32_t length) {
  // E2 82 41 has 2 of its 3 bytes: 41 isn't a continuation byte and begins the next character.
  std::uint32_t present = 1;
  while (present < length && position + present < text.size() &&
         (text[position + present] & 0xC0) == 0x80) {
    ++present;
  }
  return present;
}

}  // namespace

JSCharacter JSDecodeUTF8(std::string_view text, std::size_t position) {
  const auto lead = static_cast<unsigned char>(text[position]);
  if (lead < 0x80) return {lead, 1};
  const std::uint32_t length = LengthFromLead(lead);
  const std::uint32_t present = PresentLength(text, position, length);
  if (present < length) return {replacement_character, present};
  // The mask drops the length marker. For 3 bytes it is 0x0F, and E2 82 AC gives 2, then 0x82,
  // then 0x20AC.
  std::uint32_t code = lead & (0x7Fu >> length);
  for (std::uint32_t i = 1; i < length; ++i) {
    code = code << 6 | (static_cast<unsigned char>(text[position + i]) & 0x3F);
  }
  return {code, length};
}

std::size_t JSEncodeUTF8(std::uint32_t code, char (&bytes)[4]) {
  // Four bytes have room for 21 bits.
  if (code > 0x1FFFFF) return 0;
  if (code < 0x80) {
    bytes[0] = static_cast<char>(code);
    return 1;
  }
  const std::size_t length = code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
  // The shifted 0xF00 has as many ones at the top of its low byte as the character has bytes, 0xE0
  // for 3; the cast drops the bits above.
  bytes[0] = static_cast<char>((0xF00 >> length) | code >> (6 * (length - 1)));
  for (std::size_t i = 1; i < length; ++i) {
    bytes[i] = static_cast<char>(0x80 | (code >> (6 * (length - 1 - i)) & 0x3F));
  }
  return length;
}

int JSEncodeUTF8(std::uint32_t code, std::string& text) {
  char bytes[4];
  const std::size_t length = JSEncodeUTF8(code, bytes);
  text.append(bytes, length);
  return static_cast<int>(length);
}

std::uint32_t JSCountCodePoints(std::string_view text) {
  std::uint32_t count = 0;
  for (std::size_t position = 0; position < text.size(); ++count) {
    const std::uint32_t length = LengthFromLead(static_cast<unsigned char>(text[position]));
    position += PresentLength(text, position, length);
  }
  return count;
}

// Each character has one byte that isn't of the form 10xxxxxx.
std::uint32_t JSCountKnownCodePoints(std::string_view text) {
  std::size_t count = text.size();
  for (; text.size() >= 8; text.remove_prefix(8)) {
    std::uint64_t eight;
    std::memcpy(&eight, text.data(), 8);
    // Leaves one bit for each byte with bit 7 set and bit 6 clear, whatever the byte order. Eight
    // bytes with two of these count as 6 characters.
    count -= static_cast<std::size_t>(
        std::popcount(eight >> 7 & ~(eight >> 6) & std::uint64_t{0x0101010101010101}));
  }
  for (const char byte : text)
    count -= (byte & 0xC0) == 0x80;
  return static_cast<std::uint32_t>(count);
}

std::size_t JSSkipLeadingWhiteSpace(std::string_view text) {
  // Beside the one-byte blanks: U+0085, U+00A0, U+1680, U+2000 to U+200A, U+2028 and U+2029.
  const auto is_blank = [](std::uint32_t code) {
    return (code >= 9 && code <= 13) || code == 32 || code == 0x85 || code == 0xA0 ||
           code == 0x1680 || (code >= 0x2000 && code <= 0x200A) || code == 0x2028 || code == 0x2029;
  };
  std::size_t position = 0;
  while (position < text.size()) {
    const JSCharacter character = JSDecodeUTF8(text, position);
    // A cut-off character decodes to U+FFFD, which isn't blank and ends the run.
    if (!is_blank(character.code)) break;
    position += character.length;
  }
  return position;
}
