/*
 * Holds the blending of byte pixels against the same formulas worked out in doubles. Channel
 * covers the modes that treat each channel alone, and Blend adds the four that move whole colours
 * by Lum and Sat. The first test weighs the mixed colour by both opacities and compares it with
 * what qvBlendRow wrote; the second tries all pairs of bytes for scaling.
 */
#include "platform/canvas/blend.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

// The formulas as the standard prints them, in floating point.
namespace {

using Color = std::array<double, 3>;

double Channel(BlendMode mode, double b, double s) {
  switch (mode) {
    case BlendMode::Multiply:
      return b * s;
    case BlendMode::Screen:
      return b + s - b * s;
    case BlendMode::Overlay:
      return Channel(BlendMode::HardLight, s, b);
    case BlendMode::Darken:
      return std::min(b, s);
    case BlendMode::Lighten:
      return std::max(b, s);
    case BlendMode::ColorDodge:
      // Black stays 0 even at s = 1, so it is tested first; the second test then catches s = 1
      // before the division by 1 - s.
      return b == 0 ? 0 : b >= 1 - s ? 1 : b / (1 - s);
    case BlendMode::ColorBurn:
      return b == 1 ? 1 : 1 - b >= s ? 0 : 1 - (1 - b) / s;
    case BlendMode::HardLight:
      return s <= 0.5 ? b * 2 * s : Channel(BlendMode::Screen, b, 2 * s - 1);
    case BlendMode::SoftLight: {
      // Both branches give 0.5 at b = 0.25, so the curve has no jump there.
      const double d = b <= 0.25 ? ((16 * b - 12) * b + 4) * b : std::sqrt(b);
      return s <= 0.5 ? b - (1 - 2 * s) * b * (1 - b) : b + (2 * s - 1) * (d - b);
    }
    case BlendMode::Difference:
      return std::fabs(b - s);
    case BlendMode::Exclusion:
      return b + s - 2 * b * s;
    default:
      return s;
  }
}

double Lum(const Color& c) {
  return 0.3 * c[0] + 0.59 * c[1] + 0.11 * c[2];
}

Color SetLum(Color c, double l) {
  const double d = l - Lum(c);
  for (double& v : c)
    v += d;
  // Taken before the loop changes c. With them the lowest channel lands on 0, as m + (n - m) * m /
  // (m - n) = 0, and the highest on 1 in the same way.
  const double n = std::ranges::min(c), x = std::ranges::max(c), m = Lum(c);
  for (double& v : c) {
    if (n < 0) v = m + (v - m) * m / (m - n);
    if (x > 1) v = m + (v - m) * (1 - m) / (x - m);
  }
  return c;
}

double Sat(const Color& c) {
  return std::ranges::max(c) - std::ranges::min(c);
}

Color SetSat(Color c, double s) {
  const double low = std::ranges::min(c), range = Sat(c);
  for (double& v : c)
    v = range > 0 ? (v - low) * s / range : 0;
  return c;
}

Color Blend(BlendMode mode, const Color& b, const Color& s) {
  switch (mode) {
    case BlendMode::Hue:
      // SetLum has to come last, since SetSat moves the lowest channel to 0 and so changes the
      // luminosity.
      return SetLum(SetSat(s, Sat(b)), Lum(b));
    case BlendMode::Saturation:
      return SetLum(SetSat(b, Sat(s)), Lum(b));
    case BlendMode::Color:
      return SetLum(s, Lum(b));
    case BlendMode::Luminosity:
      return SetLum(b, Lum(s));
    default:
      return {Channel(mode, b[0], s[0]), Channel(mode, b[1], s[1]), Channel(mode, b[2], s[2])};
  }
}

std::uint32_t Pixel(int alpha, int red, int green, int blue) {
  return qvPremultiplied(static_cast<std::uint32_t>(alpha << 24 | red << 16 | green << 8 | blue));
}

// Colour times opacity of a pixel, in bytes.
double Part(std::uint32_t pixel, int channel) {
  return pixel >> (16 - 8 * channel) & 255;
}

}  // namespace

TEST(Blend, AllModesFollowTheStandard) {
  constexpr int levels[] = {0, 51, 100, 128, 200, 255};
  constexpr int alphas[] = {255, 128};
  for (int number = 0; number <= static_cast<int>(BlendMode::Luminosity); ++number) {
    const auto mode = static_cast<BlendMode>(number);
    double worst = 0;
    std::string where;
    for (const int ab : alphas) {
      for (const int as : alphas) {
        // The digits of i in base 6 choose red and green of both pixels; each blue follows its red
        // at an offset, which keeps the loop at 1296 rounds.
        for (int i = 0; i < 6 * 6 * 6 * 6; ++i) {
          // Colours that are exact in bytes, so that only the blending is judged.
          const std::uint32_t backdrop =
              Pixel(ab, levels[i % 6], levels[i / 6 % 6], levels[(i + 2) % 6]);
          const std::uint32_t source =
              Pixel(as, levels[i / 36 % 6], levels[i / 216], levels[(i / 36 + 3) % 6]);
          std::uint32_t pixel = backdrop;
          qvBlendRow(mode, {&pixel, 1}, &pixel, &source, nullptr, nullptr);

          const double a = ab / 255.0, s = as / 255.0;
          Color cb, cs;
          for (int c = 0; c < 3; ++c) {
            // Pixels are stored multiplied by their opacity. Dividing by it gives the plain
            // colour, and rounding may carry that a little past 1.
            cb[c] = std::min(Part(backdrop, c) / ab, 1.0);
            cs[c] = std::min(Part(source, c) / as, 1.0);
          }
          const Color mixed = Blend(mode, cb, cs);
          for (int c = 0; c < 3; ++c) {
            const double expected = (1 - s) * a * cb[c] + s * ((1 - a) * cs[c] + a * mixed[c]);
            const double off = std::fabs(Part(pixel, c) - expected * 255);
            if (off <= worst) continue;
            worst = off;
            where = std::to_string(backdrop) + " below " + std::to_string(source);
          }
          EXPECT_NEAR(pixel >> 24, (a + s - a * s) * 255, 0.51);
        }
      }
    }
    EXPECT_LE(worst, 2) << "mode " << number << ": " << where;
  }
}

TEST(Blend, PixelsScaleToTheNearest) {
  for (std::uint32_t value = 0; value < 256; ++value) {
    for (std::uint32_t by = 0; by < 256; ++by) {
      // Rounds value * by / 255 to the nearest: 1 * 128 gives 511 / 510 = 1, and 1 * 127 gives 509
      // / 510 = 0.
      const std::uint32_t expected = (value * by * 2 + 255) / 510;
      ASSERT_EQ(qvScaleByte(value, by), expected);
      // The factor repeats the byte in all four places, so a carry from one channel into the next
      // would show.
      ASSERT_EQ(qvScalePixel(value * 0x01010101, by), expected * 0x01010101);
    }
  }
  EXPECT_EQ(qvStraight(qvPremultiplied(0x80FF8000)), 0x80FF8000u);
}
