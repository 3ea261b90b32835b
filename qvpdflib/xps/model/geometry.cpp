/*
 * Converts a PathGeometry between its figures, a device path, two kinds of markup and the parts
 * that are filled or stroked. For each segment, std::visit picks the overload for its kind, so a
 * new kind in the Segment variant needs its own AddTo, EndOf and WriteSegment. ForEachStep reads a
 * device path back, both for the constructor and for WriteAbbreviated. The latter goes through
 * ToPath first, so its text has the Transform worked in, while XMLWrite puts out the figures as
 * they are held.
 */
#include "xps/model/geometry.h"

#include <algorithm>
#include <cmath>

namespace xps {
namespace {

// ---- As paths ----

void AddTo(qvPathBuilder& path, const PolyLineSegment& lines) {
  for (const Point2D point : lines.Points)
    path.LineTo(point);
}

void AddTo(qvPathBuilder& path, const PolyBezierSegment& curves) {
  // Starting at the third point and testing only the last index of each group drops an incomplete
  // group at the end: five points give one curve, and the last two are ignored.
  for (std::size_t i = 2; i < curves.Points.size(); i += 3)
    path.CurveTo(curves.Points[i - 2], curves.Points[i - 1], curves.Points[i]);
}

void AddTo(qvPathBuilder& path, const PolyQuadraticBezierSegment& curves) {
  // Pairs of a control point and an end; with five points, the fifth is ignored.
  for (std::size_t i = 1; i < curves.Points.size(); i += 2)
    path.QuadTo(curves.Points[i - 1], curves.Points[i]);
}

void AddTo(qvPathBuilder& path, const ArcSegment& arc) {
  path.ArcTo(arc.Size.x, arc.Size.y, arc.RotationAngle, arc.IsLargeArc,
             arc.SweepDirection == ST_SweepDirection::Clockwise, arc.Point);
}

// ---- Gaps in lines ----

bool IsStroked(const Segment& segment) {
  return std::visit([](const auto& kind) { return kind.IsStroked; }, segment);
}

Point2D EndOf(const ArcSegment& arc, Point2D) {
  return arc.Point;
}

Point2D EndOf(const PolySegment& segment, Point2D start) {
  // A segment without points doesn't move the pen, so it ends where it began.
  return segment.Points.empty() ? start : segment.Points.back();
}

// Each gap begins a new figure, so the way back to the start becomes a line of its own.
void AddStrokedPieces(const PathFigure& figure, std::vector<PathFigure>& pieces) {
  // A figure without gaps is copied whole and so keeps IsClosed, which the pieces made below don't
  // have.
  if (std::ranges::all_of(figure.Segments, IsStroked)) return pieces.push_back(figure);
  Point2D at = figure.StartPoint;
  pieces.push_back({.StartPoint = at});
  for (const Segment& segment : figure.Segments) {
    // The end is needed for unstroked segments too, since the next piece starts there. Take a
    // closed figure A, B, C, D whose segment from B to C isn't stroked: the pieces are A to B and
    // C to D, and the latter then gets the line back to A. A gap at the very beginning leaves a
    // piece without segments, which ToPath and WriteFigure skip.
    at = std::visit([&](const auto& kind) { return EndOf(kind, at); }, segment);
    if (IsStroked(segment))
      pieces.back().Segments.push_back(segment);
    else
      pieces.push_back({.StartPoint = at});
  }
  if (figure.IsClosed && at != figure.StartPoint)
    pieces.back().AddPoints<PolyLineSegment>({figure.StartPoint});
}

// ---- As markup ----

void EndSegment(MarkupWriter& out, bool is_stroked) {
  if (!is_stroked) out.Boolean(" IsStroked", false);
  out.Line("/>");
}

void WriteCurves(MarkupWriter& out, std::string_view start, const PolySegment& curves) {
  out.Raw(start);
  for (const Point2D point : curves.Points)
    out.Put(point).Raw(" ");
  EndSegment(out.Raw("\""), curves.IsStroked);
}

void WriteSegment(MarkupWriter& out, const PolyLineSegment& lines) {
  // Both front() and subspan(1) below need at least one point.
  if (lines.Points.empty()) return;
  out.Raw("<PolyLineSegment Points=\"").Put(lines.Points.front());
  for (const Point2D point : std::span(lines.Points).subspan(1))
    out.Raw(" ").Put(point);
  EndSegment(out.Raw("\""), lines.IsStroked);
}

void WriteSegment(MarkupWriter& out, const PolyBezierSegment& curves) {
  WriteCurves(out, "<PolyBezierSegment Points=\"", curves);
}

void WriteSegment(MarkupWriter& out, const PolyQuadraticBezierSegment& curves) {
  WriteCurves(out, "<PolyQuadraticBezierSegment Points=\"", curves);
}

void WriteSegment(MarkupWriter& out, const ArcSegment& arc) {
  out.Raw("<ArcSegment ").Plain("Point", arc.Point).Plain(" Size", arc.Size);
  out.Plain(" SweepDirection", arc.SweepDirection).Plain(" RotationAngle", arc.RotationAngle);
  EndSegment(out.Boolean(" IsLargeArc", arc.IsLargeArc), arc.IsStroked);
}

void WriteFigure(MarkupWriter& out, const PathFigure& figure) {
  if (figure.Segments.empty()) return;
  out.Raw("<PathFigure ").Plain("StartPoint", figure.StartPoint).Raw(" ");
  if (figure.IsClosed) out.Raw("IsClosed = \"true\" ");
  if (!figure.IsFilled) out.Raw("IsFilled = \"false\" ");
  out.Line(">");
  for (const Segment& segment : figure.Segments)
    std::visit([&](const auto& kind) { WriteSegment(out, kind); }, segment);
  out.Line("</PathFigure>");
}

// Calls the action with each verb of the path and the points that belong to it.
void ForEachStep(const qvPath& path, const auto& action) {
  std::span<const qvPointF> points = path.Points();
  for (const qvPath::Verb verb : path.Verbs()) {
    // The comparison counts as 0 or 1: a close takes no point, a move or a line one, a curve
    // three. Move, line, curve, close thus use up 1 + 1 + 3 + 0 = 5 points.
    const std::size_t count = verb == qvPath::Verb::CurveTo ? 3 : verb != qvPath::Verb::Close;
    action(verb, points.first(count));
    points = points.subspan(count);
  }
}

}  // namespace

PathGeometry::PathGeometry(const qvPath& path, ::FillRule rule, const XpsMatrix& to_units)
    : FillRule(rule == ::FillRule::Winding ? ST_FillRule::NonZero : ST_FillRule::EvenOdd) {
  ForEachStep(path, [&](qvPath::Verb verb, std::span<const qvPointF> points) {
    const auto point = [&](std::size_t index) { return to_units.Apply(points[index]); };
    if (verb == qvPath::Verb::MoveTo) return Figures.push_back({.StartPoint = point(0)});
    // There must be a figure by now, so the path has to begin with a MoveTo.
    PathFigure& figure = Figures.back();
    if (verb == qvPath::Verb::LineTo) return figure.AddPoints<PolyLineSegment>({point(0)});
    if (verb == qvPath::Verb::CurveTo)
      return figure.AddPoints<PolyBezierSegment>({point(0), point(1), point(2)});
    figure.IsClosed = true;
  });
}

bool PathGeometry::HasSegments() const {
  return std::ranges::any_of(Figures, [](const auto& figure) { return !figure.Segments.empty(); });
}

qvPathRef PathGeometry::ToPath(const XpsMatrix& matrix) const {
  qvPathBuilder path;
  for (const PathFigure& figure : Figures) {
    // Skipped before the MoveTo, so that no move without a line after it gets into the path.
    if (figure.Segments.empty()) continue;
    path.MoveTo(figure.StartPoint);
    for (const Segment& segment : figure.Segments)
      std::visit([&](const auto& kind) { AddTo(path, kind); }, segment);
    if (figure.IsClosed) path.Close();
  }
  // The matrices are applied to the finished path, not to the points going in, because the radii
  // and angle of an arc hold only in the geometry's own units.
  return path.Finish()->Transformed(Transform.Then(matrix));
}

// When this is true, the two parts below have the same figures as the whole: none is erased and
// none is split. It is also true without any figures.
bool PathGeometry::IsFilledAndStrokedWhole() const {
  return std::ranges::all_of(Figures, [](const PathFigure& figure) {
    return figure.IsFilled && std::ranges::all_of(figure.Segments, IsStroked);
  });
}

PathGeometry PathGeometry::GetFilledPart() const {
  PathGeometry part = *this;
  std::erase_if(part.Figures, [](const PathFigure& figure) { return !figure.IsFilled; });
  return part;
}

PathGeometry PathGeometry::GetStrokedPart() const {
  // Copied first and then emptied, to keep the key, the Transform and the fill rule.
  PathGeometry part = *this;
  part.Figures.clear();
  for (const PathFigure& figure : Figures)
    AddStrokedPieces(figure, part.Figures);
  return part;
}

void PathGeometry::XMLWrite(MarkupWriter& out) const {
  out.Raw("<PathGeometry").NonEmpty(" x:Key", Key);
  if (FillRule != ST_FillRule::EvenOdd) out.Plain(" FillRule", FillRule);
  out.Line(">");
  for (const PathFigure& figure : Figures)
    WriteFigure(out, figure);
  out.Line("</PathGeometry>");
}

void PathGeometry::WriteAbbreviated(MarkupWriter& out, std::string_view attribute,
                                    Steps kind) const {
  // Now and then a step is absolute, lest our rounding or the reader's add up.
  constexpr double farthest_drift = 0.04;
  const int most_relative_steps = kind == Steps::Relative ? 64 : 0;
  out.Raw(attribute).Raw(FillRule == ST_FillRule::NonZero ? "=\"F1" : "=\"F0");
  Point2D current;
  Point2D drift;
  int steps = 0;
  ForEachStep(*ToPath({}), [&](qvPath::Verb verb, std::span<const qvPointF> points) {
    // A MoveTo is always absolute. The count goes up before it is compared, so with a limit of 0
    // no step is relative, and with 64 the 65th in a row is absolute at the latest.
    const bool is_relative = verb != qvPath::Verb::MoveTo && ++steps <= most_relative_steps &&
                             std::fabs(drift.x) + std::fabs(drift.y) < farthest_drift;
    if (!is_relative) {
      // With current at zero, the differences written below are the coordinates themselves.
      current = drift = {};
      steps = 0;
    }
    // The verb is the index into the letters, so their order must be that of qvPath::Verb.
    const char command = (is_relative ? "MlcZ" : "MLCZ")[static_cast<int>(verb)];
    out.Raw(" ").Raw({&command, 1});
    // All three points of a curve are relative to where the curve starts, so current may change
    // only after this loop.
    for (const qvPointF point : points)
      out.Raw(" ").Put(Point2D{point.x - current.x, point.y - current.y});
    if (points.empty()) return;
    const qvPointF step{points.back().x - current.x, points.back().y - current.y};
    if (is_relative) {
      // What the reader's position gains by rounding. A step of 0.333 is written as 0.33 and adds
      // -0.003; after 14 of them the drift is 0.042, past the limit, and the 15th step is
      // absolute.
      drift.x += static_cast<float>(AsWritten(step.x)) - step.x;
      drift.y += static_cast<float>(AsWritten(step.y)) - step.y;
    }
    current = points.back();
  });
  out.Raw("\"");
}

}  // namespace xps
