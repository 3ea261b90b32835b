// The rules and tints of a table, whose rows flow. Each row takes its own along, so that the others
// keep theirs when somebody adds a row, or a line to one.
#pragma once

class zwDocxElementWriter;
class zwDocxPageLayout;
class zwDocxShapesGroupWriter;

// Whether it has nothing but rules and tints.
bool zwDocxIsRuling(const zwDocxShapesGroupWriter& group);
// They show nothing without the text between them.
bool zwDocxIsTableGrid(const zwDocxElementWriter& element);
// Makes a group for each row of the grids that flow, once the page's elements are placed.
void zwDocxPartGridsByRows(zwDocxPageLayout& page);
