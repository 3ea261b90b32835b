// The tables of a page for who only reads them, as a workbook does: those that lie there, and those
// that its texts make. No word is left out, however the page or a part of it is turned.
#pragma once

#include "report/tables/conversion/found_table.h"

struct qvReadTable {
  qvRef<qvTable> table;  // null for one that was found in the texts
  qvFoundTable found = {};
};

// From the top of the page down. The area is that which is shown.
std::vector<qvReadTable> qvReadTables(qvReportDoc& document, std::size_t page, const qvRectF& area);
