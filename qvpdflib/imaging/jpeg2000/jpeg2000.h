// JPEG 2000 through OpenJPEG, as files (JP2) and as bare code streams. Samples of any precision
// come out as 8 bits, coarser components at full size, palettes applied; opacity comes apart
// from the colours. Profiles are not applied.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imaging/image.h"

enum class Jp2Colours { Gray = 1, RGB = 3, CMYK = 4 };

// The colours of a picture, one byte each; rows top-down without padding.
struct Jp2Image {
  int width = 0;
  int height = 0;
  Jp2Colours colours = Jp2Colours::Gray;
  int channels = 1;  // bytes of a pixel: as many as the kind's number says, or as were wanted
  std::vector<std::uint8_t> samples;
};

// The opacity is a gray picture. Indices are for who has the palette: they keep their values with
// fewer than 8 bits, and one in the file isn't applied.
// Shown colours are for who has no colour space of his own: Lab becomes red, green and blue.
enum class Jp2Part { Colours, ShownColours, Opacity, Indices };

// IMG_UNSUPPORTED for what isn't JPEG 2000, IMG_CODING_FAILED for what can't be decoded or has
// other colours, IMG_OUT_OF_MEMORY for sizes beyond the limits. Who has a colour space of his own
// says how many channels that has: they are taken as they are, also where the file calls them other
// colours, unless it has too few.
img_status img_jp2_decode(std::span<const std::uint8_t> data, Jp2Image& image, const Limits& limits,
                          Jp2Part part = Jp2Part::Colours, int channels = 0);

// Into 32 bits a pixel, the top byte 255; only pictures of three colours.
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
// nothing is lost. `grey` takes the blue byte of each pixel.
img_status img_jp2_encode_image(const vgl_image& image, std::vector<std::uint8_t>& file,
                                int rate_level, bool grey);

// Row by row, for writers that never hold the whole picture.
class vgl_jp2_writer {
 public:
  // Quality 0 to 9 compresses to quality / 100 of the size, from 10 on without loss.
  img_status img_jp2_enc_start(int quality, int width, int height, bool grey);
  // Red, green, blue, or one gray byte a pixel; the top row first.
  img_status img_jp2_enc_add_row(std::span<const std::uint8_t> row);
  // Fails when rows are missing.
  img_status img_jp2_enc_finish(std::vector<std::uint8_t>& file);

 private:
  int quality_ = 0;
  int width_ = 0;
  int height_ = 0;
  bool grey_ = false;
  std::vector<std::uint8_t> samples_;
};
