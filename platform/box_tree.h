// Finds the few of very many boxes that lie where somebody looks.
#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

#include "platform/geometry.h"

class qvBoxTree {
 public:
  qvBoxTree() = default;
  explicit qvBoxTree(std::vector<qvRectF> boxes);

  const std::vector<qvRectF>& GetBoxes() const { return boxes_; }

  // Does the test pass for one of those that touch the area? Edges touch, too, so that lines and
  // points are found. The test takes the number of a box.
  template <class Test>
  bool Any(const qvRectF& area, const Test& test) const {
    return !boxes_.empty() && AnyBelow(0, 0, boxes_.size(), area, test);
  }

 private:
  static constexpr std::size_t in_leaf = 8;

  static bool Touch(const qvRectF& a, const qvRectF& b) {
    return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
  }
  template <class Test>
  bool AnyBelow(std::size_t node, std::size_t first, std::size_t end, const qvRectF& area,
                const Test& test) const {
    if (!Touch(bounds_[node], area)) return false;
    if (end - first <= in_leaf) {
      return std::any_of(order_.begin() + static_cast<std::ptrdiff_t>(first),
                         order_.begin() + static_cast<std::ptrdiff_t>(end),
                         [&](std::size_t box) { return Touch(boxes_[box], area) && test(box); });
    }
    const std::size_t middle = first + (end - first) / 2;
    return AnyBelow(2 * node + 1, first, middle, area, test) ||
           AnyBelow(2 * node + 2, middle, end, area, test);
  }
  void Build(std::size_t node, std::size_t first, std::size_t end);

  std::vector<qvRectF> boxes_;
  std::vector<std::size_t> order_;  // each half of a stretch is one half of the tree below it
  std::vector<qvRectF> bounds_;     // by node; those below N are 2N + 1 and 2N + 2
};
