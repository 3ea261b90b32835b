/*
 * Sorts the elements of a band into columns by their left and right edges, and lets the band grow
 * with them. An element that no column takes comes apart, and its parts try again; what has no
 * parts floats. Merge takes over the section below, either by placing each element anew or by
 * adding to the single column. Finish belongs at the end, as it closes the gaps in which new
 * columns could still be made.
 */
#include "export/flow/layout/section_layout.h"

#include <algorithm>

#include "platform/base.h"

namespace {

constexpr std::int32_t kShareInSection = 30;  // percent of the height

void ReachOver(ColumnLayout& upper, const ColumnLayout& lower) {
  upper.Widen(upper.GetLeft(), lower.GetLeft());
}

std::vector<std::unique_ptr<AdvElement>> TakePartsOf(const qvLayoutElement& element) {
  if (!element.GetComposite()) return {};
  return element.GetComposite()->TakeParts();
}

}  // namespace

// A rectangle that covers the whole band is accepted outright, however small the band's share of
// it. One that sticks out needs 30 percent of its height inside: with a height of 80, the overlap
// must be at least MulDiv(81, 30, 100) = 24. One that lies within the band needs no share.
bool SectionLayout::AcceptsRect(const qvRect& rect) const {
  if (rect.top <= rect_.top && rect.bottom >= rect_.bottom) return true;
  const std::int32_t needed = MulDiv(rect.Height() + 1, kShareInSection, 100);
  if (rect.bottom > rect_.bottom)
    return rect.top < rect_.bottom && rect_.bottom - rect.top >= needed;
  return rect.bottom >= rect_.top && (rect.top >= rect_.top || rect.bottom - rect_.top >= needed);
}

void SectionLayout::AddElement(qvLayoutElement element) {
  if (PlaceInColumn(element)) return;
  std::vector<std::unique_ptr<AdvElement>> parts = TakePartsOf(element);
  if (parts.empty()) return AddFloatingElement(std::move(element));
  // Each part goes through AddElement again, so nested composites come apart level by level until
  // a column takes a piece or it has no parts.
  for (std::unique_ptr<AdvElement>& part : parts)
    AddElement(qvLayoutElement(std::move(part)));
}

bool SectionLayout::PlaceInColumn(qvLayoutElement& element) {
  const qvRect rect = element.GetRect();
  const auto found = std::ranges::find_if(
      columns_, [&rect](const ColumnLayout& column) { return column.AcceptsRect(rect); });
  ColumnLayout* const column = found != columns_.end() ? &*found : MakeColumn(rect);
  if (!column || !column->AddElement(element, rect_.top)) return false;
  // The column was given the old top. The section grows only once the element is in, and then
  // tells the columns its new top.
  ExtendToRect(rect);
  return true;
}

ColumnLayout* SectionLayout::MakeColumn(const qvRect& rect) {
  const auto is_cut = [&rect](const ColumnLayout& column) {
    const auto is_inside = [&](std::int32_t x) {
      return x > column.GetLeft() && x < column.GetRight();
    };
    return is_inside(rect.left) || is_inside(rect.right);
  };
  // Edges that only touch don't count: beside a column from 100 to 200, a rectangle from 200 to
  // 300 gets a column of its own, while one from 150 to 250 gets null.
  if (std::ranges::any_of(columns_, is_cut)) return nullptr;
  const auto place = std::ranges::find_if(
      columns_, [&rect](const ColumnLayout& column) { return column.GetLeft() > rect.left; });
  // Goes before the first column that starts further right, which keeps them in order. The pointer
  // holds only until columns_ changes again.
  return &*columns_.emplace(place, rect.left, rect.right);
}

void SectionLayout::ExtendToRect(const qvRect& rect) {
  if (rect.bottom > rect_.bottom) rect_.bottom = rect.bottom + 1;
  if (rect.top >= rect_.top) return;
  rect_.top = rect.top - 1;
  for (ColumnLayout& column : columns_)
    column.SetSectionTop(rect_.top);
}

void SectionLayout::AppendElement(qvLayoutElement element) {
  // There must be a column already, as back() is undefined on an empty list.
  ColumnLayout& column = columns_.back();
  const qvRect rect = element.GetRect();
  const std::int32_t above =
      column.GetEntries().empty() ? rect_.top : column.GetEntries().back().rect.bottom;
  column.AppendElement(std::move(element), rect.top - above);
  rect_.bottom = std::max(rect_.bottom, rect.bottom);
}

void SectionLayout::Offset(std::int32_t dx, std::int32_t dy) {
  rect_ = rect_.Offset(dx, dy);
  for (ColumnLayout& column : columns_)
    column.Move(dx, dy);
  for (qvLayoutElement& element : floating_)
    element.Move(dx, dy);
}

// Only single columns go together. Where the first ones are compared, the upper reaches over to
// the lower all the same.
bool SectionLayout::MatchColumns(const SectionLayout& lower) {
  if (columns_.empty() || lower.columns_.empty()) return true;
  if (columns_.size() == 1 && lower.columns_.size() == 1) return true;
  ReachOver(columns_[0], lower.columns_[0]);
  if (lower.columns_.size() > 1) {
    ReachOver(columns_[0], lower.columns_[1]);
  } else {
    // Here the lower section has one column and the two counts aren't both one, so a second column
    // exists in this one.
    ReachOver(columns_[1], lower.columns_[0]);
  }
  return false;
}

bool SectionLayout::Merge(SectionLayout& lower) {
  if (!MatchColumns(lower)) return false;
  // Decided once, before AddElement changes rect_. If it is false and the loop runs at all, both
  // sections have exactly one column, which AppendColumn relies on.
  const bool places_anew = columns_.empty() || AcceptsRect(lower.rect_);
  for (ColumnLayout& column : lower.columns_) {
    if (!places_anew) AppendColumn(column);
    for (ColumnLayout::Entry& entry : column.TakeEntries())
      AddElement(std::move(entry.element));
  }
  // AppendColumn doesn't extend the section, so the bottom is brought up to date here.
  rect_.bottom = std::max(rect_.bottom, lower.rect_.bottom);
  for (qvLayoutElement& element : std::exchange(lower.floating_, {}))
    AddFloatingElement(std::move(element));
  return true;
}

// To the only column.
void SectionLayout::AppendColumn(ColumnLayout& lower) {
  ReachOver(columns_.front(), lower);
  for (ColumnLayout::Entry& entry : lower.TakeEntries()) {
    if (columns_.front().AddElement(entry.element, rect_.top)) continue;
    // Unlike in AddElement, the parts don't try a column again but float at once.
    std::vector<std::unique_ptr<AdvElement>> parts = TakePartsOf(entry.element);
    if (parts.empty()) AddFloatingElement(std::move(entry.element));
    for (std::unique_ptr<AdvElement>& part : parts)
      AddFloatingElement(qvLayoutElement(std::move(part)));
  }
}

void SectionLayout::Finish() {
  if (columns_.size() == 1) {
    columns_.front().Widen(rect_.left, rect_.right);
    return;
  }
  // Each column starts where the one before it ends: in a section from 0, columns 100 to 200 and
  // 250 to 400 become 0 to 200 and 200 to 400.
  std::int32_t previous_right = rect_.left;
  for (ColumnLayout& column : columns_) {
    column.SetSectionTop(rect_.top);
    column.Widen(previous_right, column.GetRight());
    previous_right = column.GetRight();
  }
}
