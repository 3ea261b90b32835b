// Arithmetic on places and lengths that the exporters and page objects share. (Matrices,
// rectangles and paths are in platform/geometry.h.)
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/geometry.h"

// -1, 0 or 1: below, about at, or above the reference. Up to `percent` of `size` is "about".
int qvCompareWithTolerance(std::int32_t value, std::int32_t reference, std::int32_t size,
                           std::int32_t percent);

// A length in twips that is sure to cover a pixel at this resolution (dots an inch).
float qvEnsureMinimumPixelWidth(float length, int resolution);

// Where two rectangles overlap when only one of their extents counts; the other one is set to
// 90 to 100. Nothing when they don't.
enum class Axis { Horizontal, Vertical };
std::optional<qvRect> qvOverlapOnAxis(const qvRect& a, const qvRect& b, Axis axis);

// The smallest rectangle around both, also around those without width or height.
qvRectF qvUnionRectF(const qvRectF& a, const qvRectF& b);

// So many points on a curve, evenly spread over its parameter from end to end.
std::vector<qvPointF> qvBezierPoints(qvPointF start, qvPointF control1, qvPointF control2,
                                     qvPointF end, int count);

// The place of a point after its page was turned, measured from the other end of the vertical
// axis. The rotation is in tenths of a degree and may miss the quarter by one degree; the extents
// are those of the page, the one along y first.
qvPoint qvRotatePoint(qvPoint point, std::int32_t first_extent, std::int32_t second_extent,
                      int rotation);

// Puts each group of points (the corners of one figure) in order around its centre. False, and
// nothing done, when the points don't make whole groups.
bool qvSortPointsByAngle(std::span<qvPointF> points, std::size_t group_size);
