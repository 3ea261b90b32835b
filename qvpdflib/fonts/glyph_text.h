// What drawn glyphs say. Whoever turns them back into characters, for the text of a page, a search
// or an export, asks here, so that all of them spell a word alike. For the room between glyphs, see
// glyph_gaps.h.
#pragma once

#include <cmath>
#include <cstdint>
#include <string>
#include <string_view>

class qvPDFFont;
class qvVariant;

// A font that doesn't say what its codes mean may have taken them from Unicode. Else empty when
// nobody knows.
std::u16string qvTextOfCode(const qvPDFFont& font, std::uint32_t code);
// Is it a glyph that shows a part of what the one before it says? XPS pages have letters with more
// than one.
bool qvIsSaidBefore(const qvPDFFont& font, std::uint32_t code);

// An /ActualText. One that begins with a character 0 is cut off there, but not empty on purpose.
std::u16string qvReadActualText(const qvVariant& value);
// Is it a text in place of glyphs that names none? Those who don't know what a glyph means write
// replacement characters and controls. Then the glyphs themselves say more.
bool qvSaysNothing(std::u16string_view actual_text);

// The letters of a ligature, with which a word couldn't be searched for or spelled; any other text
// as it is.
std::u16string_view qvSpellLigature(std::u16string_view glyph);
// A soft hyphen that was drawn is one that shows, and some programs end lines in one of its own
// kind.
constexpr char16_t qvSpellHyphen(char16_t unit) {
  return unit == u'\u00AD' || unit == u'\u2010' ? u'-' : unit;
}
// Expert fonts have small capitals and the figures of running text: private characters that end
// with the code of the plain one.
constexpr char16_t qvSpellExpertGlyph(char16_t unit) {
  return unit > 0xF720 && unit < 0xF800 ? static_cast<char16_t>(unit - 0xF700) : unit;
}
// Most ligatures of two letters have no character of their own, as "Th". A font that lacks one of
// the letters finds the glyph by this sign, which no text has; 0 for other letters.
char16_t qvSignOfLigature(char16_t first, char16_t second);
bool qvIsSignOfLigature(char16_t unit);

// ---- Accents that are set as glyphs of their own, before or after their letter ----

// The combining form of an accent; 0 for other characters.
char16_t qvMarkOfAccent(char16_t character);
inline char16_t qvMarkOfAccent(std::u16string_view glyph) {
  return glyph.size() == 1 ? qvMarkOfAccent(glyph[0]) : 0;
}

// The offset is that between the middles of both, along the line.
inline bool qvIsAccentOverLetter(float offset, float letter_width) {
  return std::fabs(offset) < 0.3f * letter_width;
}

// There, the dotless i of typesetters is an ordinary one.
constexpr std::u16string_view qvLetterBeneathAccent(std::u16string_view glyph) {
  return glyph == u"\u0131" ? u"i" : glyph;
}
