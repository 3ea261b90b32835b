// What a line looks like besides its way, and how that becomes a shape.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "platform/geometry.h"

class qvCoverage;

enum class LineCap : std::uint8_t { Butt = 0, Round = 1, Square = 2 };
enum class LineJoin : std::uint8_t { Miter = 0, Round = 1, Bevel = 2 };

struct qvStroke {
  float width = 1;  // in the units of the path; never drawn thinner than a pixel
  LineCap cap = LineCap::Butt;
  LineJoin join = LineJoin::Miter;
  float miter_limit = 10;
  float dash_phase = 0;
  std::vector<float> dashes = {};  // lengths of dashes and gaps in turn; empty = solid
};

// Turns paths into the outlines of their strokes, to be filled by the winding rule.
//
// The pen is a circle of width 1 in a space of its own (which becomes an ellipse on the surface
// when the matrix stretches). The outline is worked out there, so that one piece of code serves
// every matrix, and a pen that would be too thin is widened by making that space larger.
class qvStroker {
 public:
  // Adds the outline; only what can be seen in the box has to be right.
  void Stroke(const qvPath& path, const qvMatrix& matrix, const qvStroke& stroke, const qvRect& box,
              qvCoverage& coverage);
  // How far beyond the path the stroke may reach, in pixels.
  static double Reach(const qvMatrix& matrix, const qvStroke& stroke);

 private:
  struct Vector {
    double x = 0;
    double y = 0;
  };
  struct Vertex {
    Vector at;
    bool smooth = false;  // within a curve: no join is drawn there
  };

  void SetPen(const qvMatrix& matrix, double width);
  void SnapToPixels(std::vector<Vertex>& line, bool closed) const;
  void AddFigure(bool closed);
  void AddDashes(bool closed);
  std::pair<double, double> SeenPart(Vector a, Vector b, double length) const;
  void AddOutline(std::vector<Vertex>& line, bool closed, Vector direction);

  void Line(Vector from, Vector to);
  void Arc(Vector centre, Vector from, Vector to);
  void Cap(Vector at, Vector direction, Vector normal);
  void Join(Vector at, Vector d0, Vector d1, bool smooth, double shorter);

  const qvStroke* stroke_ = nullptr;
  qvCoverage* coverage_ = nullptr;
  qvMatrix to_surface_;  // from the path as flattened here
  qvMatrix pen_;         // from the pen's space to the surface
  qvMatrix to_pen_;      // from the path to the pen's space
  qvRectF seen_;         // where the path can matter, on the surface
  double arc_step_ = 1;  // radians of the pieces of round joins and caps
  double dash_unit_ = 1;
  double dashes_left_ = 0;
  bool snap_ = false;
  Vector left_;  // where the two sides of the outline have come to
  Vector right_;

  std::vector<Vertex> figure_;
  std::vector<Vertex> dash_;
  std::vector<Vertex> first_dash_;
};
