// Office programs set a line with gaps, and later what its font lacks into them: ticks, arrows, a
// word in another writing. Who reads the line wants those words where they stand.
#pragma once

#include <span>
#include <utility>
#include <vector>

#include "report/content/targets/reading_order.h"

struct qvFilledGap {
  std::size_t behind;  // the letter; the one that was drawn before it stands on the other side
  bool begins_line;    // then it doesn't
  // From their first letters to the ones behind their last. They follow each other on the line.
  std::vector<std::pair<std::size_t, std::size_t>> words;
};

// The letters are those of the glyphs, without blanks. No word fills two gaps.
std::vector<qvFilledGap> qvFindFilledGaps(std::span<const qvDrawnGlyph> glyphs,
                                          std::span<const qvDrawnGlyph* const> letters);
