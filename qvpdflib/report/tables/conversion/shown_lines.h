// What a page shows of its texts. A maker may write all of a long list and show a window of it, or
// cut a label off at the edge of its cell, whether it draws that as a whole or letter by letter.
#pragma once

#include "report/optimizer/text_piece.h"

// The bounds of what a clip lets through.
qvRectF qvFindShownArea(const qvClipRef& clip);

// Those lines go of which nothing is seen in that area of the page.
void qvDropUnseenLines(qvTextPieces& pieces, const qvRectF& area);
// A line ends where its clip does: spreadsheets cut a value off where the next one stands, which is
// then in another column. What is cut off still belongs to its line.
void qvEndLinesAtClips(qvTextPieces& pieces);
