// The filters of stored data: their names and numbers, and decoding a whole buffer through
// the filters that a stream names. (Encoding while writing is FilterChain's job, see
// filter_chain.h.)
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "core/filters/coder.h"

struct FaxParameters;

// Bit values; a filter set holds the first filter in its low 16 bits and a second one in the
// high 16 bits.
enum class FilterId : std::int32_t {
  RunLength = 1,
  ASCII85 = 2,
  ASCIIHex = 4,
  DCT = 8,
  Flate = 16,
  Encryption = 32,  // only as a stage of a chain
  CCITT = 64,
  LZW = 128,
  PNG = 256,
  JPX = 512,
  JBIG2 = 1024,
};

// The number of a filter by its long or short name, whatever the case; -1 for others.
int qvFilterIdFromName(std::string_view name);
// The long name of a filter; empty for others.
std::string_view qvFilterNameFromId(int filter);

// What a stream says about one of its filters, with the defaults of the format.
struct FilterParameters {
  // Flate and LZW
  int Predictor = 1;
  int Colors = 1;
  int BitsPerComponent = 8;
  int EarlyChange = 1;
  // Flate, LZW and CCITT; CCITT's default is 1728
  int Columns = 1;
  // CCITT
  int K = 0;
  int Rows = 0;
  bool EndOfLine = false;
  bool EncodedByteAlign = false;
  bool EndOfBlock = true;
  bool BlackIs1 = false;
  int DamagedRowsBeforeError = 0;
  // DCT: 0 or 1 overrides what the picture says of its colours, -1 asks the picture
  int ColorTransform = -1;
};

FaxParameters qvGetFaxParameters(const FilterParameters& parameters, int rows);

// Damaged data gives what came before the damage. Each decoder answers nothing when there is
// none of that, or when the data grows beyond the limits. `used`, when given, gets the number
// of input bytes that were consumed, the mark of the end included.
std::optional<Bytes> qvFlateDecodeBuffer(ByteView data, const Limits& limits,
                                         std::size_t* used = nullptr);
std::optional<Bytes> qvLZWDecodeBuffer(ByteView data, const FilterParameters& parameters,
                                       const Limits& limits);
std::optional<Bytes> qvASCIIHexDecodeBuffer(ByteView data, std::size_t* used = nullptr);
std::optional<Bytes> qvASCII85DecodeBuffer(ByteView data, std::size_t* used = nullptr);
std::optional<Bytes> qvRunLengthDecodeBuffer(ByteView data, const Limits& limits,
                                             std::size_t* used = nullptr);
// Undoes a TIFF or PNG predictor in place.
bool qvFilterUndoPredictor(Bytes& data, const FilterParameters& parameters);

// Through all filters of the set, predictors included; the first filter's parameters come
// first, and missing ones have the defaults. CCITT, JPX and JBIG2 pictures need more than their
// bytes: those filters are passed over and left to the callers. DCT and PNG pictures become
// their samples, in the order of the picture's components.
std::optional<Bytes> qvFilterDecodeChain(ByteView data, std::uint32_t filter_set,
                                         std::span<const FilterParameters> parameters,
                                         const Limits& limits);

// Compresses at once; level 1 to 9.
Bytes qvFlateEncodeBuffer(ByteView data, int level = 6);
