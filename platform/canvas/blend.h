// How rows of pixels meet what is below them. Pixels are 0xAARRGGBB, colours multiplied by the
// opacity.
#pragma once

#include <array>
#include <cstdint>
#include <span>

// The first twelve by the numbers that objects and hosts know.
enum class BlendMode : std::int32_t {
  Normal,
  Multiply,
  Screen,
  Overlay,
  Darken,
  Lighten,
  ColorDodge,
  ColorBurn,
  HardLight,
  SoftLight,
  Difference,
  Exclusion,
  Hue,
  Saturation,
  Color,
  Luminosity,
};

// a * b / 255 to the nearest.
constexpr std::uint32_t qvScaleByte(std::uint32_t a, std::uint32_t b) {
  const std::uint32_t product = a * b + 128;
  return (product + (product >> 8)) >> 8;
}

// All four channels times amount / 255, to the nearest.
constexpr std::uint32_t qvScalePixel(std::uint32_t pixel, std::uint32_t amount) {
  constexpr std::uint32_t lanes = 0x00FF00FF;
  constexpr std::uint32_t half = 0x00800080;
  std::uint32_t low = (pixel & lanes) * amount + half;
  std::uint32_t high = ((pixel >> 8) & lanes) * amount + half;
  low = ((low + ((low >> 8) & lanes)) >> 8) & lanes;
  high = (high + ((high >> 8) & lanes)) & ~lanes;
  return low | high;
}

// From a to b by share / 256.
constexpr std::uint32_t qvMixPixels(std::uint32_t a, std::uint32_t b, std::uint32_t share) {
  constexpr std::uint32_t lanes = 0x00FF00FF;
  const std::uint32_t low = ((a & lanes) * (256 - share) + (b & lanes) * share) >> 8 & lanes;
  const std::uint32_t high = ((a >> 8 & lanes) * (256 - share) + (b >> 8 & lanes) * share) & ~lanes;
  return low | high;
}

constexpr std::uint32_t qvOver(std::uint32_t pixel, std::uint32_t below) {
  return pixel + qvScalePixel(below, 255 - (pixel >> 24));
}

// From a colour whose channels are not multiplied.
constexpr std::uint32_t qvPremultiplied(std::uint32_t color) {
  const std::uint32_t alpha = color >> 24;
  return alpha == 255 ? color : (qvScalePixel(color | 0xFF000000, alpha));
}
// And back; black where nothing shows.
std::uint32_t qvStraight(std::uint32_t pixel);

// What each value of red, green and blue becomes.
struct qvColorCurves {
  std::array<std::uint8_t, 256> red, green, blue;

  // Of a colour that is not multiplied by its opacity.
  std::uint32_t Apply(std::uint32_t color) const {
    return (color & 0xFF000000) | std::uint32_t{red[color >> 16 & 255]} << 16 |
           std::uint32_t{green[color >> 8 & 255]} << 8 | blue[color & 255];
  }
};

// ---- Rows ----------------------------------------------------------------------
// Coverage may be null: all of it.

void qvPaintRow(std::span<std::uint32_t> pixels, std::uint32_t source,
                const std::uint8_t* coverage);
void qvPaintRow(std::span<std::uint32_t> pixels, const std::uint32_t* source,
                const std::uint8_t* coverage);

// For groups and blend modes. The pixels belong to a group: what it has painted so far, without
// what lies below it. The backdrop is what the source's colours are mixed with; it may be the
// pixels themselves.
//
// Shape says how much of a pixel the source touches at all, coverage how much of it shows. They
// differ in knockout groups, where the source replaces what the group had painted there; shape
// is null for the others.
void qvBlendRow(BlendMode mode, std::span<std::uint32_t> pixels, const std::uint32_t* backdrop,
                const std::uint32_t* source, const std::uint8_t* shape,
                const std::uint8_t* coverage);
