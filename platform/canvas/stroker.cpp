#include "platform/canvas/stroker.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>

#include "platform/canvas/coverage.h"
#include "platform/canvas/curve.h"

namespace {

// Dashes that repeat within less than this many pixels can't be told from a line.
constexpr double shortest_dashes = 0.5;

// By how many pixels a line may be off, and still be level or upright.
constexpr double straight = 1.0 / 64;

// Thinner lines would fade away; in pixels.
constexpr double thinnest_line = 0.2;

// Of one path; what goes beyond is drawn solid.
constexpr double most_dashes = 200'000;

// Of one figure: about as many as leave more edges than a shape may have.
constexpr std::size_t most_vertices = (1 << 22) - (1 << 10);

constexpr std::int64_t work_of_a_vertex = 16;

// In radians: fine enough for a pen of 100,000 pixels.
constexpr double smallest_arc_step = 0.004;

// The ellipse that a matrix makes of a circle of radius 1.
struct Ellipse {
  double longer;
  double shorter;
  double angle;  // of the longer axis, degrees
};

Ellipse EllipseOf(const qvMatrix& m) {
  const double xx = m.a * m.a + m.c * m.c;
  const double yy = m.b * m.b + m.d * m.d;
  const double xy = m.a * m.b + m.c * m.d;
  const double middle = (xx + yy) / 2;
  const double spread = std::hypot((xx - yy) / 2, xy);
  return {std::sqrt(middle + spread), std::sqrt(std::max(middle - spread, 0.0)),
          std::atan2(2 * xy, xx - yy) / 2 * 180 / std::numbers::pi};
}

// The part of a line that a box holds: from and to, as parts of its length.
std::optional<std::pair<double, double>> PartWithin(const qvRectF& box, qvPlace a, qvPlace b) {
  double from = 0;
  double to = 1;
  const auto cut = [&](double start, double end, double low, double high) {
    const double way = end - start;
    if (way == 0) return start >= low && start <= high;
    const double enter = ((way > 0 ? low : high) - start) / way;
    const double leave = ((way > 0 ? high : low) - start) / way;
    from = std::max(from, enter);
    to = std::min(to, leave);
    return from < to;
  };
  if (!cut(a.x, b.x, box.left, box.right) || !cut(a.y, b.y, box.top, box.bottom)) {
    return std::nullopt;
  }
  return std::pair(from, to);
}

// Where in its dashes a line has come to.
struct DashPattern {
  DashPattern(const qvStroke& stroke, double length_unit)
      : dashes(stroke.dashes), unit(length_unit) {
    for (const float length : dashes) {
      period += std::fabs(length) * unit;
    }
    left = std::fabs(dashes[0]) * unit;
    const double phase = std::fmod(stroke.dash_phase * unit, 2 * period);
    Advance(phase < 0 ? phase + 2 * period : phase);
  }
  bool IsOn() const { return index % 2 == 0; }
  void Next() {
    index = (index + 1) % (2 * dashes.size());
    left = std::fabs(dashes[index % dashes.size()]) * unit;
  }
  void Advance(double way) {
    way = std::fmod(way, 2 * period);
    while (way > 0 && way >= left) {
      way -= left;
      Next();
    }
    left -= way;
  }

  const std::vector<float>& dashes;
  double unit;
  double period = 0;
  std::size_t index = 0;  // an odd number of entries is run through twice, drawn and not drawn
  double left = 0;        // of the entry
};

}  // namespace

double qvStroker::Reach(const qvMatrix& matrix, const qvStroke& stroke) {
  const double half = std::max(EllipseOf(matrix).longer * stroke.width, 1.0) / 2;
  return half * (stroke.join == LineJoin::Miter ? std::max(stroke.miter_limit, 1.5f) : 1.5) + 1;
}

void qvStroker::SetPen(const qvMatrix& matrix, double width, bool smooth) {
  const Ellipse ellipse = EllipseOf(matrix);
  // As good as none: the thinnest line of the device, however its width came about.
  constexpr double no_width = 1e-3;
  const double least = smooth && width > no_width ? thinnest_line : 1.0;
  const double longer = std::max(ellipse.longer * width, least);
  const double shorter = std::max(ellipse.shorter * width, least);
  if (ellipse.longer - ellipse.shorter <= 1e-3 * ellipse.longer) {
    // No stretching: the path is worked out in pixels, and can be snapped to them.
    to_surface_ = {};
    pen_ = qvMatrix::Scale(longer, longer);
    dash_unit_ = ellipse.longer;
    snap_ = true;
  } else {
    to_surface_ = matrix;
    pen_ = qvMatrix::Scale(longer, shorter).Then(qvMatrix::Rotation(ellipse.angle));
    dash_unit_ = 1;
    snap_ = false;
  }
  to_pen_ = to_surface_.Then(pen_.Inverse().value_or(qvMatrix()));
  arc_step_ =
      std::max(smallest_arc_step, 2 * std::acos(std::max(1 - 2 * qvFlatness / longer, 0.0)));
  width_ = longer;
}

void qvStroker::SetRoundPen(double width) {
  pen_ = qvMatrix::Scale(width, width);
  to_pen_ = qvMatrix::Scale(1 / width, 1 / width);
}

void qvStroker::Stroke(const qvPath& path, const qvMatrix& matrix, const qvStroke& stroke,
                       bool smooth_edges, const qvRect& box, std::int64_t most_work,
                       qvCoverage& coverage) {
  if (!matrix.Inverse() || !std::isfinite(stroke.width)) return;
  stroke_ = &stroke;
  coverage_ = &coverage;
  most_work_ = most_work;
  dashes_left_ = most_dashes;
  smooth_edges_ = smooth_edges;
  SetPen(matrix, std::fabs(stroke.width), smooth_edges);
  const float reach = static_cast<float>(Reach(matrix, stroke));
  seen_ = qvRectF{static_cast<float>(box.left), static_cast<float>(box.top),
                  static_cast<float>(box.right), static_cast<float>(box.bottom)}
              .Inflated(reach, reach);

  const qvMatrix to_figure = snap_ ? matrix : qvMatrix();
  const double tolerance =
      snap_ ? qvFlatness : qvFlatness / std::max(EllipseOf(matrix).longer, 1e-9);
  const auto add = [&](qvPlace place, bool smooth = false) {
    if (place.IsFinite()) figure_.push_back({place, smooth});
  };
  const qvPointF* next = path.Points().data();
  figure_.clear();
  qvPlace start;
  for (const qvPath::Verb verb : path.Verbs()) {
    if (figure_.size() > most_vertices) coverage.GiveUp();
    if (IsExhausted()) return;
    if (figure_.empty() && verb != qvPath::Verb::MoveTo) add(start);
    switch (verb) {
      case qvPath::Verb::MoveTo:
        AddFigure(false);
        start = qvPlace::Of(to_figure, *next++);
        add(start);
        break;
      case qvPath::Verb::LineTo:
        add(qvPlace::Of(to_figure, *next++));
        break;
      case qvPath::Verb::CurveTo: {
        const qvPlace p1 = qvPlace::Of(to_figure, next[0]);
        const qvPlace p2 = qvPlace::Of(to_figure, next[1]);
        const qvPlace p3 = qvPlace::Of(to_figure, next[2]);
        next += 3;
        if (figure_.empty() || !p1.IsFinite() || !p2.IsFinite() || !p3.IsFinite()) break;
        const qvFlatCurve curve(figure_.back().at, p1, p2, p3, tolerance);
        coverage.Spend(curve.Steps() * work_of_a_vertex);
        for (int i = 1; i < curve.Steps(); ++i) {
          add(curve.At(i), true);
        }
        add(p3);
        break;
      }
      case qvPath::Verb::Close:
        AddFigure(true);
        break;
    }
  }
  AddFigure(false);
}

// ---- Figures -------------------------------------------------------------------

void qvStroker::AddFigure(bool closed) {
  // A point that nothing follows is no line.
  if (figure_.size() > 1 || (closed && !figure_.empty())) {
    if (snap_) {
      const bool is_rule = IsRule(figure_, closed);
      const bool is_clear = is_rule && stroke_->dashes.empty() && !(closed && IsTiny(figure_));
      SetRoundPen(is_clear ? std::max(width_, 1.0) : width_);
      if (is_rule) {
        SnapToPixels(figure_, closed);
      } else if (!smooth_edges_) {
        // A side between two pixels would take half of both, and so all of them.
        constexpr double aside = straight;
        for (Vertex& vertex : figure_)
          vertex.at = vertex.at + qvPlace{aside, aside};
      }
    }
    if (stroke_->dashes.empty()) {
      AddOutline(figure_, closed, {});
    } else {
      AddDashes(closed);
    }
  }
  figure_.clear();
}

// Of upright and level lines only: rules, boxes, tables.
bool qvStroker::IsRule(const std::vector<Vertex>& line, bool closed) {
  for (std::size_t i = 0; i < (closed ? line.size() : line.size() - 1); ++i) {
    const qvPlace way = line[(i + 1) % line.size()].at - line[i].at;
    if (line[i].smooth || std::min(std::fabs(way.x), std::fabs(way.y)) > straight) return false;
  }
  return true;
}

// A box that would be all line if that were a pixel wide, or a figure with such an arm: the outline
// of an E.
bool qvStroker::IsTiny(const std::vector<Vertex>& line) {
  constexpr double smallest_box = 4;
  for (std::size_t i = 0; i < line.size(); ++i) {
    const double side = (line[(i + 1) % line.size()].at - line[i].at).Length();
    if (side > straight && side < smallest_box) return true;
  }
  return false;
}

// Rules are moved by less than half a pixel, so that one side of each line falls between two
// pixels: a thin one is crisp then.
void qvStroker::SnapToPixels(std::vector<Vertex>& line, bool closed) const {
  // Points that fall together would move apart, and make a corner of what is straight.
  const auto together = [](const Vertex& a, const Vertex& b) {
    return std::fabs(a.at.x - b.at.x) <= straight && std::fabs(a.at.y - b.at.y) <= straight;
  };
  if (!std::ranges::all_of(line, [&](const Vertex& one) { return together(line[0], one); }))
    line.erase(std::unique(line.begin(), line.end(), together), line.end());
  const std::size_t count = line.size();
  const std::size_t segments = closed ? count : count - 1;
  const auto is_level = [&](std::size_t i) {
    return std::fabs(line[i].at.y - line[(i + 1) % count].at.y) <= straight;
  };
  const double half = pen_.a / 2;
  // In the midst of a pixel they go on, not back: that of the page's first edge lies on the page.
  constexpr double nearly = 1e-3;
  const auto snapped = [half](double place) {
    return std::floor(place - half + 0.5 + nearly) + half;
  };
  // Read before any point moves: the last line ends at the first point.
  const bool closing = is_level(segments - 1);
  bool before = closed ? closing : is_level(0);
  for (std::size_t i = 0; i < count; ++i) {
    const bool after = i + 1 < segments ? is_level(i) : closing;
    if (before || after) line[i].at.y = snapped(line[i].at.y);
    if (!before || !after) line[i].at.x = snapped(line[i].at.x);
    before = after;
  }
}

// The part of a line of the figure that can be seen, from and to as lengths along it.
std::pair<double, double> qvStroker::SeenPart(qvPlace a, qvPlace b) const {
  const double length = (b - a).Length();
  const auto part = PartWithin(seen_, qvPlace::Of(to_surface_, a), qvPlace::Of(to_surface_, b));
  return part ? std::pair(part->first * length, part->second * length) : std::pair(length, length);
}

void qvStroker::AddDashes(bool closed) {
  DashPattern pattern(*stroke_, dash_unit_);
  const std::size_t count = figure_.size();
  const std::size_t segments = closed ? count : count - 1;
  double seen_length = 0;
  for (std::size_t i = 0; i < segments; ++i) {
    const auto [from, to] = SeenPart(figure_[i].at, figure_[(i + 1) % count].at);
    seen_length += to - from;
  }
  const double shortest =
      shortest_dashes / (snap_ ? 1 : std::max(EllipseOf(to_surface_).longer, 1e-9));
  const double dashes = seen_length / pattern.period * static_cast<double>(stroke_->dashes.size());
  if (!(pattern.period >= shortest) || !(dashes < dashes_left_)) {
    return AddOutline(figure_, closed, {});
  }
  dashes_left_ -= dashes;

  // A closed figure that begins and ends within dashes has one dash around that corner: the first
  // one waits for the last.
  bool first = closed && pattern.IsOn();
  first_dash_.clear();
  dash_.clear();
  const auto finish = [&](qvPlace direction) {
    if (dash_.empty()) return;
    if (std::exchange(first, false)) {
      first_dash_.swap(dash_);
    } else {
      AddOutline(dash_, false, direction);
    }
    dash_.clear();
  };
  for (std::size_t i = 0; i < segments; ++i) {
    const Vertex& a = figure_[i];
    const Vertex& b = figure_[(i + 1) % count];
    const qvPlace way = b.at - a.at;
    const double length = way.Length();
    if (length == 0) continue;
    const auto at = [&](double done) { return a.at + way * (done / length); };
    // Out of sight the dashes are only counted.
    const auto skip = [&](double part) {
      finish(way);
      first = false;
      pattern.Advance(part);
    };
    const auto [from, to] = SeenPart(a.at, b.at);
    if (from > 0) skip(from);
    if (pattern.IsOn() && dash_.empty()) dash_.push_back({at(from), a.smooth && from == 0});
    double done = from;
    while (pattern.left <= to - done) {
      done += pattern.left;
      dash_.push_back({at(done), false});
      if (pattern.IsOn()) finish(way);
      pattern.Next();
    }
    pattern.left -= to - done;
    if (to < length) {
      skip(length - to);
    } else if (pattern.IsOn()) {
      dash_.push_back({b.at, b.smooth});
    }
  }
  if (first && !dash_.empty()) return AddOutline(figure_, true, {});  // one long dash
  dash_.insert(dash_.end(), first_dash_.begin(), first_dash_.end());
  first = false;
  finish({1, 0});
}

// ---- Outlines ------------------------------------------------------------------

bool qvStroker::IsExhausted() const {
  return coverage_->IsGivenUp() || coverage_->GetWork() >= most_work_;
}

// Into the pen's space, without points that fall together.
void qvStroker::TakeToPen(std::vector<Vertex>& line, bool closed) const {
  const auto together = [](qvPlace a, qvPlace b) { return (a - b).Length() < 1e-3; };
  std::size_t count = 0;
  for (const Vertex& vertex : line) {
    const qvPlace at = qvPlace::Of(to_pen_, vertex.at);
    if (count > 0 && together(at, line[count - 1].at)) {
      line[count - 1].smooth &= vertex.smooth;
    } else if (count > 2 && together(at, line[count - 2].at) &&
               together(line[count - 1].at, line[count - 3].at)) {
      --count;  // there and back for a third time: the soft edges would add up to hard ones
    } else {
      line[count++] = {at, vertex.smooth};
    }
  }
  while (closed && count > 1 && together(line[count - 1].at, line[0].at)) {
    --count;
  }
  line.resize(count);
}

// A line without length. Only round caps need no direction.
void qvStroker::AddDot(qvPlace at, qvPlace direction) {
  const qvPlace way = qvPlace::Of(to_pen_, direction) - qvPlace::Of(to_pen_, qvPlace());
  const double length = way.Length();
  if (stroke_->cap == LineCap::Butt || (stroke_->cap == LineCap::Square && length == 0)) return;
  const qvPlace ahead = length > 0 ? way * (1 / length) : qvPlace{1, 0};
  Cap(at, ahead);
  Cap(at, -ahead);
}

// The outline runs along one side of the line, around the end, and back along the other. The
// coverage takes lines in any order, so both sides are drawn at once, the second one backwards.
// All turns around joins and caps go the same way. Directions have the length 1.
void qvStroker::AddOutline(std::vector<Vertex>& line, bool closed, qvPlace direction) {
  if (IsExhausted()) return;
  TakeToPen(line, closed);
  const std::size_t count = line.size();
  if (count == 1) return AddDot(line[0].at, direction);

  double length = 0;
  const auto direction_of = [&](std::size_t i) {
    const qvPlace way = line[(i + 1) % count].at - line[i].at;
    length = way.Length();
    return way * (1 / length);
  };
  qvPlace ahead = direction_of(0);
  left_ = line[0].at + Side(ahead);
  right_ = line[0].at - Side(ahead);
  if (!closed) Cap(line[0].at, -ahead);
  for (std::size_t i = 1; i < (closed ? count + 1 : count - 1); ++i) {
    if (IsExhausted()) return;
    const Vertex& corner = line[i % count];
    const double before = length;
    const qvPlace next = direction_of(i % count);
    // The last join has to end where the first line began.
    Join(corner.at, ahead, next, corner.smooth && i < count, std::min(before, length));
    ahead = next;
  }
  if (closed) return;
  const qvPlace end = line.back().at;
  Line(left_, end + Side(ahead));
  Cap(end, ahead);
  Line(end - Side(ahead), right_);
}

// From the middle of a line to its edge.
qvPlace qvStroker::Side(qvPlace ahead) {
  return {-ahead.y / 2, ahead.x / 2};
}

void qvStroker::Line(qvPlace from, qvPlace to) {
  const qvPlace a = qvPlace::Of(pen_, from), b = qvPlace::Of(pen_, to);
  coverage_->AddLine(a.x, a.y, b.x, b.y);
}

// From one point around the centre to another, against the angles; both are given from the
// centre.
void qvStroker::Arc(qvPlace centre, qvPlace from, qvPlace to) {
  const double angle =
      std::atan2(std::fabs(from.x * to.y - from.y * to.x), from.x * to.x + from.y * to.y);
  const int steps = std::max(1, static_cast<int>(std::ceil(angle / arc_step_)));
  const double c = std::cos(angle / steps), s = -std::sin(angle / steps);
  qvPlace at = from;
  for (int i = 1; i <= steps; ++i) {
    const qvPlace next = i == steps ? to : qvPlace{c * at.x - s * at.y, s * at.x + c * at.y};
    Line(centre + at, centre + next);
    at = next;
  }
}

void qvStroker::Cap(qvPlace at, qvPlace ahead) {
  const qvPlace side = Side(ahead);
  const qvPlace reach = ahead * 0.5;
  switch (stroke_->cap) {
    case LineCap::Butt:
      return Line(at + side, at - side);
    case LineCap::Round:
      Arc(at, side, reach);
      return Arc(at, reach, -side);
    case LineCap::Square:
      Line(at + side, at + side + reach);
      Line(at + side + reach, at - side + reach);
      return Line(at - side + reach, at - side);
  }
}

void qvStroker::Join(qvPlace at, qvPlace before, qvPlace after, bool smooth, double shorter) {
  const qvPlace side0 = Side(before);
  const qvPlace side1 = Side(after);
  const double cosine = before.x * after.x + before.y * after.y;
  const double turn = before.x * after.y - before.y * after.x;
  // To where the edges of both lines meet.
  const qvPlace miter = (side0 + side1) * (1 / (1 + cosine));
  if (smooth && cosine > std::cos(arc_step_) && cosine > 0.5 && std::fabs(turn) < 2 * shorter) {
    Line(left_, at + miter);
    Line(at - miter, right_);
    left_ = at + miter;
    right_ = at - miter;
    return;
  }

  Line(left_, at + side0);
  Line(at - side0, right_);
  const auto turn_outside = [&](qvPlace from, qvPlace to, qvPlace tip) {
    const double limit = stroke_->miter_limit;
    if (smooth || stroke_->join == LineJoin::Round) return Arc(at, from, to);
    if (stroke_->join == LineJoin::Miter && (1 + cosine) / 2 * limit * limit >= 1) {
      Line(at + from, at + tip);
      return Line(at + tip, at + to);
    }
    Line(at + from, at + to);
  };
  // The inner side goes through the corner itself, so that the outline never turns over.
  if (turn > 0) {
    Line(at + side0, at);
    Line(at, at + side1);
    turn_outside(-side1, -side0, -miter);
  } else {
    turn_outside(side0, side1, miter);
    Line(at - side1, at);
    Line(at, at - side0);
  }
  left_ = at + side1;
  right_ = at - side1;
}
