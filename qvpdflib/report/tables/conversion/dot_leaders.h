// The dots that lead from words to their value. Forms set each by itself, as far from the next one
// as the cells of a table are.
#pragma once

#include "report/optimizer/text_piece.h"

// They go on with the words before them, and say so (qvTextPiece::goes_on).
void qvMarkDotLeaders(qvTextPieces& pieces);
