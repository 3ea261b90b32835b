// JPEG 2000, as files (JP2) and as bare code streams.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imaging/image.h"

// Into 32 bits a pixel, colours as sRGB.
img_status img_jp2_decode_image(std::span<const std::uint8_t> data, vgl_image& image,
                                const Limits& limits);
// A picture of one component, one byte a pixel, rows top-down.
struct GrayImage {
  int width = 0;
  int height = 0;
  std::vector<std::uint8_t> samples;
};
img_status img_jp2_decode_grey(std::span<const std::uint8_t> data, GrayImage& image,
                               const Limits& limits);

// A JP2 file. A rate level below 100 compresses to level / 1000 of the size; from 100 on,
// nothing is lost.
img_status img_jp2_encode_image(const vgl_image& image, std::vector<std::uint8_t>& file,
                                int rate_level, bool grey);

// Row by row, for writers that never hold the whole picture.
class vgl_jp2_writer {
 public:
  // Quality 0 to 9 compresses to quality / 100 of the size, from 10 on without loss.
  img_status img_jp2_enc_start(int quality, int width, int height, bool grey);
  // Red, green, blue, or one gray byte a pixel; the top row first.
  img_status img_jp2_enc_add_row(std::span<const std::uint8_t> row);
  img_status img_jp2_enc_finish(std::vector<std::uint8_t>& file);

 private:
  int quality_ = 0;
  int width_ = 0;
  int height_ = 0;
  bool grey_ = false;
  std::vector<std::uint8_t> samples_;
};
