// Cyan, magenta, yellow and black without a profile, as the screen shows them. Stored pictures
// depend on these colours: the table never changes.
#pragma once

#include <array>
#include <cstdint>
#include <span>

// 0x00BBGGRR of inks at steps of a tenth: 0 to 10 each.
std::uint32_t qvCMYKGridColor(int cyan, int magenta, int yellow);

// Between eight corners: cyan counts 1 in their index, yellow 2, magenta 4.
double qvTrilinear(const std::array<double, 8>& corners, double cyan, double magenta,
                   double yellow);

struct qvRGB {
  double red = 0;
  double green = 0;
  double blue = 0;
};
// All from 0 to 1.
qvRGB qvCMYKToRGB(double cyan, double magenta, double yellow, double black);

// 0x00BBGGRR of four bytes.
std::uint32_t qvCMYKToCOLORREF(std::uint8_t cyan, std::uint8_t magenta, std::uint8_t yellow,
                               std::uint8_t black);

// A row of four bytes a pixel to 0xFFRRGGBB.
void qvCMYKRowToPixels(std::span<const std::uint8_t> samples, std::span<std::uint32_t> pixels);
