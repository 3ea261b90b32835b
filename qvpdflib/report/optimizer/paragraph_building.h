// The second level of the optimiser: lines of one font that follow each other at a regular distance
// become one text that wraps. What its font couldn't show again stays lines.
#pragma once

#include <span>

#include "report/optimizer/text_piece.h"

class qvCellBorders;
class qvDocumentWords;

// No paragraph begins outside of the area, where one is given. The pieces are in the order of their
// rows afterwards. The words tell which hyphens are only there for the lines.
void qvBuildParagraphs(qvTextPieces& pieces, const qvRect* area, const qvCellBorders& borders,
                       qvDocumentWords& words);

// How far a line of a content may move, in em: what nobody sees. Makers of books also let quotes
// and dashes reach a little into the margin.
inline constexpr float qvUnseenMoveDown = 0.02f;
inline constexpr float qvUnseenMoveAlong = 0.05f;

// It has enough words to be running text; numbers don't count.
bool qvIsLongLine(const qvTextPiece& line);

// Whether the first word of the next line would fit behind a line, up to the right of their block.
bool qvHasRoomForNextWord(const qvTextPiece& line, const qvTextPiece& next, const qvRect& block);

// Of two or more lines, from the top down (paragraph_making.cpp). Null when lines of a content
// would leave their places.
qvRef<qvText> qvMakeParagraph(std::span<const qvTextPiece* const> lines, qvDocumentWords& words);
// Twips up to where a line could end for the first time.
float qvGetFirstWordWidth(const qvTextPiece& line);
