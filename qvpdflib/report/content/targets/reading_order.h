// Files may set the letters of a word in any order, even from the last to the first. Whoever reads
// text asks here which glyph comes next.
#pragma once

#include <span>
#include <vector>

#include "report/content/targets/glyph_place.h"

struct qvDrawnGlyph {
  qvGlyphPlace place;
  bool is_blank = false;
  bool is_accent = false;      // one that may stand over the letter before or behind it
  bool is_from_right = false;  // a Hebrew or Arabic letter
  char16_t wide_sign = 0;      // a Chinese, Japanese or Korean one; 0 for other letters
};

// Does the line of the one glyph reach the other? Glyphs may overlap as much as they like, by their
// spacing or because their font doesn't say how wide they are: a line goes on as long as it doesn't
// step back. Raised and lowered signs stay in it.
bool qvGoesOnInLine(const qvGlyphPlace& last, const qvGlyphPlace& next);

// The indexes of the glyphs as they are read, without blanks before the first one. That is the
// order of the drawing, but for what was drawn later and stands in a gap or directly beside an end
// of what is there. Lines that are read from the right may be drawn so, word by word.
std::vector<std::size_t> qvReadingOrderOf(std::span<const qvDrawnGlyph> glyphs);
