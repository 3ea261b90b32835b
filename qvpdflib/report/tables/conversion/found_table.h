// What a page says in rows: each text with the place where it stood. Which columns that makes is up
// to whoever puts several pages together; so no grid is laid over it.
#pragma once

#include "report/tables/conversion/phrases.h"
#include "report/tables/conversion/table_edges.h"

struct qvFoundTable {
  struct Cell {
    std::size_t row = 0;
    std::size_t row_span = 1;
    // Of its text; or the rules beside it, where it has all between them for itself.
    std::int32_t left = 0;
    std::int32_t right = 0;
    std::size_t column = 0;  // the same for texts in line above each other
    qvCellContent content = {};
    COLORREF background = qvNoColor;
  };

  // Its top left corner.
  void MoveTo(qvPoint place);

  std::vector<Cell> cells;  // row by row, from left to right
  qvTableEdges rows;        // on which horizontal rules lie
  std::vector<qvTableRule> horizontal_rules;
  std::vector<qvTableRule> vertical_rules;
};
