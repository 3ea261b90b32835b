// Cells of a table that are boxes of their own, tinted or framed, and may stand a little apart. Who
// makes room in one of them does so in all of its row.
#pragma once

#include <span>
#include <vector>

#include "report/document/editing/page_figures.h"

// Those beside the cell of a text; none where it has no cell, or where that may as well be a column
// of several rows, or a panel.
std::vector<qvRectF> qvFindCellsBeside(std::span<const qvPageFigure> figures, const qvRectF& text,
                                       float line);

// Beside the middle of a single line, a cell of two lines has one above and one below that.
std::vector<qvRectF> qvFindCellsOfTwoLines(std::span<const qvRectF> texts, const qvRectF& line);
