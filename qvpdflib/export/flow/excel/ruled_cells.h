// Which cells of a found table have lines: the rules of its page lie on their edges.
#pragma once

#include "export/flow/excel/workbook.h"
#include "report/tables/conversion/table_edges.h"

// The horizontal rules lie on edges of the rows, as these say. Cells that are merged have the lines
// of their first one; the areas count from the first row and column of the table. In the order of
// rows.
std::vector<qvWorkbook::CellLines> qvFindCellLines(const qvTableEdges& rows,
                                                   const qvTableEdges& columns,
                                                   std::span<const qvTableRule> horizontal_rules,
                                                   std::span<const qvTableRule> vertical_rules,
                                                   std::span<const qvWorkbook::MergedArea> areas);
