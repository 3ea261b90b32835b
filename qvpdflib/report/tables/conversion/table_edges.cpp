/*
 * Turns rough places for the borders of columns or rows into final ones. For each edge it finds
 * the room between the texts on both sides, assigns the rules to the edges whose room they lie in
 * or near, and then moves each edge onto its longest rule or, without one, to a place chosen from
 * the texts and crossing rules. Narrowing works on that result, since it needs the final places
 * and must know which edges are held by rules.
 */
#include "report/tables/conversion/table_edges.h"

#include <algorithm>
#include <limits>

namespace {

// A quarter of the range, so that sums and differences of two such values don't overflow.
constexpr std::int32_t far_away = std::numeric_limits<std::int32_t>::max() / 4;
constexpr std::int32_t padding = 40;  // beside texts without rules
constexpr std::int32_t reach = 300;   // from the outer texts to a rule beside them
constexpr std::int32_t near = 40;     // letters may hang over a rule

// The room between the texts before an edge and those behind it.
struct Gap {
  std::int32_t from = -far_away;
  std::int32_t to = far_away;

  std::int32_t DistanceOf(std::int32_t place) const {
    return std::max({from - place, place - to, 0});
  }
};

std::vector<Gap> FindGaps(std::size_t edges, std::span<const qvTextSpan> texts) {
  std::vector<Gap> gaps(edges);
  for (const qvTextSpan& text : texts) {
    // A text bounds the edge before its first column and the one behind its last. With texts from
    // 100 to 300 in column 0 and from 400 to 600 in column 1, edge 1 gets the gap from 300 to 400.
    // The passes below carry the bounds on to edges that no text touches.
    Gap &before = gaps[text.first], &behind = gaps[text.last + 1];
    before.to = std::min(before.to, text.start);
    behind.from = std::max(behind.from, text.end);
  }
  for (std::size_t at = 1; at < edges; ++at)
    gaps[at].from = std::max(gaps[at].from, gaps[at - 1].from);
  for (std::size_t at = edges - 1; at-- > 0;)
    gaps[at].to = std::min(gaps[at].to, gaps[at + 1].to);
  gaps.front().from = gaps.front().to - reach;
  gaps.back().to = gaps.back().from + reach;
  return gaps;
}

}  // namespace

std::size_t qvTableEdges::FindNearest(std::int32_t place) const {
  const auto next = std::ranges::lower_bound(places, place);
  if (next == places.begin()) return 0;
  // The places must be sorted. Halfway between two, the later one wins: among 0, 100 and 200,
  // place 150 gives index 2 and 149 gives index 1.
  const bool is_before = next == places.end() || place - *(next - 1) < *next - place;
  return static_cast<std::size_t>(next - places.begin()) - is_before;
}

bool qvGoesOnBehindTexts(std::span<const qvTextSpan> texts, std::span<const qvTableRule> rules,
                         std::span<const qvTableRule> crossing_rules) {
  // There must be at least one text. If they end at 1000, a rule along the edges counts from 1121
  // to 1300, and a crossing one if it starts before 1000 and reaches beyond 1120.
  const std::int32_t start = std::ranges::min(texts, {}, &qvTextSpan::start).start;
  const std::int32_t end = std::ranges::max(texts, {}, &qvTextSpan::end).end;
  const auto is_behind = [=](std::int32_t place) { return place > end + 3 * padding; };
  return std::ranges::any_of(rules,
                             [&](const qvTableRule& rule) {
                               return is_behind(rule.across) && rule.across <= end + reach;
                             }) ||
         std::ranges::any_of(crossing_rules, [&](const qvTableRule& rule) {
           return is_behind(rule.end) && rule.start < end && rule.end > start;
         });
}

qvTableEdges qvFindTableEdges(std::vector<std::int32_t> places, std::span<const qvTextSpan> texts,
                              std::span<const qvTableRule> rules,
                              std::span<const qvTableRule> crossing_rules) {
  qvTableEdges edges{std::move(places), std::vector(rules.size(), qvTableEdges::none)};
  const std::vector<Gap> gaps = FindGaps(edges.places.size(), texts);
  const auto find_edge = [&](std::int32_t place) {
    std::size_t best = qvTableEdges::none;
    // Distance from the gap counts first, distance from the given place only breaks ties. A rule
    // more than 40 outside each gap tried gets no edge. Up to three neighbours on both sides are
    // tried, as the nearest place may belong to the wrong gap.
    std::pair<std::int32_t, std::int32_t> least{near + 1, 0};
    const std::size_t middle = edges.FindNearest(place);
    for (std::size_t at = middle - std::min<std::size_t>(middle, 3);
         at < std::min(middle + 4, gaps.size()); ++at) {
      const std::pair distance(gaps[at].DistanceOf(place), std::abs(edges.places[at] - place));
      if (distance >= least) continue;
      least = distance;
      best = at;
    }
    return best;
  };
  std::vector<const qvTableRule*> longest(gaps.size());
  for (std::size_t number = 0; number < rules.size(); ++number) {
    const qvTableRule& rule = rules[number];
    const std::size_t edge = edges.of_rules[number] = find_edge(rule.across);
    if (edge == qvTableEdges::none) continue;
    const qvTableRule*& other = longest[edge];
    if (!other || rule.end - rule.start > other->end - other->start) other = &rule;
  }
  std::int32_t start = far_away, end = -far_away;
  for (const qvTableRule& rule : crossing_rules) {
    // Rules that lie wholly beside the texts say nothing about the sides of this table.
    if (rule.end <= gaps.front().to || rule.start >= gaps.back().from) continue;
    if (rule.start <= gaps.front().to + near) start = std::min(start, rule.start);
    if (rule.end >= gaps.back().from - near) end = std::max(end, rule.end);
  }
  for (std::size_t at = 0; at < gaps.size(); ++at) {
    // Without a rule, an inner edge keeps 40 from the texts: in a gap from 300 to 400, place 390
    // becomes 360. A gap under 80 has no room for that, and clamp would get its bounds in the
    // wrong order, so the edge goes to the middle.
    const auto [from, to] = gaps[at];
    std::int32_t& place = edges.places[at];
    if (longest[at])
      place = longest[at]->across;
    else if (at == 0)
      place = start < far_away ? start : to - padding;
    else if (at + 1 == gaps.size())
      place = end > -far_away ? end : from + padding;
    else if (from + 2 * padding > to)
      place = from + (to - from) / 2;
    else
      place = std::clamp(place, from + padding, to - padding);
    // Keeps the places strictly rising, even where rules or overlapping texts would put two edges
    // together or swap them.
    if (at > 0) place = std::max(place, edges.places[at - 1] + 1);
  }
  return edges;
}

void qvNarrowGaps(qvTableEdges& edges, std::span<const qvTextSpan> texts) {
  constexpr std::int32_t narrowest = 80;
  struct Column {
    std::int32_t least_start = far_away, most_start = -far_away;
    std::int32_t least_end = far_away, most_end = -far_away;
    bool HasTexts() const { return most_end > -far_away; }
    // Ends that vary less than the starts mark a column set to the right. An empty column gives
    // equal differences and so false.
    bool IsFlushRight() const { return most_end - least_end < most_start - least_start; }
  };
  std::vector<Column> columns(edges.places.size());
  for (const qvTextSpan& text : texts) {
    for (std::size_t at = text.first; at <= text.last; ++at) {
      Column& column = columns[at];
      column.least_start = std::min(column.least_start, text.start);
      column.most_start = std::max(column.most_start, text.start);
      column.least_end = std::min(column.least_end, text.end);
      column.most_end = std::max(column.most_end, text.end);
    }
  }
  for (std::size_t gap = 1; gap + 1 < edges.places.size(); ++gap) {
    const bool has_rule = std::ranges::count(edges.of_rules, gap) > 0;
    std::int32_t &start = edges.places[gap], &end = edges.places[gap + 1];
    if (columns[gap].HasTexts() || has_rule || end - start <= narrowest) continue;
    // An edge on a rule and the outer edge must not move, so only a free inner edge is shared. A
    // gap from 200 to 600 shrinks to 520 to 600 when not shared, and to 400 to 480 when shared.
    const bool is_shared = columns[gap + 1].IsFlushRight() && gap + 2 < edges.places.size() &&
                           std::ranges::count(edges.of_rules, gap + 1) == 0;
    if (is_shared) end = start + (end - start) / 2 + narrowest;
    start = end - narrowest;
  }
}
