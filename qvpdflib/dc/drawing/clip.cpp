/*
 * Builds clips as chains of parts, the newest first, each pointing to the clip it narrowed. Adding
 * a part makes a new head and leaves the old chain to whoever shares it. Joining and moving
 * therefore collect parts from newest to oldest and build them again in the opposite order.
 */
#include "dc/drawing/clip.h"

#include <ranges>
#include <utility>
#include <vector>

qvClipRef qvClip::Path(qvClipRef clip, qvPathRef path, FillRule rule) {
  if (const auto rectangle = path->AsRectangle()) return Rectangle(std::move(clip), *rectangle);
  // Read before the call below, which moves the path away in an argument list without a set order.
  const qvRectF bounds = path->Bounds();
  return qvClipRef(new qvClip(std::move(clip), Kind::Path, bounds, std::move(path), rule));
}

qvClipRef qvClip::Rectangle(qvClipRef clip, const qvRectF& rectangle) {
  return qvClipRef(new qvClip(std::move(clip), Kind::Rectangle, rectangle, nullptr, {}));
}

qvClipRef qvClip::Hole(qvClipRef clip, const qvRectF& rectangle) {
  return qvClipRef(new qvClip(std::move(clip), Kind::Hole, rectangle, nullptr, {}));
}

qvClipRef qvClip::Joined(qvClipRef clip, const qvClipRef& more) {
  if (!clip) return more;
  std::vector<const qvClip*> parts;
  for (const qvClip* part = more.get(); part; part = part->parent_.get()) {
    parts.push_back(part);
  }
  for (auto part = parts.rbegin(); part != parts.rend(); ++part) {
    clip = qvClipRef(new qvClip(std::move(clip), (*part)->kind_, (*part)->rectangle_,
                                (*part)->path_, (*part)->rule_));
  }
  return clip;
}

qvClip::~qvClip() {
  // One by one: a page may nest more clips than the stack has room for.
  qvClipRef next = std::move(parent_);
  // Only a sole owner may take the parent away; a shared clip still needs its own. Emptied of its
  // parent, each clip is destroyed without recursion.
  while (next && next.use_count() == 1) {
    qvClipRef after = std::move(const_cast<qvClip&>(*next).parent_);
    next = std::move(after);
  }
}

qvClipRef qvClip::Moved(const qvClipRef& clip, const qvMatrix& matrix) {
  qvClipRef moved;
  std::vector<const qvClip*> parts;
  for (const qvClip* part = clip.get(); part; part = part->parent_.get()) {
    // A move remembered here covers this part and all its parents, so the walk can end. If A-B-C
    // was moved and A-B-D follows with the same matrix, only D is built anew, provided the moved B
    // still lives.
    if (part->last_move_ && part->last_move_->matrix == matrix)
      moved = part->last_move_->result.lock();
    if (moved) break;
    parts.push_back(part);
  }
  for (const qvClip* const part : parts | std::views::reverse) {
    moved = WithPart(std::move(moved), *part, matrix);
    part->last_move_ = std::make_unique<LastMove>(matrix, moved);
  }
  return moved;
}

qvClipRef qvClip::WithPart(qvClipRef clip, const qvClip& part, const qvMatrix& matrix) {
  if (part.path_) return Path(std::move(clip), part.path_->Transformed(matrix), part.rule_);
  const qvRectF bounds = matrix.BoundsOf(part.rectangle_);
  if (part.kind_ == Kind::Hole) return Hole(std::move(clip), bounds);
  // A turned rectangle is no longer upright and its bounds would let too much through, so it
  // becomes a path.
  if (matrix.KeepsRectangles()) return Rectangle(std::move(clip), bounds);
  qvPathBuilder turned;
  turned.AddRectangle(part.rectangle_);
  return Path(std::move(clip), turned.Finish()->Transformed(matrix), FillRule::Winding);
}

bool qvClip::Contains(const qvRectF& area) const {
  if (kind_ == Kind::Hole) return rectangle_.Intersected(area).IsEmpty();
  if (area.left < rectangle_.left || area.top < rectangle_.top || area.right > rectangle_.right ||
      area.bottom > rectangle_.bottom)
    return false;
  if (!path_) return true;
  // The outlines of many letters cut whatever they hold.
  constexpr std::size_t most_points = 5'000;
  if (path_->Points().size() > most_points) return false;
  constexpr double tolerance = 1;
  for (const qvPath::Polygon& figure : path_->Flattened(tolerance)) {
    for (std::size_t i = 0, last = figure.points.size() - 1; i < figure.points.size(); last = i++) {
      if (qvLineCrosses(figure.points[last], figure.points[i], area)) return false;
    }
  }
  // No edge crosses the area, so it lies wholly inside or outside and its centre decides.
  return path_->Contains({(area.left + area.right) / 2, (area.top + area.bottom) / 2}, rule_);
}
