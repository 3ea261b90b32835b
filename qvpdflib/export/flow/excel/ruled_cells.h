// Which cells of a found table have lines: the rules of its page lie on their edges.
#pragma once

#include "export/flow/excel/workbook.h"
#include "report/tables/conversion/table_edges.h"

struct qvRuledCell {
  std::size_t row = 0;
  std::size_t column = 0;
  std::uint16_t lines = 0;  // as a format of cells has them
  COLORREF color = 0;
};

// The horizontal rules lie on edges of the rows, as these say. Cells that are merged have the lines
// of their first one; the areas count from the first row and column of the table. In the order of
// rows.
std::vector<qvRuledCell> qvFindRuledCells(const qvTableEdges& rows, const qvTableEdges& columns,
                                          std::span<const qvTableRule> horizontal_rules,
                                          std::span<const qvTableRule> vertical_rules,
                                          std::span<const qvWorkbook::MergedArea> areas);
