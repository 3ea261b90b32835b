// Operators that nobody would miss in a content: settings with which nothing is painted, saved
// states and text objects in which nothing is. Cutting elements out of a content leaves them
// behind, and they would add up with each round of editing and saving.
#pragma once

#include <cstddef>
#include <vector>

#include "core/filters/coder.h"

struct qvContentRange {
  std::size_t start = 0;
  std::size_t end = 0;
};

// In ascending order; none where the content doesn't nest as it should.
std::vector<qvContentRange> qvFindIdleOperators(ByteView content);
