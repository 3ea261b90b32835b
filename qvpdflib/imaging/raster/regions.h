// Finds the boxes of separate marks, line by line, for a caller who can tell a whole mark from a
// piece or a pair. Marks are what is LIGHT in the picture. Rows count from the top.
#pragma once

#include <functional>
#include <vector>

#include "imaging/bitmap.h"

struct img_region_line {
  int core_top = 0;  // the rows that all its larger boxes share
  int core_bottom = 0;
  int top = 0;
  int bottom = 0;
  int average_width = 0;
  std::vector<img_box> boxes;  // from left to right
};
using img_regions = std::vector<img_region_line>;

// Is this one mark? It comes as a negative: dark on light.
using img_recognizer = std::function<bool(const vgl_image&)>;

// The picture is left gray, without its paper.
img_status img_find_regions(vgl_image& image, img_regions& lines, const img_recognizer& is_mark);

// Does the one box reach across the other, whose bottom lies in its rows or so many above or below?
bool img_spans_across(const img_box& outer, const img_box& inner, int above, int below);

// Tints the box, and a pixel around it, red (0), green (1) or blue (2); the number moves on.
void img_paint_box(vgl_image& image, const img_box& box, int& tint);
void img_paint_boxes(vgl_image& image, const img_regions& lines);
img_status img_paint_regions(vgl_image& image, const img_recognizer& is_mark);
