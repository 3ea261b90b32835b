// Things on a page in the order in which they are read. "On about the same line" is no order that a
// sort could use, so lines are found first: each takes in what has its middle within its first one.
#pragma once

#include <algorithm>

// For columns, give boxes whose axes are exchanged. Who wants the lines too gets each as a range.
template <class Iterator, class GetBox, class TakeLine = decltype([](Iterator, Iterator) {})>
void qvSortInRows(Iterator line, Iterator end, GetBox box, TakeLine take_line = {}) {
  const auto across = [&](const auto& thing) { return box(thing).top + box(thing).bottom; };
  const auto along = [&](const auto& thing) { return box(thing).left + box(thing).right; };
  std::ranges::stable_sort(line, end, {}, across);
  while (line != end) {
    const Iterator next = std::find_if(line + 1, end, [&](const auto& thing) {
      return across(thing) > 2 * box(*line).bottom || across(*line) < 2 * box(thing).top;
    });
    std::ranges::stable_sort(line, next, {}, along);
    take_line(line, next);
    line = next;
  }
}
