// What a page shows twice on one spot, as makers do to make text look bold. Of two objects of the
// same type, content and paint whose edges differ by less than a point, the earlier one goes.
#pragma once

#include "report/objects/containers/members.h"
#include "report/optimizer/text_piece.h"

void qvRemoveDuplicates(qvTextPieces& pieces);
// Lines, frames and polygons; null takes their places in the list.
void qvRemoveDuplicateFigures(qvMembers& objects);
