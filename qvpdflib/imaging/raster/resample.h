// Pictures in another size. With `keep_aspect` they become as large as they can within that size.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imaging/image.h"

// Soft: a cubic B-spline.
img_status img_resample_bicubic(vgl_image& image, int height, int width, bool keep_aspect);
// With `pad` the result has the size that was asked for, and is white beside and below the picture.
img_status img_resample_bilinear(vgl_image& image, int height, int width, bool keep_aspect,
                                 bool pad);
// Each pixel becomes a square of so many.
img_status img_zoom(vgl_image& image, int factor);

// Rows of bytes from the bottom up, each padded to four.
struct img_row_format {
  int width = 0;
  int height = 0;
  int bytes_per_pixel = 3;

  std::size_t Stride() const {
    return (std::size_t(width) * std::size_t(bytes_per_pixel) + 3) / 4 * 4;
  }
};
// Bilinear, in whole numbers.
std::vector<std::uint8_t> img_downsample_rows(std::span<const std::uint8_t> rows,
                                              const img_row_format& from, int width, int height);
