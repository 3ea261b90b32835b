// Palettes of the colours that a picture has most often, and pictures as indices into them. With a
// shift, colours that differ only in so many low bits count as one, and what is nearly white as
// white. With `keep_colors` such a group is shown as its first pixel, else without those bits.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imaging/image.h"

img_status img_reduce_colors(vgl_image& image, int count, int shift, bool keep_colors);
// To 2, 16 or 256 colours for 1, 4 or 8 bits; a coarse reduction shifts by 7, 6 or 3.
img_status img_reduce_to_bits(vgl_image& image, int bits, bool coarse, bool keep_colors);

struct img_indexed_image {
  int bits = 0;
  int width = 0;
  int height = 0;
  std::vector<std::uint32_t> palette;  // 0x00RRGGBB
  std::vector<std::uint8_t> indices;   // rows bottom-up, in whole bytes, the first pixel highest

  std::size_t RowBytes() const { return (std::size_t(width) * std::size_t(bits) + 7) / 8; }
  std::span<const std::uint8_t> Row(int from_bottom) const {
    return std::span(indices).subspan(std::size_t(from_bottom) * RowBytes(), RowBytes());
  }
};
img_status img_make_indexed(const vgl_image& image, img_indexed_image& indexed, int bits,
                            bool coarse, bool keep_colors);

// Different pixels, but no more than the limit; -1 = no limit. IMG_INVALID_IMAGE without any.
int img_count_colors(const vgl_image& image, int limit = -1);
