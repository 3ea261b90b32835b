// What the room between two glyphs of a line means. Whoever reads, cuts, joins or exports text asks
// here, so that all of them find the same words and the same columns.
//
// A gap reaches from the end of one glyph's advance to the start of the next glyph that isn't a
// blank. The em is that of the glyph before, measured along the line and as large as the letters
// look (qvPDFFont::GetApparentEm). All lengths have the same unit, whichever that is.
#pragma once

#include <algorithm>
#include <vector>

// Does it part two words? Kerning and letter spacing don't. Where the content shows a blank of its
// own in the gap, little room is enough.
constexpr bool qvIsBlankGap(float gap, float em, bool holds_blank = false) {
  return gap > (holds_blank ? 0.03f : 0.15f) * em;
}

// Is it more than the stretched blank of a justified line, so that what follows begins at a place
// of its own, like the next cell of a row? That is half a blank and 45 percent of a line's height.
// Without the width of the font's blank, a quarter of an em counts.
constexpr bool qvIsWideGap(float gap, float em, float blank_width = 0) {
  return gap > (blank_width > 0 ? blank_width : em / 4) / 2 + 0.52f * em;
}

// The room that nearly all letters have between them, from the gaps between the letters of a line.
// It doesn't part words. 0 when there are too few to tell, or when they stand apart like words.
inline float qvLetterSpacingOf(std::vector<float> gaps, float em) {
  if (gaps.size() < 3) return 0;
  const auto narrow = gaps.begin() + std::ssize(gaps) / 4;
  std::ranges::nth_element(gaps, narrow);
  return *narrow < 0.4f * em ? *narrow : 0;
}
