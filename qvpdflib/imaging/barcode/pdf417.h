// Text to PDF417 symbols, the stacked barcodes of tickets, labels and forms: the bytes become
// codewords in the shortest of three writings, error correction fills what the grid leaves free,
// and the symbol is painted with one bit a module. The caller scales it; a row should be drawn
// about three modules high and keep a quiet zone of two modules around it.
#pragma once

#include <cstdint>
#include <span>

#include "imaging/image.h"

class qvBarcodePDF417 {
 public:
  // Bits of `options`, as documents store them. Without a fixed size the columns follow from
  // the aspect ratio.
  enum Option : std::uint32_t {
    FixedRectangle = 1,
    FixedColumns = 2,
    FixedRows = 4,
    UseErrorLevel = 16,  // at least `error_level` instead of what suits the amount of data
  };

  enum class Result { Ok, TextTooBig, InvalidParameters };

  std::uint32_t options = 0;
  int columns = 0;            // of data, 1 to 30; values beyond the bounds are moved to them
  int rows = 0;               // 3 to 90
  int error_level = 0;        // 0 to 8
  float aspect_ratio = 0.5f;  // height to width
  float row_height = 3;       // modules; only used to choose the columns

  // `symbol` changes only when the result is Ok. A text that is too big for the fixed size gets
  // a bigger symbol.
  Result Encode(std::span<const std::uint8_t> text, vgl_bitmap& symbol) const;

  // For callers that compact the data themselves; the first codeword is their count.
  Result EncodeCodewords(std::span<const std::uint16_t> codewords, vgl_bitmap& symbol) const;
};
