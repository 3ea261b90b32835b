// ONE drawing surface for everything that becomes pixels. It keeps a matrix and a clip; path,
// paint, opacity, blend mode and smoothing come with each call, and all other state belongs to
// the device that draws.
//
// A clip is a set of whole-pixel rectangles and one 8-bit mask, made once for each clip path and
// shared by saved states. Glyphs are masks of our own, cached by face, size and quarter of a
// pixel. Pictures are averaged down from their rows, band by band.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/fontface.h"
#include "platform/geometry.h"

// A picture that is read row by row from its top.
class qvPictureRows {
 public:
  enum class Format : std::uint8_t {
    Bits,  // one bit a pixel, the first in the highest; 1 = white (or opaque)
    Gray,  // one byte; of masks: 255 = opaque
    BGRA,  // 32 bits: 0xAARRGGBB, colour not multiplied by the opacity
  };
  virtual ~qvPictureRows() = default;
  virtual int Width() const = 0;
  virtual int Height() const = 0;
  virtual Format GetFormat() const = 0;
  // To the first row again. False when the picture can't be read.
  virtual bool Rewind() = 0;
  // The next row, packed without gaps; false at the end and for damaged data.
  virtual bool ReadRow(std::span<std::uint8_t> row) = 0;

  std::size_t RowBytes() const {
    const std::size_t width = static_cast<std::size_t>(Width());
    return GetFormat() == Format::Bits   ? (width + 7) / 8
           : GetFormat() == Format::Gray ? width
                                         : width * 4;
  }
};
