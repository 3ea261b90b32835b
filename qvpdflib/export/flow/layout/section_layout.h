// A band of the page: columns side by side, from left to right, and the floating elements that no
// column takes. Nothing that is given to a section is lost.
#pragma once

#include "export/flow/layout/column_layout.h"

class SectionLayout {
 public:
  explicit SectionLayout(const qvRect& rect) : rect_(rect) {}

  const qvRect& GetRect() const { return rect_; }
  const std::vector<ColumnLayout>& GetColumns() const { return columns_; }
  const std::vector<qvLayoutElement>& GetFloatingElements() const { return floating_; }

  // Whether enough of the rectangle's height lies in it.
  bool AcceptsRect(const qvRect& rect) const;
  // Into a column where one takes it; else its parts go that way, or it floats.
  void AddElement(qvLayoutElement element);
  void AddFloatingElement(qvLayoutElement element) { floating_.push_back(std::move(element)); }
  // Behind the others.
  void AddColumn(std::int32_t left, std::int32_t right) { columns_.emplace_back(left, right); }
  // To the last column, which it lies in already.
  void AppendElement(qvLayoutElement element);
  void Offset(std::int32_t dx, std::int32_t dy);
  // Takes all that the section below holds. False when their columns don't go together.
  bool Merge(SectionLayout& lower);
  // The columns then fill it from its left edge, without gaps.
  void Finish();

 private:
  bool PlaceInColumn(qvLayoutElement& element);
  ColumnLayout* MakeColumn(const qvRect& rect);
  void ExtendToRect(const qvRect& rect);
  bool MatchColumns(const SectionLayout& lower);
  void AppendColumn(ColumnLayout& lower);

  qvRect rect_;
  std::vector<ColumnLayout> columns_;
  std::vector<qvLayoutElement> floating_;
};
