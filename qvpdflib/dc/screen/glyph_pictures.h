// Glyphs of Type 3 fonts as pixels. Such a glyph is a content of its own, mostly a small bitmap,
// and a page shows thousands: each is drawn once, four times as fine as the surface, and averaged
// down for the quarter of a pixel on which it stands.
#pragma once

#include <array>
#include <compare>
#include <functional>
#include <map>
#include <vector>

#include "dc/drawing/pen.h"
#include "pdf/syntax/objects/core_object.h"
#include "platform/canvas/canvas.h"

class qvDC;

class qvGlyphPicture {
 public:
  bool IsMade() const { return is_made_; }
  // Both draw the glyph at the origin of the page, which the matrix takes to pixels: the first to
  // have it measured, the second for good.
  void Make(const qvMatrix& page_to_pixels, const std::function<void(qvDC&)>& measure,
            const std::function<void(qvCanvas&)>& draw);
  // At a place in pixels. False when the glyph is too large to be kept, or can't be measured.
  bool Draw(qvCanvas& canvas, double x, double y, qvInk ink);

 private:
  static constexpr int parts = 4;
  class Pixels : public qvPixelSource {
   public:
    void ReadPixels(int x, int y, std::span<std::uint32_t> pixels) override;
    qvRect box;  // from the pixel where the glyph stands
    qvPoint place;
    std::vector<std::uint32_t> values;
  };
  Pixels Reduce(int x_part, int y_part) const;

  bool is_made_ = false;
  bool is_kept_ = false;
  Pixels fine_;
  std::map<int, Pixels> reduced_;  // by the parts of a pixel
};

class qvGlyphPictures {
 public:
  // Good until the next call. The translation of the matrix doesn't count.
  qvGlyphPicture& Find(qvPDFCoreObject& content, const qvMatrix& to_pixels, COLORREF color);

 private:
  struct Key {
    const qvPDFCoreObject* content;
    std::array<std::uint32_t, 4> shape;
    COLORREF color;
    friend auto operator<=>(const Key&, const Key&) = default;
  };
  struct Entry {
    qvRef<qvPDFCoreObject> content;  // so that its address means no other
    qvGlyphPicture picture;
  };
  std::map<Key, Entry> entries_;
};
