// PNG data through libpng. Rows are top-down without padding.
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
  int bits = 8;        // a component: 1, 2, 4, 8 or 16
  std::vector<std::uint32_t> palette;  // 0xAARRGGBB; empty when there is none
  int x_density = 0;                   // dots per inch; 0 = not said
  int y_density = 0;
  std::size_t used = 0;
  std::vector<std::uint8_t> samples;

  std::size_t Stride() const { return (std::size_t(width) * components * bits + 7) / 8; }
};

img_status img_png_decode(std::span<const std::uint8_t> data, PngImage& image,
                          const Limits& limits);

class PngEncoder {
 public:
  using Sink = std::function<bool(std::span<const std::uint8_t>)>;
  // `header` says size, components, bits, palette and density; its samples are not used.
  // Level 1 is quick, 9 small.
  PngEncoder(const PngImage& header, Sink sink, int level = 1);
  ~PngEncoder();
  bool AddRow(std::span<const std::uint8_t> row);
  bool Finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};
