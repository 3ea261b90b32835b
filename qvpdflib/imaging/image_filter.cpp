/*
 * Evens out the light of a picture and picks out its red channel, working in place on 32-bit
 * pixels. The flattening first sums up each column and fits a line per column and channel; only
 * then does it go through the rows again, fitting a second line through the columns' values and
 * shifting each pixel by it. The sums must be complete before the first row is changed. The
 * channel functions share one loop that maps pixel by pixel.
 */
#include "imaging/image_filter.h"

#include <algorithm>
#include <array>

namespace {

constexpr int kChannels = 3;
using Channels = std::array<std::int64_t, kChannels>;

// Lowest byte first, so index 2 is red; the top byte is dropped.
Channels Split(std::uint32_t pixel) {
  return {pixel & 0xFF, pixel >> 8 & 0xFF, pixel >> 16 & 0xFF};
}

struct Line {
  double slope = 0;
  double intercept = 0;
  std::int64_t At(std::int64_t position) const {
    return static_cast<std::int64_t>(slope * double(position) + intercept);
  }
};
using Lines = std::array<Line, kChannels>;

// Collects values at the positions 0, 1, 2, ... and lays the line of least squares through them.
struct Sums {
  Channels values{};
  Channels products{};  // with their positions

  void Add(std::int64_t position, const Channels& channels) {
    for (int i = 0; i < kChannels; ++i) {
      values[i] += channels[i];
      products[i] += channels[i] * position;
    }
  }
  // The count must be above zero, for it divides. Values 10, 20, 30 give the sums 60 and 80, so
  // the slope is (3 * 80 - 60 * 3) / 6 = 10 and the intercept (60 - 10 * 3) / 3 = 10.
  Lines Fit(std::int64_t count) const {
    const double n = double(count);
    const double positions = n * (n - 1) / 2;
    const double squares = n * (n - 1) * (2 * n - 1) / 6;
    const double divisor = n * squares - positions * positions;
    Lines lines;
    for (int i = 0; i < kChannels; ++i) {
      // A single value has no slope.
      if (divisor > 0) {
        lines[i].slope = (n * double(products[i]) - double(values[i]) * positions) / divisor;
      }
      lines[i].intercept = (double(values[i]) - lines[i].slope * positions) / n;
    }
    return lines;
  }
};

template <class Change>
img_status ChangePixels(vgl_image& image, Change change) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  std::transform(image.pixels.begin(), image.pixels.end(), image.pixels.begin(), change);
  return IMG_OK;
}

}  // namespace

// A line is laid through each column, then one through what the columns' lines say along each
// row. The darkest channel of that is the background.
img_status img_flatten_background(vgl_image& image) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  const auto width = static_cast<std::size_t>(image.width);
  std::vector<Sums> sums(width);
  for (int y = 0; y < image.height; ++y) {
    const std::uint32_t* const row = image.Row(y);
    for (std::size_t x = 0; x < width; ++x)
      sums[x].Add(y, Split(row[x]));
  }
  std::vector<Lines> columns;
  for (const Sums& column : sums)
    columns.push_back(column.Fit(image.height));

  for (int y = 0; y < image.height; ++y) {
    Sums along;
    for (std::size_t x = 0; x < width; ++x) {
      const Lines& column = columns[x];
      along.Add(std::int64_t(x), {column[0].At(y), column[1].At(y), column[2].At(y)});
    }
    const Lines light = along.Fit(image.width);
    std::uint32_t* const row = image.Row(y);
    for (std::size_t x = 0; x < width; ++x) {
      const std::int64_t position = std::int64_t(x);
      const std::int64_t background =
          std::min({light[0].At(position), light[1].At(position), light[2].At(position)});
      const Channels channels = Split(row[x]);
      row[x] = 0;
      for (int i = 0; i < kChannels; ++i) {
        // One background is taken from all three channels, so their differences stay until the
        // range cuts them: 200 on 230 becomes 98, 200 on 60 becomes 255.
        const std::int64_t flat = std::clamp<std::int64_t>(channels[i] - background + 128, 0, 255);
        row[x] |= static_cast<std::uint32_t>(flat) << (8 * i);
      }
    }
  }
  return IMG_OK;
}

// A red of 240 leaves 15, which the factor copies into three bytes as 0x0F0F0F.
img_status img_invert_channel_to_gray(vgl_image& image) {
  return ChangePixels(image,
                      [](std::uint32_t pixel) { return (255 - (pixel >> 16 & 0xFF)) * 0x010101; });
}

img_status img_keep_high_channel(vgl_image& image) {
  return ChangePixels(image, [](std::uint32_t pixel) { return pixel & 0xFF0000; });
}
