// The red, green and blue of pixels 0x..RRGGBB.
#pragma once

#include <cstdint>

constexpr int qvRedOf(std::uint32_t pixel) {
  return static_cast<int>(pixel >> 16 & 255);
}
constexpr int qvGreenOf(std::uint32_t pixel) {
  return static_cast<int>(pixel >> 8 & 255);
}
constexpr int qvBlueOf(std::uint32_t pixel) {
  return static_cast<int>(pixel & 255);
}

// Of each the low eight bits count.
constexpr std::uint32_t qvPixelOf(int red, int green, int blue) {
  return static_cast<std::uint32_t>((red & 255) << 16 | (green & 255) << 8 | (blue & 255));
}

// The pixel of what `value` answers for qvRedOf, qvGreenOf and qvBlueOf.
template <class Value>
constexpr std::uint32_t qvPixelByChannels(Value value) {
  return qvPixelOf(value(qvRedOf), value(qvGreenOf), value(qvBlueOf));
}

// Squared.
constexpr int qvColorDistance(std::uint32_t a, std::uint32_t b) {
  const int red = qvRedOf(a) - qvRedOf(b), green = qvGreenOf(a) - qvGreenOf(b),
            blue = qvBlueOf(a) - qvBlueOf(b);
  return red * red + green * green + blue * blue;
}
