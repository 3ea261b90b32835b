/*
 * Keeps the chain of nested canvases into which the next element goes. Enter turns a clip and a
 * mask into an ordered list of purposes and keeps the levels that already match, from the outside
 * in; Append then makes the canvases that are still lacking. A group pins the levels it began
 * with, so Enter changes only those above. After EndGroup the group's canvas stays on top until
 * the next Enter drops it, so Enter has to come before more is appended or begun.
 */
#include "xps/export/canvas_stack.h"

#include <algorithm>

namespace xps {
namespace {

// Readers refuse 256 levels of elements, and the cells of patterns add theirs.
constexpr std::size_t kMostOutlines = 32;
constexpr std::size_t kMostLevels = 48;

constexpr qvRectF kEverywhere{-1e5f, -1e5f, 1e5f, 1e5f};

}  // namespace

CanvasStack::CanvasStack(std::vector<ElementRef>& elements, const qvRectF& area)
    : elements_(elements), bounds_(area.IsEmpty() ? kEverywhere : area) {
  groups_.push_back({0, bounds_});
}

// The outlines from the outermost on, for those change least often; then all rectangles as one.
std::vector<CanvasStack::Purpose> CanvasStack::FindPurposes(const Surroundings& surroundings) {
  const Group& group = groups_.back();
  // The walk below starts at the innermost part, so that one gets the room first: in a group with
  // 30 levels, two outlines get canvases. An outline further out then counts only by its box.
  const std::size_t room = kMostOutlines - std::min(group.levels, kMostOutlines);
  std::vector<Purpose> purposes;
  qvRectF rectangle = bounds_ = group.bounds;
  for (qvClipRef part = surroundings.clip; part; part = part->GetParent()) {
    const bool has_canvas = part->GetKind() != qvClip::Kind::Rectangle && purposes.size() < room;
    if (has_canvas) purposes.push_back({.part = part, .to_units = surroundings.to_units});
    // A hole takes something away, so its box says nothing about where things can show.
    if (part->GetKind() == qvClip::Kind::Hole) continue;
    const qvRectF box = surroundings.to_units.BoundsOf(part->GetRectangle().Normalized());
    bounds_ = bounds_.Intersected(box);
    if (!has_canvas) rectangle = rectangle.Intersected(box);
  }
  std::ranges::reverse(purposes);
  if (rectangle != group.bounds) purposes.push_back({.rectangle = rectangle});
  if (surroundings.mask) purposes.push_back({.mask = surroundings.mask});
  return purposes;
}

void CanvasStack::Enter(const Surroundings& surroundings) {
  if (IsIn(surroundings)) return;
  entered_ = surroundings;
  std::size_t place = groups_.back().levels;
  for (Purpose& purpose : FindPurposes(surroundings)) {
    if (place == kMostLevels) break;
    // From the first difference on nothing can be shared: with levels A, B, C and purposes A, D,
    // level A stays, B and C go, and D is added.
    if (place == levels_.size() || !(levels_[place].purpose == purpose)) {
      levels_.resize(place);
      levels_.push_back({std::move(purpose)});
    }
    ++place;
  }
  levels_.resize(place);
}

GeometryRef CanvasStack::MakeClip(const Purpose& purpose) const {
  const qvClip* const part = purpose.part.get();
  if (part && part->GetPath())
    return std::make_shared<PathGeometry>(*part->GetPath(), part->GetRule(), purpose.to_units);
  if (!part && purpose.rectangle.IsEmpty()) return nullptr;
  qvPathBuilder outline;
  if (part) {
    const qvRectF hole = purpose.to_units.BoundsOf(part->GetRectangle().Normalized());
    // Even-odd leaves out what both rectangles cover. The outer one takes in the hole, or else a
    // part of the hole beyond the area would be covered once and show.
    outline.AddRectangle(groups_.front().bounds.United(hole));
    outline.AddRectangle(hole);
  } else {
    outline.AddRectangle(purpose.rectangle);
  }
  return std::make_shared<PathGeometry>(*outline.Finish(), FillRule::EvenOdd, qvMatrix());
}

void CanvasStack::Append(ElementRef element) {
  std::vector<ElementRef>* siblings = &elements_;
  for (Level& level : levels_) {
    if (!level.canvas) {
      const auto canvas = std::make_shared<Canvas>();
      canvas->Clip = MakeClip(level.purpose);
      canvas->OpacityMask = level.purpose.mask;
      canvas->Opacity = level.purpose.opacity;
      siblings->push_back(canvas);
      level.canvas = canvas.get();
    }
    siblings = &level.canvas->Children;
  }
  siblings->push_back(std::move(element));
}

void CanvasStack::BeginGroup(float opacity) {
  if (opacity < 1 && levels_.size() < kMostLevels) levels_.push_back({{.opacity = opacity}});
  groups_.push_back({levels_.size(), bounds_});
  entered_.reset();
}

void CanvasStack::EndGroup() {
  if (groups_.size() > 1) groups_.pop_back();
  entered_.reset();
}

}  // namespace xps
