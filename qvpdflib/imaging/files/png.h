// PNG data through libpng. Rows are top-down without padding, samples as the file has them;
// only a gray or colour that isn't drawn becomes alpha.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "imaging/image.h"

struct PngImage {
  int width = 0;
  int height = 0;
  int components = 0;  // 1 gray or palette, 2 gray with alpha, 3 colour, 4 colour with alpha
  int bits = 8;        // a component: 1, 2, 4, 8 or 16 (high byte first)
  std::vector<std::uint32_t> palette;  // 0xAARRGGBB; empty when there is none
  int x_density = 0;                   // dots per inch; 0 = not said
  int y_density = 0;
  std::size_t used = 0;
  std::vector<std::uint8_t> samples;

  std::size_t Stride() const {
    return (static_cast<std::size_t>(width) * static_cast<std::size_t>(components * bits) + 7) / 8;
  }
};

// IMG_END_OF_FILE for what isn't a whole PNG picture, IMG_OUT_OF_MEMORY for sizes beyond the
// limits.
img_status img_png_decode(std::span<const std::uint8_t> data, PngImage& image,
                          const Limits& limits);

// As img_png_decode, but `samples` are the packed rows: Flate data with PNG predictors, as PDF
// streams can hold it. IMG_UNSUPPORTED where that won't do: pictures that are interlaced or
// have alpha, 2, 4 or 16 bits.
img_status img_png_read_packed(std::span<const std::uint8_t> data, PngImage& image);

// One row at a time. Every call answers false once something has failed, the sink included.
class PngEncoder {
 public:
  using Sink = std::function<bool(std::span<const std::uint8_t>)>;
  // `header` says size, components, bits, palette and density; its samples are not used.
  // Level 1 is quick, 9 small.
  PngEncoder(const PngImage& header, Sink sink, int level = 1);
  ~PngEncoder();
  bool AddRow(std::span<const std::uint8_t> row);
  // After the last row; the picture is worth nothing without it.
  bool Finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};
