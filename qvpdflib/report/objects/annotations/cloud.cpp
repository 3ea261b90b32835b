/*
 * Draws a wavy outline by setting circles of one radius along the edge of a figure and keeping of
 * each the arc that its neighbours leave free. Each flattened polygon gets its centres from
 * SpreadAlong, is turned counterclockwise where GoesClockwise says so, and adds a closed line of
 * arcs to the result.
 */
#include "report/objects/annotations/cloud.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using Points = std::vector<qvPointF>;

float DistanceBetween(qvPointF a, qvPointF b) {
  return std::hypot(b.x - a.x, b.y - a.y);
}

// Points along a closed line, about that far from each other.
Points SpreadAlong(const Points& corners, float distance) {
  const auto next = [&](std::size_t i) { return corners[(i + 1) % corners.size()]; };
  double length = 0;
  for (std::size_t i = 0; i < corners.size(); ++i)
    length += DistanceBetween(corners[i], next(i));
  constexpr double fewest = 4, most = 5000;
  // A whole number of steps spreads the points evenly: a length of 100 at distance 17 gives 5.88,
  // so 6 steps of 16.67. A length of 0 gives a step of 0, but then no side lets the loop below
  // run.
  const double step = length / std::clamp(std::round(length / distance), fewest, most);

  Points points;
  double passed = 0;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const double side = DistanceBetween(corners[i], next(i));
    for (; passed < side; passed += step) {
      const auto part = static_cast<float>(passed / side);
      points.push_back(
          {std::lerp(corners[i].x, next(i).x, part), std::lerp(corners[i].y, next(i).y, part)});
    }
    // What reaches past a corner carries over: with steps of 16.67, a side of 25 leaves 8.33 for
    // the next one.
    passed -= side;
  }
  return points;
}

bool GoesClockwise(const Points& points) {
  double area = 0;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const qvPointF a = points[i], b = points[(i + 1) % points.size()];
    area += double{a.x} * b.y - double{b.x} * a.y;
  }
  // Twice the signed area; with y upwards it is negative for a clockwise line.
  return area < 0;
}

}  // namespace

qvPathBuilder qvMakeCloud(const qvPath& figure, float radius) {
  constexpr double degrees = 180 / std::numbers::pi;
  constexpr float spacing = 1.7F;  // radii, so that each bump meets the next one
  constexpr double tolerance = 0.1;
  qvPathBuilder cloud;
  for (const qvPath::Polygon& outline : figure.Flattened(tolerance)) {
    Points centres = SpreadAlong(outline.points, spacing * radius);
    // The arcs below run counterclockwise from the previous centre to the next; on a clockwise
    // line they would bulge inwards.
    if (GoesClockwise(centres)) std::ranges::reverse(centres);
    for (std::size_t i = 0; i < centres.size(); ++i) {
      const qvPointF centre = centres[i];
      const auto direction = [&](qvPointF to) {
        return std::atan2(to.y - centre.y, to.x - centre.x) * degrees;
      };
      const auto hidden = [&](qvPointF neighbour) {
        // Half the angle that the neighbour's circle covers: at 1.7 radii acos(0.85), about 31.8
        // degrees. Circles that don't meet cover nothing, and the limit of 1 keeps acos defined.
        return std::acos(std::min(DistanceBetween(centre, neighbour) / radius / 2, 1.0F)) * degrees;
      };
      const qvPointF before = centres[(i + centres.size() - 1) % centres.size()];
      const qvPointF after = centres[(i + 1) % centres.size()];
      // Adding 720 keeps fmod from seeing a negative number. On a straight side this is 180
      // degrees, which leaves a sweep of 116.4.
      const double outside = std::fmod(direction(after) - direction(before) + 720, 360);
      const double sweep = outside - hidden(before) - hidden(after);
      if (sweep <= 0) continue;
      cloud.AddArc({centre.x - radius, centre.y - radius, centre.x + radius, centre.y + radius},
                   direction(before) + hidden(before), sweep);
    }
    cloud.Close();
  }
  return cloud;
}
