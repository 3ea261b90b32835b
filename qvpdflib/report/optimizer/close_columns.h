// Columns may stand so close to each other that their cells look like the words of one line. What
// tells them apart is that the cells below each other are in line, and words aren't.
#pragma once

#include "report/optimizer/text_piece.h"

// Marks the pieces that begin a column after a gap that could be a blank. All are to become a
// table.
void qvMarkCloseColumns(qvTextPieces& pieces);
// The same for a whole page, which may have tables among its prose. Texts that show a whole row are
// cut: their maker has drawn the blanks between words, but none between columns.
void qvCutCloseColumns(qvTextPieces& pieces);
