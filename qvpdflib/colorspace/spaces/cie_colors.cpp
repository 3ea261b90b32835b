// Colours that are given as the eye measures them: CalGray, CalRGB and Lab. The white of their
// space becomes the white of the screen.
#include <algorithm>
#include <array>
#include <cmath>

#include "colorspace/spaces/color_converter.h"

namespace {

using Triple = std::array<double, 3>;
using Matrix = std::array<Triple, 3>;  // rows

// Equal to the default white of qvCalibration, so a space that names no white of its own is scaled
// by 1 throughout.
constexpr Triple screen_white{0.9505, 1, 1.089};

constexpr Triple operator*(const Matrix& m, const Triple& v) {
  Triple result{};
  for (std::size_t i = 0; i < 3; ++i)
    result[i] = m[i][0] * v[0] + m[i][1] * v[1] + m[i][2] * v[2];
  return result;
}

constexpr Matrix operator*(const Matrix& a, const Matrix& b) {
  Matrix result{};
  for (std::size_t i = 0; i < 3; ++i) {
    for (std::size_t j = 0; j < 3; ++j)
      result[i][j] = a[i][0] * b[0][j] + a[i][1] * b[1][j] + a[i][2] * b[2][j];
  }
  return result;
}

// From X, Y, Z to what the three kinds of cones see (Bradford), and back.
constexpr Matrix to_cones{
    {{0.8951, 0.2664, -0.1614}, {-0.7502, 1.7135, 0.0367}, {0.0389, -0.0685, 1.0296}}};
constexpr Matrix from_cones{{{0.9869929, -0.1470543, 0.1599627},
                             {0.4323053, 0.5183603, 0.0492912},
                             {-0.0085287, 0.0400428, 0.9684867}}};
// From X, Y, Z to the screen's light.
constexpr Matrix to_screen{{{3.2406255, -1.5372080, -0.4986286},
                            {-0.9689307, 1.8757561, 0.0415175},
                            {0.0557101, -0.2040211, 1.0569959}}};

// The white of the space is matched in what the cones see, not in X, Y, Z: each of the three
// responses is scaled by wanted over seen, so that exactly this white comes out as full red, green
// and blue. The products read from right to left. A response of zero keeps the factor 1, since
// there is nothing to divide by.
Matrix ScreenMatrixFor(const double* white) {
  const Triple seen = to_cones * Triple{white[0], white[1], white[2]};
  const Triple wanted = to_cones * screen_white;
  Matrix scale{};
  for (std::size_t i = 0; i < 3; ++i)
    scale[i][i] = seen[i] != 0 ? wanted[i] / seen[i] : 1;
  return to_screen * (from_cones * (scale * to_cones));
}

// Light as the bytes that screens show it with.
constexpr int light_steps = 4096;
// A power for each channel of each pixel would be slow, so 4097 results are worked out at the
// first call and looked up from then on. Light 0.5 leads to entry 2048, where 1.055 * 0.749 -
// 0.055 = 0.735 gives the byte 188.
std::uint8_t ScreenByte(double light) {
  static const std::array<std::uint8_t, light_steps + 1> bytes = [] {
    std::array<std::uint8_t, light_steps + 1> table;
    for (int i = 0; i <= light_steps; ++i) {
      const double value = static_cast<double>(i) / light_steps;
      table[static_cast<std::size_t>(i)] = qvByteOf(static_cast<float>(
          value <= 0.0031308 ? value * 12.92 : 1.055 * std::pow(value, 1 / 2.4) - 0.055));
    }
    return table;
  }();
  // Colours outside the screen's reach come in below 0 or above 1. Holding them here keeps the
  // index between 0 and 4096; a value that is not a number fails the comparison and becomes 0.
  const double place = light > 0 ? std::min(light, 1.0) : 0;
  return bytes[static_cast<std::size_t>(place * light_steps + 0.5)];
}

std::uint32_t ScreenPixel(const Triple& light) {
  return qvOpaquePixel(ScreenByte(light[0]), ScreenByte(light[1]), ScreenByte(light[2]));
}

// The white point isn't needed here: gray of the space becomes gray of the screen, with the same
// light in all three channels.
class CalGrayConverter : public qvColorConverter {
 public:
  explicit CalGrayConverter(double gamma) : qvColorConverter(1), gamma_(gamma) {}
  void ConvertColors(const float* colors, std::span<std::uint32_t> pixels) const override {
    // The product copies one byte into three places: 0x80 * 0x10101 is 0x808080.
    for (std::uint32_t& pixel : pixels)
      pixel = 0xFF000000 | ScreenByte(std::pow(qvInterval().Hold(*colors++), gamma_)) * 0x10101u;
  }

 private:
  double gamma_;
};

class CalRGBConverter : public qvColorConverter {
 public:
  explicit CalRGBConverter(const qvCalibration& calibration) : qvColorConverter(3) {
    const double* m = calibration.matrix;
    // The calibration lists X, Y, Z of red first, then green and blue, while the rows here need X
    // of all three, then Y, then Z; hence the steps of three. Both matrices are joined once, so a
    // pixel costs a single product.
    matrix_ = ScreenMatrixFor(calibration.white) *
              Matrix{{{m[0], m[3], m[6]}, {m[1], m[4], m[7]}, {m[2], m[5], m[8]}}};
    // Bytes have only 256 values for each component, so their powers are kept and ConvertBytes
    // needs none per pixel.
    for (std::size_t n = 0; n < 3; ++n) {
      gamma_[n] = calibration.gamma[n];
      for (std::size_t i = 0; i < 256; ++i)
        light_[n][i] = std::pow(static_cast<double>(i) / 255, gamma_[n]);
    }
  }
  void ConvertColors(const float* colors, std::span<std::uint32_t> pixels) const override {
    for (std::uint32_t& pixel : pixels) {
      Triple light;
      for (std::size_t n = 0; n < 3; ++n)
        light[n] = std::pow(qvInterval().Hold(*colors++), gamma_[n]);
      pixel = ScreenPixel(matrix_ * light);
    }
  }
  void ConvertBytes(const std::uint8_t* samples, std::span<std::uint32_t> pixels) const override {
    for (std::uint32_t& pixel : pixels) {
      pixel = ScreenPixel(
          matrix_ * Triple{light_[0][samples[0]], light_[1][samples[1]], light_[2][samples[2]]});
      samples += 3;
    }
  }

 private:
  Matrix matrix_;  // from the space's light to the screen's
  Triple gamma_;
  std::array<std::array<double, 256>, 3> light_;
};

// Goes from L, a, b to X, Y, Z relative to the space's white, then through the same matrix as
// CalRGB to the screen.
class LabConverter : public qvColorConverter {
 public:
  LabConverter(const qvCalibration& calibration, qvInterval a, qvInterval b)
      : qvColorConverter(3),
        matrix_(ScreenMatrixFor(calibration.white)),
        white_{calibration.white[0], calibration.white[1], calibration.white[2]},
        ranges_{qvInterval{0, 100}, a, b} {}
  qvInterval GetRange(std::size_t component) const override { return ranges_[component]; }
  void ConvertColors(const float* colors, std::span<std::uint32_t> pixels) const override {
    // The cube undoes Lab's cube root; near black a straight line takes over. Both give 216/24389
    // at 6/29, so there is no jump, and the line reaches 0 at 4/29, where L = 0 lands.
    const auto light = [](double place) {
      return place >= 6.0 / 29 ? place * place * place : 108.0 / 841 * (place - 4.0 / 29);
    };
    for (std::uint32_t& pixel : pixels) {
      // L = 50 with a and b at 0 gives 66 / 116 = 0.569 for all three, whose cube is 0.184: that
      // share of the white, a gray of about 119 on the screen.
      const double middle = (ranges_[0].Hold(colors[0]) + 16) / 116;
      const double x = middle + ranges_[1].Hold(colors[1]) / 500;
      const double z = middle - ranges_[2].Hold(colors[2]) / 200;
      pixel = ScreenPixel(
          matrix_ * Triple{white_[0] * light(x), white_[1] * light(middle), white_[2] * light(z)});
      colors += 3;
    }
  }

 private:
  Matrix matrix_;
  Triple white_;
  std::array<qvInterval, 3> ranges_;
};

}  // namespace

// Takes the first gamma alone; the white and the matrix of the calibration have no effect.
qvColorConverterRef qvCalGrayConverter(const qvCalibration& calibration) {
  return std::make_shared<CalGrayConverter>(calibration.gamma[0]);
}

qvColorConverterRef qvCalRGBConverter(const qvCalibration& calibration) {
  return std::make_shared<CalRGBConverter>(calibration);
}

qvColorConverterRef qvLabConverter(const qvCalibration& calibration, qvInterval a, qvInterval b) {
  return std::make_shared<LabConverter>(calibration, a, b);
}
