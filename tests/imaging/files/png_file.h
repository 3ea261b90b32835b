// A PNG file of our own for tests.
#pragma once

#include <gtest/gtest.h>

#include "imaging/files/png.h"

// AddRow gets everything from the current row to the end and takes one row of it. A refused row
// fails the calling test, but a file is still returned.
inline std::vector<std::uint8_t> PngFile(const PngImage& image) {
  std::vector<std::uint8_t> file;
  PngEncoder encoder(image, [&file](std::span<const std::uint8_t> piece) {
    file.insert(file.end(), piece.begin(), piece.end());
    return true;
  });
  for (std::size_t at = 0; at < image.samples.size(); at += image.Stride()) {
    EXPECT_TRUE(encoder.AddRow(std::span(image.samples).subspan(at)));
  }
  EXPECT_TRUE(encoder.Finish());
  return file;
}
