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

// How much closer than usual the letters of a line stand to each other, but for a few, in ems. Its
// blanks are narrower by as much.
float qvTighteningOf(std::span<const qvLetterGap> line);
inline constexpr float qvMostTightening = 0.05f;  // beyond which letters would touch
