// The orders in which elements are sorted. Places that differ by little count as equal, which gives
// no strict order; the sort here stays within its array whatever the comparison answers.
#pragma once

#include <algorithm>
#include <vector>

#include "export/docx/model/element_writer.h"

// A stable merge sort.
template <class T, class Before>
void zwDocxSort(std::vector<T>& items, Before before) {
  std::vector<T> merged(items.size());
  for (std::size_t width = 1; width < items.size(); width *= 2) {
    for (std::size_t start = 0; start < items.size(); start += 2 * width) {
      const std::size_t middle = std::min(start + width, items.size());
      const std::size_t end = std::min(middle + width, items.size());
      for (std::size_t a = start, b = middle, to = start; to < end; ++to) {
        const bool takes_second = a == middle || (b < end && before(items[b], items[a]));
        merged[to] = items[takes_second ? b++ : a++];
      }
    }
    items.swap(merged);
  }
}

// From the top, then from the left.
struct zwDocxRowOrder {
  int tolerance = 20;
  bool operator()(const zwDocxElementWriter* a, const zwDocxElementWriter* b) const {
    const DocxBox &first = a->bounds, &second = b->bounds;
    if (!zwDocxIsNear(first.top, second.top, tolerance)) return first.top < second.top;
    if (!zwDocxIsNear(first.left, second.left, tolerance)) return first.left < second.left;
    return a->drawOrder < b->drawOrder;
  }
};

// From the left, then from the top.
struct zwDocxColumnOrder {
  int tolerance = 20;
  bool operator()(const zwDocxElementWriter* a, const zwDocxElementWriter* b) const {
    const DocxBox &first = a->bounds, &second = b->bounds;
    if (!zwDocxIsNear(first.left, second.left, tolerance)) return first.left < second.left;
    if (!zwDocxIsNear(first.top, second.top, tolerance)) return first.top < second.top;
    return a->drawOrder < b->drawOrder;
  }
};

// Runs: by their baselines, then from the left.
struct zwDocxLineOrder {
  int tolerance = 40;
  template <class Run>
  bool operator()(const Run* a, const Run* b) const {
    if (!zwDocxIsNear(a->baseline, b->baseline, tolerance)) return a->baseline < b->baseline;
    if (a->bounds.left != b->bounds.left) return a->bounds.left < b->bounds.left;
    return a->drawOrder < b->drawOrder;
  }
};

struct zwDocxDrawOrder {
  bool operator()(const zwDocxElementWriter* a, const zwDocxElementWriter* b) const {
    return a->drawOrder < b->drawOrder;
  }
};
