// Fonts whose glyphs are the bars of a code for machines to read. No other face has them, so what
// they show is drawn wherever a text would name its font only.
#pragma once

#include <functional>
#include <span>

#include "fonts/line_font.h"
#include "platform/geometry.h"

class qvPDFFont;

// Whether the text with these codes is a row of bars; its first glyph that paints something tells.
bool qvShowsBars(const qvPDFFont& font, std::span<const IqvLineFont::Code> text);

// Whether the glyphs of a font are such bars. They are asked for one by one, until that is known.
bool qvIsFontOfBars(int glyph_count, float em, const std::function<qvPathRef(int)>& get_outline);
