// The vowel signs of Hebrew and Arabic are glyphs of their own, which stand somewhere over or under
// their letters. Measured from there, letters would lie apart like words.
#pragma once

#include <span>
#include <unordered_map>

#include "report/content/targets/reading_order.h"

// Moves each sign without a width to where its letter begins or ends, and answers where they were.
std::unordered_map<std::size_t, qvGlyphPlace> qvPlaceSignsAtLetters(std::span<qvDrawnGlyph> glyphs);
