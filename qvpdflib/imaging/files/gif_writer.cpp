/*
 * Turns a bottom-up bitmap into a complete GIF87a file in memory. BmpToGif checks the sizes, has
 * Indices unpack the pixels to one byte each, and lets the highest index help to decide the length
 * of the colour table. GifMaker then gathers the bytes strictly in file order: header, colours,
 * image descriptor, compressed pixels, closing mark. The caller's vector is assigned only at the
 * end, so a refused bitmap leaves it as it was.
 */
#include "imaging/files/gif_writer.h"

#include <algorithm>
#include <bit>

#include "imaging/coding/lzw.h"

namespace {

class GifMaker {
 public:
  void Add(std::initializer_list<int> bytes) {
    for (const int byte : bytes)
      file_.push_back(static_cast<std::uint8_t>(byte));
  }
  // Low byte first, as GIF wants it: 300 (0x012C) becomes 2C 01. The value must fit 16 bits, which
  // BmpToGif checks for width and height.
  void AddWord(int value) { Add({value & 0xFF, value >> 8}); }
  // Blocks of up to 255 bytes, each behind its size, and an empty one.
  void AddBlocks(std::span<const std::uint8_t> data) {
    while (!data.empty()) {
      const auto block = data.first(std::min<std::size_t>(data.size(), 255));
      Add({static_cast<int>(block.size())});
      file_.insert(file_.end(), block.begin(), block.end());
      data = data.subspan(block.size());
    }
    Add({0});
  }
  std::vector<std::uint8_t> File() { return std::move(file_); }

 private:
  std::vector<std::uint8_t> file_;
};

// One byte a pixel, top-down.
std::vector<std::uint8_t> Indices(int width, int height, int bits,
                                  std::span<const std::uint8_t> rows, std::size_t stride) {
  std::vector<std::uint8_t> indices;
  indices.reserve(static_cast<std::size_t>(width) * static_cast<std::size_t>(height));
  for (int y = height - 1; y >= 0; --y) {
    const auto row = rows.subspan(static_cast<std::size_t>(y) * stride);
    for (int x = 0; x < width; ++x) {
      const int bit = x * bits;
      // The leftmost pixel sits in the highest bits. With 4 bits, x = 0 gives a shift of 4 and x =
      // 1 a shift of 0.
      const int shift = 8 - bits - bit % 8;
      indices.push_back(static_cast<std::uint8_t>(row[static_cast<std::size_t>(bit) / 8] >> shift &
                                                  ((1 << bits) - 1)));
    }
  }
  return indices;
}

}  // namespace

img_status BmpToGif(int width, int height, int bits, std::span<const std::uint8_t> rows,
                    std::span<const std::uint32_t> palette, std::vector<std::uint8_t>& file) {
  const bool known_bits = bits == 1 || bits == 2 || bits == 4 || bits == 8;
  constexpr int largest = 0xFFFF;
  if (!known_bits || width <= 0 || height <= 0 || width > largest || height > largest ||
      palette.size() > 256) {
    return IMG_INVALID_ARGUMENT;
  }
  // Rows fill whole groups of 32 bits: 10 pixels of 4 bits are 40 bits, so two groups or 8 bytes.
  const std::size_t stride = (static_cast<std::size_t>(width * bits) + 31) / 32 * 4;
  // Indices reads the rows without checks of its own and relies on this one.
  if (rows.size() < stride * static_cast<std::size_t>(height)) return IMG_INVALID_ARGUMENT;
  const std::vector<std::uint8_t> indices = Indices(width, height, bits, rows, stride);

  // As many entries as the palette has, rounded up to a power of two; more when pixels use them.
  const std::size_t used = std::size_t{*std::ranges::max_element(indices)} + 1;
  // Five colours give bit_width(4) = 3, so 8 entries. A single one would give 0 bits, but the
  // smallest table GIF can state has 2 entries.
  const int palette_bits =
      std::max(1, static_cast<int>(std::bit_width(std::max(palette.size(), used) - 1)));

  GifMaker gif;
  gif.Add({'G', 'I', 'F', '8', '7', 'a'});
  gif.AddWord(width);
  gif.AddWord(height);
  // The top bit announces a global colour table, the next three hold the colour depth less one,
  // the lowest three the table's bits less one. A 4-bit picture with 16 colours gives 0xB3.
  gif.Add({0x80 | (bits - 1) << 4 | (palette_bits - 1), 0, 0});
  for (std::size_t i = 0; i < std::size_t{1} << palette_bits; ++i) {
    const std::uint32_t colour = i < palette.size() ? palette[i] : 0;
    gif.Add({static_cast<int>(colour >> 16 & 0xFF), static_cast<int>(colour >> 8 & 0xFF),
             static_cast<int>(colour & 0xFF)});
  }
  gif.Add({',', 0, 0, 0, 0});
  gif.AddWord(width);
  gif.AddWord(height);
  // GIF's LZW starts at 2 bits at least, even for a table of two colours.
  const int code_size = std::max(palette_bits, 2);
  gif.Add({0, code_size});
  LzwParameters parameters;
  parameters.code_size = code_size;
  parameters.EarlyChange = 0;
  parameters.lsb_first = true;
  gif.AddBlocks(qvLZWEncode(indices, parameters));
  gif.Add({';'});
  file = gif.File();
  return IMG_OK;
}
