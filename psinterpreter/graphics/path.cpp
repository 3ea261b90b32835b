/*
 * Builds the current path as a list of verbs beside a list of points, where each verb owns the
 * next psPointCount points. Drawing goes through Continue, which needs a current point, and then
 * through Change, which gives this path segments of its own before they are written to.
 * Segments::Add does the writing and keeps the limits on coordinates and memory. ToPath narrows
 * the result to floats for output.
 */
#include "psinterpreter/graphics/path.h"

namespace {
using Verb = qvPath::Verb;
}

struct psPath::Segments {
  void Add(Verb verb, std::initializer_list<psPoint> more) {
    constexpr double farthest = 1e30;
    for (const psPoint point : more) {
      // Written as a negation so that NaN, for which every comparison is false, is refused too.
      // All points are checked before the first is stored, so an error adds nothing.
      if (!(std::fabs(point.x) <= farthest && std::fabs(point.y) <= farthest)) {
        psThrow(psErrorCode::LimitCheck);
      }
    }
    if (points.size() + more.size() > points.capacity()) {
      // There are at most two verbs for each point; a finished path needs half as much again.
      const std::size_t room = 2 * points.size() + 16;
      // Memory is counted before it is taken. The room goes from 16 points to 48 and then 112,
      // which leaves space for the three points of a curve each time.
      charge.Set(sizeof(Segments) + room * (sizeof(psPoint) + sizeof(qvPointF) + 4));
      points.reserve(room);
    }
    // The verb already there serves the new move; only its point is exchanged.
    if (verb == Verb::MoveTo && !verbs.empty() && verbs.back() == Verb::MoveTo) {
      points.pop_back();
    } else {
      verbs.push_back(verb);
    }
    points.insert(points.end(), more);
    if (verb == Verb::MoveTo) start = points.back();
  }

  psCharge charge;  // first, so that a copy is counted before it is made
  std::vector<Verb> verbs;
  std::vector<psPoint> points;
  psPoint start;  // of the last subpath
  std::optional<Stroke> stroke;
};

// Copies of a path may hold the same segments, so they are cloned unless this path is their only
// owner. Any change also drops the stroke, as the outline no longer matches it.
psPath::Segments& psPath::Change() {
  if (!segments_) {
    segments_ = std::make_shared<Segments>();
    segments_->charge = psCharge(*memory_);
  } else if (segments_.use_count() > 1) {
    segments_ = std::make_shared<Segments>(*segments_);
  }
  segments_->stroke.reset();
  return *segments_;
}

psPath::Segments& psPath::Continue() {
  // Asked for first, so that an empty path throws before anything changes. After a close this is
  // the start of the closed subpath, and the line or curve to come gets a move to there of its
  // own.
  const psPoint current = CurrentPoint();
  Segments& segments = Change();
  if (segments.verbs.back() == Verb::Close) segments.Add(Verb::MoveTo, {current});
  return segments;
}

void psPath::MoveTo(psPoint point) {
  Change().Add(Verb::MoveTo, {point});
}

void psPath::LineTo(psPoint point) {
  Continue().Add(Verb::LineTo, {point});
}

void psPath::CurveTo(psPoint control1, psPoint control2, psPoint end) {
  Continue().Add(Verb::CurveTo, {control1, control2, end});
}

void psPath::Close() {
  if (!IsEmpty() && Verbs().back() != Verb::Close) Change().Add(Verb::Close, {});
}

void psPath::AddRectangle(psPoint corner, psPoint opposite, const qvMatrix& ctm) {
  MoveTo(psTransformPoint(ctm, corner));
  LineTo(psTransformPoint(ctm, {opposite.x, corner.y}));
  LineTo(psTransformPoint(ctm, opposite));
  LineTo(psTransformPoint(ctm, {corner.x, opposite.y}));
  Close();
}

void psPath::Append(const qvPath& path, const qvMatrix& matrix) {
  const qvPointF* next = path.Points().data();
  const auto at = [&](int i) { return psTransformPoint(matrix, {next[i].x, next[i].y}); };
  for (const Verb verb : path.Verbs()) {
    if (verb == Verb::MoveTo) MoveTo(at(0));
    if (verb == Verb::LineTo) LineTo(at(0));
    if (verb == Verb::CurveTo) CurveTo(at(0), at(1), at(2));
    if (verb == Verb::Close) Close();
    next += psPointCount(verb);
  }
}

void psPath::Clear() {
  segments_.reset();
  declared_box.reset();
}

psPoint psPath::CurrentPoint() const {
  if (IsEmpty()) psThrow(psErrorCode::NoCurrentPoint);
  return segments_->verbs.back() == Verb::Close ? segments_->start : segments_->points.back();
}

std::span<const Verb> psPath::Verbs() const {
  return segments_ ? segments_->verbs : std::span<const Verb>();
}

std::span<const psPoint> psPath::Points() const {
  return segments_ ? segments_->points : std::span<const psPoint>();
}

qvPathRef psPath::ToPath() const {
  std::span<const Verb> verbs = Verbs();
  // Only the verb is cut off; its point stays in the list, but the loop never gets to it.
  if (!verbs.empty() && verbs.back() == Verb::MoveTo) verbs = verbs.first(verbs.size() - 1);
  qvPathBuilder builder;
  const psPoint* next = Points().data();
  const auto at = [&](int i) { return next[i].Narrowed(); };
  for (const Verb verb : verbs) {
    if (verb == Verb::MoveTo) builder.MoveTo(at(0));
    if (verb == Verb::LineTo) builder.LineTo(at(0));
    if (verb == Verb::CurveTo) builder.CurveTo(at(0), at(1), at(2));
    if (verb == Verb::Close) builder.Close();
    next += psPointCount(verb);
  }
  return builder.Finish();
}

const psPath::Stroke* psPath::OutlinedStroke() const {
  return segments_ && segments_->stroke ? &*segments_->stroke : nullptr;
}

void psPath::SetOutlinedStroke(Stroke stroke) {
  // Change drops the old stroke before the new one is set. The outline has to be complete by now,
  // since a later segment would drop this one too.
  Change().stroke = std::move(stroke);
}

std::uint64_t psSizeOfPath(const qvPath& path) {
  return sizeof(qvPath) + 2 * (path.Points().size_bytes() + path.Verbs().size_bytes());
}
