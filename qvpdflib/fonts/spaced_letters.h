// Words whose letters are set apart, as in headings and forms: "S i n g a p o r e" is one word.
// What parts them there may be as wide as a blank is elsewhere, so only the whole line tells it.
#pragma once

#include <span>
#include <vector>

// Between two glyphs of a line that aren't blanks, see glyph_gaps.h.
struct qvLetterGap {
  float room = 0;            // in ems of the glyph before
  bool holds_blank = false;  // the content shows one there
  char16_t before = 0;
  char16_t behind = 0;
};

// For each gap, whether it only sets the letters of a word apart.
std::vector<bool> qvFindSpacedLetters(std::span<const qvLetterGap> line);
