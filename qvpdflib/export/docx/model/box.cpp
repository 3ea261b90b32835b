/*
 * Makes, joins and measures boxes in whole twips, with places limited on the way in so that int
 * has room for later sums.
 */
#include "export/docx/model/box.h"

#include <cmath>

namespace {
constexpr int farthest_place = 1 << 24;
}

int zwDocxRoundToTwips(double place) {
  // Clamping doesn't catch NaN, as comparisons with it are false, and lround has no specified
  // result for it.
  if (std::isnan(place)) return 0;
  return static_cast<int>(std::lround(std::clamp<double>(place, -farthest_place, farthest_place)));
}

DocxBox DocxBox::Around(const qvRectF& rect) {
  return {zwDocxRoundToTwips(rect.left), zwDocxRoundToTwips(rect.top),
          zwDocxRoundToTwips(rect.right), zwDocxRoundToTwips(rect.bottom)};
}

DocxBox DocxBox::Band(int top, int bottom) {
  return {-4 * farthest_place, top, 4 * farthest_place, bottom};
}

DocxBox DocxBox::United(const DocxBox& other) const {
  // Its right and bottom of 0 would otherwise win against a box with negative edges.
  if (IsEmpty()) return other;
  if (other.IsEmpty()) return *this;
  return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
          std::max(bottom, other.bottom)};
}

bool DocxBox::IsSameWithin(const DocxBox& other, int tolerance) const {
  return zwDocxIsNear(left, other.left, tolerance) && zwDocxIsNear(top, other.top, tolerance) &&
         zwDocxIsNear(right, other.right, tolerance) &&
         zwDocxIsNear(bottom, other.bottom, tolerance);
}

int DocxBox::HorizontalOverlap(const DocxBox& other) const {
  // A shared edge gives 0, although Meets holds for it.
  return std::max(std::min(right, other.right) - std::max(left, other.left), 0);
}

int DocxBox::VerticalOverlap(const DocxBox& other) const {
  return std::max(std::min(bottom, other.bottom) - std::max(top, other.top), 0);
}

int DocxBox::HorizontalGap(const DocxBox& other) const {
  // For 100 to 200 and 230 to 300 this is 30; from 215 on it would be 15, which counts as
  // touching.
  const int gap = std::max(other.left - right, left - other.right);
  return gap > 20 ? gap : 0;
}

int DocxBox::VerticalGap(const DocxBox& other) const {
  return std::max({other.top - bottom, top - other.bottom, 0});
}
