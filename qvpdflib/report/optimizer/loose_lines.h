// Justified lines whose few words stand so far apart that each gap could part columns. They are
// lines all the same: their blanks are as wide as each other, they fill a column that other lines
// fill, too, and the first word of the next line wouldn't have had room.
#pragma once

#include "report/optimizer/text_piece.h"

// What goes on in such a line says so (qvTextPiece::goes_on).
void qvMarkLooseLines(qvTextPieces& pieces);
