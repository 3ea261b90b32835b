// Parts of a line that were drawn apart, as far as they belong to one line of text: in the order of
// a script that is read from the right, or in another font after everything else.
#pragma once

#include "export/flow/drawn_text/drawn_line.h"

// Of the gap between a line and what stands at its right.
struct qvRoomBetween {
  qvRoomBetween(const qvDrawnLine& line, const qvDrawnLine& next);
  bool is_line;
  bool has_blank;
};

// The next part lies at the right.
void qvJoinParts(qvDrawnLine& line, qvDrawnLine&& next, bool has_blank);
