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
  int components = 0;  // 1, 3 or 4
  // Four components whose 255 means no ink, as files by Adobe's programs have them. The samples
  // stay as they are: a PDF says itself which way round it wants them.
  bool inverted = false;
  bool is_arithmetic = false;  // a coding that PDF doesn't allow, and few readers know
  int x_density = 0;           // dots per inch; 0 = not said
  int y_density = 0;
  bool complete = true;        // false: damaged; rows that could not be decoded are white
  bool shows_nothing = false;  // not even the first rows are there
  std::size_t used = 0;        // bytes of the data that were consumed
  std::vector<std::uint8_t> samples;
};

// What the header says; no samples. White space before the data is skipped. IMG_END_OF_FILE for
// what isn't JPEG data, IMG_OUT_OF_MEMORY for sizes beyond the limits.
img_status img_jpeg_read_header(std::span<const std::uint8_t> data, JpegImage& image);
// `color_transform` says whether colours are stored as brightness and two differences (1) or as
// they are (0), where the file has no Adobe marker to say so; -1 leaves that to the library. Width
// and height are divided by the reduction, which is 1, 2, 4 or 8.
img_status img_jpeg_decode(std::span<const std::uint8_t> data, JpegImage& image,
                           const Limits& limits, int color_transform = -1, int reduction = 1);

// One row at a time. Every call answers false once something has failed, the sink included.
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
    bool halves_color = true;  // four pixels share their hue
  };
  JpegEncoder(const Options& options, Sink sink);
  ~JpegEncoder();
  bool AddRow(std::span<const std::uint8_t> row);
  // After the last row; the picture is worth nothing without it.
  bool Finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};
