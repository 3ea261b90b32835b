// Turns paths into the outlines of their strokes, to be filled by the winding rule.
//
// The pen is a circle of width 1 in a space of its own (which becomes an ellipse on the surface
// when the matrix stretches). The outline is worked out there, so that one piece of code serves
// every matrix, and a pen that would be too thin is widened by making that space larger.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "platform/canvas/curve.h"
#include "platform/canvas/stroke.h"
#include "platform/geometry.h"

class qvCoverage;

class qvStroker {
 public:
  // Adds the outline; only what can be seen in the box has to be right. It stays unfinished once
  // the coverage has cost `most_work`.
  void Stroke(const qvPath& path, const qvMatrix& matrix, const qvStroke& stroke, bool smooth_edges,
              const qvRect& box, std::int64_t most_work, qvCoverage& coverage);
  // How far beyond the path the stroke may reach, in pixels.
  static double Reach(const qvMatrix& matrix, const qvStroke& stroke);

 private:
  struct Vertex {
    qvPlace at;
    bool smooth = false;  // within a curve: no join is drawn there
  };

  void SetPen(const qvMatrix& matrix, double width, bool smooth);
  void SetRoundPen(double width);
  static bool IsTiny(const std::vector<Vertex>& line);
  static bool IsRule(const std::vector<Vertex>& line, bool closed);
  void SnapToPixels(std::vector<Vertex>& line, bool closed) const;
  bool IsExhausted() const;
  void AddFigure(bool closed);
  void AddDashes(bool closed);
  std::pair<double, double> SeenPart(qvPlace a, qvPlace b) const;
  void TakeToPen(std::vector<Vertex>& line, bool closed) const;
  void AddOutline(std::vector<Vertex>& line, bool closed, qvPlace direction);
  void AddDot(qvPlace at, qvPlace direction);

  static qvPlace Side(qvPlace ahead);
  void Line(qvPlace from, qvPlace to);
  void Arc(qvPlace centre, qvPlace from, qvPlace to);
  void Cap(qvPlace at, qvPlace ahead);
  void Join(qvPlace at, qvPlace before, qvPlace after, bool smooth, double shorter);

  const qvStroke* stroke_ = nullptr;
  qvCoverage* coverage_ = nullptr;
  std::int64_t most_work_ = 0;
  qvMatrix to_surface_;  // from the path as flattened here
  qvMatrix pen_;         // from the pen's space to the surface
  qvMatrix to_pen_;      // from the path to the pen's space
  qvRectF seen_;         // where the path can matter, on the surface
  double width_ = 1;     // in pixels, where the pen is round
  double arc_step_ = 1;  // radians of the pieces of round joins and caps
  double dash_unit_ = 1;
  double dashes_left_ = 0;
  bool snap_ = false;
  bool smooth_edges_ = true;
  qvPlace left_;  // where the two sides of the outline have come to
  qvPlace right_;

  std::vector<Vertex> figure_;
  std::vector<Vertex> dash_;
  std::vector<Vertex> first_dash_;
};
