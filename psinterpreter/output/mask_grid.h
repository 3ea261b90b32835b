// Masks that two loops paint as a grid of tiles. Where all of them fit into the samples of one,
// they become one mask with the same look: its gaps are samples that aren't painted.
#pragma once

#include <functional>
#include <vector>

#include "psinterpreter/output/records.h"

class psMaskGrid {
 public:
  // False for one that isn't like those before, and for more tiles than it takes.
  bool Add(const psImageRecord& tile);
  // Empties the grid, whatever `emit` throws.
  void Finish(psMemory& memory, const std::function<void(psImageRecord)>& emit);
  void Clear();

 private:
  struct Place {
    double x;  // on the page
    double y;
  };

  psImageRecord first_;
  std::vector<Place> places_;
};
