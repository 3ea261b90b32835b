/*
 * Draws glyphs into masks of coverage and keeps them for reuse. Find hands out the set for a face
 * and a matrix from a list that all threads share. Get, called under the lock of that set, returns
 * a known mask or has Make draw one through qvCoverage and a MaskWriter. held_bytes adds up what
 * all sets hold, and both Find and Get drop masks when it gets too much.
 */
#include "platform/canvas/glyphs.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <list>
#include <utility>

namespace {

// What all masks together may hold. Beyond it, the sizes used longest ago go.
constexpr std::size_t most_bytes = std::size_t{32} << 20;

std::atomic<std::size_t> held_bytes = 0;

class MaskWriter : public qvCoverageSink {
 public:
  MaskWriter(qvGlyphMask& mask) : mask_(mask) {}
  void Partly(int y, int x, std::span<const std::uint8_t> coverage) override {
    std::ranges::copy(coverage, At(y, x));
  }
  void Wholly(int y, int x, int count) override { std::fill_n(At(y, x), count, 255); }

 private:
  std::uint8_t* At(int y, int x) {
    return &mask_.values[static_cast<std::size_t>(y - mask_.top) * mask_.width + (x - mask_.left)];
  }
  qvGlyphMask& mask_;
};

}  // namespace

qvGlyphGrid::qvGlyphGrid(const qvMatrix& em_to_pixels) {
  const double size = em_to_pixels.MeanScale();
  const int along = size < 24 ? 4 : size < 48 ? 2 : 1;
  const int across = size < 4 ? 4 : size < 8 ? 2 : 1;
  // Upright text 12 pixels large gets 4 places along x and 1 along y. When a and d are zero the
  // text runs up or down, and the two swap.
  x_places_ = em_to_pixels.a == 0 && em_to_pixels.d == 0 ? across : along;
  y_places_ = em_to_pixels.b == 0 && em_to_pixels.c == 0 ? across : along;
}

std::shared_ptr<qvGlyphMasks> qvGlyphMasks::Find(const std::shared_ptr<const qvFontFace>& face,
                                                 const qvMatrix& em_to_pixels) {
  static std::mutex mutex;
  // The one used last stands first.
  static auto& all = *new std::list<std::shared_ptr<qvGlyphMasks>>;
  const std::lock_guard lock(mutex);
  const qvMatrix& m = em_to_pixels;
  const auto found = std::ranges::find_if(all, [&](const std::shared_ptr<qvGlyphMasks>& masks) {
    const qvMatrix& k = masks->matrix_;
    return k.a == m.a && k.b == m.b && k.c == m.c && k.d == m.d && masks->face_.lock() == face;
  });
  if (found != all.end()) {
    all.splice(all.begin(), all, found);
    return all.front();
  }
  std::erase_if(all, [](const auto& masks) { return masks->face_.expired(); });
  constexpr std::size_t most_sizes = 200;
  // Dropping a set from the list frees it only once no caller holds it, so held_bytes may stay
  // high until the list is empty.
  while (!all.empty() && (held_bytes > most_bytes || all.size() >= most_sizes)) {
    all.pop_back();
  }
  all.push_front(std::make_shared<qvGlyphMasks>(face, em_to_pixels));
  return all.front();
}

qvGlyphMasks::~qvGlyphMasks() {
  held_bytes -= bytes_;
}

const qvGlyphMask& qvGlyphMasks::Get(std::uint32_t glyph, int x_part, int y_part) {
  // Both parts must lie in 0 to 3, or keys of different glyphs would meet. Glyph 5 with parts 1
  // and 2 gives (20 + 1) * 4 + 2 = 86.
  const std::uint64_t key = (std::uint64_t{glyph} * parts + x_part) * parts + y_part;
  if (const auto known = masks_.find(key); known != masks_.end()) return known->second;
  // A font may have thousands of glyphs that are all as large as a page.
  if (bytes_ > most_bytes) {
    masks_.clear();
    held_bytes -= std::exchange(bytes_, 0);
  }
  const qvGlyphMask& mask = masks_[key] = Make(glyph, x_part, y_part);
  const std::size_t size = mask.values.size() + sizeof(qvGlyphMask) + 32;
  bytes_ += size;
  held_bytes += size;
  return mask;
}

qvGlyphMask qvGlyphMasks::Make(std::uint32_t glyph, int x_part, int y_part) {
  const auto face = face_.lock();
  if (!face) return {};
  const qvPathRef outline = face->Outline(glyph);
  if (outline->IsEmpty()) return {};
  const double unit = 1.0 / face->UnitsPerEm();
  qvMatrix matrix = qvMatrix::Scale(unit, unit).Then(matrix_);
  // The fraction of a pixel replaces any translation: part 3 moves the outline by 0.75.
  matrix.e = static_cast<double>(x_part) / parts;
  matrix.f = static_cast<double>(y_part) / parts;

  const qvRectF bounds = matrix.BoundsOf(outline->Bounds());
  // A damaged font may place points anywhere.
  constexpr float farthest = 4 * largest_em;
  const auto pixel = [=](float place) {
    // Clamped before the cast, as converting a float beyond the range of int is undefined.
    return static_cast<int>(std::clamp(place, -farthest, farthest));
  };
  qvGlyphMask mask;
  const qvRect box{pixel(std::floor(bounds.left)), pixel(std::floor(bounds.top)),
                   pixel(std::ceil(bounds.right)), pixel(std::ceil(bounds.bottom))};
  if (box.IsEmpty()) return {};
  mask.left = box.left;
  mask.top = box.top;
  mask.width = box.Width();
  mask.height = box.Height();
  // Starts out all zero, which matters because the sink hears nothing of uncovered pixels.
  mask.values.resize(static_cast<std::size_t>(mask.width) * mask.height);
  MaskWriter writer(mask);
  coverage_.Begin(box);
  coverage_.AddPath(*outline, matrix);
  coverage_.Finish(FillRule::Winding, true, writer);
  return mask;
}
