// JPEG data through libjpeg, once for PDF streams, picture files and exports. Samples are in
// the order of the file's components: gray; red, green, blue; cyan, magenta, yellow, black.
// Rows are top-down without padding.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "imaging/image.h"

struct JpegImage {
  int width = 0;
  int height = 0;
  int components = 0;     // 1, 3 or 4
  bool inverted = false;  // four components whose 255 means no ink
  int x_density = 0;      // dots per inch; 0 = not said
  int y_density = 0;
  bool complete = true;  // false: damaged, the missing rows are white
  std::size_t used = 0;  // bytes of the data that were consumed
  std::vector<std::uint8_t> samples;
};

// What the header says; no samples.
img_status img_jpeg_read_header(std::span<const std::uint8_t> data, JpegImage& image);
// `color_transform`: 0 or 1 overrides what the file's colours are taken for, -1 asks the file.
img_status img_jpeg_decode(std::span<const std::uint8_t> data, JpegImage& image,
                           const Limits& limits, int color_transform = -1);

class JpegEncoder {
 public:
  using Sink = std::function<bool(std::span<const std::uint8_t>)>;
  struct Options {
    int width = 0;
    int height = 0;
    int components = 3;  // 1 or 3
    int quality = 75;    // 0 to 100
    int x_density = 0;   // dots per inch; written when both are given
    int y_density = 0;
  };
  JpegEncoder(const Options& options, Sink sink);
  ~JpegEncoder();
  bool AddRow(std::span<const std::uint8_t> row);
  bool Finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};
