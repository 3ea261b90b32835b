// What one sees from below at each place across a page: the lowest text so far.
#pragma once

#include <cstdint>
#include <iterator>
#include <map>

class qvSkyline {
 public:
  // Hands on the number of each text that is seen between the two.
  template <class Visit>
  void ForEach(std::int32_t left, std::int32_t right, Visit visit) const {
    auto at = spans_.upper_bound(left);
    if (at != spans_.begin() && std::prev(at)->second.right >= left) --at;
    for (; at != spans_.end() && at->first <= right; ++at)
      visit(at->second.number);
  }

  void Cover(std::int32_t left, std::int32_t right, std::size_t number) {
    if (right < left) return;
    CutAt(left);
    CutAt(right + 1);
    spans_.erase(spans_.lower_bound(left), spans_.upper_bound(right));
    spans_[left] = {right, number};
  }

 private:
  struct Span {
    std::int32_t right;
    std::size_t number;
  };
  void CutAt(std::int32_t x) {
    const auto next = spans_.lower_bound(x);
    if (next == spans_.begin()) return;
    Span& span = std::prev(next)->second;
    if (span.right < x) return;
    spans_.emplace_hint(next, x, span);
    span.right = x - 1;
  }
  std::map<std::int32_t, Span> spans_;  // by their left
};
