// The shapes of paths and clips: figures, each a start point and a chain of segments.
#pragma once

#include <variant>
#include <vector>

#include "xps/model/page_element.h"

namespace xps {

struct PolySegment {
  std::vector<Point2D> Points = {};
  bool IsStroked = true;
};
struct PolyLineSegment : PolySegment {};
struct PolyBezierSegment : PolySegment {};           // three points for each curve
struct PolyQuadraticBezierSegment : PolySegment {};  // two

struct ArcSegment {
  Point2D Point = {};
  Point2D Size = {};        // the radii
  float RotationAngle = 0;  // degrees
  bool IsLargeArc = false;
  ST_SweepDirection SweepDirection = ST_SweepDirection::Counterclockwise;
  bool IsStroked = true;
};

using Segment =
    std::variant<PolyLineSegment, PolyBezierSegment, PolyQuadraticBezierSegment, ArcSegment>;

struct PathFigure {
  Point2D StartPoint = {};
  std::vector<Segment> Segments = {};
  bool IsClosed = false;
  bool IsFilled = true;

  // To the last segment when that is of this kind, else to a new one.
  template <class Kind>
  void AddPoints(std::initializer_list<Point2D> points) {
    if (Segments.empty() || !std::holds_alternative<Kind>(Segments.back()))
      Segments.emplace_back(Kind());
    std::vector<Point2D>& all = std::get<Kind>(Segments.back()).Points;
    all.insert(all.end(), points);
  }
};

class PathGeometry : public PageElement {
 public:
  PathGeometry() = default;
  PathGeometry(const qvPath& path, ::FillRule rule, const XpsMatrix& to_units);

  XpsMatrix Transform;  // read only: the device gives its points as they lie
  ST_FillRule FillRule = ST_FillRule::EvenOdd;
  std::vector<PathFigure> Figures;

  bool HasSegments() const;
  // Under its own transform and then that one; figures without segments are left out.
  qvPathRef ToPath(const XpsMatrix& matrix) const;
  // Figures may be left out of the area, and segments out of the line.
  bool IsFilledAndStrokedWhole() const;
  PathGeometry GetFilledPart() const;
  PathGeometry GetStrokedPart() const;
  ::FillRule GetRule() const {
    return FillRule == ST_FillRule::NonZero ? ::FillRule::Winding : ::FillRule::EvenOdd;
  }

  void XMLWrite(MarkupWriter& out) const override;
  // As an attribute, in the short syntax. In relative steps a letter is the same text wherever it
  // stands, which packs well.
  enum class Steps { Absolute, Relative };
  void WriteAbbreviated(MarkupWriter& out, std::string_view attribute,
                        Steps kind = Steps::Absolute) const;
};

using GeometryRef = std::shared_ptr<const PathGeometry>;

}  // namespace xps
