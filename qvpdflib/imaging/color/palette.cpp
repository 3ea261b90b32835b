/*
 * Counts the colours of a picture in groups, keeps the largest groups as a palette and maps each
 * pixel to one of its entries. FrequentColors is built from the whole picture first; after that
 * its tables are only read. Reducing writes the palette's colour back into the pixel, while an
 * indexed picture gets the number, packed into rows.
 */
#include "imaging/color/palette.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "imaging/color/channels.h"

namespace {

class FrequentColors {
 public:
  FrequentColors(const vgl_image& image, std::size_t most, int shift, bool keep_colors)
      : low_bits_(((1u << shift) - 1) * 0x010101) {
    struct Group {
      std::uint32_t color;
      std::size_t count;
    };
    std::vector<Group> groups;
    std::unordered_map<std::uint32_t, std::size_t> place_of;
    for (const std::uint32_t pixel : image.pixels) {
      const auto [entry, is_new] = place_of.try_emplace(Coarse(pixel), groups.size());
      if (is_new) groups.push_back({pixel & 0xFFFFFF, 0});
      ++groups[entry->second].count;
    }
    // Being stable, the sort leaves groups of equal count in the order in which the picture first
    // shows them.
    std::ranges::stable_sort(groups, std::greater(), &Group::count);
    groups.resize(std::min(groups.size(), most));
    for (const Group& group : groups) {
      index_of_[Coarse(group.color)] = firsts_.size();
      firsts_.push_back(group.color);
      palette_.push_back(keep_colors ? group.color : Coarse(group.color));
    }
  }

  const std::vector<std::uint32_t>& Palette() const { return palette_; }

  // A pixel whose group was dropped goes to the group whose first pixel is nearest. There must be
  // at least one group, so the callers refuse pictures without pixels.
  std::size_t IndexOf(std::uint32_t pixel) const {
    if (const auto own = index_of_.find(Coarse(pixel)); own != index_of_.end()) return own->second;
    const auto distance = [pixel](std::uint32_t color) { return qvColorDistance(color, pixel); };
    // Of equally near ones the rarest counts.
    const auto nearest = std::ranges::min_element(firsts_.rbegin(), firsts_.rend(), {}, distance);
    // Turns the reverse iterator into a forward index: with 4 colours, rbegin() gives 4 - 1 = 3.
    return static_cast<std::size_t>(firsts_.rend() - nearest) - 1;
  }

 private:
  // With a shift of 3, 0x123456 becomes 0x103050, and 0xFAF9FF becomes white because it lacks only
  // low bits. The top byte is dropped.
  std::uint32_t Coarse(std::uint32_t color) const {
    color &= 0xFFFFFF;
    return (color | low_bits_) == 0xFFFFFF ? 0xFFFFFF : color & ~low_bits_;
  }

  std::uint32_t low_bits_;
  std::vector<std::uint32_t> firsts_;
  std::vector<std::uint32_t> palette_;
  std::unordered_map<std::uint32_t, std::size_t> index_of_;
};

bool IsIndexDepth(int bits) {
  return bits == 1 || bits == 4 || bits == 8;
}

int ShiftFor(int bits, bool coarse) {
  return !coarse ? 0 : bits == 1 ? 7 : bits == 4 ? 6 : 3;
}

}  // namespace

img_status img_reduce_colors(vgl_image& image, int count, int shift, bool keep_colors) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  if (count < 1 || shift < 0 || shift > 7) return IMG_INVALID_ARGUMENT;
  const FrequentColors colors(image, std::size_t(count), shift, keep_colors);
  for (std::uint32_t& pixel : image.pixels)
    pixel = colors.Palette()[colors.IndexOf(pixel)];
  return IMG_OK;
}

img_status img_reduce_to_bits(vgl_image& image, int bits, bool coarse, bool keep_colors) {
  if (!IsIndexDepth(bits)) return IMG_INVALID_ARGUMENT;
  return img_reduce_colors(image, 1 << bits, ShiftFor(bits, coarse), keep_colors);
}

img_status img_make_indexed(const vgl_image& image, img_indexed_image& indexed, int bits,
                            bool coarse, bool keep_colors) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  if (!IsIndexDepth(bits)) return IMG_INVALID_ARGUMENT;
  const FrequentColors colors(image, std::size_t{1} << bits, ShiftFor(bits, coarse), keep_colors);
  indexed = {bits, image.width, image.height, colors.Palette(), {}};
  indexed.indices.resize(indexed.RowBytes() * std::size_t(image.height));
  const std::uint32_t* pixel = image.pixels.data();
  for (auto row = indexed.indices.begin(); row != indexed.indices.end();
       row += indexed.RowBytes()) {
    // With 4 bits, the first pixel of a byte is shifted by 4 and the second by 0. Or-ing needs the
    // zeroed bytes that resize made, and an index fits because the palette has at most 1 << bits
    // colours.
    for (std::ptrdiff_t bit = 0; bit < std::ptrdiff_t{image.width} * bits; bit += bits)
      row[bit / 8] |= static_cast<std::uint8_t>(colors.IndexOf(*pixel++) << (8 - bits - bit % 8));
  }
  return IMG_OK;
}

int img_count_colors(const vgl_image& image, int limit) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  std::unordered_set<std::uint32_t> colors;
  for (const std::uint32_t pixel : image.pixels) {
    // Tested before the insertion, so the set can't outgrow the limit. A size is never -1, so
    // without a limit the loop runs to the end.
    if (std::ssize(colors) == limit) break;
    colors.insert(pixel);
  }
  return static_cast<int>(colors.size());
}
