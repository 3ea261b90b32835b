// Reads the cells of a table off its rules. They may span rows and columns, and lack rules at some
// sides; whatever else doesn't fit a grid is no table.
#pragma once

#include <memory>

struct DocxTable;
class zwDocxShapesGroupWriter;

// Without paragraphs. Null when anything in the grid would be lost or move.
std::shared_ptr<DocxTable> zwDocxReadTable(const zwDocxShapesGroupWriter& grid);
