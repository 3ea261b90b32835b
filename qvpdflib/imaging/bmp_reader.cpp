/*
 * Turns an uncompressed Windows bitmap into samples with the top row first, no padding, and
 * colours in the order red, green, blue. img_read_bmp goes through the data in order: signature,
 * header, palette, rows. Size and limits are tested before the rows are copied. On failure
 * `picture` may hold a size and a palette but no samples, so go by the status.
 */
#include <limits>

#include "imaging/byte_reader.h"
#include "imaging/picture_file.h"

namespace {

constexpr std::size_t file_header_size = 14;

struct BmpHeader {
  std::uint32_t size = 0;
  std::int64_t width = 0;
  std::int64_t height = 0;  // negative: the top row comes first
  int planes = 0;
  int bits = 0;
  std::uint32_t compression = 0;
  std::uint32_t colours = 0;  // of the palette; 0 = as many as the bits can name
  int palette_entry = 4;      // bytes
};

BmpHeader ReadHeader(LittleEndianReader& reader) {
  BmpHeader header;
  header.size = reader.Long();
  // This short header has unsigned 16-bit sizes, so its rows can only run from the bottom up.
  if (header.size == 12) {
    header.width = reader.Word();
    header.height = reader.Word();
    header.planes = reader.Word();
    header.bits = reader.Word();
    header.palette_entry = 3;
    return header;
  }
  // Another size leaves `bits` at 0, which IsSupported refuses.
  if (header.size != 40 && header.size != 64) return header;
  header.width = static_cast<std::int32_t>(reader.Long());
  header.height = static_cast<std::int32_t>(reader.Long());
  header.planes = reader.Word();
  header.bits = reader.Word();
  header.compression = reader.Long();
  reader.Skip(12);  // size of the picture, and a density that nobody means
  header.colours = reader.Long();
  // 36 bytes of the header are read by now, so 4 or 28 are left.
  reader.Skip(header.size - 36);
  return header;
}

bool IsSupported(const BmpHeader& header) {
  const bool known_bits = header.bits == 1 || header.bits == 4 || header.bits == 8 ||
                          header.bits == 24 || (header.bits == 32 && header.size != 12);
  return known_bits && header.planes == 1 && header.compression == 0 && header.colours <= 256;
}

void ReadPalette(LittleEndianReader& reader, const BmpHeader& header, PictureFile& picture) {
  const std::uint32_t count = header.colours != 0 ? header.colours : 1u << header.bits;
  for (std::uint32_t i = 0; i < count; ++i) {
    // The word holds blue and green, the byte after it red: 0x10 0x20 0x30 becomes 0xFF302010.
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

}  // namespace

img_status img_read_bmp(std::span<const std::uint8_t> file, bool packed, PictureFile& picture,
                        const Limits& limits) {
  picture = PictureFile();
  LittleEndianReader reader(file);
  std::uint32_t pixels_at = 0;
  if (!packed) {
    if (reader.Word() != ('B' | 'M' << 8)) return IMG_UNSUPPORTED;
    reader.Skip(8);
    pixels_at = reader.Long();
  }
  const BmpHeader header = ReadHeader(reader);
  if (!reader.IsGood()) return IMG_END_OF_FILE;
  if (!IsSupported(header)) return IMG_UNSUPPORTED;

  // In 64 bits even -2147483648 can be negated; the result is too big for an int and is refused
  // below.
  const std::int64_t height = header.height < 0 ? -header.height : header.height;
  if (header.width <= 0 || height <= 0 || height > std::numeric_limits<int>::max()) {
    return IMG_UNSUPPORTED;
  }
  picture.width = static_cast<int>(header.width);
  picture.height = static_cast<int>(height);
  if (header.bits <= 8) {
    picture.colours = PictureColours::Indexed;
    picture.bits = header.bits;
    ReadPalette(reader, header, picture);
  } else {
    picture.colours = header.bits == 24 ? PictureColours::RGB : PictureColours::RGBX;
  }
  if (!packed) {
    // There may be a gap before the rows, but they can't begin inside the header or the palette.
    // Packed data has no such offset; its rows follow at once.
    if (pixels_at < reader.Position()) return IMG_UNSUPPORTED;
    reader.Seek(pixels_at);
  }

  const std::size_t stride = picture.Stride();
  const std::uint64_t padded = (std::uint64_t{stride} + 3) / 4 * 4;
  const std::uint64_t size = padded * static_cast<std::uint64_t>(picture.height);
  // Rows are padded to four bytes, so 15 become 16. Dividing back finds a product that overflowed
  // 64 bits.
  if (size / padded != static_cast<std::uint64_t>(picture.height) || !limits.Allows(size)) {
    return IMG_OUT_OF_MEMORY;
  }
  const std::span<const std::uint8_t> rows = reader.Take(size);
  if (!reader.IsGood()) return IMG_END_OF_FILE;

  picture.samples.reserve(stride * static_cast<std::size_t>(picture.height));
  for (std::size_t y = 0; y < static_cast<std::size_t>(picture.height); ++y) {
    // With three rows stored from the bottom up, y = 0 takes row 2.
    const std::size_t from =
        header.height < 0 ? y : static_cast<std::size_t>(picture.height) - 1 - y;
    const auto row = rows.subspan(from * static_cast<std::size_t>(padded), stride);
    picture.samples.insert(picture.samples.end(), row.begin(), row.end());
  }
  // Without padding the rows hold whole pixels, so one pass can run across all of them in steps of
  // 3 or 4.
  if (header.bits >= 24) SwapColours(picture.samples, static_cast<std::size_t>(header.bits) / 8);
  return IMG_OK;
}
