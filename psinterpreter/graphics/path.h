// The current path, in device space: it is read while it grows. Copies share their segments until
// one of them changes, so `gsave` costs the same for any path.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/geometry.h"
#include "psinterpreter/output/paints.h"

struct psPoint {
  double x = 0;
  double y = 0;

  qvPointF Narrowed() const { return {static_cast<float>(x), static_cast<float>(y)}; }
  friend psPoint operator+(psPoint a, psPoint b) { return {a.x + b.x, a.y + b.y}; }
  friend psPoint operator-(psPoint a, psPoint b) { return {a.x - b.x, a.y - b.y}; }
  friend psPoint operator*(psPoint a, double factor) { return {a.x * factor, a.y * factor}; }
  friend bool operator==(psPoint, psPoint) = default;
};

inline psPoint psTransformDistance(const qvMatrix& m, psPoint p) {
  return {m.a * p.x + m.c * p.y, m.b * p.x + m.d * p.y};
}
inline psPoint psTransformPoint(const qvMatrix& m, psPoint p) {
  return psTransformDistance(m, p) + psPoint{m.e, m.f};
}

constexpr int psPointCount(qvPath::Verb verb) {
  return verb == qvPath::Verb::CurveTo ? 3 : verb == qvPath::Verb::Close ? 0 : 1;
}

// Points that aren't finite are a limitcheck; drawing without a current point is nocurrentpoint.
class psPath {
 public:
  explicit psPath(psMemory& memory) : memory_(&memory) {}

  // Takes the place of a move just before it.
  void MoveTo(psPoint point);
  void LineTo(psPoint point);
  void CurveTo(psPoint control1, psPoint control2, psPoint end);
  void Close();
  // Corners in user space.
  void AddRectangle(psPoint corner, psPoint opposite, const qvMatrix& ctm);
  void Append(const qvPath& path, const qvMatrix& matrix = {});
  void Clear();

  bool IsEmpty() const { return Verbs().empty(); }
  // Throws nocurrentpoint when the path is empty.
  psPoint CurrentPoint() const;
  std::span<const qvPath::Verb> Verbs() const;
  std::span<const psPoint> Points() const;
  // Without a move at its end.
  qvPathRef ToPath() const;

  // What `strokepath` made this path of, until it changes: filling it paints that stroke.
  struct Stroke {
    qvPathRef path;
    psPen pen;
    qvMatrix ctm;
  };
  const Stroke* OutlinedStroke() const;
  void SetOutlinedStroke(Stroke stroke);

  // From `setbbox`, in the user space of that moment.
  std::optional<qvRectF> declared_box;

 private:
  struct Segments;
  Segments& Change();
  Segments& Continue();

  psMemory* memory_;
  std::shared_ptr<Segments> segments_;
};

// About the bytes that it holds.
std::uint64_t psSizeOfPath(const qvPath& path);
