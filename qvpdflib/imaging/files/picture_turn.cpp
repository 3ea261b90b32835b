/*
 * Reads the orientation note of Exif data and rearranges pixels by it. FromNote splits the eight
 * numbers into a swap of the sides and two mirrorings, and img_turn_rows walks over the finished
 * picture and fetches each pixel from where it was stored.
 */
#include "imaging/files/picture_turn.h"

#include <algorithm>

#include "imaging/coding/exif.h"
#include "imaging/files/tiff_tags.h"

PictureTurn PictureTurn::FromNote(std::uint32_t orientation) {
  if (orientation < 1 || orientation > 8) return {};
  // Note 6 swaps the sides and has quarter 1, so it mirrors x: a quarter turn clockwise. Note 3
  // has quarter 2 and mirrors both ways, a half turn.
  const std::uint32_t quarter = (orientation - 1) % 4;
  return {orientation > 4, quarter == 1 || quarter == 2, quarter >= 2};
}

ExifOrientation img_exif_orientation(std::span<const std::uint8_t> exif) {
  ExifOrientation found;
  img_for_each_exif_entry(exif, [&](const ExifEntry& entry) {
    // The first orientation entry wins; a size other than 0 marks it as found.
    if (entry.tag != static_cast<std::uint16_t>(TiffTag::Orientation) || found.size) return;
    NumberReader value = entry.value;
    found.position = value.Position();
    found.size = entry.IsLong() ? 4 : 2;
    found.turn = PictureTurn::FromNote(entry.IsLong() ? value.Long() : value.Word());
  });
  return found;
}

std::vector<std::uint8_t> img_turn_rows(std::span<const std::uint8_t> rows, int width, int height,
                                        int bits_of_pixel, const PictureTurn& turn) {
  const auto bits = static_cast<std::size_t>(bits_of_pixel);
  const std::size_t columns = static_cast<std::size_t>(turn.swaps_sides ? height : width);
  const std::size_t lines = static_cast<std::size_t>(turn.swaps_sides ? width : height);
  const std::size_t from_stride = (static_cast<std::size_t>(width) * bits + 7) / 8;
  const std::size_t stride = (columns * bits + 7) / 8;
  std::vector<std::uint8_t> turned(stride * lines);
  const std::size_t bytes = bits / 8;
  // The cap at 8 keeps the shift in range for 32-bit pixels. The mask matters only for pixels
  // smaller than a byte.
  const unsigned mask = (1u << std::min<std::size_t>(bits, 8)) - 1;
  for (std::size_t y = 0; y < lines; ++y) {
    std::uint8_t* const row = &turned[y * stride];
    const std::size_t line = turn.mirrors_y ? lines - 1 - y : y;
    for (std::size_t x = 0; x < columns; ++x) {
      // The way back from seen to stored: the mirroring is undone first, then the swap.
      const std::size_t column = turn.mirrors_x ? columns - 1 - x : x;
      const std::size_t from_x = turn.swaps_sides ? line : column;
      const std::uint8_t* const from =
          &rows[(turn.swaps_sides ? column : line) * from_stride + from_x * bits / 8];
      if (bytes > 0) {
        std::copy_n(from, bytes, row + x * bytes);
        continue;
      }
      const unsigned pixel = *from >> (8 - bits - from_x * bits % 8) & mask;
      // Neighbouring pixels share a byte, so each is joined to what is there; this relies on
      // `turned` starting as zeros.
      row[x * bits / 8] |= static_cast<std::uint8_t>(pixel << (8 - bits - x * bits % 8));
    }
  }
  return turned;
}
