// The names that fonts give their glyphs ("eacute", "uni20AC"), and the encodings of simple fonts,
// which lead from a code to such a name.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

// Holds its letters itself: thousands of pointers would have to be set at every start.
struct qvGlyphName {
  std::string_view Name() const { return name; }
  std::u16string_view Text() const { return text; }

  char name[40];
  char16_t text[5];
};
// Sorted by name.
std::span<const qvGlyphName> qvKnownGlyphNames();

// What a glyph of that name says: one character, several for a ligature, nothing when the name
// doesn't tell.
std::u16string qvTextOfGlyphName(std::string_view name);
// The name of a character; "uni20AC" for those without one of their own.
std::string qvNameOfCharacter(char32_t character);

// A name for each code, empty where there is none.
using qvEncodingNames = std::array<std::string_view, 256>;
// "WinAnsiEncoding", "MacRomanEncoding", "MacExpertEncoding", "StandardEncoding", PostScript's
// "ISOLatin1Encoding" and "CEEncoding", and the own encodings of "Symbol" and "ZapfDingbats"; null
// for other names.
const qvEncodingNames* qvFindEncoding(std::string_view name);
