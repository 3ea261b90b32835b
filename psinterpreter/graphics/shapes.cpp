/*
 * Turns paths into other paths: arcs into Bézier curves, curves into short lines, strokes into
 * areas, and a chain of clips into one path. Strokes and clips both start from PolylinesOf, which
 * flattens a path and moves it through a matrix. For a stroke that matrix leads back to user
 * space, where Outliner covers the lines with simple pieces and sends each through the ctm again.
 * Clips are cut as polygons against convex windows.
 */
#include "psinterpreter/graphics/shapes.h"

#include <algorithm>
#include <numbers>

#include "platform/canvas/coverage.h"
#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/objects/conversions.h"

namespace {

constexpr double radians_per_degree = std::numbers::pi / 180;

// A figure as straight lines. Add drops repeated points, so each step has a length above 0, by
// which AddSolid divides.
struct Polyline {
  std::vector<psPoint> points = {};  // none is the same as the one before
  std::vector<bool> bends = {};      // beside each point: it lies within a curve, and is no corner
  bool is_closed = false;

  void Add(psPoint point, bool is_bend = false) {
    if (!points.empty() && points.back() == point) {
      bends.back() = bends.back() && is_bend;
      return;
    }
    points.push_back(point);
    bends.push_back(is_bend);
  }
};

psPoint Direction(double degrees) {
  const qvMatrix turn = qvMatrix::Rotation(degrees);
  return {turn.a, turn.b};
}

psPoint LeftOf(psPoint direction) {
  return {-direction.y, direction.x};
}

double LengthOf(psPoint vector) {
  return std::hypot(vector.x, vector.y);
}

double Cross(psPoint a, psPoint b) {
  return a.x * b.y - a.y * b.x;
}

// The current point must already lie at the start angle. A piece spans about 90 degrees at most,
// so 210 becomes 90, 90 and 30. Points are placed through the matrix last, so a skewed circle
// comes out as an ellipse.
void AppendCurvesOfArc(psPath& path, const qvMatrix& ctm, psPoint centre, double radius,
                       double start, double sweep) {
  const auto place = [&](psPoint unit) { return psTransformPoint(ctm, centre + unit * radius); };
  while (std::fabs(sweep) > psTolerance) {
    const double piece = std::fabs(sweep) > 90 + psTolerance ? std::copysign(90.0, sweep) : sweep;
    // The length of the handles on a unit circle, about 0.552 for 90 degrees. It is negative for a
    // clockwise piece, which turns both handles round.
    const double reach = 4.0 / 3 * std::tan(piece * radians_per_degree / 4);
    const psPoint from = Direction(start), to = Direction(start + piece);
    path.CurveTo(place(from + LeftOf(from) * reach), place(to - LeftOf(to) * reach), place(to));
    start += piece;
    sweep -= piece;
  }
}

int StepsOfCurve(const std::array<psPoint, 4>& p, double flatness) {
  constexpr double most_doublings = 12;
  const auto bend = [&](std::size_t i) {
    const psPoint second = p[i] - p[i + 1] * 2 + p[i + 2];
    return std::fabs(second.x) + std::fabs(second.y);
  };
  // The distance between a curve and its chords falls with the square of the steps, hence the
  // half. A bend of 1.6 with flatness 0.2 gives 2 * 1.6 / 0.2 = 16, so 2 doublings and 4 steps. A
  // straight curve gives minus infinity, which the clamp makes 1 step; 4096 is the most.
  const double doublings = std::ceil(0.5 * std::log2(2 * std::max(bend(0), bend(1)) / flatness));
  return 1 << static_cast<int>(std::clamp(doublings, 0.0, most_doublings));
}

// Calls `add` for each point behind the first one.
void ForStepsOfCurve(const std::array<psPoint, 4>& p, double flatness, const auto& add) {
  const int steps = StepsOfCurve(p, flatness);
  for (int i = 1; i <= steps; ++i) {
    const double t = static_cast<double>(i) / steps, s = 1 - t;
    add(p[0] * (s * s * s) + p[1] * (3 * s * s * t) + p[2] * (3 * s * t * t) + p[3] * (t * t * t),
        i < steps);
  }
}

// The charge is about what a few curves may grow to.
std::vector<Polyline> PolylinesOf(const psPath& path, double flatness, const qvMatrix& matrix,
                                  psCharge& charge) {
  std::vector<Polyline> lines;
  // Moves on as the verbs use up their points, so next[-1] is the end of the previous verb, where
  // a curve begins.
  const psPoint* next = path.Points().data();
  const auto add = [&](psPoint point, bool is_bend) {
    if (is_bend) charge.Add(2 * sizeof point);
    lines.back().Add(psTransformPoint(matrix, point), is_bend);
  };
  for (const qvPath::Verb& verb : path.Verbs()) {
    if (verb == qvPath::Verb::Close) {
      lines.back().is_closed = true;
      continue;
    }
    if (verb == qvPath::Verb::MoveTo) {
      // A move at the very end draws nothing and must not become a figure of one point.
      if (&verb == &path.Verbs().back()) break;
      lines.emplace_back();
    }
    if (verb == qvPath::Verb::CurveTo) {
      ForStepsOfCurve({next[-1], next[0], next[1], next[2]}, flatness, add);
    } else {
      add(*next, false);
    }
    next += psPointCount(verb);
  }
  return lines;
}

// Works in user space, where the pen is round. Every piece turns the same way.
class Outliner {
 public:
  // The least width keeps a line of width 0 visible: with a mean scale of 2 it is 0.1 / 2 = 0.05,
  // so the radius is 0.025. Pen and matrix are held by reference, so the state must outlive the
  // outliner.
  Outliner(psInterpreter& ps, const psGState& state, psPath& outline)
      : ps_(ps),
        pen_(state.pen),
        ctm_(state.ctm),
        outline_(outline),
        radius_(std::max(std::fabs(double{pen_.width}), thinnest / ctm_.MeanScale()) / 2) {}

  void Add(Polyline line) {
    if (line.is_closed && line.points.back() != line.points.front()) {
      line.Add(line.points.front());
    }
    if (pen_.dash && !pen_.dash->lengths.empty() && line.points.size() > 1) return AddDashes(line);
    AddSolid(line);
  }

 private:
  static constexpr double thinnest = 0.1;  // points
  static constexpr int round_cap = 1, square_cap = 2;
  static constexpr int miter_join = 0, round_join = 1;

  void AddDashes(const Polyline& line) {
    const std::vector<float>& lengths = pen_.dash->lengths;
    double period = 0;
    // Twice the sum, because an odd number of lengths swaps dashes and gaps on the second round: a
    // single 3 is 3 on and 3 off, with period 6.
    for (const float length : lengths)
      period += 2 * double{length};
    std::size_t index = 0;  // even: a dash
    // Brings the phase, even a negative one, between 0 and the period; the loop then skips the
    // lengths it has used up. A single 3 with phase 4 gives -1, then 2 at index 1: the line starts
    // in a gap with 2 left.
    double left = lengths[0] - std::fmod(std::fmod(pen_.dash->phase, period) + period, period);
    while (left < 0)
      left += lengths[++index % lengths.size()];

    Polyline dash;
    dash.Add(line.points[0]);
    for (std::size_t i = 1; i < line.points.size(); ++i) {
      const psPoint from = line.points[i - 1], step = line.points[i] - from;
      const double length = LengthOf(step);
      for (; left < length; left += lengths[++index % lengths.size()]) {
        const psPoint point = from + step * (left / length);
        dash.Add(point);
        if (index % 2 == 0) AddSolid(dash);
        dash = {};
        dash.Add(point);
      }
      // The rest of a dash or gap carries over: with 5 left and a segment of 3, the next segment
      // starts with 2.
      left -= length;
      dash.Add(line.points[i], line.bends[i]);
    }
    if (index % 2 == 0) AddSolid(dash);
  }

  void AddSolid(const Polyline& line) {
    ps_.CheckTime();
    const std::vector<psPoint>& points = line.points;
    if (points.size() == 1) {
      // Without length there is no direction for other caps, so a lone point leaves a dot if it is
      // closed or the caps are round, and otherwise nothing.
      if (line.is_closed || pen_.cap == round_cap) AddDisc(points[0]);
      return;
    }
    const auto direction_to = [&](std::size_t i) {
      const psPoint step = points[i] - points[i - 1];
      return step * (1 / LengthOf(step));
    };
    const psPoint first = direction_to(1);
    psPoint ahead = first;
    for (std::size_t i = 1; i < points.size(); ++i) {
      const psPoint before = std::exchange(ahead, direction_to(i));
      if (i > 1) AddJoin(points[i - 1], before, ahead, line.bends[i - 1]);
      const psPoint reach = ahead * radius_, side = LeftOf(reach);
      const bool projects = pen_.cap == square_cap && !line.is_closed;
      const psPoint from = projects && i == 1 ? points[0] - reach : points[i - 1];
      const psPoint to = projects && i + 1 == points.size() ? points[i] + reach : points[i];
      AddPiece({from - side, to - side, to + side, from + side});
    }
    if (line.is_closed) {
      // Add has made the last point equal to the first, so this corner lies between the last
      // direction and the first one.
      AddJoin(points[0], ahead, first, false);
    } else if (pen_.cap == round_cap) {
      AddDisc(points.front());
      AddDisc(points.back());
    }
  }

  // Fills the outer side of a corner. The directions have the length 1.
  void AddJoin(psPoint corner, psPoint before, psPoint after, bool is_bend) {
    constexpr double nearly_straight = 0.97;
    const double cosine = before.x * after.x + before.y * after.y;
    // 0.97 is a turn of about 14 degrees. Smaller turns within a curve are filled to a tip
    // whatever the join is; sharper ones get a disc.
    const bool is_smooth = is_bend && cosine > nearly_straight;
    if (!is_smooth && (is_bend || pen_.join == round_join)) return AddDisc(corner);
    const bool turns_left = Cross(before, after) > 0;
    // A right turn is walked backwards, which makes it a left turn and keeps the piece
    // counterclockwise. Going (1, 0) and then (0, 1) with radius r gives from = (0, -r), to = (r,
    // 0) and the tip (r, -r).
    const psPoint right = turns_left ? before : after * -1, left = turns_left ? after : before * -1;
    const psPoint from = LeftOf(right) * -radius_, to = LeftOf(left) * -radius_;
    // (1 + cosine) / 2 is the squared sine of half the angle between the lines, so no root is
    // needed. A right angle has 0.5 and passes with a limit of 1.5, but not of 1.4. A line that
    // doubles back gives 0 and fails, so the division by 1 + cosine isn't reached.
    const bool is_within_limit = (1 + cosine) / 2 * pen_.miter_limit * pen_.miter_limit >= 1;
    if (is_smooth || (pen_.join == miter_join && is_within_limit)) {
      const psPoint tip = (from + to) * (1 / (1 + cosine));
      AddPiece({corner, corner + from, corner + tip, corner + to});
    } else {
      AddPiece({corner, corner + from, corner + to});
    }
  }

  void AddPiece(std::initializer_list<psPoint> corners) {
    outline_.MoveTo(psTransformPoint(ctm_, *corners.begin()));
    for (const psPoint corner : std::span(corners).subspan(1))
      outline_.LineTo(psTransformPoint(ctm_, corner));
    outline_.Close();
  }

  void AddDisc(psPoint centre) {
    outline_.MoveTo(psTransformPoint(ctm_, centre + psPoint{radius_, 0}));
    AppendCurvesOfArc(outline_, ctm_, centre, radius_, 0, 360);
    outline_.Close();
  }

  psInterpreter& ps_;
  const psPen& pen_;
  const qvMatrix& ctm_;
  psPath& outline_;
  double radius_;
};

// The corners counterclockwise, when the path is one convex figure.
std::optional<std::vector<psPoint>> ConvexCorners(const std::vector<Polyline>& figures) {
  if (figures.size() != 1) return std::nullopt;
  std::vector<psPoint> corners = figures[0].points;
  if (corners.back() == corners.front()) corners.pop_back();
  // A convex figure turns once round and never back, so its turns without their signs add up to 2
  // pi. An L has five turns of 90 degrees one way and one the other, 540 in all, and is refused.
  double turned = 0, turned_either_way = 0;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const psPoint middle = corners[(i + 1) % corners.size()];
    const psPoint in = middle - corners[i], out = corners[(i + 2) % corners.size()] - middle;
    const double turn = std::atan2(Cross(in, out), in.x * out.x + in.y * out.y);
    turned += turn;
    turned_either_way += std::fabs(turn);
  }
  if (std::fabs(turned_either_way - 2 * std::numbers::pi) > 0.01) return std::nullopt;
  // CutPolygon keeps the left side, so a window has to run counterclockwise.
  if (turned < 0) std::ranges::reverse(corners);
  return corners;
}

// Keeps what lies to the left of the line from a to b.
std::vector<psPoint> CutPolygon(const std::vector<psPoint>& polygon, psPoint a, psPoint b) {
  std::vector<psPoint> kept;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const psPoint from = polygon[i], to = polygon[(i + 1) % polygon.size()];
    const double here = Cross(b - a, from - a), there = Cross(b - a, to - a);
    if (here >= 0) kept.push_back(from);
    // Both are distances from the line on one scale, with a sign for the side: 3 and -1 put the
    // crossing 3/4 of the way along. A corner on the line is kept and adds no crossing.
    if (here * there < 0) kept.push_back(from + (to - from) * (here / (here - there)));
  }
  return kept;
}

}  // namespace

void psAppendArc(psPath& path, const qvMatrix& ctm, psPoint centre, double radius, double start,
                 double sweep) {
  // Two more turns change neither rule's idea of the inside.
  constexpr double two_turns = 720;
  // 5000 degrees become 680 + 720 = 1400, which ends at the same angle.
  if (std::fabs(sweep) > 2 * two_turns)
    sweep = std::fmod(sweep, two_turns) + std::copysign(two_turns, sweep);
  start = std::fmod(start, 360);
  const psPoint first = psTransformPoint(ctm, centre + Direction(start) * radius);
  if (path.IsEmpty()) {
    path.MoveTo(first);
  } else {
    path.LineTo(first);
  }
  AppendCurvesOfArc(path, ctm, centre, radius, start, sweep);
}

std::array<psPoint, 2> psAppendTangentArc(psPath& path, const qvMatrix& ctm, psPoint from,
                                          psPoint corner, psPoint to, double radius) {
  const psPoint back = (from - corner) * (1 / LengthOf(from - corner));
  const psPoint on = (to - corner) * (1 / LengthOf(to - corner));
  const double sine = Cross(back, on), cosine = back.x * on.x + back.y * on.y;
  // Also for a line that doubles back, and for one without length, whose numbers are none.
  if (!(std::fabs(sine) > 1e-6) || radius == 0) {
    path.LineTo(psTransformPoint(ctm, corner));
    return {corner, corner};
  }
  radius = std::fabs(radius);
  // This is the radius over the tangent of half the angle. From (10, 0) round (0, 0) to (0, 10)
  // with radius 2, the arc touches at (2, 0) and (0, 2), its centre is (2, 2) and its sweep -90.
  const double distance = radius * (1 + cosine) / std::fabs(sine);
  const psPoint first = corner + back * distance, last = corner + on * distance;
  const psPoint outward = LeftOf(back) * (sine > 0 ? -1 : 1);
  const double sweep =
      std::copysign(180 - std::atan2(std::fabs(sine), cosine) / radians_per_degree, -sine);
  if (path.IsEmpty()) {
    path.MoveTo(psTransformPoint(ctm, first));
  } else if (LengthOf(first - from) > psTolerance) {
    path.LineTo(psTransformPoint(ctm, first));
  }
  AppendCurvesOfArc(path, ctm, first - outward * radius, radius,
                    std::atan2(outward.y, outward.x) / radians_per_degree, sweep);
  return {first, last};
}

psPath psFlattenPath(psMemory& memory, const psPath& path, double flatness) {
  psPath flat(memory);
  flat.declared_box = path.declared_box;
  const psPoint* next = path.Points().data();
  for (const qvPath::Verb verb : path.Verbs()) {
    if (verb == qvPath::Verb::MoveTo) flat.MoveTo(*next);
    if (verb == qvPath::Verb::LineTo) flat.LineTo(*next);
    if (verb == qvPath::Verb::Close) flat.Close();
    if (verb == qvPath::Verb::CurveTo) {
      ForStepsOfCurve({flat.CurrentPoint(), next[0], next[1], next[2]}, flatness,
                      [&](psPoint point, bool) { flat.LineTo(point); });
    }
    next += psPointCount(verb);
  }
  return flat;
}

psPath psStrokeOutline(psInterpreter& ps, const psGState& state) {
  constexpr double flatness = 0.2;
  psPath outline(ps.Memory());
  const std::optional<qvMatrix> to_user = state.ctm.Inverse();
  // Without an inverse there is no user space to stroke in, and the outline stays empty.
  if (!to_user) return outline;
  Outliner outliner(ps, state, outline);
  psCharge charge(ps.Memory());
  for (Polyline& line : PolylinesOf(state.path, flatness, *to_user, charge))
    outliner.Add(std::move(line));
  return outline;
}

bool psAreasOverlap(const qvPath& one, FillRule rule, const qvPath& other) {
  const qvRectF box = one.Bounds().Intersected(other.Bounds());
  if (box.IsEmpty()) return false;
  // Where they overlap, some pixel has no room for both of them beside one another.
  constexpr int side = 1000;
  const qvMatrix to_pixels = qvMatrix::Translation(-box.left, -box.top)
                                 .Then(qvMatrix::Scale(side / box.Width(), side / box.Height()));
  struct Coverage : qvCoverageSink {
    void Partly(int y, int x, std::span<const std::uint8_t> covered) override {
      for (const std::uint8_t share : covered)
        Add(y, x++, share);
    }
    void Wholly(int y, int x, int count) override {
      for (; count > 0; --count)
        Add(y, x++, 255);
    }
    // The first path meets pixels of 0 and can't pass the limit; the second is compared with what
    // the first has left. Shares of 128 and 127 fit side by side, 200 and 100 must overlap.
    void Add(int y, int x, int share) {
      constexpr int all_that_fits = 258;  // both are rounded
      std::uint8_t& so_far = pixels[static_cast<std::size_t>(y * side + x)];
      overlaps |= so_far + share > all_that_fits;
      so_far = static_cast<std::uint8_t>(share);
    }
    Bytes pixels = Bytes(std::size_t{side} * side);
    bool overlaps = false;
  } coverage;
  qvCoverage area;
  for (const auto& [path, its_rule] : {std::pair(&one, rule), {&other, FillRule::Winding}}) {
    area.Begin({0, 0, side, side});
    area.AddPath(*path, to_pixels);
    area.Finish(its_rule, true, coverage);
  }
  return coverage.overlaps;
}

psPath psClipAsPath(psInterpreter& ps, const psClipRef& clip, const qvRectF& page) {
  qvRectF box = page;
  std::vector<const qvPath*> shapes;
  // Goes from the innermost clip outwards. Rectangles shrink the box, other shapes wait to be cut,
  // and an empty path empties the whole clip.
  for (const psClip* link = clip.get(); link; link = link->outer.get()) {
    if (link->path->IsEmpty()) box = {};
    if (const auto rectangle = link->path->AsRectangle()) {
      box = box.Intersected(*rectangle);
    } else {
      shapes.push_back(link->path.get());
    }
  }
  psPath result(ps.Memory());
  const auto fits = [&](const qvPath& path) {
    return path.Bounds().Intersected(box) == path.Bounds();
  };
  if (shapes.empty() || box.IsEmpty()) {
    result.AddRectangle({box.left, box.top}, {box.right, box.bottom}, {});
    return result;
  }
  if (shapes.size() == 1 && fits(*shapes[0])) {
    result.Append(*shapes[0]);
    return result;
  }

  std::vector<std::vector<psPoint>> windows = {
      {{box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}}};
  std::optional<std::vector<Polyline>> subject;
  psCharge charge(ps.Memory());
  for (const qvPath* shape : shapes) {
    psPath curved(ps.Memory());
    curved.Append(*shape);
    std::vector<Polyline> figures =
        PolylinesOf(curved, ps.GState().flatness / ps.Settings().dots_per_point, {}, charge);
    if (auto corners = ConvexCorners(figures)) {
      windows.push_back(std::move(*corners));
    } else if (!subject) {
      subject = std::move(figures);
    }
    ps.CheckTime();
  }
  if (!subject) {
    // When all shapes are convex, one of them becomes the figure to cut. There is at least one,
    // added behind the box, so the box stays among the windows.
    subject = {Polyline{.points = std::move(windows.back())}};
    windows.pop_back();
  }
  for (Polyline& figure : *subject) {
    for (const std::vector<psPoint>& window : windows) {
      for (std::size_t i = 0; i < window.size(); ++i) {
        // Each cut works on the result of the one before. From here on `bends` no longer matches
        // the points and must not be read.
        figure.points = CutPolygon(figure.points, window[i], window[(i + 1) % window.size()]);
        ps.CheckTime();
      }
    }
    if (figure.points.empty()) continue;
    result.MoveTo(figure.points[0]);
    for (const psPoint point : std::span(figure.points).subspan(1))
      result.LineTo(point);
    result.Close();
  }
  // When the cuts leave nothing, the answer still holds a figure, one without area.
  if (result.IsEmpty()) result.AddRectangle({}, {}, {});
  return result;
}
