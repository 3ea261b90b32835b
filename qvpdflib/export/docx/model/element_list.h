// The elements of one kind on a page, in their order, with an index by place: nearly every rule of
// the layout asks what lies somewhere, and a map has 100,000 things. It owns none of them.
#pragma once

#include <cstdint>
#include <vector>

#include "export/docx/model/element_order.h"
#include "export/docx/model/element_writer.h"

// Numbers by the cells that their boxes meet. Large boxes stand in coarser grids.
class zwDocxBoxGrid {
 public:
  void SetArea(int width, int height);
  bool IsEmpty() const { return cells_.empty(); }
  void Clear() { cells_.clear(); }
  void Add(std::uint32_t number, const DocxBox& box);
  // For a box that was added and has grown.
  void Grow(std::uint32_t number, const DocxBox& from, const DocxBox& to);

  // Visits the numbers of all boxes that may meet this one, some of them twice, until the visitor
  // answers true.
  template <class Visit>
  bool Search(const DocxBox& box, Visit visit) const {
    for (int level = 0; level < levels; ++level) {
      const Range range = GetRange(box, level);
      for (int y = range.top; y <= range.bottom; ++y) {
        for (int x = range.left; x <= range.right; ++x) {
          for (const std::uint32_t number : cells_[GetCell(level, x, y)]) {
            if (visit(number)) return true;
          }
        }
      }
    }
    return false;
  }

 private:
  using Range = DocxBox;
  static constexpr int levels = 3;
  static constexpr int sides[levels] = {128, 16, 2};
  static constexpr int starts[levels + 1] = {0, 128 * 128, 128 * 128 + 16 * 16,
                                             128 * 128 + 16 * 16 + 2 * 2};
  static int GetCell(int level, int x, int y) { return starts[level] + y * sides[level] + x; }
  Range GetRange(const DocxBox& box, int level) const;
  int GetLevel(const DocxBox& box) const;

  int width_ = 1;
  int height_ = 1;
  std::vector<std::vector<std::uint32_t>> cells_;
};

template <class Writer>
class zwDocxElementList {
 public:
  void SetPageSize(int width, int height) { grid_.SetArea(width, height); }

  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }
  bool empty() const { return items_.empty(); }
  std::size_t size() const { return items_.size(); }
  Writer* operator[](std::size_t index) const { return items_[index]; }
  Writer* front() const { return items_.front(); }
  Writer* back() const { return items_.back(); }

  void Add(Writer* writer) { items_.push_back(writer); }
  // For any other change of the array; the index is made anew when it is next needed.
  std::vector<Writer*>& Edit() {
    Refresh();
    return items_;
  }
  template <class Before>
  void Sort(Before before) {
    zwDocxSort(Edit(), before);
  }
  void KeepFirst(std::size_t count) {
    if (count < items_.size()) Edit().resize(count);
  }
  void RemoveDetached() { zwDocxRemoveDetachedWriters(Edit()); }
  // After boxes have moved or grown. Those that shrink are still found.
  void Refresh() {
    grid_.Clear();
    indexed_.clear();
  }
  // The same for one of them.
  void Refresh(std::size_t index) {
    if (index >= indexed_.size()) return;
    const DocxBox grown = indexed_[index].United(items_[index]->bounds);
    grid_.Grow(static_cast<std::uint32_t>(index), std::exchange(indexed_[index], grown), grown);
  }

  // The queries look at the elements that meet the box, edges included, and pass the test.
  template <class Test>
  bool Any(const DocxBox& box, Test test) const {
    return Search(box, [&](std::size_t i) { return Passes(i, box, test); });
  }
  template <class Test>
  Writer* FindFirst(const DocxBox& box, Test test) const {
    std::size_t first = items_.size();
    Search(box, [&](std::size_t i) {
      if (i < first && Passes(i, box, test)) first = i;
      return false;
    });
    return first < items_.size() ? items_[first] : nullptr;
  }
  // In the order of the array; with a limit, any of them.
  template <class Test>
  std::vector<Writer*> Collect(const DocxBox& box, Test test, std::size_t most = 0) const {
    std::vector<std::size_t> found;
    Search(box, [&](std::size_t i) {
      if (Passes(i, box, test) && (most == 0 || std::ranges::count(found, i) == 0))
        found.push_back(i);
      return most != 0 && found.size() == most;
    });
    std::ranges::sort(found);
    found.erase(std::unique(found.begin(), found.end()), found.end());
    std::vector<Writer*> writers;
    for (const std::size_t i : found)
      writers.push_back(items_[i]);
    return writers;
  }
  bool Any(const DocxBox& box) const {
    return Any(box, [](const Writer&) { return true; });
  }
  std::vector<Writer*> Collect(const DocxBox& box) const {
    return Collect(box, [](const Writer&) { return true; });
  }

 private:
  template <class Test>
  bool Passes(std::size_t index, const DocxBox& box, Test& test) const {
    return items_[index]->bounds.Meets(box) && test(*items_[index]);
  }
  template <class Visit>
  bool Search(const DocxBox& box, Visit visit) const {
    if (box.IsEmpty()) return false;  // nothing meets it, but it would seem to span the page
    constexpr std::size_t few = 400;
    if (items_.size() <= few) {
      for (std::size_t i = 0; i < items_.size(); ++i) {
        if (visit(i)) return true;
      }
      return false;
    }
    for (std::size_t i = indexed_.size(); i < items_.size(); ++i) {
      indexed_.push_back(items_[i]->bounds);
      grid_.Add(static_cast<std::uint32_t>(i), indexed_.back());
    }
    return grid_.Search(box, visit);
  }

  std::vector<Writer*> items_;
  mutable zwDocxBoxGrid grid_;
  mutable std::vector<DocxBox> indexed_;  // as the grid knows them
};
