// How far down texts reach when rows are looked for. Letters of one line may touch the next one,
// and a larger bullet reaches into it; yet what stands on one baseline is always in one row.
#pragma once

#include "report/tables/conversion/phrases.h"

struct qvRowExtent {
  std::int32_t top = 0;
  std::int32_t bottom = 0;  // belongs to it
};

// For each phrase, in any order.
std::vector<qvRowExtent> qvFindRowExtents(std::span<const qvPhrase> phrases);
