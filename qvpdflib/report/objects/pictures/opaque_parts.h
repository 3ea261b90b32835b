// Which parts of a picture hide what lies below it, on a grid over its unit square. The mouse asks
// for that at each move, and a large mask takes long to read.
#pragma once

#include <vector>

#include "platform/geometry.h"

class qvPicture;

class qvOpaqueParts {
 public:
  explicit qvOpaqueParts(const qvPicture& picture);
  // Are there any in that part of the square?
  bool AreIn(const qvRectF& part) const;

 private:
  std::vector<bool> cells_;  // row by row
};
