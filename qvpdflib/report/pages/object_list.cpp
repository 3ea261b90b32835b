/*
 * Keeps a page's objects in one vector with a movable run of empty slots where the last change was
 * made. Insert, Remove and FindAbove first bring that run right below the object they are given,
 * then work at its edge. A lookup therefore moves the gap too, and All has to close it before
 * anyone walks the list.
 */
#include "report/pages/object_list.h"

#include <algorithm>

qvObjectList::Objects& qvObjectList::All() const {
  if (gap_size_ > 0) {
    const auto gap = objects_.begin() + static_cast<std::ptrdiff_t>(gap_start_);
    objects_.erase(gap, gap + static_cast<std::ptrdiff_t>(std::exchange(gap_size_, 0)));
  }
  return objects_;
}

void qvObjectList::MoveGap(std::size_t start) {
  qvRef<qvPDFObject>* const first = objects_.data();
  if (gap_size_ > 0 && start < gap_start_) {
    // The start counts places as if there were no gap, and what lies between the old and the new
    // place shifts by the gap's size.
    std::move_backward(first + start, first + gap_start_, first + gap_start_ + gap_size_);
  } else if (gap_size_ > 0) {
    std::move(first + gap_start_ + gap_size_, first + start + gap_size_, first + gap_start_);
  }
  gap_start_ = start;
}

// Looks on both sides of the gap, further and further away.
bool qvObjectList::MoveGapBelow(const qvPDFObject& object) {
  constexpr std::size_t stride = 32;
  const qvRef<qvPDFObject>* const first = objects_.data();
  // A caller may have shortened the list through All, which leaves the start of the closed gap
  // beyond the end.
  std::size_t low = std::min(gap_start_, objects_.size());
  std::size_t high = low + gap_size_;
  const auto look = [&](std::size_t from, std::size_t to, std::size_t skipped) {
    const auto place =
        static_cast<std::size_t>(std::find(first + from, first + to, &object) - first);
    // Above the gap its size is taken off: with a gap of 4 at 10, an object in slot 20 gives start
    // 16, and then lies just after the gap, still in slot 20.
    if (place != to) MoveGap(place - skipped);
    return place != to;
  };
  while (low > 0 || high < objects_.size()) {
    const std::size_t lower = low - std::min(low, stride);
    const std::size_t higher = std::min(high + stride, objects_.size());
    if (look(high, higher, gap_size_) || look(lower, low, 0)) return true;
    low = lower;
    high = higher;
  }
  return false;
}

void qvObjectList::Insert(qvRef<qvPDFObject> object, const qvPDFObject* above) {
  if (!above || !MoveGapBelow(*above)) return objects_.push_back(std::move(object));
  if (gap_size_ == 0) {
    // Room grows with the list, so few inserts have to shift its upper part: 80 objects get 11
    // slots.
    gap_size_ = objects_.size() / 8 + 1;
    objects_.insert(objects_.begin() + static_cast<std::ptrdiff_t>(gap_start_), gap_size_, nullptr);
  }
  objects_[gap_start_++] = std::move(object);
  --gap_size_;
}

qvRef<qvPDFObject> qvObjectList::Remove(const qvPDFObject& object) {
  if (!MoveGapBelow(object)) return nullptr;
  // The slot that is emptied joins the gap at its upper end.
  return std::exchange(objects_[gap_start_ + gap_size_++], nullptr);
}

qvPDFObject* qvObjectList::FindAbove(const qvPDFObject& object) {
  if (!MoveGapBelow(object)) return nullptr;
  const std::size_t next = gap_start_ + gap_size_ + 1;
  return next < objects_.size() ? objects_[next].get() : nullptr;
}
