/*
 * Holds matrix arithmetic, hit tests on paths and the builder that makes paths. A path is two
 * lists side by side, and its readers walk both at once: one point for a move or line, three for a
 * curve, none for a close. The builder begins each figure with a MoveTo, which Flattened() relies
 * on, and Finish() adds the bounds. Arcs and quadratic curves are stored as cubic ones, and the
 * hit tests work on the polygons that Flattened() makes of them.
 */
#include "platform/geometry.h"

#include <algorithm>
#include <limits>
#include <numbers>

#include "platform/page_work.h"

namespace {

constexpr double degree = std::numbers::pi / 180;

// Projects the point onto the segment and limits the place to its ends. From (13, 4) to the
// segment (0, 0) to (10, 0), along is 1.3, cut to 1, and the result is 9 + 16 = 25. A segment of
// no length counts as a point.
double SquaredDistanceToSegment(qvPointF p, qvPointF a, qvPointF b) {
  const double dx = double{b.x} - a.x;
  const double dy = double{b.y} - a.y;
  const double length = dx * dx + dy * dy;
  const double along =
      length > 0
          ? std::clamp(((double{p.x} - a.x) * dx + (double{p.y} - a.y) * dy) / length, 0.0, 1.0)
          : 0;
  const double x = a.x + along * dx - p.x;
  const double y = a.y + along * dy - p.y;
  return x * x + y * y;
}

// Enough equal steps for the curve's greatest second difference to stay below the tolerance.
int CurveSteps(const qvPointF* p, double tolerance) {
  const auto bend = [](qvPointF a, qvPointF b, qvPointF c) {
    return std::hypot(double{a.x} - 2.0 * b.x + c.x, double{a.y} - 2.0 * b.y + c.y);
  };
  const double most = std::max(bend(p[0], p[1], p[2]), bend(p[1], p[2], p[3]));
  // The gap between n equal steps and the curve is at most 0.75 * most / n², solved here for n.
  // With most at 100 and a tolerance of 0.25 that is 17.3, so 18 steps.
  const double steps = std::ceil(std::sqrt(0.75 * most / std::max(tolerance, 1e-9)));
  // A straight, evenly spaced curve gives 0 and still needs one step. NaN fails both comparisons
  // and gives 1 too, so the cast sees nothing but 1 to 499.
  return steps >= 1 && steps < 500 ? static_cast<int>(steps) : steps >= 500 ? 500 : 1;
}

qvPointF CurvePoint(const qvPointF* p, double t) {
  const double s = 1 - t;
  const double w0 = s * s * s, w1 = 3 * s * s * t, w2 = 3 * s * t * t, w3 = t * t * t;
  return {static_cast<float>(w0 * p[0].x + w1 * p[1].x + w2 * p[2].x + w3 * p[3].x),
          static_cast<float>(w0 * p[0].y + w1 * p[1].y + w2 * p[2].y + w3 * p[3].y)};
}

}  // namespace

// ---- Matrices ------------------------------------------------------------------

qvMatrix qvMatrix::Rotation(double degrees) {
  // Quarter turns are exact, so that rectangles stay rectangles.
  const double quarters = degrees / 90;
  // The limit keeps the cast to long long in range and turns away infinity, which equals its own
  // floor.
  if (quarters == std::floor(quarters) && std::fabs(quarters) < 1e9) {
    constexpr double sines[] = {0, 1, 0, -1};
    // The remainder of a negative number is negative or 0, hence the 4 added: -90 degrees gives
    // quarter 3, so s is -1 and c, one place further on, is 0.
    const int quarter = static_cast<int>(((static_cast<long long>(quarters) % 4) + 4) % 4);
    const double s = sines[quarter];
    const double c = sines[(quarter + 1) % 4];
    return {c, s, -s, c, 0, 0};
  }
  const double s = std::sin(degrees * degree);
  const double c = std::cos(degrees * degree);
  return {c, s, -s, c, 0, 0};
}

// A turn can make any corner the outermost, so all four are compared. The result is in order even
// if r has its sides swapped.
qvRectF qvMatrix::BoundsOf(const qvRectF& r) const {
  const qvPointF corners[] = {Apply({r.left, r.top}), Apply({r.right, r.top}),
                              Apply({r.right, r.bottom}), Apply({r.left, r.bottom})};
  qvRectF result{corners[0].x, corners[0].y, corners[0].x, corners[0].y};
  for (const qvPointF& p : corners) {
    result.left = std::min(result.left, p.x);
    result.top = std::min(result.top, p.y);
    result.right = std::max(result.right, p.x);
    result.bottom = std::max(result.bottom, p.y);
  }
  return result;
}

std::optional<qvMatrix> qvMatrix::Inverse() const {
  const double determinant = Determinant();
  // The determinant grows with the square of the entries, so it is measured against that. A
  // scaling by 0.001 has 0.000001 and can still be inverted; a matrix of zeros fails because the
  // comparison includes equality.
  const double scale = std::max({std::fabs(a), std::fabs(b), std::fabs(c), std::fabs(d)});
  if (!std::isfinite(determinant) || !std::isfinite(e) || !std::isfinite(f) ||
      std::fabs(determinant) <= scale * scale * 1e-15) {
    return std::nullopt;
  }
  const qvMatrix turned{d / determinant, -b / determinant, -c / determinant, a / determinant, 0, 0};
  // The shift is undone as well: e and f go through the inverted part and change sign.
  return qvMatrix{turned.a,
                  turned.b,
                  turned.c,
                  turned.d,
                  -(e * turned.a + f * turned.c),
                  -(e * turned.b + f * turned.d)};
}

// ---- Paths ---------------------------------------------------------------------

std::optional<qvRectF> qvPath::AsRectangle() const {
  const std::size_t corners = points_.size();
  if (corners != 4 && corners != 5) return std::nullopt;
  // One move, lines to the other corners and at most one Close. A second Close would match the
  // expected verb, so i is tested too.
  for (std::size_t i = 0; i < verbs_.size(); ++i) {
    const Verb expected = i == 0 ? Verb::MoveTo : i < corners ? Verb::LineTo : Verb::Close;
    if (verbs_[i] != expected || i > corners) return std::nullopt;
  }
  if (corners == 5 && points_[4] != points_[0]) return std::nullopt;
  const auto& p = points_;
  const bool across_first =
      p[0].y == p[1].y && p[1].x == p[2].x && p[2].y == p[3].y && p[3].x == p[0].x;
  const bool down_first =
      p[0].x == p[1].x && p[1].y == p[2].y && p[2].x == p[3].x && p[3].y == p[0].y;
  if (!across_first && !down_first) return std::nullopt;
  // The corners may start anywhere and run either way round, so the bounds are given and not two
  // of the points.
  return bounds_;
}

qvPathRef qvPath::Transformed(const qvMatrix& matrix) const {
  qvPathBuilder builder;
  builder.Append(*this, matrix);
  return builder.Finish();
}

std::vector<qvPath::Polygon> qvPath::Flattened(double tolerance) const {
  std::vector<Polygon> polygons;
  const qvPointF* next = points_.data();
  for (const Verb verb : verbs_) {
    switch (verb) {
      case Verb::MoveTo:
        polygons.emplace_back().points.push_back(*next++);
        break;
      case Verb::LineTo:
        polygons.back().points.push_back(*next++);
        break;
      case Verb::CurveTo: {
        const qvPointF curve[4] = {polygons.back().points.back(), next[0], next[1], next[2]};
        next += 3;
        const int steps = CurveSteps(curve, tolerance);
        // With one step the loop adds nothing. The end is copied, not computed, so that the next
        // piece joins exactly.
        for (int i = 1; i < steps; ++i) {
          polygons.back().points.push_back(CurvePoint(curve, double(i) / steps));
        }
        polygons.back().points.push_back(curve[3]);
        break;
      }
      case Verb::Close:
        polygons.back().closed = true;
        break;
    }
  }
  return polygons;
}

bool qvLineCrosses(qvPointF from, qvPointF to, const qvRectF& area) {
  // The part of the way, from 0 to 1, that lies inside the area; each axis narrows it. From (0, 0)
  // to (10, 10), x from 2 to 4 gives 0.2 to 0.4 and y from 6 to 8 gives 0.6 to 0.8: no overlap, so
  // the line misses.
  double first = 0, last = 1;
  const auto cut = [&](double start, double way, double low, double high) {
    if (way == 0) return start > low && start < high;
    // The braces matter: given a list, std::minmax returns values; given two arguments, it would
    // return references to temporaries.
    const auto [in, out] = std::minmax({(low - start) / way, (high - start) / way});
    first = std::max(first, in);
    last = std::min(last, out);
    return first < last;
  };
  return cut(from.x, double{to.x} - from.x, area.left, area.right) &&
         cut(from.y, double{to.y} - from.y, area.top, area.bottom);
}

bool qvPath::Contains(qvPointF point, FillRule rule) const {
  if (point.x < bounds_.left || point.x > bounds_.right || point.y < bounds_.top ||
      point.y > bounds_.bottom) {
    return false;
  }
  const double tolerance = std::max(bounds_.Width(), bounds_.Height()) / 4000.0;
  int winding = 0;
  int crossings = 0;
  for (const Polygon& polygon : Flattened(tolerance)) {
    for (std::size_t i = 0; i < polygon.points.size(); ++i) {
      const qvPointF a = polygon.points[i];
      const qvPointF b = polygon.points[(i + 1) % polygon.points.size()];
      // An edge counts when exactly one end has y <= point.y. Where the outline passes through a
      // corner at that height, it is counted once and not twice, and level edges drop out before
      // the division.
      if ((a.y <= point.y) == (b.y <= point.y)) continue;
      const double x = a.x + (double{point.y} - a.y) / (double{b.y} - a.y) * (double{b.x} - a.x);
      // Crossings to the right count. In a square from 0 to 10, (0, 5) has one and is inside, (10,
      // 5) has none and is outside.
      if (x <= point.x) continue;
      ++crossings;
      winding += b.y > a.y ? 1 : -1;
    }
  }
  // For two nested squares drawn the same way round, a point in the inner one has winding 2 and
  // crossings 2: inside by Winding, outside by the other rule.
  return rule == FillRule::Winding ? winding != 0 : crossings % 2 != 0;
}

bool qvPath::StrokeContains(qvPointF point, double width) const {
  const double reach = width / 2;
  if (point.x < bounds_.left - reach || point.x > bounds_.right + reach ||
      point.y < bounds_.top - reach || point.y > bounds_.bottom + reach) {
    return false;
  }
  for (const Polygon& polygon : Flattened(std::max(reach / 8, 0.05))) {
    const auto& p = polygon.points;
    // A closed polygon has one segment more, back to its start. A single point gives one segment
    // to itself, so it is hit as a round dot.
    const std::size_t segments = polygon.closed ? p.size() : std::max<std::size_t>(p.size(), 2) - 1;
    for (std::size_t i = 0; i < segments; ++i) {
      if (SquaredDistanceToSegment(point, p[i], p[(i + 1) % p.size()]) <= reach * reach)
        return true;
    }
  }
  return false;
}

// ---- Building ------------------------------------------------------------------

void qvPathBuilder::MoveTo(qvPointF point) {
  // Of several moves in a row only the last one counts.
  if (!path_.verbs_.empty() && path_.verbs_.back() == qvPath::Verb::MoveTo) {
    path_.points_.back() = point;
  } else {
    path_.verbs_.push_back(qvPath::Verb::MoveTo);
    path_.points_.push_back(point);
  }
  current_ = start_ = point;
  open_ = true;
}

void qvPathBuilder::Begin() {
  // After Close(), drawing goes on from the start of the closed figure, and needs a MoveTo of its
  // own there.
  if (!open_) MoveTo(current_);
}

void qvPathBuilder::LineTo(qvPointF point) {
  if (path_.verbs_.empty()) return MoveTo(point);
  Begin();
  path_.verbs_.push_back(qvPath::Verb::LineTo);
  path_.points_.push_back(point);
  current_ = point;
}

void qvPathBuilder::CurveTo(qvPointF control1, qvPointF control2, qvPointF end) {
  if (path_.verbs_.empty()) MoveTo(control1);
  Begin();
  path_.verbs_.push_back(qvPath::Verb::CurveTo);
  path_.points_.insert(path_.points_.end(), {control1, control2, end});
  current_ = end;
}

void qvPathBuilder::QuadTo(qvPointF control, qvPointF end) {
  const qvPointF begin = path_.verbs_.empty() ? control : current_;
  // A quadratic curve equals a cubic one whose controls lie two thirds of the way from each end to
  // its control. From (0, 0) by (3, 3) to (6, 0) they are (2, 2) and (4, 2).
  const auto third = [&](qvPointF from) {
    return qvPointF{from.x + 2.0f / 3 * (control.x - from.x),
                    from.y + 2.0f / 3 * (control.y - from.y)};
  };
  CurveTo(third(begin), third(end), end);
}

void qvPathBuilder::Close() {
  if (!open_) return;
  path_.verbs_.push_back(qvPath::Verb::Close);
  current_ = start_;
  open_ = false;
}

void qvPathBuilder::AddRectangle(const qvRectF& rect) {
  MoveTo({rect.left, rect.top});
  LineTo({rect.right, rect.top});
  LineTo({rect.right, rect.bottom});
  LineTo({rect.left, rect.bottom});
  Close();
}

void qvPathBuilder::AddEllipse(const qvRectF& box) {
  MoveTo({box.right, (box.top + box.bottom) / 2});
  AddArc(box, 0, 360);
  Close();
}

void qvPathBuilder::AddRoundRectangle(const qvRectF& rect, double x_radius, double y_radius) {
  // Radii of 15 on a box of 100 by 20 become 15 and 10, so that opposite corners don't overlap.
  const float rx = static_cast<float>(std::min(x_radius, std::fabs(rect.Width()) / 2.0));
  const float ry = static_cast<float>(std::min(y_radius, std::fabs(rect.Height()) / 2.0));
  if (!(rx > 0 && ry > 0)) return AddRectangle(rect);
  const qvRectF r = rect.Normalized();
  MoveTo({r.left + rx, r.top});
  // AddArc first draws a line from where the path is, which gives the straight sides. The corners
  // must therefore come in order round the box.
  AddArc({r.right - 2 * rx, r.top, r.right, r.top + 2 * ry}, -90, 90);
  AddArc({r.right - 2 * rx, r.bottom - 2 * ry, r.right, r.bottom}, 0, 90);
  AddArc({r.left, r.bottom - 2 * ry, r.left + 2 * rx, r.bottom}, 90, 90);
  AddArc({r.left, r.top, r.left + 2 * rx, r.top + 2 * ry}, 180, 90);
  Close();
}

void qvPathBuilder::AddArc(const qvRectF& box, double start, double sweep) {
  AddArcAround((double{box.left} + box.right) / 2, (double{box.top} + box.bottom) / 2,
               box.Width() / 2.0, box.Height() / 2.0, 0, start * degree, sweep * degree);
}

void qvPathBuilder::AddArcAround(double cx, double cy, double rx, double ry, double rotation,
                                 double start, double sweep) {
  if (!std::isfinite(start) || !std::isfinite(sweep)) return;
  sweep = std::clamp(sweep, -2 * std::numbers::pi, 2 * std::numbers::pi);
  const double cos_rotation = std::cos(rotation);
  const double sin_rotation = std::sin(rotation);
  const auto place = [&](double x, double y) {
    return qvPointF{static_cast<float>(cx + x * cos_rotation - y * sin_rotation),
                    static_cast<float>(cy + x * sin_rotation + y * cos_rotation)};
  };
  // A piece covers at most a quarter turn, where one cubic curve follows the ellipse closely. The
  // 1e-9 keeps rounding from making five pieces out of a full turn.
  const int pieces =
      std::max(1, static_cast<int>(std::ceil(std::fabs(sweep) / (std::numbers::pi / 2) - 1e-9)));
  const double step = sweep / pieces;
  // For a quarter turn this is about 0.5523 of the radius. It is negative when the sweep is, which
  // points the controls the right way.
  const double reach = 4.0 / 3 * std::tan(step / 4);
  const qvPointF first = place(rx * std::cos(start), ry * std::sin(start));
  if (open_) {
    if (current_ != first) LineTo(first);
  } else {
    MoveTo(first);
  }
  for (int i = 0; i < pieces; ++i) {
    const double from = start + i * step;
    const double to = from + step;
    CurveTo(place(rx * (std::cos(from) - reach * std::sin(from)),
                  ry * (std::sin(from) + reach * std::cos(from))),
            place(rx * (std::cos(to) + reach * std::sin(to)),
                  ry * (std::sin(to) - reach * std::cos(to))),
            place(rx * std::cos(to), ry * std::sin(to)));
  }
}

// From end points to the centre, after SVG 1.1, appendix F.6.
void qvPathBuilder::ArcTo(double rx, double ry, double rotation, bool large, bool sweep,
                          qvPointF end) {
  rx = std::fabs(rx);
  ry = std::fabs(ry);
  if (current_ == end) return;
  if (!(rx > 0 && ry > 0)) return LineTo(end);
  const double turn = rotation * degree;
  const double c = std::cos(turn);
  const double s = std::sin(turn);
  const double half_x = (double{current_.x} - end.x) / 2;
  const double half_y = (double{current_.y} - end.y) / 2;
  const double x = c * half_x + s * half_y;
  const double y = -s * half_x + c * half_y;
  // Above 1, the radii are too short to reach both ends. From (0, 0) to (10, 0) with radii of 3 it
  // is 25/9, and both grow to 5, the least that fits.
  const double size = x * x / (rx * rx) + y * y / (ry * ry);
  if (size > 1) {
    rx *= std::sqrt(size);
    ry *= std::sqrt(size);
  }
  const double below = rx * rx * y * y + ry * ry * x * x;
  // Rounding after such growth can leave this just below 0, which has no root.
  const double rest = std::max(0.0, rx * rx * ry * ry - below);
  // In general two ellipses pass through both ends, and the flags pick one by this sign.
  const double factor = (large == sweep ? -1 : 1) * std::sqrt(rest / below);
  const double centre_x = factor * rx * y / ry;
  const double centre_y = -factor * ry * x / rx;
  const double start = std::atan2((y - centre_y) / ry, (x - centre_x) / rx);
  const double stop = std::atan2((-y - centre_y) / ry, (-x - centre_x) / rx);
  // The difference of two angles from atan2 may go the wrong way round. From 170 to -170 degrees
  // it is -340, which becomes 20 when sweep is set.
  double angle = stop - start;
  if (sweep && angle < 0) angle += 2 * std::numbers::pi;
  if (!sweep && angle > 0) angle -= 2 * std::numbers::pi;
  const double mid_x = (double{current_.x} + end.x) / 2;
  const double mid_y = (double{current_.y} + end.y) / 2;
  AddArcAround(mid_x + c * centre_x - s * centre_y, mid_y + s * centre_x + c * centre_y, rx, ry,
               turn, start, angle);
  // The last point exactly as given, so that figures close.
  path_.points_.back() = current_ = end;
}

void qvPathBuilder::Append(const qvPath& path, const qvMatrix& matrix) {
  // A few bytes of text have outlines of any length, and no shape of so many points is painted.
  constexpr std::size_t most_points = 1 << 23;
  // Above 8,388,608 points in all, nothing of the path is added, and what the builder has already
  // stays.
  if (path_.points_.size() + path.points_.size() > most_points) return qvPageWork::LeaveOut();
  const qvPointF* next = path.points_.data();
  for (const qvPath::Verb verb : path.verbs_) {
    switch (verb) {
      case qvPath::Verb::MoveTo:
        MoveTo(matrix.Apply(*next++));
        break;
      case qvPath::Verb::LineTo:
        LineTo(matrix.Apply(*next++));
        break;
      case qvPath::Verb::CurveTo:
        CurveTo(matrix.Apply(next[0]), matrix.Apply(next[1]), matrix.Apply(next[2]));
        next += 3;
        break;
      case qvPath::Verb::Close:
        Close();
        break;
    }
  }
}

qvPathRef qvPathBuilder::Finish() {
  auto path = std::make_shared<qvPath>(std::move(path_));
  *this = qvPathBuilder();
  if (path->points_.empty()) return path;
  constexpr float most = std::numeric_limits<float>::max();
  qvRectF bounds{most, most, -most, -most};
  for (const qvPointF& p : path->points_) {
    // Control points count too. A curve stays within them, so the bounds hold all of it but may be
    // too big: (0, 0), (0, 10), (10, 10), (10, 0) gets no further than y = 7.5, yet bottom is 10.
    bounds.left = std::min(bounds.left, p.x);
    bounds.top = std::min(bounds.top, p.y);
    bounds.right = std::max(bounds.right, p.x);
    bounds.bottom = std::max(bounds.bottom, p.y);
  }
  path->bounds_ = bounds;
  return path;
}
