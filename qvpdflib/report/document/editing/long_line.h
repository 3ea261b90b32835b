// Where a line that was read from a page goes when somebody makes it longer or shorter. It stays in
// its column: that of the paragraphs around it, a cell between rules or beside other cells, or else
// the paper. In that it ends further to the right, grows from its middle or to the left, as it
// stood there.
#pragma once

#include <optional>

#include "report/text/layout/format_text.h"

class qvText;

struct qvLongLine {
  // The sides between which it is set. Where the line is wider than that, it has to wrap.
  float left = 0;
  float right = 0;
  qvTextLayout::Across alignment = qvTextLayout::Across::Left;
  bool fits_paper = false;  // in one line
  // Up to what stands before it. Where there is no room for more lines, it begins there.
  float farthest_left = 0;
  // Of the prose around it, from baseline to baseline; 0 when there is none.
  float line_distance = 0;
};

// For its new width, and that of its widest word; the box is still that of its former words. Null
// when it simply ends further to the right.
std::optional<qvLongLine> qvFindPlaceForLongLine(const qvText& line, const qvString& former_words,
                                                 float width, float word);

// From the baseline of a line to that of the nearest one above or below which is as large; 0 where
// none is near.
float qvFindLineDistance(const qvText& line);

// Where a text has to go that was this large and has grown over an edge of the paper: a line to the
// left, and several lines up.
qvPointF qvFindWayOntoPaper(const qvText& text, const qvRectF& former);

// Where a row of cells in one text ends that ended at the right of the former box and would now end
// elsewhere.
float qvFindEndOfRow(const qvText& row, const qvRectF& former, float end);
