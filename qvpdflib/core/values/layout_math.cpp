/*
 * Plain arithmetic on coordinates: no function here keeps state or calls another. Results come
 * back by value; only the sorting of points writes into the caller's storage.
 */
#include "core/values/layout_math.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

int qvCompareWithTolerance(std::int32_t value, std::int32_t reference, std::int32_t size,
                           std::int32_t percent) {
  // In 64 bits, so neither the product nor the sums below can overflow. The fraction is dropped: 5
  // percent of 250 is 12, so around 100 the values 88 to 112 give 0.
  const std::int64_t tolerance = std::int64_t{size} * percent / 100;
  if (value < reference - tolerance) return -1;
  return value > reference + tolerance ? 1 : 0;
}

float qvEnsureMinimumPixelWidth(float length, int resolution) {
  // At 96 dots an inch, 7 twips round to 0 pixels and grow by 2 * (15 + 1) to 39; 8 twips round to
  // 1 and stay.
  if (resolution <= 0 || std::lround(length * static_cast<float>(resolution) / 1440) != 0) {
    return length;
  }
  return length + static_cast<float>(2 * (1440 / resolution + 1));
}

std::optional<qvRect> qvOverlapOnAxis(const qvRect& a, const qvRect& b, Axis axis) {
  const auto reduced = [axis](qvRect rect) {
    // Both rectangles get the same 90 to 100, so the extent that doesn't count can't empty the
    // overlap.
    if (axis == Axis::Horizontal) return qvRect{rect.left, 90, rect.right, 100};
    return qvRect{90, rect.top, 100, rect.bottom};
  };
  const qvRect overlap = reduced(a).Intersected(reduced(b));
  return overlap.IsEmpty() ? std::nullopt : std::optional(overlap);
}

qvRectF qvUnionRectF(const qvRectF& a, const qvRectF& b) {
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom)};
}

std::vector<qvPointF> qvBezierPoints(qvPointF start, qvPointF control1, qvPointF control2,
                                     qvPointF end, int count) {
  std::vector<qvPointF> points;
  for (int i = 0; i < count; ++i) {
    // A single point is the start; the division would be 0 / 0.
    const float t = count == 1 ? 0 : static_cast<float>(i) / static_cast<float>(count - 1);
    const float s = 1 - t;
    const float weights[] = {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
    points.push_back({weights[0] * start.x + weights[1] * control1.x + weights[2] * control2.x +
                          weights[3] * end.x,
                      weights[0] * start.y + weights[1] * control1.y + weights[2] * control2.y +
                          weights[3] * end.y});
  }
  return points;
}

qvPoint qvRotatePoint(qvPoint point, std::int32_t first_extent, std::int32_t second_extent,
                      int rotation) {
  const auto near = [rotation](int quarter) { return std::abs(rotation - quarter) <= 10; };
  if (near(0)) return {point.x, first_extent - point.y};
  if (near(900)) return {point.y, point.x};
  if (near(1800) || near(-1800)) return {second_extent - point.x, point.y};
  // For 2700 as well as -900. With extents 800 and 600, (100, 50) becomes (550, 700).
  return {second_extent - point.y, first_extent - point.x};
}

bool qvSortPointsByAngle(std::span<qvPointF> points, std::size_t group_size) {
  if (points.empty() || group_size == 0 || points.size() % group_size != 0) return false;
  struct Corner {
    float angle;
    qvPointF point;
  };
  std::vector<Corner> corners(group_size);
  for (; !points.empty(); points = points.subspan(group_size)) {
    qvPointF centre;
    for (const qvPointF& point : points.first(group_size)) {
      centre.x += point.x / static_cast<float>(group_size);
      centre.y += point.y / static_cast<float>(group_size);
    }
    for (std::size_t i = 0; i < group_size; ++i) {
      const float angle = std::atan2(points[i].y - centre.y, points[i].x - centre.x);
      // NaN would break the strict ordering that the sort relies on.
      corners[i] = {std::isnan(angle) ? 0 : angle, points[i]};
    }
    std::stable_sort(corners.begin(), corners.end(),
                     [](const Corner& a, const Corner& b) { return a.angle < b.angle; });
    // Written back only now, since the centre and angles are taken from the unsorted points.
    for (std::size_t i = 0; i < group_size; ++i)
      points[i] = corners[i].point;
  }
  return true;
}
