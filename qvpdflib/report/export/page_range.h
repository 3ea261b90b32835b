// The pages that an export is asked for.
#pragma once

#include <cstdint>
#include <limits>

// Pages count from 0, and both ends belong to it. What the document doesn't have is left out.
struct qvPageRange {
  std::int64_t first = 0;
  std::int64_t last = std::numeric_limits<std::int32_t>::max();
};
