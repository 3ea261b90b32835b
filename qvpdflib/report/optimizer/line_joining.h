// The first level of the optimiser: texts that stand on one baseline, in one font and close enough
// to each other, become one line. Glyphs from a content are joined at their places, so nothing
// moves; texts that are laid out are spread over the room that they had.
#pragma once

#include <span>

#include "report/optimizer/text_piece.h"

struct qvJoinOptions {
  bool apart_when_overlapping = false;
  bool apart_beyond_a_blank = false;
  const qvRect* area = nullptr;  // no line begins outside of it
  // What lines in several styles may show as letters.
  qvLigatures ligatures = qvLigatures::Count;
};

// The pieces are in the order of their rows, and stay so.
void qvJoinLines(qvTextPieces& pieces, const qvJoinOptions& options);

// Whether the glyphs of both can be one text, however far apart they are.
bool qvCanJoinGlyphs(const qvTextPiece& a, const qvTextPiece& b);
// Of two or more such pieces, from left to right.
qvTextPiece qvJoinGlyphs(std::span<const qvTextPiece* const> pieces);
