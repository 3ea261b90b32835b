// How a brush covers the page with an area of its own space (twips, y downwards): once, or again
// and again, every other tile mirrored if wanted. Devices only repeat, so the mirrored tiles are
// part of the cell that they get.
#pragma once

#include <cstdint>
#include <vector>

#include "dc/drawing/fill.h"

// Numbers as files know them.
enum class qvTileMode : std::uint32_t { None = 0, Tile = 1, FlipX = 2, FlipY = 3, FlipXY = 4 };

// The matrix leads from the brush's space to the page.
qvTiling qvMakeTiling(const qvRectF& area, qvTileMode mode, const qvMatrix& matrix);
// From the area to each tile of that cell; the first is the area itself.
std::vector<qvMatrix> qvPlaceTiles(const qvRectF& area, qvTileMode mode);
