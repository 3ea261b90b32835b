/*
 * Reads the first image of a GIF file into an indexed PictureFile and stops there. img_read_gif
 * follows the order of the file: the screen and its palette, extensions, the image's header and
 * palette, then LZW data in blocks. The decoded indices are brought to full size, then put in row
 * order if they are interlaced, and at last PutOnScreen surrounds a smaller frame with clear
 * pixels.
 */
#include <algorithm>
#include <array>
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
  // Flags that end in 0 mean 2 colours, those that end in 7 mean 2 << 7 = 256.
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
  // Read before the label is looked at, so that the reader gets past extensions of other kinds
  // too.
  const std::vector<std::uint8_t> data = ReadBlocks(reader);
  if (label != graphic_control || data.size() < 4 || !(data[0] & 1)) return std::nullopt;
  return data[3];
}

// Rows come in four passes, each finer than the one before.
std::vector<std::uint8_t> Deinterlace(const std::vector<std::uint8_t>& rows, std::size_t width,
                                      std::size_t height) {
  // Ten rows are stored as 0, 8, then 4, then 2, 6, then 1, 3, 5, 7, 9. `rows` must hold width *
  // height bytes, since `from` moves on without a check.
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

struct Screen {
  std::size_t width, height;
};

// An index that no pixel has, for what isn't drawn.
std::optional<int> FindTransparentIndex(PictureFile& picture) {
  if (picture.transparent >= 0) return picture.transparent;
  // A palette with room gets one more entry: behind 4 colours the new index is 4. A full one calls
  // for a search through the samples, which finds nothing when all 256 are in use.
  if (picture.palette.size() < 256) {
    picture.palette.push_back(0xFF000000);
    return static_cast<int>(picture.palette.size() - 1);
  }
  std::array<bool, 256> is_used{};
  for (const std::uint8_t index : picture.samples)
    is_used[index] = true;
  const auto free = std::ranges::find(is_used, false);
  if (free == is_used.end()) return std::nullopt;
  return static_cast<int>(free - is_used.begin());
}

// A frame is a part of the screen, and all around it is clear.
void PutOnScreen(PictureFile& picture, std::size_t left, std::size_t top, const Screen& screen,
                 const Limits& limits) {
  const std::size_t width = static_cast<std::size_t>(picture.width);
  const std::size_t height = static_cast<std::size_t>(picture.height);
  // A frame that sticks out of the screen, fills it already or would grow beyond the limits stays
  // as it is. This is settled before FindTransparentIndex, which may add to the palette.
  if (left + width > screen.width || top + height > screen.height ||
      (width == screen.width && height == screen.height) ||
      !limits.Allows(std::uint64_t{screen.width} * screen.height)) {
    return;
  }
  const std::optional<int> clear = FindTransparentIndex(picture);
  if (!clear) return;
  picture.transparent = *clear;
  std::vector<std::uint8_t> pixels(screen.width * screen.height, static_cast<std::uint8_t>(*clear));
  // On a screen 10 wide, row 1 of a frame at left 2 and top 5 begins at (5 + 1) * 10 + 2 = 62.
  for (std::size_t y = 0; y < height; ++y)
    std::copy_n(&picture.samples[y * width], width, &pixels[(top + y) * screen.width + left]);
  picture.samples = std::move(pixels);
  picture.width = static_cast<int>(screen.width);
  picture.height = static_cast<int>(screen.height);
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
  const std::size_t screen_width = reader.Word(), screen_height = reader.Word();
  const int screen_flags = reader.Byte();
  reader.Skip(2);
  picture.palette = ReadPalette(reader, screen_flags);

  std::optional<int> transparent;
  std::uint8_t block = reader.Byte();
  for (; block == extension; block = reader.Byte()) {
    if (const auto index = ReadExtension(reader)) transparent = index;
  }
  if (block != image_separator) return IMG_END_OF_FILE;

  const std::size_t left = reader.Word(), top = reader.Word();
  picture.width = reader.Word();
  picture.height = reader.Word();
  const int flags = reader.Byte();
  if (flags & has_palette) picture.palette = ReadPalette(reader, flags);
  // The image's own palette has taken the place of the screen's by now; grays are for files with
  // neither.
  if (picture.palette.empty()) picture.palette = img_gray_palette(8);
  picture.colours = PictureColours::Indexed;
  picture.coding = PictureCoding::Lzw;
  if (transparent) {
    const bool exists = static_cast<std::size_t>(*transparent) < picture.palette.size();
    picture.transparent = exists ? *transparent : 0;
  }
  LzwParameters parameters;
  parameters.code_size = reader.Byte();
  // GIF's codes grow longer one code later than with PDF's default of 1, and they are packed from
  // the lowest bit up.
  parameters.EarlyChange = 0;
  parameters.lsb_first = true;
  parameters.begins_clear = false;
  const std::size_t width = static_cast<std::size_t>(picture.width);
  const std::size_t height = static_cast<std::size_t>(picture.height);
  // One check for all that was read since the signature, before the sizes are put to use.
  if (!reader.IsGood() || width == 0 || height == 0) return IMG_END_OF_FILE;
  parameters.enough = std::uint64_t{width} * height;
  if (!limits.Allows(parameters.enough)) return IMG_OUT_OF_MEMORY;

  auto pixels = qvLZWDecode(ReadBlocks(reader), parameters, limits);
  if (!pixels || pixels->empty()) return IMG_CODING_FAILED;
  // Data that ended early is filled up with index 0, so Deinterlace and PutOnScreen can count on
  // width * height bytes.
  pixels->resize(width * height);
  picture.samples =
      flags & is_interlaced ? Deinterlace(*pixels, width, height) : std::move(*pixels);
  PutOnScreen(picture, left, top, {screen_width, screen_height}, limits);
  return IMG_OK;
}
