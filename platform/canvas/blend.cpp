#include "platform/canvas/blend.h"

#include <algorithm>
#include <array>
#include <cmath>

std::uint32_t qvStraight(std::uint32_t pixel) {
  const std::uint32_t alpha = pixel >> 24;
  if (alpha == 255) return pixel;
  if (alpha == 0) return 0;
  const auto channel = [=](int shift) {
    const std::uint32_t value = ((pixel >> shift & 255) * 255 + alpha / 2) / alpha;
    return std::min(value, 255u) << shift;
  };
  return alpha << 24 | channel(16) | channel(8) | channel(0);
}

void qvPaintRow(std::span<std::uint32_t> pixels, std::uint32_t source,
                const std::uint8_t* coverage) {
  const bool opaque = source >> 24 == 255;
  if (!coverage) {
    if (opaque) {
      std::ranges::fill(pixels, source);
    } else {
      const std::uint32_t rest = 255 - (source >> 24);
      for (std::uint32_t& pixel : pixels) {
        pixel = source + qvScalePixel(pixel, rest);
      }
    }
    return;
  }
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    if (coverage[i] == 255 && opaque) {
      pixels[i] = source;
    } else if (coverage[i] != 0) {
      pixels[i] = qvOver(qvScalePixel(source, coverage[i]), pixels[i]);
    }
  }
}

void qvPaintRow(std::span<std::uint32_t> pixels, const std::uint32_t* source,
                const std::uint8_t* coverage) {
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    const std::uint32_t part = coverage ? coverage[i] : 255;
    if (part == 0 || source[i] == 0) continue;
    const std::uint32_t pixel = part == 255 ? source[i] : qvScalePixel(source[i], part);
    pixels[i] = pixel >> 24 == 255 ? pixel : qvOver(pixel, pixels[i]);
  }
}

// ---- Blend functions -----------------------------------------------------------

namespace {

// The separable modes answer B(cb, cs) for colours that are still multiplied by their opacities
// ab and as, times both opacities. All numbers are bytes, the result counts 255 * 255 as one.
// So no colour has to be divided by its opacity.
using Channel = int (*)(int cb, int ab, int cs, int as);

constexpr int Multiply(int cb, int, int cs, int) {
  return cb * cs;
}
constexpr int Screen(int cb, int ab, int cs, int as) {
  return cb * as + cs * ab - cb * cs;
}
constexpr int HardLight(int cb, int ab, int cs, int as) {
  return 2 * cs <= as ? 2 * cb * cs : ab * as - 2 * (ab - cb) * (as - cs);
}
constexpr int Overlay(int cb, int ab, int cs, int as) {
  return HardLight(cs, as, cb, ab);
}
constexpr int Darken(int cb, int ab, int cs, int as) {
  return std::min(cb * as, cs * ab);
}
constexpr int Lighten(int cb, int ab, int cs, int as) {
  return std::max(cb * as, cs * ab);
}
constexpr int ColorDodge(int cb, int ab, int cs, int as) {
  if (cb == 0) return 0;
  return cs >= as ? ab * as : std::min(ab * as, as * as * cb / (as - cs));
}
constexpr int ColorBurn(int cb, int ab, int cs, int as) {
  if (cb >= ab) return ab * as;
  return cs == 0 ? 0 : std::max(0, ab * as - as * as * (ab - cb) / cs);
}
constexpr int Difference(int cb, int ab, int cs, int as) {
  return cb * as > cs * ab ? cb * as - cs * ab : cs * ab - cb * as;
}
constexpr int Exclusion(int cb, int ab, int cs, int as) {
  return cb * as + cs * ab - 2 * cb * cs;
}
int SoftLight(int cb, int ab, int cs, int as) {
  if (ab == 0 || as == 0) return 0;
  const float b = static_cast<float>(cb) / static_cast<float>(ab);
  const float s = static_cast<float>(cs) / static_cast<float>(as);
  const float lighter = b <= 0.25f ? ((16 * b - 12) * b + 4) * b : std::sqrt(b);
  const float mixed = s <= 0.5f ? b - (1 - 2 * s) * b * (1 - b) : b + (2 * s - 1) * (lighter - b);
  return static_cast<int>(mixed * static_cast<float>(ab * as) + 0.5f);
}

// ---- The modes that look at the whole colour ----

using Color = std::array<float, 3>;  // red, green, blue

float Luminosity(const Color& c) {
  return 0.3f * c[0] + 0.59f * c[1] + 0.11f * c[2];
}

Color WithLuminosity(Color c, float luminosity) {
  const float change = luminosity - Luminosity(c);
  for (float& channel : c) {
    channel += change;
  }
  const auto [low, high] = std::minmax({c[0], c[1], c[2]});
  for (float& channel : c) {
    if (low < 0) channel = luminosity + (channel - luminosity) * luminosity / (luminosity - low);
    if (high > 1) {
      channel = luminosity + (channel - luminosity) * (1 - luminosity) / (high - luminosity);
    }
  }
  return c;
}

float SaturationOf(const Color& c) {
  return std::max({c[0], c[1], c[2]}) - std::min({c[0], c[1], c[2]});
}

Color WithSaturation(Color c, float saturation) {
  const float low = std::min({c[0], c[1], c[2]});
  const float range = SaturationOf(c);
  for (float& channel : c) {
    channel = range > 0 ? (channel - low) * saturation / range : 0;
  }
  return c;
}

Color BlendColors(BlendMode mode, const Color& b, const Color& s) {
  switch (mode) {
    case BlendMode::Hue:
      return WithLuminosity(WithSaturation(s, SaturationOf(b)), Luminosity(b));
    case BlendMode::Saturation:
      return WithLuminosity(WithSaturation(b, SaturationOf(s)), Luminosity(b));
    case BlendMode::Color:
      return WithLuminosity(s, Luminosity(b));
    default:
      return WithLuminosity(b, Luminosity(s));
  }
}

// ---- Rows ----

int At(std::uint32_t pixel, int shift) {
  return static_cast<int>(pixel >> shift & 255);
}

struct Row {
  std::span<std::uint32_t> pixels;
  const std::uint32_t* backdrop;
  const std::uint32_t* source;
  const std::uint8_t* shape;
  const std::uint8_t* coverage;
};

// Mix(source, backdrop, channels): the three blended channels, times both opacities.
template <class Mix>
void ForEachPixel(const Row& row, Mix mix) {
  constexpr int one = 255 * 255;
  for (std::size_t i = 0; i < row.pixels.size(); ++i) {
    const std::uint32_t source = row.source[i];
    const int coverage = row.coverage ? row.coverage[i] : 255;
    const int alpha = At(source, 24);
    // How much of what the group has painted goes, of 255 * 255.
    const int replaced = row.shape ? row.shape[i] * 255 : coverage * alpha;
    if (replaced == 0) continue;
    const std::uint32_t backdrop = row.backdrop[i];
    const int backdrop_alpha = At(backdrop, 24);
    int mixed[3];  // blue, green, red
    mix(source, backdrop, mixed);
    const std::uint32_t pixel = row.pixels[i];
    std::uint32_t result = 0;
    for (int c = 0; c < 4; ++c) {
      const int shift = c * 8;
      // Where nothing lies below, the source shows its own colour.
      const int added =
          c == 3 ? alpha * 255 : (255 - backdrop_alpha) * At(source, shift) + mixed[c];
      const int value = (At(pixel, shift) * (one - replaced) + coverage * added + one / 2) / one;
      result |= static_cast<std::uint32_t>(std::min(value, 255)) << shift;
    }
    row.pixels[i] = result;
  }
}

template <Channel blend>
void Separable(const Row& row) {
  ForEachPixel(row, [](std::uint32_t source, std::uint32_t backdrop, int* mixed) {
    for (int c = 0; c < 3; ++c) {
      mixed[c] = blend(At(backdrop, c * 8), At(backdrop, 24), At(source, c * 8), At(source, 24));
    }
  });
}

constexpr int Normal(int, int ab, int cs, int) {
  return cs * ab;
}

void WholeColor(BlendMode mode, const Row& row) {
  ForEachPixel(row, [mode](std::uint32_t source, std::uint32_t backdrop, int* mixed) {
    const int both = At(source, 24) * At(backdrop, 24);
    const auto color_of = [](std::uint32_t pixel) {
      const float alpha = static_cast<float>(std::max(At(pixel, 24), 1));
      return Color{static_cast<float>(At(pixel, 16)) / alpha,
                   static_cast<float>(At(pixel, 8)) / alpha,
                   static_cast<float>(At(pixel, 0)) / alpha};
    };
    const Color color = BlendColors(mode, color_of(backdrop), color_of(source));
    for (int c = 0; c < 3; ++c) {
      mixed[c] =
          static_cast<int>(std::clamp(color[2 - c], 0.0f, 1.0f) * static_cast<float>(both) + 0.5f);
    }
  });
}

}  // namespace

void qvBlendRow(BlendMode mode, std::span<std::uint32_t> pixels, const std::uint32_t* backdrop,
                const std::uint32_t* source, const std::uint8_t* shape,
                const std::uint8_t* coverage) {
  const Row row{pixels, backdrop, source, shape, coverage};
  switch (mode) {
    case BlendMode::Multiply:
      return Separable<Multiply>(row);
    case BlendMode::Screen:
      return Separable<Screen>(row);
    case BlendMode::Overlay:
      return Separable<Overlay>(row);
    case BlendMode::Darken:
      return Separable<Darken>(row);
    case BlendMode::Lighten:
      return Separable<Lighten>(row);
    case BlendMode::ColorDodge:
      return Separable<ColorDodge>(row);
    case BlendMode::ColorBurn:
      return Separable<ColorBurn>(row);
    case BlendMode::HardLight:
      return Separable<HardLight>(row);
    case BlendMode::SoftLight:
      return Separable<SoftLight>(row);
    case BlendMode::Difference:
      return Separable<Difference>(row);
    case BlendMode::Exclusion:
      return Separable<Exclusion>(row);
    case BlendMode::Hue:
    case BlendMode::Saturation:
    case BlendMode::Color:
    case BlendMode::Luminosity:
      return WholeColor(mode, row);
    default:
      return Separable<Normal>(row);
  }
}
