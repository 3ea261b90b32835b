// The search for the band that holds a table: a line probes the page from left to right for texts
// that share an edge or their middle.
#include <algorithm>
#include <map>

#include "report/tables/conversion/table_conversion.h"

namespace {

// The first two whose coordinates are near, and all later ones that agree with them.
std::vector<qvRect> GroupBoxes(const std::vector<qvRect>& boxes,
                               std::int32_t (*coordinate)(const qvRect&)) {
  // Once a group has begun, its second box is the measure for all later ones, so the group can't
  // drift. With 400 there, 395 to 405 are taken.
  constexpr std::int32_t agreeing = 5;
  std::map<std::int32_t, qvRect> seen;
  std::vector<qvRect> group;
  for (const qvRect& box : boxes) {
    const std::int32_t own = coordinate(box);
    if (!group.empty()) {
      if (std::abs(own - coordinate(group[1])) <= agreeing) group.push_back(box);
      continue;
    }
    // A quarter of the width is allowed for the first pair: a box 99 wide at 400 looks from 375 to
    // 425. The lowest coordinate in that range is taken, not the nearest.
    const std::int32_t reach = (box.Width() + 1) / 4;
    const auto near = seen.lower_bound(own - reach);
    if (near != seen.end() && near->first <= own + reach) group = {near->second, box};
    seen.emplace(own, box);
  }
  return group;
}

}  // namespace

qvRef<qvTable> qvReportTableConversion::Convert(qvReportDoc& document) {
  // The band has to be known first, since AcceptsText and CheckRowBoundary depend on it.
  has_band_ = FindBand();
  return qvTableConversion::Convert(document);
}

// Each sweep asks for one text less.
bool qvReportTableConversion::FindBand() {
  std::vector<qvRect> all;
  for (const qvPhrase& phrase : phrases_)
    all.push_back(phrase.box);
  // From top to bottom, so the first and last box of a group are also the ends of its band.
  std::ranges::stable_sort(all, {}, &qvRect::top);
  constexpr std::int32_t stride = 100;
  constexpr int needed = 2;
  // Not reset between sweeps, so the two hits may come from different ones.
  int found = 0;
  for (; least_ > 0; --least_) {
    for (std::int32_t x = area_.left; x <= area_.right;) {
      std::vector<qvRect> crossed;
      std::ranges::copy_if(all, std::back_inserter(crossed),
                           [&](const qvRect& box) { return box.left <= x && x <= box.right; });
      if (Probe(crossed) && ++found == needed) return true;
      x += stride;
      // Behind a line that crossed enough texts, the next goes to the farthest right edge among
      // them, but at least one stride on, so the sweep ends.
      if (AreEnough(crossed.size()))
        x = std::max(x, std::ranges::max(crossed, {}, &qvRect::right).right);
    }
  }
  return false;
}

bool qvReportTableConversion::Probe(const std::vector<qvRect>& boxes) {
  const auto left = GroupBoxes(boxes, [](const qvRect& box) { return box.left; });
  const auto right = GroupBoxes(boxes, [](const qvRect& box) { return box.right; });
  const auto center = GroupBoxes(boxes, [](const qvRect& b) { return (b.left + b.right) / 2; });
  // An edge has to gather more boxes than both others; otherwise the middles are used.
  const auto& group = left.size() > std::max(right.size(), center.size())   ? left
                      : right.size() > std::max(left.size(), center.size()) ? right
                                                                            : center;
  if (group.empty() || !AreEnough(group.size())) return false;
  expected_ = group.size();
  constexpr std::int64_t least_lines = 10;
  const qvRect &first = group.front(), &last = group.back();
  // With a first box 200 high, the group has to span at least 2000.
  if (last.bottom - first.top < least_lines * first.Height()) return false;
  band_top_ = std::max(band_top_, first.top);
  band_bottom_ = band_bottom_ == 0 || band_bottom_ >= band_top_
                     ? last.bottom
                     : std::min(band_bottom_, last.bottom);
  return true;
}

bool qvReportTableConversion::AcceptsText(const qvPhrase& phrase) const {
  // Without a band every phrase is accepted; with one, touching its edge is enough.
  return !has_band_ || (phrase.box.top <= band_bottom_ && phrase.box.bottom >= band_top_);
}

void qvReportTableConversion::CheckRowBoundary(Sweep& rows) const {
  constexpr std::int32_t height_below_band = 200;
  if (!has_band_ || rows.position <= band_bottom_) return qvTableConversion::CheckRowBoundary(rows);
  // Below the band the usual test is left out, and a row ends as soon as it is 200 high.
  if (rows.Size() >= height_below_band) rows.Add();
}
