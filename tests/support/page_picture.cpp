/*
 * Stores pictures as three bytes per pixel, row after row, and measures how far two of them
 * differ. The measures for single pixels look up the nine places around one in the other picture,
 * in both directions, and take the worse result. Differences are per channel from 0 to 255, and
 * the largest channel decides.
 */
#include "tests/support/page_picture.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr int channel_shifts[] = {16, 8, 0};

int Channel(std::uint32_t color, int shift) {
  return static_cast<int>(color >> shift & 255);
}

// Index i runs through the square by rows: i % 3 is the column and i / 3 the row. Beyond an edge
// the nearest pixel inside is taken again.
std::array<std::uint32_t, 9> Around(const PagePicture& picture, int x, int y) {
  std::array<std::uint32_t, 9> colors;
  for (int i = 0; i < 9; ++i) {
    colors[i] = picture.At(std::clamp(x + i % 3 - 1, 0, picture.width - 1),
                           std::clamp(y + i / 3 - 1, 0, picture.height - 1));
  }
  return colors;
}

int ToNearest(std::uint32_t color, const std::array<std::uint32_t, 9>& others) {
  int least = 255;
  for (const std::uint32_t other : others)
    least = std::min(least, ColorDistance(color, other));
  return least;
}

int ToRange(std::uint32_t color, const std::array<std::uint32_t, 9>& others) {
  int most = 0;
  for (const int shift : channel_shifts) {
    int low = 255, high = 0;
    for (const std::uint32_t other : others) {
      low = std::min(low, Channel(other, shift));
      high = std::max(high, Channel(other, shift));
    }
    // A channel of 200 among others from 90 to 180 is off by 20; within the range both differences
    // are at most 0.
    most = std::max({most, low - Channel(color, shift), Channel(color, shift) - high});
  }
  return most;
}

}  // namespace

int ColorDistance(std::uint32_t a, std::uint32_t b) {
  int most = 0;
  for (const int shift : channel_shifts)
    most = std::max(most, std::abs(Channel(a, shift) - Channel(b, shift)));
  return most;
}

void PagePicture::Append(std::uint32_t color) {
  for (const int shift : channel_shifts)
    pixels += static_cast<char>(color >> shift);
}

std::uint32_t PagePicture::At(int x, int y) const {
  // The size is widened before it is multiplied, so that large pictures don't overflow an int.
  const std::size_t at = 3 * (static_cast<std::size_t>(y) * width + x);
  const auto byte = [&](std::size_t i) { return static_cast<std::uint8_t>(pixels.at(at + i)); };
  return static_cast<std::uint32_t>(byte(0) << 16 | byte(1) << 8 | byte(2));
}

PagePicture PagePicture::TurnedRight() const {
  PagePicture turned{height, width, {}};
  for (int y = 0; y < turned.height; ++y) {
    // A quarter turn clockwise: the new top left pixel, 0 and 0, comes from the old bottom left, 0
    // and height - 1.
    for (int x = 0; x < turned.width; ++x)
      turned.Append(At(y, height - 1 - x));
  }
  return turned;
}

int DistanceToNearest(const PagePicture& a, const PagePicture& b, int x, int y) {
  if (a.At(x, y) == b.At(x, y)) return 0;
  return std::max(ToNearest(a.At(x, y), Around(b, x, y)), ToNearest(b.At(x, y), Around(a, x, y)));
}

int DistanceToRange(const PagePicture& a, const PagePicture& b, int x, int y) {
  if (a.At(x, y) == b.At(x, y)) return 0;
  return std::max(ToRange(a.At(x, y), Around(b, x, y)), ToRange(b.At(x, y), Around(a, x, y)));
}

double MeanDifference(const PagePicture& a, const PagePicture& b) {
  // A real result can't exceed 255, so 1000 fails any sensible bound.
  if (a.width != b.width || a.height != b.height || a.pixels.empty()) return 1000;
  double sum = 0;
  for (std::size_t i = 0; i < a.pixels.size(); ++i) {
    const int off = static_cast<std::uint8_t>(a.pixels[i]) - static_cast<std::uint8_t>(b.pixels[i]);
    sum += off * off;
  }
  return std::sqrt(sum / static_cast<double>(a.pixels.size()));
}
