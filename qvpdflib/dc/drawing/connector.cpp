/*
 * Builds the path that joins two rectangles: straight, as an arc or with one corner. Each
 * rectangle becomes a Box; straight lines and elbows end where BorderTowards meets its border,
 * while the arc is sampled and its points are tested with Contains. Equal centres give an empty
 * path.
 */
#include "dc/drawing/connector.h"

#include <algorithm>
#include <cmath>

namespace {

struct Box {
  qvPointF centre;
  float half_width;
  float half_height;

  explicit Box(const qvRectF& r)
      : centre{(r.left + r.right) / 2, (r.top + r.bottom) / 2},
        half_width(std::fabs(r.Width()) / 2),
        half_height(std::fabs(r.Height()) / 2) {}

  bool Contains(qvPointF p) const {
    return std::fabs(p.x - centre.x) < half_width && std::fabs(p.y - centre.y) < half_height;
  }
  // Where the way to another point leaves the box.
  qvPointF BorderTowards(qvPointF to) const {
    const float dx = to.x - centre.x;
    const float dy = to.y - centre.y;
    // The nearer side decides: half sizes 50 and 20 with a way of (100, 80) give 0.5 and 0.25, so
    // the point lies (25, 20) from the centre. The limit of 1 stops at a target inside the box.
    const float part = std::min({dx != 0 ? half_width / std::fabs(dx) : 1.0f,
                                 dy != 0 ? half_height / std::fabs(dy) : 1.0f, 1.0f});
    return {centre.x + dx * part, centre.y + dy * part};
  }
};

// A sixth of a circle that goes through both centres.
qvPathRef ArcBetween(const Box& a, const Box& b) {
  constexpr int steps = 48;
  const qvMatrix sixth = qvMatrix::Rotation(60);
  const qvPointF way = sixth.ApplyVector({b.centre.x - a.centre.x, b.centre.y - a.centre.y});
  // Both centres and this point form an equilateral triangle, so a turn of 60 degrees around it
  // leads from a to b.
  const qvPointF middle{a.centre.x + way.x, a.centre.y + way.y};
  qvPathBuilder arc;
  for (int i = 0; i <= steps; ++i) {
    const qvPointF from_middle = qvMatrix::Rotation(60.0 * i / steps).ApplyVector({-way.x, -way.y});
    const qvPointF p{middle.x + from_middle.x, middle.y + from_middle.y};
    if (a.Contains(p)) continue;
    arc.IsEmpty() ? arc.MoveTo(p) : arc.LineTo(p);
    // The first point inside b is still drawn, so the arc ends less than a step of 1.25 degrees
    // past the border.
    if (b.Contains(p)) break;
  }
  return arc.Finish();
}

}  // namespace

qvPathRef qvConnectorPath(const qvRectF& from, const qvRectF& to, ConnectorStyle style,
                          ElbowOrder order) {
  const Box a(from), b(to);
  const float dx = b.centre.x - a.centre.x;
  const float dy = b.centre.y - a.centre.y;
  if (dx == 0 && dy == 0) return std::make_shared<const qvPath>();
  if (style == ConnectorStyle::Arc) return ArcBetween(a, b);

  qvPathBuilder line;
  if (style == ConnectorStyle::Elbow && dx != 0 && dy != 0) {
    // Automatic takes the shorter leg first: 300 across and 100 down starts downwards, and so does
    // a tie.
    const bool down_first = order == ElbowOrder::DownFirst ||
                            (order == ElbowOrder::Automatic && std::fabs(dx) >= std::fabs(dy));
    const qvPointF corner =
        down_first ? qvPointF{a.centre.x, b.centre.y} : qvPointF{b.centre.x, a.centre.y};
    line.MoveTo(a.BorderTowards(corner));
    line.LineTo(corner);
    line.LineTo(b.BorderTowards(corner));
  } else {
    line.MoveTo(a.BorderTowards(b.centre));
    line.LineTo(b.BorderTowards(a.centre));
  }
  return line.Finish();
}
