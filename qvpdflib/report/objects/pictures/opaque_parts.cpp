/*
 * Draws the picture once onto a small canvas and notes for each cell whether anything was painted
 * there. Later questions only search those cells and never touch the picture again, so a changed
 * picture needs a new object.
 */
#include "report/objects/pictures/opaque_parts.h"

#include <algorithm>

#include "dc/screen/windows_dc.h"
#include "platform/page_work.h"
#include "report/objects/pictures/picture.h"

// Cells along each side: about as many as the picture has pixels on a screen.
static constexpr int side = 512;

qvOpaqueParts::qvOpaqueParts(const qvPicture& picture) : cells_(std::size_t{side} * side) {
  const qvPageWork work;
  qvCanvas canvas(side, side);
  {
    qvGdiplusDC dc(canvas);
    dc.visible = {0, 0, side, side};
    dc.LimitWork();
    // No flip: row 0 is y = 0 of the unit square, which is how AreIn looks it up.
    picture.DrawImage(dc, {side, 0, 0, side, 0, 0});
  }
  for (int y = 0; y < side; ++y) {
    const auto row = canvas.Row(y);
    std::transform(row.begin(), row.end(), cells_.begin() + std::ptrdiff_t{y} * side,
                   [](std::uint32_t pixel) { return pixel >> 24 != 0; });
  }
}

bool qvOpaqueParts::AreIn(const qvRectF& part) const {
  const auto cell = [](float place) {
    // 0.5 falls into cell 256; 1 would be 512 and is held at 511.
    return static_cast<int>(std::clamp(place * side, 0.0f, side - 1.0f));
  };
  if (part.right < 0 || part.bottom < 0 || part.left > 1 || part.top > 1) return false;
  for (int y = cell(part.top); y <= cell(part.bottom); ++y) {
    const auto row = cells_.begin() + std::ptrdiff_t{y} * side;
    const auto end = row + cell(part.right) + 1;
    if (std::find(row + cell(part.left), end, true) != end) return true;
  }
  return false;
}
