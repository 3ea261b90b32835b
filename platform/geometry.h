// Points, rectangles, matrices, and the one path that interpreter, objects, devices and
// exporters share. A path never changes once it is made, so it is handed around as a
// qvPathRef; who needs another one builds it with a qvPathBuilder.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

struct qvPointF {
  float x = 0;
  float y = 0;

  friend bool operator==(const qvPointF&, const qvPointF&) = default;
};

// In whole units (twips on pages, pixels on surfaces).
struct qvPoint {
  std::int32_t x = 0;
  std::int32_t y = 0;

  friend bool operator==(const qvPoint&, const qvPoint&) = default;
};

// A rectangle whose right and bottom edges don't belong to it. T is int32_t or float.
template <class T>
struct qvBasicRect {
  T left = 0;
  T top = 0;
  T right = 0;
  T bottom = 0;

  T Width() const { return right - left; }
  T Height() const { return bottom - top; }
  bool IsEmpty() const { return !(right > left && bottom > top); }
  // Edges in ascending order.
  qvBasicRect Normalized() const {
    qvBasicRect r = *this;
    if (r.left > r.right) std::swap(r.left, r.right);
    if (r.top > r.bottom) std::swap(r.top, r.bottom);
    return r;
  }
  bool Contains(T x, T y) const { return x >= left && x < right && y >= top && y < bottom; }
  // The most by which an edge differs from that of the other.
  T DistanceOfEdges(const qvBasicRect& o) const {
    return std::max({std::abs(left - o.left), std::abs(top - o.top), std::abs(right - o.right),
                     std::abs(bottom - o.bottom)});
  }
  // Empty (all 0) when they share nothing.
  qvBasicRect Intersected(const qvBasicRect& o) const {
    const qvBasicRect r{left > o.left ? left : o.left, top > o.top ? top : o.top,
                        right < o.right ? right : o.right, bottom < o.bottom ? bottom : o.bottom};
    return r.IsEmpty() ? qvBasicRect() : r;
  }
  // The smallest rectangle around both; an empty one adds nothing.
  qvBasicRect United(const qvBasicRect& o) const {
    if (IsEmpty()) return o;
    if (o.IsEmpty()) return *this;
    return {left < o.left ? left : o.left, top < o.top ? top : o.top,
            right > o.right ? right : o.right, bottom > o.bottom ? bottom : o.bottom};
  }
  qvBasicRect Inflated(T dx, T dy) const { return {left - dx, top - dy, right + dx, bottom + dy}; }
  qvBasicRect Offset(T dx, T dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }

  friend bool operator==(const qvBasicRect&, const qvBasicRect&) = default;
};
using qvRect = qvBasicRect<std::int32_t>;
using qvRectF = qvBasicRect<float>;

// x' = a x + c y + e,  y' = b x + d y + f
struct qvMatrix {
  double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

  static qvMatrix Translation(double x, double y) { return {1, 0, 0, 1, x, y}; }
  static qvMatrix Scale(double x, double y) { return {x, 0, 0, y, 0, 0}; }
  static qvMatrix Rotation(double degrees);  // from the x axis towards the y axis

  // First this one, then the other.
  qvMatrix Then(const qvMatrix& next) const {
    return {a * next.a + b * next.c,          a * next.b + b * next.d,
            c * next.a + d * next.c,          c * next.b + d * next.d,
            e * next.a + f * next.c + next.e, e * next.b + f * next.d + next.f};
  }
  qvPointF Apply(qvPointF p) const {
    return {static_cast<float>(a * p.x + c * p.y + e), static_cast<float>(b * p.x + d * p.y + f)};
  }
  // Without the translation, for distances.
  qvPointF ApplyVector(qvPointF p) const {
    return {static_cast<float>(a * p.x + c * p.y), static_cast<float>(b * p.x + d * p.y)};
  }
  qvMatrix WithoutTranslation() const { return {a, b, c, d, 0, 0}; }
  // The bounds of the turned rectangle.
  qvRectF BoundsOf(const qvRectF& rect) const;
  double Determinant() const { return a * d - b * c; }
  // Nothing when the matrix flattens the plane, or holds no numbers.
  std::optional<qvMatrix> Inverse() const;
  // Factor by which areas' sides grow on average.
  double MeanScale() const { return std::sqrt(std::fabs(Determinant())); }
  // Rectangles stay rectangles (turned by quarters at most).
  bool KeepsRectangles() const { return (b == 0 && c == 0) || (a == 0 && d == 0); }
  bool IsIdentity() const { return *this == qvMatrix(); }

  friend bool operator==(const qvMatrix&, const qvMatrix&) = default;
};

// Whether some of a line lies inside of the area, and not only on its edge.
bool qvLineCrosses(qvPointF from, qvPointF to, const qvRectF& area);

enum class FillRule : std::uint8_t { EvenOdd = 1, Winding = 2 };

class qvPath {
 public:
  // How many points each takes: 1, 1, 3, 0.
  enum class Verb : std::uint8_t { MoveTo, LineTo, CurveTo, Close };

  std::span<const Verb> Verbs() const { return verbs_; }
  std::span<const qvPointF> Points() const { return points_; }
  bool IsEmpty() const { return verbs_.empty(); }
  // Around all points, control points included.
  const qvRectF& Bounds() const { return bounds_; }
  // The rectangle that this path is, if it is one with upright sides.
  std::optional<qvRectF> AsRectangle() const;

  std::shared_ptr<const qvPath> Transformed(const qvMatrix& matrix) const;
  // The figures as polygons, no further than the tolerance from the curves.
  struct Polygon {
    std::vector<qvPointF> points;
    bool closed = false;
  };
  std::vector<Polygon> Flattened(double tolerance) const;

  bool Contains(qvPointF point, FillRule rule) const;
  // Whether a pen of this width along the path covers the point.
  bool StrokeContains(qvPointF point, double width) const;

 private:
  friend class qvPathBuilder;
  std::vector<Verb> verbs_;
  std::vector<qvPointF> points_;
  qvRectF bounds_;
};
using qvPathRef = std::shared_ptr<const qvPath>;

class qvPathBuilder {
 public:
  void MoveTo(qvPointF point);
  // Without a figure begun, drawing begins one at its point.
  void LineTo(qvPointF point);
  void CurveTo(qvPointF control1, qvPointF control2, qvPointF end);
  void QuadTo(qvPointF control, qvPointF end);
  void Close();

  void AddRectangle(const qvRectF& rect);
  void AddEllipse(const qvRectF& box);
  // Corners are quarters of ellipses, x_radius wide and y_radius high.
  void AddRoundRectangle(const qvRectF& rect, double x_radius, double y_radius);
  // A piece of the ellipse in the box, from a start angle over a sweep (degrees, from the x axis
  // towards the y axis); joined by a line when a figure is open.
  void AddArc(const qvRectF& box, double start, double sweep);
  // An elliptic arc to the end point, as SVG and XPS give it.
  void ArcTo(double x_radius, double y_radius, double rotation, bool large, bool sweep,
             qvPointF end);
  // Beyond some million points, what is appended is left out (page_work.h).
  void Append(const qvPath& path, const qvMatrix& matrix = {});

  bool IsEmpty() const { return path_.verbs_.empty(); }
  qvPointF Current() const { return current_; }
  // The path so far; the builder begins anew.
  qvPathRef Finish();

 private:
  void Begin();
  void AddArcAround(double cx, double cy, double rx, double ry, double rotation, double start,
                    double sweep);

  qvPath path_;
  qvPointF current_;
  qvPointF start_;
  bool open_ = false;
};
