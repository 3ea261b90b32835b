/*
 * Turns the samples into screen colours in place: each pixel becomes shares of the white's X, Y
 * and Z, then linear light by a matrix, and last bytes by the sRGB curve.
 */
#include "imaging/color/lab_samples.h"

#include <algorithm>
#include <cmath>

namespace {

// From X, Y and Z, each as a share of the white's, to the light of the screen.
constexpr double lab_to_screen[3][3] = {
    {3.02174, -1.61687, -0.40487}, {-0.94375, 1.91614, 0.02761}, {0.06937, -0.22899, 1.15962}};

double ShareOfWhite(double place) {
  // The cube and the straight piece meet at 6/29, where both give 216/24389.
  return place >= 6.0 / 29 ? place * place * place : 108.0 / 841 * (place - 4.0 / 29);
}

std::uint8_t ByteOfLight(double light) {
  light = std::clamp(light, 0.0, 1.0);
  const double value =
      light <= 0.0031308 ? light * 12.92 : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
  return static_cast<std::uint8_t>(std::lround(value * 255));
}

}  // namespace

void qvLabSamplesToRGB(std::span<std::uint8_t> samples, const qvLabRanges& ranges) {
  for (; samples.size() >= 3; samples = samples.subspan(3)) {
    const auto value = [&](std::size_t channel) {
      return std::lerp(ranges[channel].low, ranges[channel].high, samples[channel] / 255.0);
    };
    const double middle = (value(0) + 16) / 116;
    // All three samples are read here, before the loop below overwrites them. Lightness 100
    // without hue gives 1 for each, and as each matrix row adds up to 1, that becomes 255.
    const double x = ShareOfWhite(middle + value(1) / 500), y = ShareOfWhite(middle),
                 z = ShareOfWhite(middle - value(2) / 200);
    for (std::size_t channel = 0; const auto& row : lab_to_screen)
      samples[channel++] = ByteOfLight(row[0] * x + row[1] * y + row[2] * z);
  }
}
