#include "platform/box_tree.h"

#include <cmath>
#include <limits>
#include <numeric>

qvBoxTree::qvBoxTree(std::vector<qvRectF> boxes) : boxes_(std::move(boxes)), order_(boxes_.size()) {
  std::iota(order_.begin(), order_.end(), std::size_t{0});
  if (!boxes_.empty()) Build(0, 0, boxes_.size());
}

void qvBoxTree::Build(std::size_t node, std::size_t first, std::size_t end) {
  constexpr float farthest = std::numeric_limits<float>::infinity();
  qvRectF around{farthest, farthest, -farthest, -farthest};
  for (std::size_t i = first; i < end; ++i) {
    const qvRectF& box = boxes_[order_[i]];
    around = {std::min(around.left, box.left), std::min(around.top, box.top),
              std::max(around.right, box.right), std::max(around.bottom, box.bottom)};
  }
  if (node >= bounds_.size()) bounds_.resize(node + 1);
  bounds_[node] = around;
  if (end - first <= in_leaf) return;

  const bool is_wide = around.Width() > around.Height();
  const auto place = [&](std::size_t number) {
    const qvRectF& box = boxes_[number];
    const float middle = is_wide ? box.left + box.right : box.top + box.bottom;
    return std::isnan(middle) ? 0 : middle;
  };
  const std::size_t middle = first + (end - first) / 2;
  const auto at = [&](std::size_t index) {
    return order_.begin() + static_cast<std::ptrdiff_t>(index);
  };
  std::ranges::nth_element(at(first), at(middle), at(end), {}, place);
  Build(2 * node + 1, first, middle);
  Build(2 * node + 2, middle, end);
}
