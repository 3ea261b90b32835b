// What turns the colours of one colour space into those of the screen. Made once for a space,
// never changed, shared. All work on rows: a call costs much more than a colour.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "colorspace/functions/function_program.h"

class qvColorConverter {
 public:
  static constexpr std::size_t most_components = 32;

  virtual ~qvColorConverter() = default;

  std::size_t GetCount() const { return count_; }  // components of a colour
  // Where a component's values lie.
  virtual qvInterval GetRange(std::size_t /*component*/) const { return {}; }

  // Colours as page contents give them, one after the other, to 0xFFRRGGBB.
  virtual void ConvertColors(const float* colors, std::span<std::uint32_t> pixels) const = 0;
  // The same with bytes that stand for the ranges, as most pictures have them.
  virtual void ConvertBytes(const std::uint8_t* samples, std::span<std::uint32_t> pixels) const;

 protected:
  explicit qvColorConverter(std::size_t count) : count_(count) {}

 private:
  std::size_t count_;
};
using qvColorConverterRef = std::shared_ptr<const qvColorConverter>;

constexpr std::uint32_t qvOpaquePixel(std::uint32_t red, std::uint32_t green, std::uint32_t blue) {
  return 0xFF000000 | red << 16 | green << 8 | blue;
}
// 0xFFRRGGBB as 0x00BBGGRR, and the other way round but for the top byte.
constexpr std::uint32_t qvSwapRedAndBlue(std::uint32_t color) {
  return (color >> 16 & 0xFF) | (color & 0xFF00) | (color & 0xFF) << 16;
}
// 0 to 1 as a byte.
inline std::uint8_t qvByteOf(float value) {
  return static_cast<std::uint8_t>(qvInterval().Hold(value) * 255 + 0.5f);
}

// ---- Device colours ----
const qvColorConverterRef& qvGrayConverter();
const qvColorConverterRef& qvRGBConverter();
const qvColorConverterRef& qvCMYKConverter();
const qvColorConverterRef& qvARGBConverter();  // opacity first, which is passed over

// ---- Colours as the eye measures them ----
struct qvCalibration {
  double white[3] = {0.9505, 1, 1.089};
  double gamma[3] = {1, 1, 1};
  double matrix[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};  // X, Y, Z of red, then green, blue
};
qvColorConverterRef qvCalGrayConverter(const qvCalibration& calibration);
qvColorConverterRef qvCalRGBConverter(const qvCalibration& calibration);
// The ranges are those of a and b.
qvColorConverterRef qvLabConverter(const qvCalibration& calibration, qvInterval a, qvInterval b);

// ---- Profiles ----
// Null for a profile that can't be read or has another number of components. The same profile
// always gives the same converter.
qvColorConverterRef qvProfileConverter(std::span<const std::uint8_t> profile,
                                       std::size_t component_count);

// ---- Colours on top of others ----
// Bytes of the base for each index. The component's range is that of the indexes.
qvColorConverterRef qvIndexedConverter(const qvColorConverter& base,
                                       std::span<const std::uint8_t> table, int highest);
// Inks whose look in the base a function knows.
qvColorConverterRef qvInkConverter(std::size_t ink_count, qvColorConverterRef base,
                                   qvFunctionRef tints);
