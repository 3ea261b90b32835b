/*
 * Maps filter names to the bits of a filter set and back, and decodes whole buffers through the
 * filters that a set names. The chain runs the low group and then the high one, feeds the output
 * of one filter to the next, and gives up as soon as one fails. Decoders that take pieces share
 * one loop, which looks at the size and time limits after each piece, so that a small input that
 * swells is stopped early.
 */
#include "core/filters/filters.h"

#include <algorithm>
#include <array>

#include "core/filters/ascii85.h"
#include "core/filters/ascii_hex.h"
#include "imaging/coding/lzw.h"
#include "imaging/fax/fax.h"
#include "imaging/files/png.h"
#include "imaging/jpeg/jpeg.h"
#include "platform/page_work.h"
#include "platform/text.h"

// ---- Names ---------------------------------------------------------------------

namespace {

struct FilterName {
  std::string_view name;
  FilterId filter;
};

// Of several names, the last one is written.
constexpr std::array<FilterName, 16> filter_names{{
    {"A85", FilterId::ASCII85},
    {"AHx", FilterId::ASCIIHex},
    {"RL", FilterId::RunLength},
    {"Fl", FilterId::Flate},
    {"FlateDecode", FilterId::Flate},
    {"DCT", FilterId::DCT},
    {"DCTDecode", FilterId::DCT},
    {"CCF", FilterId::CCITT},
    {"CCITTFaxDecode", FilterId::CCITT},
    {"ASCIIHexDecode", FilterId::ASCIIHex},
    {"ASCII85Decode", FilterId::ASCII85},
    {"RunLengthDecode", FilterId::RunLength},
    {"LZW", FilterId::LZW},
    {"LZWDecode", FilterId::LZW},
    {"JPXDecode", FilterId::JPX},
    {"JBIG2Decode", FilterId::JBIG2},
}};

}  // namespace

int qvFilterIdFromName(std::string_view name) {
  for (const FilterName& row : filter_names) {
    if (IsEqualIgnoringCase(name, row.name)) {
      return static_cast<int>(row.filter);
    }
  }
  return -1;
}

std::string_view qvFilterNameFromId(int filter) {
  std::string_view name;
  for (const FilterName& row : filter_names) {
    // No return at the first match, so that later rows win: 16 passes "Fl" and ends with
    // "FlateDecode". A number without a row, such as 32, leaves the name empty.
    if (filter & static_cast<int>(row.filter)) name = row.name;
  }
  return name;
}

FaxParameters qvGetFaxParameters(const FilterParameters& parameters, int rows) {
  // The row count comes from the caller; `parameters.Rows` is not looked at.
  return {.K = parameters.K,
          .EndOfLine = parameters.EndOfLine,
          .EncodedByteAlign = parameters.EncodedByteAlign,
          .Columns = parameters.Columns,
          .Rows = rows,
          .EndOfBlock = parameters.EndOfBlock,
          .BlackIs1 = parameters.BlackIs1,
          .DamagedRowsBeforeError = parameters.DamagedRowsBeforeError};
}

// ---- Decoding ------------------------------------------------------------------

std::optional<Bytes> qvDecodeAll(Decoder& decoder, ByteView data, const Limits& limits,
                                 std::size_t* used) {
  // Between two looks at the limits.
  constexpr std::size_t step = std::size_t{1} << 18;
  Bytes decoded;
  std::size_t done = 0;
  while (done < data.size() && !decoder.Ended()) {
    // Not every decoder minds the room.
    const ByteView rest = data.subspan(done);
    done += decoder.Decode(rest.first(std::min(rest.size(), step)), decoded, step);
    // What was decoded so far is dropped, not cut short, when a limit is passed.
    if (!limits.Allows(decoded.size()) || limits.TimeIsOver() || qvPageWork::IsOver())
      return std::nullopt;
    if (done < data.size() && !decoder.Ended() && decoded.capacity() - decoded.size() < step) {
      // The rest will grow like what came so far; a wrong guess costs one more move.
      const double growth = static_cast<double>(decoded.size()) / static_cast<double>(done);
      // If 65536 bytes gave 262144, growth is 4, and with 983040 bytes to go the guess is 3932160.
      // The cap of 16 keeps a dense beginning from reserving far too much.
      const double guess = std::min(growth, 16.0) * static_cast<double>(data.size() - done);
      decoded.reserve(decoded.size() + step +
                      std::max(decoded.size() / 2, static_cast<std::size_t>(guess)));
    }
  }
  // A decoder that is still open here ran out of data before a mark, so what it holds back is
  // fetched.
  if (!decoder.Ended()) decoder.Finish(decoded);
  if (used) *used = done;
  return decoded;
}

std::optional<Bytes> qvLZWDecodeBuffer(ByteView data, const FilterParameters& parameters,
                                       const Limits& limits) {
  return qvLZWDecode(data, {.EarlyChange = parameters.EarlyChange}, limits);
}

namespace {

std::optional<Bytes> DecodeOne(FilterId filter, ByteView data, const FilterParameters& parameters,
                               const Limits& limits) {
  std::optional<Bytes> decoded;
  switch (filter) {
    case FilterId::Flate:
      decoded = qvFlateDecodeBuffer(data, limits);
      break;
    case FilterId::LZW:
      decoded = qvLZWDecodeBuffer(data, parameters, limits);
      break;
    case FilterId::ASCIIHex: {
      ASCIIHexDecoder decoder;
      return qvDecodeAll(decoder, data, limits);
    }
    case FilterId::ASCII85: {
      ASCII85Decoder decoder;
      return qvDecodeAll(decoder, data, limits);
    }
    case FilterId::RunLength:
      return qvRunLengthDecodeBuffer(data, limits);
    case FilterId::DCT: {
      JpegImage image;
      if (img_jpeg_decode(data, image, limits, parameters.ColorTransform) != IMG_OK) return {};
      return std::move(image.samples);
    }
    case FilterId::PNG: {
      PngImage image;
      if (img_png_decode(data, image, limits) != IMG_OK) return {};
      return std::move(image.samples);
    }
    default:
      return std::nullopt;
  }
  // Only Flate and LZW get here; the other filters have returned above, since predictors don't
  // apply to them.
  if (decoded && !qvFilterUndoPredictor(*decoded, parameters)) return std::nullopt;
  return decoded;
}

// What is decoded here, in the order in which the filters of one group apply. The picture
// filters that are missing need more than their bytes.
constexpr std::array decoding_order{
    FilterId::LZW,       FilterId::Flate, FilterId::ASCIIHex, FilterId::ASCII85,
    FilterId::RunLength, FilterId::DCT,   FilterId::PNG,
};

}  // namespace

std::optional<Bytes> qvFilterDecodeChain(ByteView data, std::uint32_t filter_set,
                                         std::span<const FilterParameters> parameters,
                                         const Limits& limits) {
  std::optional<Bytes> decoded;
  for (std::size_t group = 0; group < 2; ++group) {
    // Group 0 is the low half: 0x00100002 runs ASCII85 first and Flate second, the latter with
    // `parameters[1]`.
    const std::uint32_t filters = filter_set >> (16 * group) & 0xFFFF;
    const FilterParameters& own =
        group < parameters.size() ? parameters[group] : FilterParameters();
    // Several bits in one group run in the order of the table, not of their values: 18 means
    // Flate, then ASCII85, both with the same parameters.
    for (const FilterId filter : decoding_order) {
      if (!(filters & static_cast<std::uint32_t>(filter))) continue;
      // The result gets a place of its own, because the input may be a view of `decoded`.
      auto next = DecodeOne(filter, decoded ? ByteView(*decoded) : data, own, limits);
      if (!next) return std::nullopt;
      decoded = std::move(next);
    }
  }
  // When no filter ran, the answer is a copy of the input.
  return decoded ? std::move(decoded) : Bytes(data.begin(), data.end());
}
