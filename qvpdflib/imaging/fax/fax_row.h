// A fax row as both coders see it: the positions where its colour changes, beginning in white.
// Even elements turn black, odd ones white. -1 stands in front of them and the width several
// times behind, so that nobody has to look for the ends.
#pragma once

#include <vector>

namespace fax {

// How often the width stands behind the last change: a search steps by two and reads one ahead.
constexpr int end_marks = 4;

inline int* FirstChange(std::vector<int>& row) {
  return row.data() + 1;
}

// The first change right of a0 (-1 = before the row), in steps of two because every other one
// goes to the wrong colour. `change` is the last one that may stand left of a0 or at it.
inline const int* FindB1(const int* change, int a0, int columns) {
  while (*change <= a0 && *change < columns)
    change += 2;
  return change;
}

}  // namespace fax
