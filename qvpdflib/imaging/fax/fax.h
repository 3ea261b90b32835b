// The one coder for ITU-T T.4 and T.6 (fax Group 3 and Group 4) data, for PDF and PostScript
// streams, TIFF files and JBIG2's MMR regions.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "imaging/coding/bits.h"
#include "platform/base.h"

struct FaxParameters {
  int K = 0;  // < 0 Group 4, 0 Group 3 in one dimension, > 0 Group 3 in two
  bool EndOfLine = false;
  bool EncodedByteAlign = false;
  int Columns = 1728;
  int Rows = 0;  // 0 = as many as there are
  bool EndOfBlock = true;
  bool BlackIs1 = false;
  int DamagedRowsBeforeError = 0;
  bool lsb_first = false;  // the data's bits come least significant first
  // PostScript's reading of EndOfBlock: there may be more rows than Rows says. Everybody else
  // knows the height of the picture and wants no more than that.
  bool read_beyond_rows = false;
};

struct FaxRows {
  std::vector<std::uint8_t> bits;  // rows top-down, (Columns + 7) / 8 bytes each
  int rows = 0;                    // those that the data held; missing ones follow in white
  std::size_t used = 0;            // bytes of the data that were consumed, end-of-block included
};

// White pixels are 1 unless BlackIs1; so are the bits behind the last column. Data without an
// end-of-block code is fine when Rows is given. Nothing for sizes beyond the limits; damaged
// data gives the rows before the damage. Where there are end-of-line codes and
// DamagedRowsBeforeError allows it, decoding goes on behind the next one.
std::optional<FaxRows> qvCCITTFaxDecode(std::span<const std::uint8_t> data,
                                        const FaxParameters& parameters, const Limits& limits);

// Group 4, row by row.
class FaxEncoder {
 public:
  using Sink = std::function<bool(std::span<const std::uint8_t>)>;
  FaxEncoder(int columns, Sink sink, bool black_is_1 = false);
  // (columns + 7) / 8 bytes, the leftmost pixel in the highest bit. False when the row is too
  // short or the sink has refused something.
  bool AddRow(std::span<const std::uint8_t> row);
  // The end-of-block code (unless a format does without) and the last bits.
  bool Finish(bool end_of_block = true);

 private:
  void CodeRow();
  void PutRun(int length, bool black);
  bool Deliver(std::size_t at_least);

  int columns_;
  Sink sink_;
  std::uint64_t white_;               // 64 white pixels
  std::vector<int> row_, reference_;  // where the colour changes, see fax_row.h
  BitWriter bits_;
  bool good_ = true;
};
