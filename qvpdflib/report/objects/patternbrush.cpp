/*
 * Fills areas with a repeated cell, which comes either from a PDF pattern with its content context
 * or from a small document owned by the brush. SetPattern and CreateCellDocument each clear the
 * other source, and DrawCell draws the one that is there. The tiling holds the cell, its step and
 * the matrix that places it.
 */
#include "report/objects/patternbrush.h"

#include "dc/pdfdc.h"
#include "report/pages/contentdrawing.h"
#include "report/pages/contentinterpreter.h"

namespace {

// A pattern's own space in twips, y downwards.
constexpr qvMatrix to_cell{20, 0, 0, -20, 0, 0};

}  // namespace

qvPatternBrush::~qvPatternBrush() = default;

void qvPatternBrush::SetPattern(qvContentContextRef context, qvPDFPattern& pattern,
                                const qvMatrix& base, COLORREF color) {
  context_ = std::move(context);
  pattern_ = qvRef<qvPDFPattern>(&pattern);
  base_ = base;
  cell_ = nullptr;
  // The bounds 0, 0, 10, 10 become a cell from 0 to 200 across and from -200 to 0 down.
  tiling_.cell = to_cell.BoundsOf(pattern.GetBBox());
  tiling_.step =
      to_cell.ApplyVector({static_cast<float>(pattern.XStep), static_cast<float>(pattern.YStep)});
  // Goes from the cell back to pattern units, then through the pattern's own matrix, then to where
  // it is used.
  tiling_.matrix = to_cell.Inverse()->Then(pattern.GetMatrix()).Then(base);
  SetColor(color);
  SetKind(FillStyle::Pattern);
}

qvReportDoc& qvPatternBrush::CreateCellDocument(qvReportDoc& parent, const qvTiling& tiling) {
  pattern_ = nullptr;
  context_ = nullptr;
  tiling_ = tiling;
  cell_ = qvMakeRef<qvReportDoc>(parent.topDocument(), DocumentUsage::PatternCell);
  cell_->SetClipsToBoundaries(false);
  cell_->Pdf().SetPageCount(1);
  qvPageFormat& format = cell_->Pdf().GetPagePtr(0)->GetPageFormat();
  // The page is measured in points from 0, so a cell with its right edge at 2000 twips gets a page
  // 100 wide.
  format.SetMediaBox(0, 0, tiling.cell.right / 20, tiling.cell.bottom / 20);
  SetKind(FillStyle::Pattern);
  return *cell_;
}

void qvPatternBrush::DrawCell(qvDC& dc) const {
  if (cell_) return cell_->DrawPageObjects(dc, 0);
  if (pattern_) DrawPattern(dc);
}

void qvPatternBrush::DrawPattern(qvDC& dc) const {
  // Has to live until the content has run, so it stays in scope up to the end.
  const qvContentContext::Running running(*context_, *pattern_);
  const auto content = running ? context_->GetContent(*pattern_) : nullptr;
  if (!content) return;
  qvContentState state;
  state.ctm = to_cell;
  state.fill.fill = state.stroke.fill = qvFill::Solid(GetColor());
  qvContentDrawing drawing(dc, context_);
  qvContentInterpreter interpreter(context_, drawing, pattern_->GetResources(), state);
  // Such a pattern has only a shape. It is drawn in the brush's colour, set above, whatever
  // colours its content names.
  if (pattern_->TakesFillColor()) interpreter.KeepColors();
  interpreter.Run(*content);
}

bool qvPatternBrush::ApplyToPdfDC(qvPdfDC& dc) const {
  // False for a brush with a cell document, too; the caller then has to paint it in another way.
  if (!pattern_ || tiling_.cell.IsEmpty() || !tiling_.matrix.Inverse()) return false;
  UsePattern(dc, *pattern_, base_);
  return true;
}

qvRef<qvBrush> qvPatternBrush::MakeMoved(const qvMatrix& move) const {
  const auto moved = qvMakeRef<qvPatternBrush>(GetDocument());
  moved->context_ = context_;
  moved->pattern_ = pattern_;
  moved->cell_ = cell_;
  // The base and the tiling's matrix have to move together, as ApplyToPdfDC uses the one and the
  // tiling the other.
  moved->base_ = base_.Then(move);
  moved->tiling_ = tiling_;
  moved->tiling_.matrix = tiling_.matrix.Then(move);
  moved->SetKind(GetStyle());
  moved->SetColor(GetColor());
  moved->SetOpacity(GetOpacity());
  return moved;
}

void qvPatternBrush::Init() {
  tiling_ = {};
  cell_ = nullptr;
  context_ = nullptr;
  pattern_ = nullptr;
  qvBrush::Init();
}
