#include <optional>

#include "imaging/coding/byte_reader.h"
#include "imaging/coding/lzw.h"
#include "imaging/files/picture_file.h"

namespace {

constexpr std::uint8_t extension = '!';
constexpr std::uint8_t graphic_control = 0xF9;
constexpr std::uint8_t image_separator = ',';
constexpr int has_palette = 0x80;
constexpr int is_interlaced = 0x40;

std::vector<std::uint32_t> ReadPalette(NumberReader& reader, int flags) {
  std::vector<std::uint32_t> palette;
  if (!(flags & has_palette)) return palette;
  for (int i = 0; i < 2 << (flags & 7); ++i) {
    const std::uint32_t red = reader.Byte(), green = reader.Byte(), blue = reader.Byte();
    palette.push_back(0xFF000000u | red << 16 | green << 8 | blue);
  }
  return palette;
}

// The blocks up to the empty one, joined.
std::vector<std::uint8_t> ReadBlocks(NumberReader& reader) {
  std::vector<std::uint8_t> data;
  while (const std::uint8_t size = reader.Byte()) {
    const auto block = reader.Take(size);
    data.insert(data.end(), block.begin(), block.end());
  }
  return data;
}

// The transparent index, when the extension is one that gives it.
std::optional<int> ReadExtension(NumberReader& reader) {
  const std::uint8_t label = reader.Byte();
  const std::vector<std::uint8_t> data = ReadBlocks(reader);
  if (label != graphic_control || data.size() < 4 || !(data[0] & 1)) return std::nullopt;
  return data[3];
}

// Rows come in four passes, each finer than the one before.
std::vector<std::uint8_t> Deinterlace(const std::vector<std::uint8_t>& rows, std::size_t width,
                                      std::size_t height) {
  constexpr struct { std::size_t first, step; } passes[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
  std::vector<std::uint8_t> ordered(rows.size());
  auto from = rows.begin();
  for (const auto& pass : passes) {
    for (std::size_t y = pass.first; y < height; y += pass.step) {
      std::copy_n(from, width, ordered.begin() + static_cast<std::ptrdiff_t>(y * width));
      from += static_cast<std::ptrdiff_t>(width);
    }
  }
  return ordered;
}

}  // namespace

img_status img_read_gif(std::span<const std::uint8_t> file, PictureFile& picture,
                        const Limits& limits) {
  picture = PictureFile();
  NumberReader reader(file);
  const auto signature = reader.Take(6);
  if (!reader.IsGood() || signature[0] != 'G' || signature[1] != 'I' || signature[2] != 'F') {
    return IMG_UNSUPPORTED;
  }
  reader.Skip(4);  // the screen, which the picture may be smaller than
  const int screen_flags = reader.Byte();
  reader.Skip(2);
  picture.palette = ReadPalette(reader, screen_flags);

  std::optional<int> transparent;
  std::uint8_t block = reader.Byte();
  for (; block == extension; block = reader.Byte()) {
    if (const auto index = ReadExtension(reader)) transparent = index;
  }
  if (block != image_separator) return IMG_END_OF_FILE;

  reader.Skip(4);
  picture.width = reader.Word();
  picture.height = reader.Word();
  const int flags = reader.Byte();
  if (flags & has_palette) picture.palette = ReadPalette(reader, flags);
  if (picture.palette.empty()) picture.palette = img_gray_palette(8);
  picture.colours = PictureColours::Indexed;
  picture.coding = PictureCoding::Lzw;
  if (transparent) {
    const bool exists = static_cast<std::size_t>(*transparent) < picture.palette.size();
    picture.transparent = exists ? *transparent : 0;
  }
  LzwParameters parameters;
  parameters.code_size = reader.Byte();
  parameters.EarlyChange = 0;
  parameters.lsb_first = true;
  parameters.begins_clear = false;
  const std::size_t width = static_cast<std::size_t>(picture.width);
  const std::size_t height = static_cast<std::size_t>(picture.height);
  if (!reader.IsGood() || width == 0 || height == 0) return IMG_END_OF_FILE;
  parameters.enough = std::uint64_t{width} * height;
  if (!limits.Allows(parameters.enough)) return IMG_OUT_OF_MEMORY;

  auto pixels = qvLZWDecode(ReadBlocks(reader), parameters, limits);
  if (!pixels || pixels->empty()) return IMG_CODING_FAILED;
  pixels->resize(width * height);
  picture.samples =
      flags & is_interlaced ? Deinterlace(*pixels, width, height) : std::move(*pixels);
  return IMG_OK;
}
