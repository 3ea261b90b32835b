// The picture records that all codecs give and take, and the codecs' result codes.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/base.h"

// Results of the codecs; they also reach hosts as numbers.
enum img_status : int {
  IMG_OK = 0,
  IMG_INVALID_IMAGE = -1,  // no picture, or one where an empty record is needed
  IMG_END_OF_STREAM = -2,
  IMG_END_OF_FILE = -3,
  IMG_UNSUPPORTED = -4,  // data of an unknown format
  IMG_INVALID_ARGUMENT = -5,
  IMG_CODEC_INIT = -6,
  IMG_CODEC_STREAM = -7,
  IMG_CODING_FAILED = -8,
  IMG_OUT_OF_MEMORY = -9,  // or beyond the limits of this decoding
  IMG_SEEK = -10,
  IMG_OPEN_FILE = -11,
};

// No byte of Flate data stands for more than so many: a picture that claims more is cut off.
constexpr std::size_t img_best_flate_compression = 1032;

// The brightness of 0x..RRGGBB, from 0 to 255.
constexpr int qvGrayOf(std::int32_t color) {
  return ((color >> 16 & 255) * 74 + (color >> 8 & 255) * 155 + (color & 255) * 27) >> 8;
}

// 32 bits a pixel: blue in the low byte, then green, red, and a top byte without colour.
// Rows are stored bottom-up. Bi-level pictures hold 0x00FFFFFF (white) and 0 (black).
struct vgl_image {
  int width = 0;
  int height = 0;
  std::vector<std::uint32_t> pixels;

  bool HasPixels() const { return !pixels.empty(); }
  std::uint32_t* Row(int y_from_top) {
    return pixels.data() + std::size_t(height - 1 - y_from_top) * std::size_t(width);
  }
  const std::uint32_t* Row(int y_from_top) const {
    return const_cast<vgl_image*>(this)->Row(y_from_top);
  }
};

// One bit a pixel, 1 = black, rows top-down, the leftmost pixel in the highest bit. This is
// the form that the bi-level coders work on; bits beyond the width are 0.
struct vgl_bitmap {
  int width = 0;
  int height = 0;
  std::vector<std::uint8_t> bits;

  std::size_t Stride() const { return (std::size_t(width) + 7) / 8; }
  std::uint8_t* Row(int y) { return bits.data() + std::size_t(y) * Stride(); }
  const std::uint8_t* Row(int y) const { return bits.data() + std::size_t(y) * Stride(); }
};
