// Samples of picture files that are lightness and two differences of hue (CIELab, under D50). Those
// of documents have a colour space for that.
#pragma once

#include <array>
#include <cstdint>
#include <span>

// What the bytes 0 and 255 stand for in one channel.
struct qvLabRange {
  double low = 0;
  double high = 0;
};
using qvLabRanges = std::array<qvLabRange, 3>;

// Three bytes a pixel, which become red, green and blue.
void qvLabSamplesToRGB(std::span<std::uint8_t> samples, const qvLabRanges& ranges);
