// Underlines and strike-outs that a page draws as lines of their own.
#pragma once

#include <optional>

#include "report/objects/containers/members.h"
#include "report/optimizer/text_piece.h"

// A frame that is at most 30 twips and a tenth of the reference size thick, as the line in its
// middle. Nothing for thicker ones, and for dots.
std::optional<qvRect> qvFrameToLine(const qvRect& frame, std::int32_t reference_size);

// Marks what may stand above or below the bar of a fraction: it isn't a raised sign of its line.
void qvMarkFractions(qvTextPieces& pieces, const qvMembers& objects);

// Marks the piece when such a line lies among the objects around its place; null takes the place of
// that line. Glyphs that couldn't be laid out again keep their line.
void qvTakeDecoration(qvTextPiece& piece, qvMembers& objects);

// The same for lines along several pieces that were drawn one after another: many programs set each
// letter or word by itself. The pieces are in the order of their places.
void qvTakeSharedDecorations(qvTextPieces& pieces, qvMembers& objects);

// The text gets the lines that its piece is marked with.
void qvApplyDecorations(qvTextPiece& piece);
