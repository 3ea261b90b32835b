// Places on the surface with the precision that working on them takes, and curves as lines.
#pragma once

#include <algorithm>
#include <cmath>

#include "platform/geometry.h"

struct qvPlace {
  double x = 0;
  double y = 0;

  static qvPlace Of(const qvMatrix& m, qvPointF p) {
    return {m.a * p.x + m.c * p.y + m.e, m.b * p.x + m.d * p.y + m.f};
  }
  static qvPlace Of(const qvMatrix& m, qvPlace p) {
    return {m.a * p.x + m.c * p.y + m.e, m.b * p.x + m.d * p.y + m.f};
  }
  bool IsFinite() const { return std::isfinite(x) && std::isfinite(y); }
  double Length() const { return std::hypot(x, y); }

  friend qvPlace operator+(qvPlace a, qvPlace b) { return {a.x + b.x, a.y + b.y}; }
  friend qvPlace operator-(qvPlace a, qvPlace b) { return {a.x - b.x, a.y - b.y}; }
  friend qvPlace operator*(qvPlace a, double by) { return {a.x * by, a.y * by}; }
  friend qvPlace operator-(qvPlace a) { return {-a.x, -a.y}; }
};

// How far a flattened curve may be from the true one, in pixels.
constexpr double qvFlatness = 0.05;

// A cubic curve cut into equal steps, no further than the tolerance from the true one.
class qvFlatCurve {
 public:
  qvFlatCurve(qvPlace p0, qvPlace p1, qvPlace p2, qvPlace p3, double tolerance)
      : start_(p0), a_(p3 - p0 - (p2 - p1) * 3), b_((p2 - p1 - p1 + p0) * 3), c_((p1 - p0) * 3) {
    const qvPlace bend1 = p0 - p1 - p1 + p2;
    const qvPlace bend2 = p1 - p2 - p2 + p3;
    const double bend =
        std::max(std::fabs(bend1.x) + std::fabs(bend1.y), std::fabs(bend2.x) + std::fabs(bend2.y));
    constexpr double most = 500;
    steps_ = 1 + static_cast<int>(std::min(std::sqrt(0.75 * bend / tolerance), most));
  }

  int Steps() const { return steps_; }
  // After so many steps.
  qvPlace At(int step) const {
    const double t = static_cast<double>(step) / steps_;
    return ((a_ * t + b_) * t + c_) * t + start_;
  }

 private:
  qvPlace start_, a_, b_, c_;
  int steps_;
};
