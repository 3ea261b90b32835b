/*
 * Converts rows of gray, RGB and CMYK samples to 32-bit pixels. The base class spreads bytes over
 * each component's range and passes the floats to the virtual ConvertColors, so a converter
 * without a byte path of its own still takes bytes. The device converters override both calls and
 * skip that detour. They add no state, so one shared instance of each serves all callers.
 */
#include <array>

#include "colorspace/spaces/color_converter.h"
#include "imaging/color/cmyk.h"

void qvColorConverter::ConvertBytes(const std::uint8_t* samples,
                                    std::span<std::uint32_t> pixels) const {
  constexpr std::size_t batch = 64;
  // Room for 64 pixels on the stack, so a row of any length needs no allocation. count_ must not
  // exceed most_components.
  std::array<float, batch * most_components> colors;
  std::array<qvInterval, most_components> ranges;
  for (std::size_t i = 0; i < count_; ++i)
    ranges[i] = GetRange(i);
  while (!pixels.empty()) {
    const std::size_t now = std::min(pixels.size(), batch);
    for (std::size_t i = 0, at = 0; i < now; ++i) {
      // Bytes 0 and 255 land on the ends of the range: from -128 to 127, 255 gives -128 + 255 *
      // 255 / 255 = 127.
      for (std::size_t n = 0; n < count_; ++n, ++at)
        colors[at] = ranges[n].low + (ranges[n].high - ranges[n].low) * *samples++ / 255;
    }
    ConvertColors(colors.data(), pixels.first(now));
    pixels = pixels.subspan(now);
  }
}

namespace {

class GrayConverter : public qvColorConverter {
 public:
  GrayConverter() : qvColorConverter(1) {}
  void ConvertColors(const float* colors, std::span<std::uint32_t> pixels) const override {
    // The factor 0x10101 copies the gray byte into all three colour bytes: 0x80 becomes 0x808080.
    for (std::uint32_t& pixel : pixels)
      pixel = 0xFF000000 | qvByteOf(*colors++) * 0x10101u;
  }
  void ConvertBytes(const std::uint8_t* samples, std::span<std::uint32_t> pixels) const override {
    for (std::uint32_t& pixel : pixels)
      pixel = 0xFF000000 | *samples++ * 0x10101u;
  }
};

// Red, green and blue, perhaps behind something that is passed over.
template <std::size_t first>
class RGBConverter : public qvColorConverter {
 public:
  // The count must match the stride below: with first = 1, a pixel takes four samples and the
  // leading one is never read.
  RGBConverter() : qvColorConverter(first + 3) {}
  void ConvertColors(const float* colors, std::span<std::uint32_t> pixels) const override {
    for (std::uint32_t& pixel : pixels) {
      pixel = qvOpaquePixel(qvByteOf(colors[first]), qvByteOf(colors[first + 1]),
                            qvByteOf(colors[first + 2]));
      colors += first + 3;
    }
  }
  void ConvertBytes(const std::uint8_t* samples, std::span<std::uint32_t> pixels) const override {
    for (std::uint32_t& pixel : pixels) {
      pixel = qvOpaquePixel(samples[first], samples[first + 1], samples[first + 2]);
      samples += first + 3;
    }
  }
};

class CMYKConverter : public qvColorConverter {
 public:
  CMYKConverter() : qvColorConverter(4) {}
  void ConvertColors(const float* colors, std::span<std::uint32_t> pixels) const override {
    for (std::uint32_t& pixel : pixels) {
      const std::uint8_t inks[] = {qvByteOf(colors[0]), qvByteOf(colors[1]), qvByteOf(colors[2]),
                                   qvByteOf(colors[3])};
      qvCMYKRowToPixels(inks, {&pixel, 1});
      colors += 4;
    }
  }
  void ConvertBytes(const std::uint8_t* samples, std::span<std::uint32_t> pixels) const override {
    qvCMYKRowToPixels({samples, pixels.size() * 4}, pixels);
  }
};

template <class T>
const qvColorConverterRef& Only() {
  // One instance for each T, made at the first call; other threads that arrive meanwhile wait for
  // it.
  static const qvColorConverterRef converter = std::make_shared<T>();
  return converter;
}

}  // namespace

const qvColorConverterRef& qvGrayConverter() {
  return Only<GrayConverter>();
}
const qvColorConverterRef& qvRGBConverter() {
  return Only<RGBConverter<0>>();
}
const qvColorConverterRef& qvCMYKConverter() {
  return Only<CMYKConverter>();
}
const qvColorConverterRef& qvARGBConverter() {
  return Only<RGBConverter<1>>();
}
