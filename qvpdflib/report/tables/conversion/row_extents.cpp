/*
 * Starts from each phrase's box and, for a single line, takes about a quarter off its bottom.
 * Single lines are then taken by baseline from the top of the page down. Those on one baseline
 * share the overlap of their stretches, begun below the lines that the skyline shows above them.
 */
#include "report/tables/conversion/row_extents.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "report/tables/conversion/skyline.h"

namespace {

bool AreOnOneBaseline(const qvPhrase& a, const qvPhrase& b) {
  constexpr float reach = 0.2f;
  return static_cast<float>(std::abs(a.largest->baseline - b.largest->baseline)) <=
         reach * std::min(a.largest->em, b.largest->em);
}

}  // namespace

std::vector<qvRowExtent> qvFindRowExtents(std::span<const qvPhrase> phrases) {
  std::vector<qvRowExtent> extents;
  std::vector<std::size_t> lines;
  for (const qvPhrase& phrase : phrases) {
    // What hangs below a baseline may reach into the next row.
    const std::int32_t below = phrase.IsSingleLine() ? (phrase.box.Height() + 1) / 4 : 0;
    if (phrase.IsSingleLine()) lines.push_back(extents.size());
    extents.push_back({phrase.box.top, phrase.box.bottom - below});
  }
  std::ranges::stable_sort(lines, {},
                           [&](std::size_t number) { return phrases[number].largest->baseline; });
  qvSkyline above;
  for (auto first = lines.begin(); first != lines.end();) {
    // Measured from the first line of the group, so small steps cannot add up: with an em of 100,
    // baselines 0 and 15 go together, but 30 starts anew.
    const auto end = std::find_if(first + 1, lines.end(), [&](std::size_t number) {
      return !AreOnOneBaseline(phrases[*first], phrases[number]);
    });
    qvRowExtent common = extents[*first];
    for (const std::size_t number : std::span(first, end)) {
      const qvRect& box = phrases[number].box;
      common.top = std::max(common.top, extents[number].top);
      common.bottom = std::min(common.bottom, extents[number].bottom);
      above.ForEach(box.left, box.right, [&](std::size_t other) {
        common.top = std::max(common.top, extents[other].bottom + 1);
      });
    }
    // Lines above may reach past the common bottom: 130 to 120 becomes 120 to 120.
    common.top = std::min(common.top, common.bottom);
    // Covered once the whole group is done, or its lines would push each other down.
    for (; first != end; ++first) {
      extents[*first] = common;
      above.Cover(phrases[*first].box.left, phrases[*first].box.right, *first);
    }
  }
  return extents;
}
