// How far the columns reach in which texts stand. A text alone doesn't tell: amounts that are in
// line at their right begin at different places. So it takes the width of its column, which are the
// texts in line above and below it, or the cell that rules draw around it.
#pragma once

#include "report/tables/conversion/phrases.h"

// As hosts know them.
enum class qvCellAlignment : std::int16_t { Unclear, Left, Center, Right };

// How a text lies in a column or a cell, where it fills neither from edge to edge.
qvCellAlignment qvAlignmentIn(const qvRect& text, const qvRect& cell);

struct qvColumnExtent {
  std::int32_t left = 0;
  std::int32_t right = 0;  // belongs to it
  // What most of the column's texts have in common.
  qvCellAlignment alignment = qvCellAlignment::Unclear;
  static constexpr std::size_t none = static_cast<std::size_t>(-1);
  std::size_t column = none;  // the same for all of its texts
  bool fills_rules = false;   // the text has all between two rules for itself
};

// For each phrase; they are in the order of their lines. The rows are those of the table in which
// they begin.
std::vector<qvColumnExtent> qvFindColumnExtents(std::span<const qvPhrase> phrases,
                                                std::span<const std::int32_t> rows,
                                                const qvTableMaterial& material);
// A bullet or the number of an item close before its words.
bool qvIsBulletOf(const qvPhrase& bullet, const qvPhrase& words);
// What stands beside each other in a row keeps that order, wherever its columns may reach.
void qvKeepOrderInRows(std::span<const qvPhrase> phrases, std::span<const std::int32_t> rows,
                       std::vector<qvColumnExtent>& extents);
