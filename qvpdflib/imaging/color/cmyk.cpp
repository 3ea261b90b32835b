/*
 * Converts inks to red, green and blue through a grid of 11 steps for each of cyan, magenta and
 * yellow, worked out at compile time from eight printed colours. Between grid points the colour is
 * interpolated along all three axes, and black then darkens it in proportion. qvCMYKToRGB does
 * this in floating point from `grid`; the byte functions go through ToPixel, which uses whole
 * numbers and `wide_grid`, the same colours in another layout.
 */
#include "imaging/color/cmyk.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int steps = 11;

using Color = std::array<double, 3>;  // red, green, blue

// Paper, the inks, and what they give when printed over each other. By cyan 1, yellow 2,
// magenta 4.
constexpr std::array<Color, 8> corner_inks{{
    {255, 255, 255},  // paper
    {2, 173, 237},    // cyan
    {253, 239, 0},    // yellow
    {0, 166, 80},     // cyan and yellow
    {235, 2, 140},    // magenta
    {46, 49, 146},    // cyan and magenta
    {237, 28, 36},    // yellow and magenta
    {54, 53, 54},     // all three
}};

// Halftones of all three inks let more light through than their areas say: so much in the
// middle.
constexpr Color middle_light{8, 9.375, 4.375};

// Blends along magenta, then yellow, then cyan. At a corner one weight is 1 and the others are 0:
// cyan 1, magenta 0, yellow 1 gives k[3].
constexpr double Between(const std::array<double, 8>& k, double c, double m, double y) {
  return ((k[0] * (1 - m) + k[4] * m) * (1 - y) + (k[2] * (1 - m) + k[6] * m) * y) * (1 - c) +
         ((k[1] * (1 - m) + k[5] * m) * (1 - y) + (k[3] * (1 - m) + k[7] * m) * y) * c;
}

constexpr std::uint32_t GridColor(double c, double m, double y) {
  // The factor 64 makes this 1 when all three inks are at one half, and it is 0 where any ink is 0
  // or 1, so the corners keep their colours. Red in the middle: the corners average 135.25, plus 8
  // is 143.25, stored as 143.
  const double halftone = 64 * c * (1 - c) * m * (1 - m) * y * (1 - y);
  std::uint32_t color = 0;
  for (std::size_t channel = 0; channel < 3; ++channel) {
    std::array<double, 8> corners{};
    for (std::size_t i = 0; i < corners.size(); ++i)
      corners[i] = corner_inks[i][channel];
    const double light = Between(corners, c, m, y) + middle_light[channel] * halftone;
    color |= static_cast<std::uint32_t>(light + 0.5) << (8 * channel);
  }
  return color;
}

// Yellow runs fastest, then magenta, then cyan: entry 137 = 121 + 11 + 5 is cyan 0.1, magenta 0.1,
// yellow 0.5. Lookups must use the same order.
constexpr std::array<std::uint32_t, steps* steps* steps> grid = [] {
  std::array<std::uint32_t, steps * steps * steps> colors{};
  for (int i = 0; i < steps * steps * steps; ++i) {
    colors[static_cast<std::size_t>(i)] =
        GridColor(i / (steps * steps) / 10.0, i / steps % steps / 10.0, i % steps / 10.0);
  }
  return colors;
}();

// ---- Rows ----------------------------------------------------------------------

// Three channels in one number, 20 bits apart, so that one multiplication does for all. Colours
// have 4 more bits than they show.
constexpr std::uint64_t channels_mask = 0xFFF'00FFF'00FFF;

// Red moves from the lowest byte of the grid to the top channel here. Each value is times 16, at
// most 0xFF0; times 256 that is 0xFF000, which still fits the 20 bits of a channel.
constexpr std::array<std::uint64_t, grid.size()> wide_grid = [] {
  std::array<std::uint64_t, grid.size()> colors{};
  for (std::size_t i = 0; i < grid.size(); ++i) {
    colors[i] = std::uint64_t{grid[i] & 0xFF} << 44 | std::uint64_t{grid[i] >> 8 & 0xFF} << 24 |
                std::uint64_t{grid[i] >> 16} << 4;
  }
  return colors;
}();

// Where an ink's byte lies between two steps: 0 to 256.
struct Place {
  std::uint16_t step;
  std::uint16_t part;
};
constexpr std::array<Place, 256> places = [] {
  std::array<Place, 256> all{};
  for (int i = 0; i < 256; ++i) {
    // Step 9 is the last that has a neighbour above it. Byte 255 therefore becomes step 9 with
    // part 256, which is exactly the last grid point; byte 128 is step 5 with part 5.
    const int step = std::min(i * 10 / 255, 9);
    all[static_cast<std::size_t>(i)] = {
        static_cast<std::uint16_t>(step),
        static_cast<std::uint16_t>(((i * 10 - step * 255) * 256 + 127) / 255)};
  }
  return all;
}();

// The weights add up to 256. After the shift the fraction of each channel lies in the gap below
// it, where the mask removes it.
std::uint64_t Mix(std::uint64_t a, std::uint64_t b, std::uint64_t part) {
  return (a * (256 - part) + b * part) >> 8 & channels_mask;
}

std::uint32_t ToPixel(const std::uint8_t* inks) {
  const Place c = places[inks[0]];
  const Place m = places[inks[1]];
  const Place y = places[inks[2]];
  // From the cell's lowest corner, the next yellow is 1 entry on, the next magenta `steps`, the
  // next cyan `steps * steps`.
  const std::uint64_t* cell =
      &wide_grid[static_cast<std::size_t>((c.step * steps + m.step) * steps + y.step)];
  const auto face = [&](const std::uint64_t* at) {
    return Mix(Mix(at[0], at[1], y.part), Mix(at[steps], at[steps + 1], y.part), m.part);
  };
  const std::uint64_t light = Mix(face(cell), face(cell + steps * steps), c.part);
  const auto paper = static_cast<std::uint32_t>(255 - inks[3]);
  const auto channel = [&](int shift) {
    // Takes away the factor 16 and applies black in one division, rounded by adding half the
    // divisor: 4080 with black 128 gives (4080 * 127 + 2040) / 4080 = 127.
    return (static_cast<std::uint32_t>(light >> shift & 0xFFF) * paper + 255 * 8) / (255 * 16);
  };
  return 0xFF000000 | channel(40) << 16 | channel(20) << 8 | channel(0);
}

}  // namespace

std::uint32_t qvCMYKGridColor(int cyan, int magenta, int yellow) {
  const auto held = [](int step) { return std::clamp(step, 0, steps - 1); };
  return grid[static_cast<std::size_t>((held(cyan) * steps + held(magenta)) * steps +
                                       held(yellow))];
}

double qvTrilinear(const std::array<double, 8>& corners, double cyan, double magenta,
                   double yellow) {
  return Between(corners, cyan, magenta, yellow);
}

qvRGB qvCMYKToRGB(double cyan, double magenta, double yellow, double black) {
  struct Axis {
    explicit Axis(double ink) {
      const double place = ink > 0 ? std::min(ink, 1.0) * (steps - 1) : 0;  // no number is 0
      // Full ink has place 10 but stays in the last cell, as step 9 with part 1, so that step + 1
      // is still in the grid. Ink 0.25 is step 2, part 0.5.
      step = std::min(static_cast<int>(place), steps - 2);
      part = place - step;
    }
    int step;
    double part;
  };
  const Axis c(cyan), m(magenta), y(yellow);
  const double paper = black > 0 ? 1 - std::min(black, 1.0) : 1;
  const auto channel = [&](int shift) {
    std::array<double, 8> corners{};
    // The bits of i must follow the corner order of qvTrilinear: 1 cyan, 2 yellow, 4 magenta.
    for (int i = 0; i < 8; ++i) {
      corners[static_cast<std::size_t>(i)] =
          qvCMYKGridColor(c.step + (i & 1), m.step + (i >> 2), y.step + (i >> 1 & 1)) >> shift &
          0xFF;
    }
    return qvTrilinear(corners, c.part, m.part, y.part) / 255 * paper;
  };
  return {channel(0), channel(8), channel(16)};
}

std::uint32_t qvCMYKToCOLORREF(std::uint8_t cyan, std::uint8_t magenta, std::uint8_t yellow,
                               std::uint8_t black) {
  const std::uint8_t inks[] = {cyan, magenta, yellow, black};
  const std::uint32_t pixel = ToPixel(inks);
  // Swaps red and blue and drops the top byte.
  return (pixel >> 16 & 0xFF) | (pixel & 0xFF00) | (pixel & 0xFF) << 16;
}

void qvCMYKRowToPixels(std::span<const std::uint8_t> samples, std::span<std::uint32_t> pixels) {
  const std::size_t count = std::min(samples.size() / 4, pixels.size());
  // Without any ink ToPixel gives 0xFFFFFFFF, so these two belong together from the start. Runs of
  // equal pixels are converted once.
  std::uint32_t last_inks = 0;
  std::uint32_t last_pixel = 0xFFFFFFFF;
  for (std::size_t i = 0; i < count; ++i) {
    std::uint32_t inks;
    std::memcpy(&inks, &samples[i * 4], 4);
    if (inks != last_inks) {
      last_inks = inks;
      last_pixel = ToPixel(&samples[i * 4]);
    }
    pixels[i] = last_pixel;
  }
}
