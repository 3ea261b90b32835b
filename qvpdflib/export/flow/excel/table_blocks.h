// A page is found as one table, also when it has several below each other. They are told apart
// where the texts of the rows stand in other columns from there on.
#pragma once

#include "export/flow/excel/sheet_columns.h"

// The texts are in the order of their rows. Answers the first row of each table, in ascending
// order; the first one is 0.
std::vector<std::size_t> qvFindTableStarts(std::span<const qvSheetColumns::Text> texts);
