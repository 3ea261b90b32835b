/*
 * Reads a BMP picture, plain, run-length coded or with bit fields, into a PictureFile whose rows
 * run from the top down without padding. img_read_bmp takes the header, refuses what IsSupported
 * doesn't know, then takes the palette and moves on to the pixels. Runs are unpacked to the layout
 * of a plain file first, so one loop can order the rows of both. With `packed` there is no file
 * header, and the pixels follow the palette directly.
 */
#include <algorithm>
#include <array>
#include <limits>

#include "imaging/coding/byte_reader.h"
#include "imaging/files/picture_file.h"

namespace {

enum Packing : std::uint32_t { Uncoded = 0, Runs8 = 1, Runs4 = 2, Fields = 3 };

struct BmpHeader {
  std::uint32_t size = 0;
  std::int64_t width = 0;
  std::int64_t height = 0;  // negative: the top row comes first
  int planes = 0;
  int bits = 0;
  std::uint32_t compression = 0;
  std::uint32_t colours = 0;                 // of the palette; 0 = as many as the bits can name
  int palette_entry = 4;                     // bytes
  std::array<std::uint32_t, 4> fields = {};  // the bits of red, green, blue and opacity
};

BmpHeader ReadHeader(NumberReader& reader) {
  BmpHeader header;
  header.size = reader.Long();
  if (header.size == 12) {
    header.width = reader.Word();
    header.height = reader.Word();
    header.planes = reader.Word();
    header.bits = reader.Word();
    header.palette_entry = 3;
    return header;
  }
  constexpr std::array<std::uint32_t, 6> sizes = {40, 52, 56, 64, 108, 124};
  // An unknown size leaves `planes` at 0, which IsSupported turns down.
  if (std::ranges::count(sizes, header.size) == 0) return header;
  header.width = static_cast<std::int32_t>(reader.Long());
  header.height = static_cast<std::int32_t>(reader.Long());
  header.planes = reader.Word();
  header.bits = reader.Word();
  header.compression = reader.Long();
  reader.Skip(12);  // size of the picture, and a density that nobody means
  header.colours = reader.Long();
  reader.Skip(4);
  // The fields stand behind the shortest header, and inside of the longer ones.
  const std::uint32_t count = header.compression != Fields ? 0 : header.size < 56 ? 3 : 4;
  // Five bits for each colour, unless the file's own fields replace them below.
  if (header.bits == 16) header.fields = {0x7C00, 0x03E0, 0x001F, 0};
  for (std::uint32_t i = 0; i < count; ++i)
    header.fields[i] = reader.Long();
  // Skips the rest of a longer header: 124 bytes with four fields leave 84 - 16 = 68. Behind a
  // header of 40 bytes the fields are extra, and std::max keeps the unsigned difference from
  // wrapping.
  reader.Skip(std::max(header.size - 40, 4 * count) - 4 * count);
  return header;
}

bool IsSupported(const BmpHeader& header) {
  const int bits = header.bits;
  if (header.planes != 1 || header.colours > 256) return false;
  switch (header.compression) {
    case Uncoded:
      return bits == 1 || bits == 4 || bits == 8 || bits == 24 ||
             ((bits == 16 || bits == 32) && header.size != 12);
    case Runs8:
      return bits == 8;
    case Runs4:
      return bits == 4;
    case Fields:
      return (bits == 16 || bits == 32) && header.size != 64;
    default:
      return false;
  }
}

void ReadPalette(NumberReader& reader, const BmpHeader& header, PictureFile& picture) {
  const std::uint32_t count = header.colours != 0 ? header.colours : 1u << header.bits;
  for (std::uint32_t i = 0; i < count; ++i) {
    // The file has blue, green, red, and Word takes the low byte first: 0x10, 0x20, 0x30 become
    // 0xFF302010.
    std::uint32_t colour = reader.Word();
    colour |= std::uint32_t{reader.Byte()} << 16;
    if (header.palette_entry == 4) reader.Skip(1);
    picture.palette.push_back(0xFF000000u | colour);
  }
}

// Blue, green, red to red, green, blue.
void SwapColours(std::span<std::uint8_t> row, std::size_t step) {
  for (std::size_t i = 0; i + step <= row.size(); i += step)
    std::swap(row[i], row[i + 2]);
}

// Rows of `stride` bytes, as a file without compression has them. Nothing when the data ends early.
std::vector<std::uint8_t> UnpackRuns(NumberReader& reader, const PictureFile& picture,
                                     std::size_t stride) {
  enum Escape { NextRow = 0, End = 1, Jump = 2 };
  const auto width = static_cast<std::size_t>(picture.width);
  const auto height = static_cast<std::size_t>(picture.height);
  const bool has_halves = picture.bits == 4;
  std::vector<std::uint8_t> rows(stride * height);
  std::size_t x = 0, y = 0;
  // Pixels beyond the width are dropped. With 4 bits, `place` picks the half of the source byte
  // and `x` that of the target, the high one first: a run of three with 0x5A gives 5, 10, 5. The
  // |= relies on rows that start as 0 and on a position that only moves forward, so no pixel is
  // written twice.
  const auto put = [&](int byte, std::size_t place) {
    if (x >= width) return;
    const int value = has_halves ? (place % 2 ? byte & 15 : byte >> 4) << (x % 2 ? 0 : 4) : byte;
    rows[y * stride + (has_halves ? x / 2 : x)] |= static_cast<std::uint8_t>(value);
    ++x;
  };
  while (y < height) {
    const std::size_t count = reader.Byte();
    const std::uint8_t code = reader.Byte();
    if (!reader.IsGood()) return {};
    if (count > 0) {
      for (std::size_t i = 0; i < count; ++i)
        put(code, i);
    } else if (code == End) {
      break;
    } else if (code == NextRow || code == Jump) {
      // A jump gives the way to the right first, then the way down, so x must be read before y.
      // Pixels jumped over keep index 0.
      x = code == Jump ? x + reader.Byte() : 0;
      y += code == Jump ? reader.Byte() : 1;
    } else {
      // Literal pixels are padded to 16 bits: five of 4 bits take (20 + 15) / 16 * 2 = 4 bytes.
      const auto bytes = reader.Take((std::size_t{code} * (has_halves ? 4 : 8) + 15) / 16 * 2);
      for (std::size_t i = 0; reader.IsGood() && i < code; ++i)
        put(bytes[has_halves ? i / 2 : i], i);
    }
  }
  return rows;
}

// Scales each field to 0..255 without shifting it down: 480 under 0x03E0 gives (480 * 255 + 496) /
// 992 = 123. This needs 64 bits, since a high field times 255 doesn't fit in 32. An empty field
// gives 0 instead of a division by zero.
void AppendFields(std::span<const std::uint8_t> row, const BmpHeader& header,
                  PictureFile& picture) {
  NumberReader reader(row);
  for (int x = 0; x < picture.width; ++x) {
    const std::uint64_t pixel = header.bits == 16 ? reader.Word() : reader.Long();
    for (const std::uint64_t field :
         std::span(header.fields).first(static_cast<std::size_t>(picture.Components())))
      picture.samples.push_back(
          static_cast<std::uint8_t>(field ? ((pixel & field) * 255 + field / 2) / field : 0));
  }
}

}  // namespace

img_status img_read_bmp(std::span<const std::uint8_t> file, bool packed, PictureFile& picture,
                        const Limits& limits) {
  picture = PictureFile();
  NumberReader reader(file);
  std::uint32_t pixels_at = 0;
  if (!packed) {
    if (reader.Word() != ('B' | 'M' << 8)) return IMG_UNSUPPORTED;
    reader.Skip(8);
    pixels_at = reader.Long();
  }
  const BmpHeader header = ReadHeader(reader);
  if (!reader.IsGood()) return IMG_END_OF_FILE;
  if (!IsSupported(header)) return IMG_UNSUPPORTED;

  // In 64 bits even the lowest 32-bit height can be negated; the result is too large for an int
  // and is refused below.
  const std::int64_t height = header.height < 0 ? -header.height : header.height;
  if (header.width <= 0 || height <= 0 || height > std::numeric_limits<int>::max()) {
    return IMG_UNSUPPORTED;
  }
  picture.width = static_cast<int>(header.width);
  picture.height = static_cast<int>(height);
  const bool has_fields = header.bits == 16 || header.compression == Fields;
  if (header.bits <= 8) {
    picture.colours = PictureColours::Indexed;
    picture.bits = header.bits;
    ReadPalette(reader, header, picture);
  } else if (has_fields) {
    picture.colours = header.fields[3] != 0 ? PictureColours::RGBA : PictureColours::RGB;
  } else {
    picture.colours = header.bits == 24 ? PictureColours::RGB : PictureColours::RGBX;
  }
  if (!packed) {
    if (pixels_at < reader.Position()) return IMG_UNSUPPORTED;
    reader.Seek(pixels_at);
  }

  const std::size_t stride = picture.Stride();
  // Rows in the file are filled up to 4 bytes: 10 pixels of 24 bits take (240 + 31) / 32 * 4 = 32
  // bytes, not 30.
  const std::uint64_t padded = static_cast<std::uint64_t>(header.width * header.bits + 31) / 32 * 4;
  const std::uint64_t size = padded * static_cast<std::uint64_t>(picture.height);
  if (size / padded != static_cast<std::uint64_t>(picture.height) || !limits.Allows(size)) {
    return IMG_OUT_OF_MEMORY;
  }
  const bool has_runs = header.compression == Runs8 || header.compression == Runs4;
  const auto unpacked =
      has_runs ? UnpackRuns(reader, picture, padded) : std::vector<std::uint8_t>();
  const std::span<const std::uint8_t> rows = has_runs ? unpacked : reader.Take(size);
  // Must come before the loop, whose subspans count on all rows being there.
  if (!reader.IsGood()) return IMG_END_OF_FILE;

  picture.samples.reserve(stride * static_cast<std::size_t>(picture.height));
  for (std::size_t y = 0; y < static_cast<std::size_t>(picture.height); ++y) {
    // With a positive height the file begins at the bottom: of three rows, y = 0 takes row 2.
    const std::size_t from =
        header.height < 0 ? y : static_cast<std::size_t>(picture.height) - 1 - y;
    const auto row = rows.subspan(from * padded, padded);
    if (has_fields) {
      AppendFields(row, header, picture);
    } else {
      picture.samples.insert(picture.samples.end(), row.data(), row.data() + stride);
    }
  }
  // The padding is gone by now, so the pixels can be walked through as one long row. AppendFields
  // has already put its colours in order.
  if (header.bits >= 24 && !has_fields)
    SwapColours(picture.samples, static_cast<std::size_t>(header.bits) / 8);
  return IMG_OK;
}
