/*
 * Collects single-line texts into lines keyed by baseline and answers whether a text was added,
 * belongs elsewhere or is refused. A text joins the nearest line that matches its baseline, or
 * starts a new line just above or below the group. The tallest line so far sets how far the search
 * for a baseline goes. Rendering and splitting into parts follow the order of the map, from top to
 * bottom.
 */
#include "export/flow/layout/line_layout_group.h"

#include <algorithm>

#include "core/values/layout_math.h"
#include "platform/base.h"

namespace {

// Percent of the height of a line, and the last of that of the text.
constexpr std::int32_t kBaselineTolerance = 40;
constexpr std::int32_t kOverlapWithLineAbove = 10;
constexpr std::int32_t kGapToNewLine = 50;

}  // namespace

// An empty group takes the first text whatever the growth, and its rectangle becomes the bounds.
// Later only a new line moves the top or bottom, while each text that gets as far as its line can
// widen the sides. The key of a line stays the baseline of its first text.
LineLayoutGroup::Answer LineLayoutGroup::AddObject(const qvRef<qvPDFObject>& text,
                                                   const qvRect& rect, std::int32_t baseline,
                                                   Growth growth) {
  auto line = FindLine(baseline);
  if (line == lines_.end()) {
    if (lines_.empty()) {
      bounds_ = rect;
    } else if (growth == Growth::JoinOnly || !GrowByLine(rect)) {
      return Answer::Elsewhere;
    }
    line = lines_.try_emplace(baseline, rect.top).first;
  } else if (overlap_ == qvLineOverlap::Refused && ReachesIntoLineAbove(line, rect)) {
    return Answer::Refused;
  }
  bounds_.left = std::min(bounds_.left, rect.left);
  bounds_.right = std::max(bounds_.right, rect.right);
  if (!line->second.AddObject(text)) return Answer::Refused;
  tallest_ = std::max(tallest_, line->second.GetHeight());
  return Answer::Added;
}

// The nearest of those that match; of two as near, the upper one.
LineLayoutGroup::Lines::iterator LineLayoutGroup::FindLine(std::int32_t baseline) {
  // Half the tallest height covers the tolerance of 40 percent for each line, so the range misses
  // no match. With a tallest line of 240 it reaches 120 either way, and such a line matches within
  // 96.
  const std::int32_t reach = tallest_ / 2;
  auto nearest = lines_.end();
  for (auto line = lines_.lower_bound(baseline - reach);
       line != lines_.end() && line->first <= baseline + reach; ++line) {
    const std::int32_t height = line->second.GetHeight();
    if (qvCompareWithTolerance(line->first, baseline, height, kBaselineTolerance) != 0) continue;
    if (nearest == lines_.end() ||
        std::abs(line->first - baseline) < std::abs(nearest->first - baseline))
      nearest = line;
  }
  return nearest;
}

bool LineLayoutGroup::ReachesIntoLineAbove(Lines::const_iterator line, const qvRect& rect) const {
  if (line == lines_.begin()) return false;
  const LineLayout& above = std::prev(line)->second;
  const qvRect band{rect.left, above.GetTop(), rect.right, above.GetTop() + above.GetHeight()};
  return band.Intersected(rect).Height() >
         MulDiv(line->second.GetHeight(), kOverlapWithLineAbove, 100);
}

// The text must lie wholly outside the bounds, with a gap of at most half its height: 120 for a
// text 240 high. One that lies between the lines without matching any is turned away.
bool LineLayoutGroup::GrowByLine(const qvRect& rect) {
  const auto is_near = [&rect](std::int32_t edge, std::int32_t own) {
    return qvCompareWithTolerance(edge, own, rect.Height() + 1, kGapToNewLine) == 0;
  };
  if (rect.top > bounds_.bottom && is_near(rect.top, bounds_.bottom)) {
    bounds_.bottom = rect.bottom;
    return true;
  }
  if (rect.bottom < bounds_.top && is_near(rect.bottom, bounds_.top)) {
    bounds_.top = rect.top;
    return true;
  }
  return false;
}

void LineLayoutGroup::Render(qvLayoutRenderer& renderer) const {
  for (const auto& [baseline, line] : lines_)
    line.Render(renderer);
}

// The keys keep the old baselines; all lines shift alike, so their order still holds.
void LineLayoutGroup::Move(std::int32_t dx, std::int32_t dy) {
  bounds_ = bounds_.Offset(dx, dy);
  for (auto& [baseline, line] : lines_)
    line.Move(dx, dy);
}

void LineLayoutGroup::SetOrigin(std::int32_t x) {
  for (auto& [baseline, line] : lines_)
    line.SetOrigin(x);
}

std::vector<std::unique_ptr<AdvElement>> LineLayoutGroup::TakeParts() {
  std::vector<std::unique_ptr<AdvElement>> parts;
  // Empties the group, and the pieces go along with their lines. The parts come out from the top
  // line to the bottom one.
  for (auto& [baseline, line] : std::exchange(lines_, {}))
    parts.push_back(std::make_unique<LineLayout>(std::move(line)));
  return parts;
}
