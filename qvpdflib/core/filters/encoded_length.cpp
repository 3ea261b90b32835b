/*
 * Finds where encoded data ends by decoding it and counting the input used. Decoders that work in
 * pieces go through one loop that throws their output away; fax and JPEG pictures are decoded
 * whole. An answer comes only when the decoder reports a proper end, so a caller can go on right
 * behind it.
 */
#include "core/filters/encoded_length.h"

#include <algorithm>

#include "core/filters/ascii85.h"
#include "core/filters/ascii_hex.h"
#include "core/filters/flate.h"
#include "core/filters/run_length.h"
#include "imaging/coding/lzw.h"
#include "imaging/fax/fax.h"
#include "imaging/jpeg/jpeg.h"

namespace {

// Decodes without keeping anything.
template <class Coder>
std::optional<std::size_t> Measure(Coder decoder, ByteView data, std::uint64_t most) {
  constexpr std::size_t step = 4096;
  Bytes decoded;
  std::size_t used = 0;
  // Decode may use less than it was given, so the next piece starts at the count used and not at a
  // multiple of the step.
  for (std::uint64_t made = 0; used < data.size() && !decoder.Ended() && made <= most;) {
    const ByteView rest = data.subspan(used);
    decoded.clear();
    used += decoder.Decode(rest.first(std::min(rest.size(), step)), decoded, step);
    made += decoded.size();
  }
  // Ended() is also true for damage. Where a decoder has Complete(), that decides, so hex digits
  // stopped by "x" have no length.
  bool is_complete = decoder.Ended();
  if constexpr (requires { decoder.Complete(); }) is_complete = decoder.Complete();
  return is_complete ? std::optional(used) : std::nullopt;
}

}  // namespace

std::optional<std::size_t> qvMeasureEncoded(ByteView data, FilterId filter,
                                            const FilterParameters& parameters, int rows,
                                            std::uint64_t most) {
  const Limits limits;
  switch (filter) {
    case FilterId::ASCIIHex:
      return Measure(ASCIIHexDecoder(), data, most);
    case FilterId::ASCII85:
      return Measure(ASCII85Decoder(), data, most);
    case FilterId::RunLength:
      return Measure(RunLengthDecoder(), data, most);
    case FilterId::Flate:
      return Measure(FlateDecoder(), data, most);
    case FilterId::LZW:
      return Measure(LzwPieceDecoder(parameters.EarlyChange != 0), data, most);
    case FilterId::CCITT: {
      const auto fax = qvCCITTFaxDecode(data, qvGetFaxParameters(parameters, rows), limits);
      // A row count is required, and the decoder must have found just that many.
      return fax && rows > 0 && fax->rows == rows ? std::optional(fax->used) : std::nullopt;
    }
    case FilterId::DCT: {
      constexpr int smallest = 8;  // reduction, which takes the least time
      JpegImage picture;
      const img_status status = img_jpeg_decode(data, picture, limits, -1, smallest);
      return status == IMG_OK && picture.complete ? std::optional(picture.used) : std::nullopt;
    }
    default:
      return std::nullopt;
  }
}
