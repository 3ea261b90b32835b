// Tells the rows of a table from prose that stands side by side, by the words alone.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

class zwDocxTextWriter;

// The runs on one baseline, from the left.
using zwDocxTableLine = std::vector<zwDocxTextWriter*>;

std::vector<zwDocxTableLine> zwDocxCollectLines(std::vector<zwDocxTextWriter*> runs);
// Lines with several cells, and those of them that have numbers. Without any, columns of prose look
// the same.
struct zwDocxTableRows {
  std::size_t all = 0;
  std::size_t with_values = 0;
};
zwDocxTableRows zwDocxCountRows(std::span<const zwDocxTableLine> lines);
