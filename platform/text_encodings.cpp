// Text between its encodings: Windows-1252, UTF-8 and UTF-16.
#include <algorithm>
#include <cstring>

#include "platform/text.h"

namespace {

// Stands for whatever can't be decoded: malformed UTF-8, unpaired surrogates and values above
// 0x10FFFF.
constexpr char32_t kReplacement = 0xFFFD;

// The codes 0x80 to 0x9F; the rest is the same as in Unicode.
constexpr char16_t kWindows1252[32] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,  //
    0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,  //
    0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,  //
    0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

bool IsAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return (c & 0x80) == 0; });
}

// One character of UTF-8, stepping over it; over one byte when it is malformed.
char32_t NextUTF8(std::string_view text, std::size_t& position) {
  const auto byte = [&](std::size_t index) -> unsigned {
    // Past the end it reads as 0, which is no continuation byte, so a sequence that is cut off
    // fails the test in the loop.
    return index < text.size() ? static_cast<unsigned char>(text[index]) : 0;
  };
  const unsigned first = byte(position++);
  if (first < 0x80) return first;
  const int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
  // 80 to BF can't begin a character, C0 and C1 could only begin overlong forms, and from F5 on
  // the result would exceed 0x10FFFF.
  if (first < 0xC2 || first > 0xF4) return kReplacement;
  char32_t character = first & (0x3F >> more);
  for (int i = 0; i < more; ++i) {
    const unsigned next = byte(position + static_cast<std::size_t>(i));
    if ((next & 0xC0) != 0x80) return kReplacement;
    character = character << 6 | (next & 0x3F);
  }
  constexpr char32_t smallest[4] = {0, 0x80, 0x800, 0x10000};
  // The first test refuses forms longer than needed, such as E0 80 80 for 0; the last refuses
  // surrogates, which would end up as half pairs in UTF-16.
  if (character < smallest[more] || character > 0x10FFFF || (character & ~0x7FFu) == 0xD800) {
    return kReplacement;
  }
  position += static_cast<std::size_t>(more);
  return character;
}

}  // namespace

char16_t Windows1252ToWide(char character) {
  const auto code = static_cast<unsigned char>(character);
  return code >= 0x80 && code < 0xA0 ? kWindows1252[code - 0x80] : code;
}

std::u16string Windows1252ToWide(std::string_view text) {
  std::u16string wide(text.size(), u'\0');
  std::transform(text.begin(), text.end(), wide.begin(),
                 [](char character) { return Windows1252ToWide(character); });
  return wide;
}

int WideToWindows1252(char16_t character) {
  // The codes that the table maps to themselves, such as 0x81, are found there; U+0080 is not, and
  // gives -1.
  if (character < 0x80 || (character >= 0xA0 && character < 0x100)) return character;
  const auto* found = std::find(std::begin(kWindows1252), std::end(kWindows1252), character);
  return found == std::end(kWindows1252) ? -1 : static_cast<int>(0x80 + (found - kWindows1252));
}

// Works by UTF-16 unit, so the result is as long as the text, and a surrogate pair becomes the
// substitute twice.
std::string WideToWindows1252(std::u16string_view text, char otherwise) {
  std::string bytes(text.size(), '\0');
  std::transform(text.begin(), text.end(), bytes.begin(), [otherwise](char16_t character) {
    const int code = WideToWindows1252(character);
    return code < 0 ? otherwise : static_cast<char>(code);
  });
  return bytes;
}

bool FitsWindows1252(std::u16string_view text) {
  return std::all_of(text.begin(), text.end(),
                     [](char16_t character) { return WideToWindows1252(character) >= 0; });
}

std::u16string UTF8ToWide(std::string_view text) {
  if (IsAscii(text)) return {text.begin(), text.end()};
  std::u16string wide;
  // Enough for any input: no byte adds more than one unit, and a character of four bytes makes
  // two.
  wide.reserve(text.size());
  for (std::size_t at = 0; at < text.size();)
    AppendWide(wide, NextUTF8(text, at));
  return wide;
}

std::string WideToUTF8(std::u16string_view text) {
  std::string bytes;
  bytes.reserve(text.size());
  for (std::size_t at = 0; at < text.size();)
    AppendUTF8(bytes, NextCharacter(text, at));
  return bytes;
}

std::u16string DecodeText(std::string_view bytes, TextEncoding encoding) {
  if (encoding == TextEncoding::UTF8) return UTF8ToWide(bytes);
  const bool big =
      encoding == TextEncoding::UTF16BigEndian || encoding == TextEncoding::UTF32BigEndian;
  // Relies on the order of the enumerators: those up to UTF16LittleEndian are read in units of two
  // bytes.
  const std::size_t size = encoding <= TextEncoding::UTF16LittleEndian ? 2 : 4;
  std::u16string text;
  text.reserve(bytes.size() / size);
  // An incomplete unit at the end is dropped. A byte order mark stays in the text as U+FEFF.
  for (; bytes.size() >= size; bytes.remove_prefix(size)) {
    char32_t unit = 0;
    for (std::size_t i = 0; i < size; ++i) {
      unit = unit << 8 | static_cast<unsigned char>(bytes[big ? i : size - 1 - i]);
    }
    // The halves of a UTF-16 pair are appended one by one, unchanged, and so form the pair again.
    AppendWide(text, unit > 0x10FFFF ? kReplacement : unit);
  }
  return text;
}

// The position must lie before the end. An unpaired surrogate takes one unit, so loops over a text
// move on.
char32_t NextCharacter(std::u16string_view text, std::size_t& position) {
  const char32_t unit = text[position++];
  if ((unit & 0xF800) != 0xD800) return unit;
  if (unit >= 0xDC00 || position == text.size() || (text[position] & 0xFC00) != 0xDC00) {
    return kReplacement;
  }
  // D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600.
  return 0x10000 + ((unit - 0xD800) << 10) + (text[position++] - 0xDC00u);
}

void AppendUTF8(std::string& text, char32_t character) {
  if (character < 0x80) {
    text += static_cast<char>(character);
    return;
  }
  const int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
  constexpr unsigned lead[4] = {0, 0xC0, 0xE0, 0xF0};
  // For 0x20AC, two more bytes are needed: E2 is written here, then 82 and AC in the loop.
  text += static_cast<char>(lead[more] | character >> (6 * more));
  for (int shift = 6 * (more - 1); shift >= 0; shift -= 6) {
    text += static_cast<char>(0x80 | (character >> shift & 0x3F));
  }
}

std::u16string Reversed(std::u16string_view text) {
  std::u16string reversed(text);
  for (std::size_t at = 0, next = 0; at < text.size(); at = next) {
    NextCharacter(text, next);
    // NextCharacter only tells the length, so pairs keep their inner order and a lone surrogate is
    // copied as it is. In a letter followed by a pair, the letter goes to index 2 and the pair to
    // 0.
    text.copy(&reversed[text.size() - next], next - at, at);
  }
  return reversed;
}

void AppendWide(std::u16string& text, char32_t character) {
  if (character < 0x10000) {
    text += static_cast<char16_t>(character);
    return;
  }
  // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000: 0x1F600 gives D7C0 + 7D = D83D, then
  // DE00.
  text += static_cast<char16_t>(0xD7C0 + (character >> 10));
  text += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
}
