#include "dc/drawing/clip.h"

#include <ranges>
#include <utility>
#include <vector>

qvClipRef qvClip::Path(qvClipRef clip, qvPathRef path, FillRule rule) {
  if (const auto rectangle = path->AsRectangle()) return Rectangle(std::move(clip), *rectangle);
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
  while (next && next.use_count() == 1) {
    qvClipRef after = std::move(const_cast<qvClip&>(*next).parent_);
    next = std::move(after);
  }
}

qvClipRef qvClip::Moved(const qvClipRef& clip, const qvMatrix& matrix) {
  qvClipRef moved;
  std::vector<const qvClip*> parts;
  for (const qvClip* part = clip.get(); part; part = part->parent_.get()) {
    if (part->last_move_ && part->last_move_->matrix == matrix)
      moved = part->last_move_->result.lock();
    if (moved) break;
    parts.push_back(part);
  }
  for (const qvClip* const part : parts | std::views::reverse) {
    const qvPathRef path = part->path_ ? part->path_->Transformed(matrix) : nullptr;
    moved.reset(
        new qvClip(moved, part->kind_, matrix.BoundsOf(part->rectangle_), path, part->rule_));
    part->last_move_ = std::make_unique<LastMove>(matrix, moved);
  }
  return moved;
}
