// What stands beside a page's prose and isn't read with it: a box of facts, a small table, notes in
// a wide margin, the tinted side of a CV. The prose can flow as if it were alone; the rest stays at
// its place.
#pragma once

#include <span>
#include <vector>

#include "export/docx/model/box.h"

class zwDocxPageLayout;
struct zwDocxProseLine;

// The strips that such things fill, between lines that have the page's whole width.
std::vector<DocxBox> zwDocxFindAsides(const zwDocxPageLayout& page,
                                      std::span<const zwDocxProseLine* const> lines);
