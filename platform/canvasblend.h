// How a colour meets the one below it, by the blend modes of PDF.
#pragma once

#include <cstdint>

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
