// Masks of glyphs, kept for the whole process: by face, by the matrix that leads from its em
// square to pixels, and by the quarter of a pixel on which a glyph stands.
#pragma once

#include <cmath>
#include <cstdint>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "platform/canvas/coverage.h"
#include "platform/fonts/font_face.h"
#include "platform/geometry.h"

struct qvGlyphMask {
  // Place of the first pixel from the pixel where the glyph stands; y downwards.
  int left = 0;
  int top = 0;
  int width = 0;
  int height = 0;
  std::vector<std::uint8_t> values;
};

// Where glyphs may stand. Small ones keep their distances to a quarter of a pixel; the baseline of
// legible ones lies between two pixels, which makes them crisp and needs few masks.
class qvGlyphGrid {
 public:
  explicit qvGlyphGrid(const qvMatrix& em_to_pixels);
  // The nearest place, in quarters of a pixel.
  qvPoint PartsOf(double x, double y) const {
    return {static_cast<int>(std::floor(x * x_places_ + 0.5)) * (4 / x_places_),
            static_cast<int>(std::floor(y * y_places_ + 0.5)) * (4 / y_places_)};
  }

 private:
  int x_places_;  // in a pixel
  int y_places_;
};

// All glyphs of one face under one matrix.
class qvGlyphMasks {
 public:
  static constexpr int parts = 4;  // of a pixel, in both directions
  // Larger glyphs are quicker drawn as paths than kept.
  static constexpr double largest_em = 200;

  // The translation of the matrix doesn't count. Shared with other threads: hold the lock while
  // asking for masks and using them.
  static std::shared_ptr<qvGlyphMasks> Find(const std::shared_ptr<const qvFontFace>& face,
                                            const qvMatrix& em_to_pixels);
  std::unique_lock<std::mutex> Lock() { return std::unique_lock(mutex_); }
  // Good until the next one is asked for.
  const qvGlyphMask& Get(std::uint32_t glyph, int x_part, int y_part);

  qvGlyphMasks(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& matrix)
      : face_(face), matrix_(matrix) {}
  ~qvGlyphMasks();

 private:
  qvGlyphMask Make(std::uint32_t glyph, int x_part, int y_part);

  std::weak_ptr<const qvFontFace> face_;
  qvMatrix matrix_;
  std::mutex mutex_;
  std::unordered_map<std::uint64_t, qvGlyphMask> masks_;
  std::size_t bytes_ = 0;
  qvCoverage coverage_;
};
