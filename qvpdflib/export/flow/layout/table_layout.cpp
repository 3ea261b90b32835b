/*
 * Keeps a table's rectangle in step with its rows, from an empty one at the corner.
 */
#include "export/flow/layout/table_layout.h"

#include <algorithm>

#include "export/flow/layout/layout_renderer.h"

void TableLayout::AddRow(Row row) {
  std::int32_t right = rect_.left;
  for (const cellDescriptor& cell : row.cells)
    right += cell.width;
  // The widest row counts: from 100, rows of 300 and 500 give 600.
  rect_.right = std::max(rect_.right, right);
  rect_.bottom += row.height;
  rows_.push_back(std::move(row));
}

void TableLayout::Render(qvLayoutRenderer& renderer) const {
  renderer.WriteTable(*this);
}

void TableLayout::Move(std::int32_t dx, std::int32_t dy) {
  rect_ = rect_.Offset(dx, dy);
  for (Row& row : rows_) {
    for (cellDescriptor& cell : row.cells) {
      // Only the contents have places of their own; cells have just widths.
      if (cell.content) cell.content->Offset(dx, dy);
    }
  }
}
