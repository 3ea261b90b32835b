// Reads the cells of a table off its rules. They may span rows and columns, and lack rules at some
// sides; whatever else doesn't fit a grid is no table.
#pragma once

#include <memory>

struct DocxTable;
class zwDocxShapesGroupWriter;

// Whether another group has the frame of the grid, or the rule at one of its sides.
bool zwDocxHasRulesOf(const zwDocxShapesGroupWriter& other, const zwDocxShapesGroupWriter& grid);
// Without paragraphs. Null when anything in the grid would be lost or move.
std::shared_ptr<DocxTable> zwDocxReadTable(const zwDocxShapesGroupWriter& grid);
