// A column of a section: elements below each other, each with its distance from the one above.
// It widens to what it takes.
#pragma once

#include "export/flow/layout/layout_element.h"

class ColumnLayout {
 public:
  struct Entry {
    qvLayoutElement element;
    qvRect rect;
    std::int32_t space_before = 0;
  };

  ColumnLayout(std::int32_t left, std::int32_t right) : left_(left), right_(right) {}

  std::int32_t GetLeft() const { return left_; }
  std::int32_t GetRight() const { return right_; }
  const std::vector<Entry>& GetEntries() const { return entries_; }

  // Whether at least half of the rectangle's width lies in it.
  bool AcceptsRect(const qvRect& rect) const;
  // At its height among the others. False when it lies over one of them; it isn't taken then.
  bool AddElement(qvLayoutElement& element, std::int32_t section_top);
  // Behind the others, where it lies.
  void AppendElement(qvLayoutElement element, std::int32_t space_before);
  std::vector<Entry> TakeEntries() { return std::exchange(entries_, {}); }

  void Widen(std::int32_t left, std::int32_t right);
  void SetSectionTop(std::int32_t top);
  void Move(std::int32_t dx, std::int32_t dy);

 private:
  std::optional<std::size_t> FindPlace(const qvRect& rect) const;

  std::vector<Entry> entries_;
  std::int32_t left_;
  std::int32_t right_;
};
