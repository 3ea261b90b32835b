// The drags that begin on a cell of a table.
#include "platform/rounding.h"
#include "report/document/files/rights.h"
#include "report/tables/table.h"
#include "view/commands/selection.h"
#include "view/input/drag.h"
#include "view/window/report_view_wnd.h"

namespace {

// Base of both drags here. Holding the cell by reference keeps it valid when its table changes
// during the drag, but not in use: each step has to ask GetGrid and cope with null. The press must
// have met a cell.
class CellDrag : public qvDrag {
 public:
  CellDrag(qvReportViewWnd& view, const qvViewHit& press)
      : qvDrag(view, press), cell_(press.GetCell()) {}

 protected:
  // Null once the cell has left the document.
  qvTableGrid* GetGrid() const { return cell_->IsInDocument() ? cell_->GetGrid() : nullptr; }

  qvRef<qvReportCell> cell_;
};

// Selects the cells that the band touches when the button is let go; a tiny band counts as a plain
// click and selects none.
class CellRangeDrag : public CellDrag {
 public:
  using CellDrag::CellDrag;

  void Finish(Modifiers) override {
    if (GetGrid() && !IsTiny(GetBand())) GetGrid()->SelectCellsInRect(GetBand());
    qvFollowSelectionInProperties(view_);
  }

  void DrawFeedback(qvDC& dc) override {
    const qvReportCell* const other = GetGrid() ? GetGrid()->RowFromPoint(to_) : nullptr;
    if (other == cell_.get()) return;
    // Outside the table there is no second cell to frame, so the plain dotted band is shown
    // instead.
    if (!other) return qvDrag::DrawFeedback(dc);
    dc.SelectPen(qvPen(static_cast<float>(view_.ToTwips(2)), 0));
    dc.SelectBrush(qvFill::None());
    dc.DrawRectangle(cell_->GetCoveredRect().United(other->GetCoveredRect()));
  }
};

// Without Shift the next column or row takes up the difference; with it, all that follow move.
class CellEdgeDrag : public CellDrag {
 public:
  CellEdgeDrag(qvReportViewWnd& view, const qvViewHit& press)
      : CellDrag(view, press), is_column_(press.handle == qvTableGrid::RightEdge) {}

  void Finish(Modifiers held) override {
    const std::optional<Edge> edge = FindEdge();
    // Without this, a mere click on an edge would set the size anew.
    if (!edge || GetDistance() == qvPoint()) return;
    const auto shift = held.shift ? qvTableGrid::Shift::Yes : qvTableGrid::Shift::No;
    is_column_ ? GetGrid()->SetColumnWidth(edge->index, edge->size, shift)
               : GetGrid()->SetRowHeight(edge->index, edge->size, shift);
  }

  void DrawFeedback(qvDC& dc) override {
    const std::optional<Edge> edge = FindEdge();
    if (!edge) return;
    const auto at = static_cast<float>(edge->start + edge->size);
    // 16384 pixels to either side, so that the line runs across the view. Its ends are in the
    // table's twips and pass through the matrix, so it turns with the table.
    const auto far = static_cast<float>(view_.ToTwips(1 << 14));
    const qvMatrix& to_page = GetGrid()->GetMatrix();
    const qvPointF from = to_page.Apply(is_column_ ? qvPointF{at, -far} : qvPointF{-far, at});
    const qvPointF to = to_page.Apply(is_column_ ? qvPointF{at, far} : qvPointF{far, at});
    dc.SelectPen(qvPen(0, 0));
    dc.DrawLine(from.x, from.y, to.x, to.y);
  }

 private:
  // The last column or row that the cell covers, as the mouse wants it; in the table's own twips.
  struct Edge {
    std::size_t index;
    // Stays put during the drag; only size follows the mouse, and start + size is where the line
    // is drawn.
    std::int32_t start;
    std::int32_t size;
  };
  std::optional<Edge> FindEdge() const {
    const qvTableGrid* const grid = GetGrid();
    const std::optional<qvCellPosition> position =
        grid ? grid->GetCellPosition(*cell_) : std::nullopt;
    if (!position) return std::nullopt;
    // A merged cell is sized by its last column or row alone: if it covers columns 1 and 2, column
    // 2 changes.
    const qvCellPosition last = grid->GetMergedRange(*position).last;
    const qvRect rect = grid->GetCellRangeRect({last, last});
    // The mouse moves in page directions, so the distance is turned back into the table's own. As
    // a vector it takes no part in the table's offset.
    const qvPointF by = grid->GetMatrix()
                            .Inverse()
                            .value_or(qvMatrix())
                            .ApplyVector({static_cast<float>(GetDistance().x),
                                          static_cast<float>(GetDistance().y)});
    const auto grown = [](std::int32_t size, float more) {
      // A width of 720 pulled by 300.4 becomes 1020; pulled by -900 it stops at 0 instead of going
      // negative.
      return std::max(qvRounded(static_cast<float>(size) + more), 0);
    };
    return is_column_ ? Edge{last.column, rect.left, grown(rect.Width(), by.x)}
                      : Edge{last.row, rect.top, grown(rect.Height(), by.y)};
  }

  bool is_column_;
};

}  // namespace

// Needs a hit with an object. Columns and rows are released by separate settings, and any handle
// that is neither Inside nor RightEdge counts as a row's.
bool qvHitsSizableEdge(const qvViewHit& hit) {
  qvReportDoc* const document = hit.object->GetDocument();
  if (!document || hit.handle == qvTableGrid::Inside || !qvMayChange(*document, *hit.object))
    return false;
  const qvSettingKey key =
      hit.handle == qvTableGrid::RightEdge ? qvSettingKey(u"SizeableCells") : u"SizeableRows";
  return document->GetSetting(key).ToInteger() != 0;
}

std::unique_ptr<qvDrag> qvBeginCellDrag(qvReportViewWnd& view, const qvViewHit& press) {
  // An edge that may not be sized behaves like the inside of the cell and starts a selection.
  if (qvHitsSizableEdge(press)) return std::make_unique<CellEdgeDrag>(view, press);
  return std::make_unique<CellRangeDrag>(view, press);
}
