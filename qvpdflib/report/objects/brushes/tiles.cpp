/*
 * Works out the tiles of one cell as matrices and, from the farthest of them, the size of the cell
 * and its step.
 */
#include "report/objects/brushes/tiles.h"

qvTiling qvMakeTiling(const qvRectF& area, qvTileMode mode, const qvMatrix& matrix) {
  const qvRectF cell = area.United(qvPlaceTiles(area, mode).back().BoundsOf(area));
  return {cell, mode == qvTileMode::None ? qvPointF() : qvPointF{cell.Width(), cell.Height()},
          matrix};
}

// Mirrored at the edge that two tiles share.
std::vector<qvMatrix> qvPlaceTiles(const qvRectF& area, qvTileMode mode) {
  // x becomes 2 * right - x: with an area from 0 to 100, this tile covers 100 to 200, and the cell
  // is 200 wide.
  const qvMatrix beside{-1, 0, 0, 1, 2.0 * area.right, 0};
  const qvMatrix below{1, 0, 0, -1, 0, 2.0 * area.bottom};
  switch (mode) {
    case qvTileMode::FlipX:
      return {qvMatrix(), beside};
    case qvTileMode::FlipY:
      return {qvMatrix(), below};
    case qvTileMode::FlipXY:
      return {qvMatrix(), beside, below, beside.Then(below)};
    default:
      return {qvMatrix()};
  }
}
