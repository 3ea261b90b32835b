// Formats know plain colours only. Words that the document paints otherwise, as with the inks of a
// printer, keep that when they become one text with words in other colours.
#pragma once

#include <span>

#include "report/optimizer/text_piece.h"

// Made of all of these, whose first one has given it its own colour.
void qvKeepColors(qvText& joined, std::span<const qvTextPiece* const> pieces);
