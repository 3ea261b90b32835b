// Places come from files, so they may be huge, or no numbers at all. This is the one way from such
// a float to the whole units that hosts and exporters get.
#pragma once

#include <cmath>
#include <cstdint>

#include "platform/geometry.h"

// The nearest, halves away from zero, and small enough that two can be added.
inline std::int32_t qvRounded(float value) {
  constexpr std::int32_t most = (1 << 30) - 1;
  if (std::fabs(value) < static_cast<float>(most))
    return static_cast<std::int32_t>(std::lround(value));
  return value > 0 ? most : value < 0 ? -most : 0;
}

inline qvRect qvRounded(const qvRectF& rect) {
  return {qvRounded(rect.left), qvRounded(rect.top), qvRounded(rect.right), qvRounded(rect.bottom)};
}
