// What bi-level pictures need besides their bits: filling, combining, cutting, comparing and
// finding what hangs together. All of it works on vgl_bitmap, eight pixels at a time, and keeps
// the bits beyond the width at 0.
#pragma once

#include <cstdint>
#include <vector>

#include "imaging/image.h"

// How a picture is laid over another one; the numbers are those of JBIG2 data.
enum class img_operator : std::uint8_t { OR = 0, AND = 1, XOR = 2, XNOR = 3, REPLACE = 4 };

// A white picture. The caller has tested the size.
vgl_bitmap bmp_alloc(int width, int height);

// Every pixel from this row on.
void bmp_fill(vgl_bitmap& bitmap, int first_row, bool black);

// New rows at the bottom, or fewer; a negative height counts as 0.
void bmp_set_height(vgl_bitmap& bitmap, int height, bool black);

// Cuts off rows at the bottom, and columns as far as the rows keep their number of bytes.
void bmp_trim(vgl_bitmap& bitmap, int width, int height);

// 1 = black; everything outside the picture is white.
inline int bmp_pixel(const vgl_bitmap& bitmap, std::int64_t x, std::int64_t y) {
  if (x < 0 || x >= bitmap.width || y < 0 || y >= bitmap.height) return 0;
  return bitmap.Row(static_cast<int>(y))[x >> 3] >> (7 - (x & 7)) & 1;
}

// Lays the source's top left corner on (x, y) of the target; what sticks out is clipped.
void img_compose(vgl_bitmap& target, const vgl_bitmap& source, std::int64_t x, std::int64_t y,
                 img_operator combine);

// A rectangle as a picture of its own; where it lies outside the source it is white.
vgl_bitmap bmp_crop(const vgl_bitmap& source, std::int64_t x, std::int64_t y, int width,
                    int height);

std::uint64_t bmp_count_black(const vgl_bitmap& bitmap);

// In how many pixels the picture differs from the other one laid on (x, y), white around it.
std::uint64_t img_count_diff(const vgl_bitmap& bitmap, const vgl_bitmap& other, int x, int y);

// The pixels that are not light: those whose red, green or blue is below the threshold.
vgl_bitmap bmp_from_image(const vgl_image& image, int threshold = 144);
vgl_image bmp_to_image(const vgl_bitmap& bitmap);

// Corners are inclusive.
struct img_box {
  int x0 = 0;
  int y0 = 0;
  int x1 = 0;
  int y1 = 0;

  int Width() const { return x1 - x0 + 1; }
  int Height() const { return y1 - y0 + 1; }
  friend bool operator==(const img_box&, const img_box&) = default;
};

// Boxes around the connected black areas (neighbours by side or corner), in the order in which
// a reader from the top left meets them.
std::vector<img_box> img_find_components(const vgl_bitmap& bitmap);
