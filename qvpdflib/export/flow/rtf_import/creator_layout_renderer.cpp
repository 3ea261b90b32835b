/*
 * Gathers the objects of a flow layout into one list while the base class walks the layout and
 * calls the overrides below. The order in which they are appended is the stacking order, so each
 * override adds what lies below before what lies above. Tables get their rows and cell texts
 * filled in place, and content nested in a cell goes back through the same walk, landing in the
 * same list.
 */
#include "export/flow/rtf_import/creator_layout_renderer.h"

#include "export/flow/layout/table_layout.h"
#include "report/tables/table.h"

namespace {

// A new row comes with the cells of the one above it.
void FillTableRow(qvReportRow& row, const std::vector<cellDescriptor>& cells) {
  // Surplus cells go from the end, so the indexes of those that stay don't change.
  while (row.GetCells().size() > cells.size())
    row.DeleteCell(row.GetCells().size() - 1);
  for (std::size_t index = 0; index < cells.size(); ++index) {
    const cellDescriptor& source = cells[index];
    // The row grows by one cell a pass, so an index is at most equal to the count here, and the
    // lookup below finds its cell.
    if (index == row.GetCells().size()) {
      row.InsertCell(index, source.width);
    } else if (row.GetCells()[index]->GetWidth() != source.width) {
      row.SetCellWidth(index, source.width, qvReportRow::Shift::Yes);
    }
    qvReportCell& cell = *row.GetCells()[index];
    cell.SetBorders(source.borders);
    if (source.background != qvNoColor) cell.SetFill(qvFill::Solid(source.background));
    if (!source.text.IsEmpty()) cell.SetContent(source.text, source.style);
  }
}

}  // namespace

qvCreatorLayoutRenderer::Objects qvCreatorLayoutRenderer::MakeObjects(const qvLayoutManager& layout,
                                                                      qvReportDoc& document) {
  qvCreatorLayoutRenderer renderer(layout, document);
  renderer.Render();
  return std::move(renderer.objects_);
}

void qvCreatorLayoutRenderer::StartElement(const qvLayoutElement& element) {
  if (element.GetObject()) objects_.emplace_back(element.GetObject());
}

void qvCreatorLayoutRenderer::StartLine(const LineLayout& line) {
  for (const LineLayout::Piece& piece : line.GetPieces())
    objects_.push_back(piece.object);
}

void qvCreatorLayoutRenderer::WriteTable(const TableLayout& layout) {
  const auto table = qvMakeRef<qvTable>(document_);
  table->SetBoundRect(layout.GetRect());
  // Has to come before the rows are written: RenderNested appends to the same list, and what it
  // adds must lie above the table.
  objects_.emplace_back(table);
  qvTableGrid& grid = table->GetGrid();
  for (const TableLayout::Row& row : layout.GetRows()) {
    grid.InsertRow(grid.GetRows().size(), row.height);
    FillTableRow(*grid.GetRows().back(), row.cells);
    for (const cellDescriptor& cell : row.cells) {
      if (cell.content) RenderNested(*cell.content);
    }
  }
}
