// Parts of a line that were drawn apart, as far as they belong to one line of text: in the order of
// a script that is read from the right, or in another font after everything else.
#pragma once

#include "export/flow/drawn_text/drawn_line.h"

// Of the gap between a line and what stands at its right.
struct qvRoomBetween {
  qvRoomBetween(const qvDrawnLine& line, const qvDrawnLine& next)
      : qvRoomBetween(line, line.GetMainRun(), next) {}
  // For a line with any number of parts: its main run takes long to find.
  qvRoomBetween(const qvDrawnLine& line, const qvDrawnRun& main_run, const qvDrawnLine& next);
  bool is_line;
  bool has_blank;
};

// The next part lies at the right. Right to left is what one of the two is.
void qvJoinParts(qvDrawnLine& line, qvDrawnLine&& next, bool has_blank, bool is_right_to_left);
