// What stands below a table, or lies in it without being part of it, moves when its rows get higher
// or its columns wider (room_finder.h).
#pragma once

#include <vector>

#include "platform/geometry.h"

class qvTable;

// How far down things in and below a table move when rows of it get higher; up where it is
// negative.
struct qvShiftOfRows {
  struct Step {
    float from;
    float by;
  };
  std::vector<Step> steps;  // from each height of the page on
  // Grounds of rows and rules around them end near the first step. Edges from here on go along.
  float edges_from;

  float At(float y) const;
  float OfEdge(float y) const;
};
// Before the table changes. False where there is no room: then nothing moves. What lies in the
// table without being part of it, like the grounds of its rows, goes with them.
bool qvMakeRoomForRows(qvTable& table, const qvShiftOfRows& shift);

// The same for columns: what lies behind one place moves to the right, or over what goes where `by`
// is negative. Then all of it is made narrower.
struct qvShiftOfColumns {
  float from;
  float by;
  float left = 0;  // of the table
  float scale = 1;

  float At(float x) const;
};
void qvMoveWithColumns(qvTable& table, const qvShiftOfColumns& shift);
// How far it can go to the right.
float qvFindEndBeside(const qvTable& table);

struct qvLooseThing {  // lies in the table without being part of it
  qvRectF rect;
  bool is_figure;  // only its edges take room
};
std::vector<qvLooseThing> qvFindLooseThings(const qvTable& table);
