#include "fonts/bar_fonts.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "fonts/font.h"

namespace {

struct Bars {
  int count = 0;
  bool has_others = false;  // like the digits below them
  float thinnest = std::numeric_limits<float>::max();
  float widest = 0;

  // No letter has so many.
  bool AreCode() const { return count >= 3; }

  void Add(const qvPath::Polygon& part, const qvRectF& all) {
    if (!IsBar(part, all)) {
      has_others = true;
      return;
    }
    ++count;
    const auto [left, right] = std::ranges::minmax(part.points, {}, &qvPointF::x);
    thinnest = std::min(thinnest, right.x - left.x);
    widest = std::max(widest, right.x - left.x);
  }

 private:
  // All of them begin at one height. Strokes of Chinese signs are as straight, but don't.
  static bool IsBar(const qvPath::Polygon& part, const qvRectF& all) {
    if (part.points.size() < 4 || part.points.size() > 5) return false;  // the first one again
    const auto [left, right] = std::ranges::minmax(part.points, {}, &qvPointF::x);
    const auto [top, bottom] = std::ranges::minmax(part.points, {}, &qvPointF::y);
    const float height = bottom.y - top.y, tolerance = height / 50;
    const auto is_corner = [&, left = left, right = right, top = top,
                            bottom = bottom](qvPointF point) {
      return std::min(point.x - left.x, right.x - point.x) <= tolerance &&
             std::min(point.y - top.y, bottom.y - point.y) <= tolerance;
    };
    return top.y - all.top < all.Height() / 50 && height > all.Height() / 2 &&
           height > 2 * (right.x - left.x) && std::ranges::all_of(part.points, is_corner);
  }
};

Bars FindBars(const qvFontFace& face, std::uint32_t glyph) {
  Bars bars;
  const qvPathRef figure = face.Outline(glyph);
  if (figure->IsEmpty()) return bars;
  for (const qvPath::Polygon& part : figure->Flattened(figure->Bounds().Height() / 100))
    bars.Add(part, figure->Bounds());
  return bars;
}

// One or two bars may be a letter, like an I; but no font of letters has such glyphs only, and in
// several widths.
bool HasOnlyBars(const qvFontFace& face) {
  constexpr int most_asked = 1024;
  float thinnest = std::numeric_limits<float>::max(), widest = 0;
  for (int glyph = 1; glyph < std::min(face.GlyphCount(), most_asked); ++glyph) {
    const Bars bars = FindBars(face, static_cast<std::uint32_t>(glyph));
    if (bars.has_others && !bars.AreCode()) return false;
    thinnest = std::min(thinnest, bars.thinnest);
    widest = std::max(widest, bars.widest);
  }
  return widest >= 2 * thinnest;
}

}  // namespace

bool qvShowsBars(const qvPDFFont& font, std::span<const IqvLineFont::Code> text) {
  const auto letter = std::ranges::find(text, false, &IqvLineFont::Code::blank);
  if (letter == text.end() || !font.GetFace() || font.TakesText()) return false;
  const Bars bars = FindBars(*font.GetFace(), font.GetGlyphIndex(letter->code));
  return bars.AreCode() || (bars.count > 0 && !bars.has_others && HasOnlyBars(*font.GetFace()));
}
