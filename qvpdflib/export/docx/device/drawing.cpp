/*
 * Rounds to the nearest whole twip, with NaN taken as 0 and values clamped to ±4194304 before
 * lround; boxes convert edge by edge.
 */
#include "export/docx/device/drawing.h"

#include <algorithm>
#include <cmath>

int zwDocxToTwips(float value) {
  constexpr float farthest = 1 << 22;
  return std::isnan(value) ? 0
                           : static_cast<int>(std::lround(std::clamp(value, -farthest, farthest)));
}

qvRect zwDocxToTwips(const qvRectF& box) {
  return {zwDocxToTwips(box.left), zwDocxToTwips(box.top), zwDocxToTwips(box.right),
          zwDocxToTwips(box.bottom)};
}
