/*
 * Keeps the elements of one column sorted from top to bottom, with cached rectangles and the space
 * above each. An element is either sorted in by its height on the page, which can fail and may
 * widen the column, or appended with a given space. Composites are told the left edge whenever it
 * is widened, since they measure from it.
 */
#include "export/flow/layout/column_layout.h"

#include <algorithm>

#include "platform/base.h"

namespace {

constexpr std::int32_t kShareInColumn = 50;   // percent of the width
constexpr std::int32_t kShareKeptClear = 80;  // percent of the smaller height

// With a smaller height of 100, counting both edges, an overlap of 19 is already substantial: 19 +
// 1 reaches 100 - 80.
bool OverlapSubstantially(const qvRect& a, const qvRect& b) {
  const std::int32_t overlap = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
  const std::int32_t smaller = std::min(a.Height(), b.Height()) + 1;
  return overlap > 0 && overlap + 1 >= smaller - kShareKeptClear * smaller / 100;
}

}  // namespace

bool ColumnLayout::AcceptsRect(const qvRect& rect) const {
  if (rect.right <= left_ || rect.left >= right_) return false;
  if (rect.left >= left_ && rect.right <= right_) return true;
  // A column from 0 to 1000 takes a rectangle from 400 to 1400: 600 of its 1001 lie inside.
  const std::int32_t overlap = rect.right > right_ ? right_ - rect.left : rect.right - left_;
  return overlap >= MulDiv(rect.Width() + 1, kShareInColumn, 100);
}

// Searches from the bottom up. Touching or slightly overlapping the entry above is fine as long as
// the rectangle doesn't start higher than it; a substantial overlap gives no place.
std::optional<std::size_t> ColumnLayout::FindPlace(const qvRect& rect) const {
  std::size_t place = entries_.size();
  for (; place > 0; --place) {
    const qvRect& above = entries_[place - 1].rect;
    if (rect.top + 1 >= above.bottom) break;
    if (OverlapSubstantially(rect, above)) return std::nullopt;
    if (rect.top >= above.top) break;
  }
  return place;
}

// The element is moved from only on success, so after false the caller still has it.
bool ColumnLayout::AddElement(qvLayoutElement& element, std::int32_t section_top) {
  const qvRect rect = element.GetRect();
  const std::optional<std::size_t> place = FindPlace(rect);
  if (!place) return false;
  const std::int32_t space =
      *place == 0 ? rect.top - section_top : rect.top - entries_[*place - 1].rect.bottom + 1;
  // The entry that will follow now measures from the new one. This comes before the insertion,
  // which shifts the indices.
  if (*place < entries_.size())
    entries_[*place].space_before = std::max(entries_[*place].rect.top - rect.bottom + 1, 0);
  // Widening comes first, so that the new composite gets the final left edge; it isn't among the
  // entries that Widen tells.
  Widen(rect.left, rect.right);
  if (element.GetComposite()) element.GetComposite()->SetOrigin(left_);
  entries_.insert(entries_.begin() + static_cast<std::ptrdiff_t>(*place),
                  {std::move(element), rect, std::max(space, 0)});
  return true;
}

void ColumnLayout::AppendElement(qvLayoutElement element, std::int32_t space_before) {
  const qvRect rect = element.GetRect();
  if (element.GetComposite()) element.GetComposite()->SetOrigin(left_);
  entries_.push_back({std::move(element), rect, space_before});
}

void ColumnLayout::Widen(std::int32_t left, std::int32_t right) {
  right_ = std::max(right_, right);
  if (left >= left_) return;
  left_ = left;
  for (Entry& entry : entries_) {
    if (entry.element.GetComposite()) entry.element.GetComposite()->SetOrigin(left_);
  }
}

void ColumnLayout::SetSectionTop(std::int32_t top) {
  if (!entries_.empty()) entries_.front().space_before = entries_.front().rect.top - top;
}

void ColumnLayout::Move(std::int32_t dx, std::int32_t dy) {
  left_ += dx;
  right_ += dx;
  for (Entry& entry : entries_) {
    entry.element.Move(dx, dy);
    entry.rect = entry.rect.Offset(dx, dy);
  }
}
