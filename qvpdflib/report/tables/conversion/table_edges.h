// Where the borders between the cells of a found table lie: on the rules of the page, or else
// between its texts, which stay where they are.
#pragma once

#include "report/tables/conversion/table_material.h"

// Of columns or of rows.
struct qvTableEdges {
  std::vector<std::int32_t> places;  // one more than there are columns or rows
  // For each rule along them the edge on which it lies; none where it lies on no edge.
  static constexpr std::size_t none = static_cast<std::size_t>(-1);
  std::vector<std::size_t> of_rules;

  // The first edge that lies at the place or behind it, and how far away the nearest one is.
  std::size_t FindNearest(std::int32_t place) const;
};

// From where to where each text goes, and in which columns or rows.
struct qvTextSpan {
  std::int32_t start;
  std::int32_t end;
  std::size_t first;
  std::size_t last;
};

// Near the given places. The crossing rules go from side to side, so their ends are the outer
// edges.
qvTableEdges qvFindTableEdges(std::vector<std::int32_t> places, std::span<const qvTextSpan> texts,
                              std::span<const qvTableRule> rules,
                              std::span<const qvTableRule> crossing_rules);

// Whether the rules leave room for a column behind the last texts.
bool qvGoesOnBehindTexts(std::span<const qvTextSpan> texts, std::span<const qvTableRule> rules,
                         std::span<const qvTableRule> crossing_rules);

// Columns without texts are gaps. The one before a gap takes nearly all of it, so that its texts
// have room to grow; before a column of amounts, which grow to the left, only half.
void qvNarrowGaps(qvTableEdges& edges, std::span<const qvTextSpan> texts);
