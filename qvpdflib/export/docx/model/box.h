// The boxes of a page's elements, in twips. Unlike other rectangles they include their right and
// bottom edges, so a rule without height still touches its neighbours.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <limits>

#include "platform/geometry.h"

// Whether two places or lengths differ by at most the tolerance.
constexpr bool zwDocxIsNear(std::int64_t a, std::int64_t b, std::int64_t tolerance) {
  return a - b <= tolerance && b - a <= tolerance;
}
// A tolerance in percent of a size; the percentage itself where there is no size.
constexpr int zwDocxPercentOf(int size, int percent) {
  return size == 0 ? percent : static_cast<int>(std::int64_t{size} * percent / 100);
}
// The nearest twip, within a range that no sum of a few places leaves.
int zwDocxRoundToTwips(double place);

struct DocxBox {
  static constexpr int unset = std::numeric_limits<std::int32_t>::max();

  // The default is the empty box, which any other replaces when they are united.
  int left = unset;
  int top = unset;
  int right = 0;
  int bottom = 0;

  static DocxBox Around(const qvRectF& rect);
  // All that lies between two heights.
  static DocxBox Band(int top, int bottom);

  bool IsEmpty() const { return left == unset && top == unset; }
  int Width() const { return IsEmpty() ? 1 : std::max(right - left, 1); }
  int Height() const { return IsEmpty() ? 1 : std::max(bottom - top, 1); }
  std::int64_t Area() const { return std::int64_t{Width()} * Height(); }
  int CenterX() const { return left + Width() / 2; }
  int CenterY() const { return top + Height() / 2; }

  DocxBox United(const DocxBox& other) const;
  DocxBox Inflated(int d) const { return {left - d, top - d, right + d, bottom + d}; }
  DocxBox Moved(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }

  // Edges that only touch count.
  bool MeetsHorizontally(const DocxBox& o) const { return left <= o.right && right >= o.left; }
  bool MeetsVertically(const DocxBox& o) const { return top <= o.bottom && bottom >= o.top; }
  bool Meets(const DocxBox& o) const { return MeetsHorizontally(o) && MeetsVertically(o); }
  // Here they don't.
  bool Overlaps(const DocxBox& o) const {
    return left < o.right && right > o.left && top < o.bottom && bottom > o.top;
  }
  bool OverlapsVerticallyBy(const DocxBox& o, int least) const {
    return bottom - least >= o.top && top <= o.bottom - least;
  }
  bool Contains(const DocxBox& o) const {
    return left <= o.left && right >= o.right && top <= o.top && bottom >= o.bottom;
  }
  // In both directions.
  bool HoldsMostOf(const DocxBox& o) const {
    return Meets(o) && 2 * HorizontalOverlap(o) >= o.right - o.left &&
           2 * VerticalOverlap(o) >= o.bottom - o.top;
  }
  bool IsSameWithin(const DocxBox& other, int tolerance) const;

  int HorizontalOverlap(const DocxBox& other) const;
  int VerticalOverlap(const DocxBox& other) const;
  // 0 up to a gap of 20 twips.
  int HorizontalGap(const DocxBox& other) const;
  int VerticalGap(const DocxBox& other) const;

  friend bool operator==(const DocxBox&, const DocxBox&) = default;
};
