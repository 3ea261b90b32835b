// The order in which most older TrueType fonts have their first glyphs. It is the last way to a
// character for a document that names glyphs by number, without the program and without their text.
#pragma once

#include <cstdint>
#include <string_view>

// Is the font, by its name in a document, of a family that has this order?
bool qvHasStandardGlyphOrder(std::string_view font_name);
// 0 for the first three glyphs, which are no characters, and beyond those that the families share.
char16_t qvCharacterOfStandardGlyph(std::uint32_t glyph);
