/*
 * Measures the gap between two parts of a line, and appends the right part to the left one. The
 * caller passes on whether a blank fills the gap; its place is set before the runs of the right
 * part are moved to count from the left part's origin.
 */
#include "export/flow/rtf_export/text/line_joining.h"

#include <cmath>

#include "fonts/glyph_gaps.h"

// In em of the first.
qvRoomBetween::qvRoomBetween(const qvDrawnLine& line, const qvDrawnRun& main_run,
                             const qvDrawnLine& next) {
  const qvDrawnStyle& style = main_run.style;
  const float em = style.size * style.stretch;
  const float gap = next.origin.x - line.origin.x - line.GetWidth();
  is_line = line.angle == 0 && next.angle == 0 && gap > -0.2f * em &&
            std::fabs(next.origin.y - line.origin.y) < 0.1f * em &&
            !qvIsWideGap(gap, em, style.font->blank_width * em);
  has_blank = qvIsBlankGap(gap, em);
}

void qvJoinParts(qvDrawnLine& line, qvDrawnLine&& next, bool has_blank, bool is_right_to_left) {
  const float shift = next.origin.x - line.origin.x;
  qvDrawnRun &before = line.runs.back(), &behind = next.runs.front();
  // The blank takes the whole gap.
  if (has_blank && before.is_from_right) {
    // Read from the right, the gap comes first in the text, while its edge is the last of the
    // places.
    before.text.insert(0, 1, u' ');
    before.places.push_back(std::max(shift, before.places.back()));
  } else if (has_blank && is_right_to_left) {
    behind.text += u' ';
    // Still counted from the next part's origin: an end at 50 with a shift of 53 gives -3, which
    // the loop below turns into 50.
    behind.places.insert(behind.places.begin(),
                         std::min(before.places.back() - shift, behind.places.front()));
  } else if (has_blank) {
    before.text += u' ';
    before.places.push_back(std::max(shift, before.places.back()));
  }
  for (qvDrawnRun& run : next.runs) {
    for (float& place : run.places)
      place += shift;
    line.runs.push_back(std::move(run));
  }
}
