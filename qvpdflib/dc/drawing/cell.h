// What the devices of exporters hear about a cell of a table, before it draws itself. Every row
// tells all its cells, also those that a merged cell covers; those draw nothing.
#pragma once

#include "dc/device.h"

struct qvDC::Cell {
  // Bits of the borders. Numbers as hosts know them.
  enum Sides : std::int32_t { Top = 1, Bottom = 2, Left = 1, Right = 2 };

  std::int32_t width = 0;                 // of its column, twips
  std::int32_t height = 0;                // of its row
  std::int32_t horizontal_alignment = 1;  // left, centre, right, justified
  std::int32_t vertical_alignment = 3;    // top, centre, bottom
  std::int32_t horizontal_borders = 0;    // Top and Bottom
  std::int32_t vertical_borders = 0;      // Left and Right
  COLORREF background = qvNoColor;
  COLORREF border_color = 0;
  std::int32_t border_width = 0;  // points; 0 = the thinnest line
  // Above 1 only for the first cell of a merged range, which lies wholly in the table.
  std::int32_t column_span = 1;
  std::int32_t row_span = 1;
};
