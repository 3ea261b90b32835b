/*
 * Finds the symbols of a page and sorts them into classes of lookalikes. Finding takes the page's
 * components, keeps those of a fitting size as symbols and marks the tiles that they touch, so
 * that tiles with ink alone come out as areas. Classifying takes boxes on the page, orders them by
 * size and compares each with the classes of its own size. Its ids follow the order of the boxes
 * given, not the sorted one.
 */
#include "imaging/jbig2/analysis.h"

#include <algorithm>
#include <numeric>
#include <string>
#include <unordered_map>

namespace {

constexpr int kTileWidth = 100;
constexpr int kTileHeight = 400;

// The tile height bounds both sides, so a symbol may be 400 wide and reach over several tiles.
bool IsSymbol(const img_box& box) {
  return !img_jbig2_is_speck(box) && box.Width() <= kTileHeight && box.Height() <= kTileHeight;
}

// Which tiles of the page have ink, and which have symbols.
class Tiles {
 public:
  explicit Tiles(const vgl_bitmap& page)
      : width_(page.width),
        height_(page.height),
        columns_((page.width + kTileWidth - 1) / kTileWidth),
        contents_(
            std::size_t(columns_) * std::size_t((page.height + kTileHeight - 1) / kTileHeight),
            Content::White) {}

  // Box corners are inclusive and must lie on the page: x from 90 to 210 marks the columns 0 to 2.
  // The maximum keeps a speck from undoing a symbol's mark.
  void Mark(const img_box& box, bool is_symbol) {
    for (int row = box.y0 / kTileHeight; row <= box.y1 / kTileHeight; ++row) {
      for (int column = box.x0 / kTileWidth; column <= box.x1 / kTileWidth; ++column) {
        Content& content = contents_[std::size_t(row * columns_ + column)];
        content = std::max(content, is_symbol ? Content::Symbols : Content::Ink);
      }
    }
  }

  std::vector<img_box> WithoutSymbols() const {
    std::vector<img_box> areas;
    for (std::size_t i = 0; i < contents_.size(); ++i) {
      if (contents_[i] != Content::Ink) continue;
      const int x = int(i) % columns_ * kTileWidth;
      const int y = int(i) / columns_ * kTileHeight;
      areas.push_back(
          {x, y, std::min(x + kTileWidth, width_) - 1, std::min(y + kTileHeight, height_) - 1});
    }
    return areas;
  }

 private:
  // Ascending, as Mark takes the maximum.
  enum class Content : std::uint8_t { White, Ink, Symbols };
  int width_;
  int height_;
  int columns_;
  std::vector<Content> contents_;
};

}  // namespace

vgl_jbig2_analysis img_jbig2_find_symbols(const vgl_bitmap& page) {
  vgl_jbig2_analysis analysis;
  Tiles tiles(page);
  for (const img_box& box : img_find_components(page)) {
    const bool is_symbol = IsSymbol(box);
    tiles.Mark(box, is_symbol);
    if (is_symbol) analysis.symbols.push_back(box);
  }
  analysis.areas = tiles.WithoutSymbols();
  return analysis;
}

// With 600 pixels and a threshold of 5, 30 may differ, since 3000 <= 3000, but not 31. A threshold
// of 0 asks for equality.
bool jb2_symbol_match(const vgl_bitmap& a, const vgl_bitmap& b, int threshold) {
  if (a.width != b.width || a.height != b.height) return false;
  std::uint64_t different = 0;
  for (std::size_t i = 0; i < a.bits.size(); ++i) {
    different += static_cast<std::uint64_t>(std::popcount(std::uint8_t(a.bits[i] ^ b.bits[i])));
  }
  const std::uint64_t pixels = std::uint64_t(a.width) * std::uint64_t(a.height);
  return different * 100 <= pixels * static_cast<std::uint64_t>(threshold);
}

Jbig2Classes jb2_symbol_classify(const vgl_bitmap& page, std::span<const img_box> boxes,
                                 int threshold, bool lossy) {
  std::vector<std::size_t> order(boxes.size());
  std::iota(order.begin(), order.end(), 0);
  const auto size = [&](std::size_t i) { return std::pair(boxes[i].Height(), boxes[i].Width()); };
  std::stable_sort(order.begin(), order.end(),
                   [&](std::size_t a, std::size_t b) { return size(a) < size(b); });

  // Numbers of refined symbols begin behind those of the classes, whose count comes out last.
  constexpr std::uint32_t kRefined = 1u << 31;
  Jbig2Classes classes;
  classes.ids.resize(boxes.size());
  std::unordered_map<std::string, std::uint32_t> known;  // of the size at hand
  std::size_t first_of_size = 0;
  for (std::size_t i = 0; i < order.size(); ++i) {
    if (i == 0 || size(order[i]) != size(order[i - 1])) {
      // The keys hold bits without a size, so equal bytes of another size would be taken for a
      // repeat if this were not cleared.
      known.clear();
      first_of_size = classes.symbols.size();
    }
    const img_box& box = boxes[order[i]];
    vgl_bitmap bitmap = bmp_crop(page, box.x0, box.y0, box.Width(), box.Height());
    const auto [place, is_new] =
        known.try_emplace(std::string(bitmap.bits.begin(), bitmap.bits.end()));
    if (is_new) {
      // The first class within the threshold wins, not the nearest one, and only a class's first
      // bitmap is compared.
      const auto match = std::find_if(classes.symbols.begin() + std::ptrdiff_t(first_of_size),
                                      classes.symbols.end(), [&](const Jbig2NewSymbol& symbol) {
                                        return jb2_symbol_match(*symbol.bitmap, bitmap, threshold);
                                      });
      // Without a match this is the number that the new class gets by the push below.
      place->second = static_cast<std::uint32_t>(match - classes.symbols.begin());
      if (match == classes.symbols.end()) {
        classes.symbols.push_back({std::make_shared<vgl_bitmap>(std::move(bitmap))});
      } else if (!lossy) {
        const std::uint32_t reference = place->second;
        place->second = kRefined | static_cast<std::uint32_t>(classes.refined.size());
        classes.refined.push_back({std::make_shared<vgl_bitmap>(std::move(bitmap)), reference});
      }
    }
    classes.ids[order[i]] = place->second;
  }
  for (std::uint32_t& id : classes.ids) {
    // With 5 classes, refined symbol 2 gets the id 7.
    if (id & kRefined) id = static_cast<std::uint32_t>(classes.symbols.size()) + (id & ~kRefined);
  }
  return classes;
}
