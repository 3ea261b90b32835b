// Which line of a page follows which. Columns of text stand side by side, so the order of the rows
// doesn't tell.
#pragma once

#include "report/optimizer/text_piece.h"

class qvWideSpacing;

// -1 for a gap, 0 for the usual distance of lines of that size, 1 for the same line. Without a
// size, the height of the second one counts.
int qvCompareBaselines(const qvTextPiece& a, const qvTextPiece& b, std::int32_t size = 0);

// Blanks of a justified line may be stretched so far that it was cut at them. Where a line above or
// below runs across those gaps and ends where the parts do, they become one line again. The pieces
// are in the order of their baselines afterwards.
void qvRejoinLooseLines(qvTextPieces& pieces);

// The numbers of lines that stand right below each other, from the top down. The pieces are in the
// order of their baselines. Markers of lists are in none.
std::vector<std::vector<std::size_t>> qvOrderByColumns(const qvTextPieces& pieces,
                                                       const qvWideSpacing& spacing);
