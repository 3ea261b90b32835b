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
};

// How far a flattened curve may be from the true one, in pixels.
constexpr double qvFlatness = 0.05;

// A cubic curve cut into equal steps, no further than the tolerance from the true one.
class qvFlatCurve {
 public:
  qvFlatCurve(qvPlace p0, qvPlace p1, qvPlace p2, qvPlace p3, double tolerance)
      : start_(p0),
        a_{p3.x - 3 * p2.x + 3 * p1.x - p0.x, p3.y - 3 * p2.y + 3 * p1.y - p0.y},
        b_{3 * (p2.x - 2 * p1.x + p0.x), 3 * (p2.y - 2 * p1.y + p0.y)},
        c_{3 * (p1.x - p0.x), 3 * (p1.y - p0.y)} {
    const double bend =
        std::max(std::fabs(p0.x - 2 * p1.x + p2.x) + std::fabs(p0.y - 2 * p1.y + p2.y),
                 std::fabs(p1.x - 2 * p2.x + p3.x) + std::fabs(p1.y - 2 * p2.y + p3.y));
    constexpr double most = 500;
    steps_ = 1 + static_cast<int>(std::min(std::sqrt(0.75 * bend / tolerance), most));
  }

  int Steps() const { return steps_; }
  // After so many steps.
  qvPlace At(int step) const {
    const double t = static_cast<double>(step) / steps_;
    return {((a_.x * t + b_.x) * t + c_.x) * t + start_.x,
            ((a_.y * t + b_.y) * t + c_.y) * t + start_.y};
  }

 private:
  qvPlace start_, a_, b_, c_;
  int steps_;
};
