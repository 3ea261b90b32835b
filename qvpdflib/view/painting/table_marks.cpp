/*
 * Draws lines over the cells of up to two grids: that of the document and that of the active
 * document, if it is another. For each, a TableMarks is made for the length of one paint; it takes
 * cells or rows near the painted area, converts their twips to window pixels and fills thin
 * rectangles. The outline comes after the cell lines, so it lies over them.
 */
#include "view/painting/table_marks.h"

#include "platform/rounding.h"
#include "report/tables/table.h"
#include "view/painting/label.h"
#include "view/window/report_view_wnd.h"

namespace {

class TableMarks {
 public:
  // From the table to its page and on to the window. Scrolling and zoom are in the matrix, so it
  // holds for this paint only.
  TableMarks(const qvReportViewWnd& view, const qvPainting& painting, const qvTableGrid& grid)
      : view_(view),
        painting_(painting),
        grid_(grid),
        to_window_(grid.GetMatrix().Then(view.GetPageToWindow(view.GetPageOf(*grid.GetTable())))) {}

  // Only right and bottom edges, so that a line between two cells is drawn once, and only where
  // the cell has no border of its own.
  void DrawCellGrid() const {
    ForEachShownCell([&](const qvReportCell& cell, qvCellRange, const qvRect& r) {
      if (!(cell.GetBorders().vertical & qvDC::Cell::Right))
        DrawEdge({r.right, r.top, r.right, r.bottom}, 1, qvSystemColor::ButtonFace);
      if (!(cell.GetBorders().horizontal & qvDC::Cell::Bottom))
        DrawEdge({r.left, r.bottom, r.right, r.bottom}, 1, qvSystemColor::ButtonFace);
    });
  }

  // Each edge that doesn't border on another selected cell, so that a range gets one outline.
  void DrawSelectedCellsOutline() const {
    // 50 twips, but at least a pixel, or the outline would vanish at small zooms.
    const int width = std::max(view_.ToPixels(50), 1);
    const auto edge = [&](std::size_t row, std::size_t column, const qvRect& line) {
      const qvReportCell* const neighbour = grid_.GetCell(row, column);
      if (!neighbour || !neighbour->GetSelected()) DrawEdge(line, width, qvSystemColor::Black);
    };
    ForEachShownCell([&](const qvReportCell& cell, qvCellRange range, const qvRect& r) {
      if (!cell.GetSelected()) return;
      const auto [first, last] = range;
      // In row 0 this wraps to the largest index, as does the column further down. GetCell must
      // have no cell there, and the edge is drawn.
      edge(first.row - 1, first.column, {r.left, r.top, r.right, r.top});
      edge(last.row + 1, first.column, {r.left, r.bottom, r.right, r.bottom});
      edge(first.row, first.column - 1, {r.left, r.top, r.left, r.bottom});
      edge(first.row, last.column + 1, {r.right, r.top, r.right, r.bottom});
    });
  }

  void DrawRowSeparators() const {
    constexpr int dash = 6, least_zoom_of_titles = 50, title_height = 12;
    for (const qvRef<qvReportRow>& row : grid_.GetRows()) {
      if (row->GetRowType() == 0 || row->GetHeight() == 0) continue;
      const qvRect rect =
          ToWindow({0, row->GetY(), row->GetWidth(), row->GetY() + row->GetHeight()});
      // Only the height matters, since the dashes cross the whole window; the room below is for
      // the title.
      if (!view_.IsInWindow({0, rect.top - 1, 1, rect.top + 2 * title_height})) continue;
      // From 0 and not from the area's left edge, so that the dashes of separate paints meet: 0 to
      // 6, 12 to 18.
      for (int x = 0; x < painting_.area.right; x += 2 * dash)
        painting_.Fill({x, rect.top, x + dash, rect.top + 1}, qvSystemColor::Black);
      if (view_.GetZoomFactor() < least_zoom_of_titles) continue;
      qvDrawLabel(painting_, {.text = row->GetTitle().ToWide(),
                              .place = {2, rect.top + title_height / 2 + 2},
                              .height = title_height,
                              .is_centred = false});
    }
  }

 private:
  // Rounded after the transformation, so that cells with a common edge in twips also share it in
  // pixels.
  qvRect ToWindow(const qvRect& r) const {
    return qvRounded(
        to_window_.BoundsOf({static_cast<float>(r.left), static_cast<float>(r.top),
                             static_cast<float>(r.right), static_cast<float>(r.bottom)}));
  }

  void DrawEdge(const qvRect& line, int width, std::uint32_t color) const {
    // Centres the line: a width of 3 covers one pixel before the edge, the edge and one after. The
    // width is added in both directions, which also fills the corners where two edges meet.
    const qvRect r = ToWindow(line).Offset(-width / 2, -width / 2);
    painting_.Fill({r.left, r.top, r.right + width, r.bottom + width}, color);
  }

  // Those that no other one covers, with all that they cover and its place in the table.
  template <class Visit>
  void ForEachShownCell(Visit visit) const {
    constexpr int reach = 32;
    for (std::size_t index = 0; const qvRef<qvReportRow>& row : grid_.GetRows()) {
      const qvRect band =
          ToWindow({0, row->GetY(), row->GetWidth(), row->GetY() + row->GetHeight()});
      const bool is_shown = !band.Inflated(reach, reach).Intersected(painting_.area).IsEmpty();
      // The test is part of the loop's condition, so that rows out of view still count in index.
      for (std::size_t column = 0; is_shown && column < row->GetCells().size(); ++column) {
        // A merged cell comes up once for each of its places in the shown rows, so it is drawn
        // even if its first row is out of view. Visitors must bear being called again for the same
        // cell.
        const qvCellRange range = grid_.GetMergedRange({index, column});
        visit(*grid_.GetCell(range.first.row, range.first.column), range,
              grid_.GetCellRangeRect(range));
      }
      ++index;
    }
  }

  const qvReportViewWnd& view_;
  const qvPainting& painting_;
  const qvTableGrid& grid_;
  qvMatrix to_window_;
};

}  // namespace

void qvDrawTableMarks(const qvReportViewWnd& view, const qvPainting& painting) {
  qvReportDoc& document = view.GetDocument();
  const qvTableGrid* const sheet = document.GetGrid();
  const qvTableGrid* const active = document.GetActiveDocument().GetGrid();
  // Null in place of a second one when both are the same, or it would be drawn twice.
  for (const qvTableGrid* const grid : {sheet, active != sheet ? active : nullptr}) {
    if (!grid || !grid->GetTable() || !view.GetLayout().Shows(view.GetPageOf(*grid->GetTable())))
      continue;
    const TableMarks marks(view, painting, *grid);
    if (view.grid_view == qvReportViewWnd::GridView::qvGridViewBoth) marks.DrawCellGrid();
    marks.DrawSelectedCellsOutline();
    if (grid == sheet) marks.DrawRowSeparators();
  }
}
