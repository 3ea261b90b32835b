// The tables of a page for who only reads them, as a workbook does: those that lie there, and those
// that its texts make. No word is left out, however the page or a part of it is turned.
#pragma once

#include "report/tables/table.h"

struct qvReadTable {
  qvRef<qvTable> table;
  bool was_found;  // in the texts
};

// From the top of the page down. The area is that which is shown.
std::vector<qvReadTable> qvReadTables(qvReportDoc& document, std::size_t page, const qvRectF& area);
