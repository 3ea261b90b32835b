// Fonts whose glyphs are the bars of a code for machines to read. No other face has them, so what
// they show is drawn wherever a text would name its font only.
#pragma once

#include <span>

#include "fonts/line_font.h"

class qvPDFFont;

// Whether the text with these codes is a row of bars; its first glyph that paints something tells.
bool qvShowsBars(const qvPDFFont& font, std::span<const IqvLineFont::Code> text);
