// What a page shows twice on one spot. The earlier one goes, if the later one stays.
#pragma once

#include "report/objects/containers/members.h"
#include "report/optimizer/text_piece.h"

// Texts of the same words and paint whose edges differ by less than a point, as makers do to make
// them look bold: the one that stays does so by itself. Where it can't, the others go back among
// the objects, if these are given.
void qvRemoveDuplicates(qvTextPieces& pieces, qvMembers* objects = nullptr);
// Lines, frames and polygons that the later one covers; null takes their places in the list. Thin
// ones stay, for they look darker when they are painted twice.
void qvRemoveDuplicateFigures(qvMembers& objects);
