/*
 * Files the numbers of boxes in three grids over the same area, each box in the finest one where
 * it covers at most 64 cells.
 */
#include "export/docx/model/element_list.h"

void zwDocxBoxGrid::SetArea(int width, int height) {
  // GetRange divides by these, so they can't be 0.
  width_ = std::max(width, 1);
  height_ = std::max(height, 1);
}

zwDocxBoxGrid::Range zwDocxBoxGrid::GetRange(const DocxBox& box, int level) const {
  const std::int64_t side = sides[level];
  const auto cell = [side](int place, int extent) {
    // With a width of 12240, place 6000 falls into column 62 of 128. Places off the page go to the
    // outermost cells, where a search looks for them too.
    return static_cast<int>(std::clamp<std::int64_t>(place * side / extent, 0, side - 1));
  };
  // Questions about the space between two things can have their edges the wrong way round.
  return {cell(std::min(box.left, box.right), width_), cell(std::min(box.top, box.bottom), height_),
          cell(std::max(box.left, box.right), width_),
          cell(std::max(box.top, box.bottom), height_)};
}

int zwDocxBoxGrid::GetLevel(const DocxBox& box) const {
  constexpr int most_cells = 64;
  for (int level = 0; level + 1 < levels; ++level) {
    const Range range = GetRange(box, level);
    if ((range.right - range.left + 1) * (range.bottom - range.top + 1) <= most_cells) return level;
  }
  return levels - 1;
}

void zwDocxBoxGrid::Add(std::uint32_t number, const DocxBox& box) {
  Grow(number, {}, box);
}

void zwDocxBoxGrid::Grow(std::uint32_t number, const DocxBox& from, const DocxBox& to) {
  cells_.resize(starts[levels]);
  if (to.IsEmpty()) return;
  const int level = GetLevel(to);
  // The default range begins at the largest int and so contains no cell: after a change of level
  // the number enters every cell of its new range, while the old entries stay.
  const Range known = !from.IsEmpty() && GetLevel(from) == level ? GetRange(from, level) : Range();
  const Range range = GetRange(to, level);
  for (int y = range.top; y <= range.bottom; ++y) {
    for (int x = range.left; x <= range.right; ++x) {
      if (!known.Contains({x, y, x, y})) cells_[GetCell(level, x, y)].push_back(number);
    }
  }
}
