// What a line looks like besides its way.
#pragma once

#include <cstdint>
#include <vector>

enum class LineCap : std::uint8_t { Butt = 0, Round = 1, Square = 2 };
enum class LineJoin : std::uint8_t { Miter = 0, Round = 1, Bevel = 2 };

struct qvStroke {
  float width = 1;  // in the units of the path; 0 = a pixel
  LineCap cap = LineCap::Butt;
  LineJoin join = LineJoin::Miter;
  float miter_limit = 10;
  float dash_phase = 0;
  std::vector<float> dashes = {};  // lengths of dashes and gaps in turn; empty = solid
};
