// Where a form shows words or ink. The mouse asks for that at each move, and finds it without any
// object being made: the form is drawn around the place, within the limits of a page, and what was
// painted there stays known until something changes. Words count as a whole, with the gaps between
// their letters.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/geometry.h"

class qvFormXObject;

class qvFormInk {
 public:
  // Are there any within so many pixels of that place of the page? The zoom is that of the view.
  bool IsNear(qvFormXObject& form, qvPointF place, int zoom, int pixels);

 private:
  void Draw(qvFormXObject& form, qvPoint pixel);
  bool IsInked(int x, int y) const;

  int zoom_ = 0;
  std::uint32_t changes_ = 0;
  bool takes_long_ = false;
  qvRect known_;             // pixels from the page's corner
  std::vector<bool> inked_;  // row by row
};
