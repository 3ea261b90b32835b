/*
 * Fills with a repeated cell that comes from one of two sources: a PDF tiling pattern, whose
 * content is interpreted at each DrawCell, or the first page of a document that the brush holds.
 * SetPattern and CreateCellDocument each drop the other source and work out tiling_, which tells
 * devices the cell, the step and the way to the page. DrawCell paints one cell in twips, for
 * devices as well as for the PNG picture. PDF output takes the pattern itself if there is one.
 */
#include "report/objects/brushes/pattern_brush.h"

#include <algorithm>
#include <cmath>

#include "dc/pdf/pdf_dc.h"
#include "dc/screen/canvas_png.h"
#include "dc/screen/windows_dc.h"
#include "platform/units.h"
#include "report/content/reading/content_interpreter.h"
#include "report/content/targets/content_drawing.h"
#include "report/model/records/record.h"
#include "report/objects/containers/members.h"
#include "report/objects/containers/packed_resource.h"
#include "report/pages/report_page.h"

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
  tiling_.cell = to_cell.BoundsOf(pattern.GetBBox());
  tiling_.step =
      to_cell.ApplyVector({static_cast<float>(pattern.XStep), static_cast<float>(pattern.YStep)});
  // Undoes the change to twips first, since the pattern's own matrix expects points: 200 twips go
  // back to 10, then through that matrix and the base.
  tiling_.matrix = to_cell.Inverse()->Then(pattern.GetMatrix()).Then(base);
  SetColor(color);
  SetKind(FillStyle::Pattern);
}

qvReportDoc& qvPatternBrush::CreateCellDocument(qvReportDoc& parent, const qvRectF& area,
                                                qvTileMode mode, const qvMatrix& matrix) {
  pattern_ = nullptr;
  context_ = nullptr;
  area_ = area.Normalized();
  mode_ = mode;
  tiling_ = qvMakeTiling(area_, mode, matrix);
  cell_ = qvMakeRef<qvReportDoc>(parent.topDocument(), DocumentUsage::PatternCell);
  cell_->KeepSetting(u"ClipToBoundaries", false);
  cell_->Pdf().SetPageCount(1);
  qvPageFormat& format = cell_->Pdf().GetPagePtr(0)->GetPageFormat();
  // The page begins at the origin, not at the corner of the area, so objects keep their
  // coordinates: an area from 720 to 2880 twips gives a page 144 points wide.
  format.SetMediaBox(0, 0, qvTwipsToPoints(area_.right), qvTwipsToPoints(area_.bottom));
  SetKind(FillStyle::Pattern);
  return *cell_;
}

void qvPatternBrush::DrawCell(qvDC& dc) const {
  if (pattern_) return DrawPattern(dc);
  if (!cell_) return;
  // Modes above Tile are the mirrored ones; None and Tile need just the page, as the device does
  // the repeating.
  mode_ > qvTileMode::Tile ? DrawMirroredTiles(dc) : cell_->DrawPageObjects(dc, 0);
}

// Objects can't be mirrored, but a brush can: each tile is filled with one that shows the page
// once.
void qvPatternBrush::DrawMirroredTiles(qvDC& dc) const {
  dc.SelectPen(qvPen::None());
  for (const qvMatrix& place : qvPlaceTiles(area_, mode_)) {
    const auto tile = qvMakeRef<qvPatternBrush>(GetDocument());
    tile->cell_ = cell_;
    // The mode of the new brush stays None, so that its DrawCell draws the page itself and doesn't
    // come back here.
    tile->tiling_ = qvMakeTiling(area_, qvTileMode::None, place);
    tile->SetKind(FillStyle::Pattern);
    dc.SelectBrush(qvFill::Brush(tile.get()));
    dc.DrawRectangle(place.BoundsOf(area_));
  }
}

void qvPatternBrush::DrawPattern(qvDC& dc) const {
  const qvContentContext::Running running(*context_, *pattern_);
  const auto content = running ? context_->GetContent(*pattern_) : nullptr;
  if (!content) return;
  qvContentState state;
  // The same matrix as in SetPattern, so that the content lands where tiling_.cell says.
  state.ctm = to_cell;
  state.fill.fill = state.stroke.fill = qvFill::Solid(GetColor());
  qvContentDrawing drawing(dc, context_);
  qvContentInterpreter interpreter(context_, drawing, pattern_->GetResources(), state);
  if (pattern_->TakesFillColor()) interpreter.KeepColors();
  interpreter.Run(*content);
}

Bytes qvPatternBrush::GetCellImageStream() const {
  if (tiling_.cell.IsEmpty() || (!cell_ && !pattern_)) return {};
  const auto pixels = [](float step, float length) {
    constexpr double longest = 4096;  // steps may lead beyond every page
    // A step of 200 twips gives 10 pixels, one of 210 gives 11. Where the step is 0, the side of
    // the cell counts instead, and at least one pixel is left.
    return static_cast<int>(std::clamp(
        std::ceil((step != 0 ? std::fabs(step) : length) / qvTwipsPerPoint), 1.0, longest));
  };
  const qvRectF& cell = tiling_.cell;
  qvCanvas canvas(pixels(tiling_.step.x, cell.Width()), pixels(tiling_.step.y, cell.Height()));
  canvas.SetMatrix(qvMatrix::Translation(-cell.left, -cell.top).Then(qvMatrix::Scale(0.05, 0.05)));
  {
    qvGdiplusDC dc(canvas);
    dc.SetClipPath(qvClip::Rectangle(nullptr, cell));
    dc.BeginGroup({.box = cell, .isolated = true});
    DrawCell(dc);
    dc.EndGroup();
  }
  Bytes png;
  const auto append = [&](ByteView bytes) {
    png.insert(png.end(), bytes.begin(), bytes.end());
    return true;
  };
  return qvWritePng(canvas, append) ? png : Bytes();
}

bool qvPatternBrush::ApplyToPdfDC(qvPdfDC& dc) const {
  if (!pattern_ || tiling_.cell.IsEmpty() || !tiling_.matrix.Inverse()) return false;
  // Takes base_ and not tiling_.matrix, which already contains the pattern's own matrix.
  UsePattern(dc, *pattern_, base_);
  return true;
}

qvRef<qvBrush> qvPatternBrush::MakeMoved(const qvMatrix& move) const {
  const auto moved = qvMakeRef<qvPatternBrush>(GetDocument());
  moved->context_ = context_;
  moved->pattern_ = pattern_;
  moved->cell_ = cell_;
  moved->area_ = area_;
  moved->mode_ = mode_;
  // base_ serves PDF output and tiling_.matrix serves drawing, so both have to move alike. The
  // cell document is shared with the copy, not duplicated: drawing on it changes both brushes.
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
  area_ = {};
  mode_ = qvTileMode::None;
  cell_ = nullptr;
  context_ = nullptr;
  pattern_ = nullptr;
  qvBrush::Init();
}

// ---- Records ----

void qvPatternBrush::Save(qvRecordWriter& writer) {
  qvBrush::Save(writer);
  qvWritePackedResource(writer, pattern_);
  writer.Write(base_);
  writer.Write(area_);
  writer.Write(mode_);
  writer.Write(tiling_.matrix);
  qvSaveMembers(writer, cell_ ? cell_->GetPage(0)->GetObjects() : qvMembers());
}

bool qvPatternBrush::Load(qvRecordReader& reader) {
  qvUnpackedResource given;
  qvMatrix base;
  qvRectF area;
  qvTileMode mode{};
  qvMatrix matrix;
  qvMembers members;
  if (!qvBrush::Load(reader) || !qvReadPackedResource(reader, given) || !reader.Read(base) ||
      !reader.Read(area) || !reader.Read(mode) || !reader.Read(matrix) ||
      mode > qvTileMode::FlipXY || !qvLoadMembers(reader, members)) {
    return false;
  }
  // For a pattern, SetPattern derives the tiling anew; area, mode, matrix and members were read
  // just to keep the reader in step.
  if (auto* const pattern = dynamic_cast<qvPDFPattern*>(given.resource.get())) {
    SetPattern(given.context, *pattern, base, GetColor());
    return true;
  }
  // Without a document there is no parent for the cell, so a record is accepted only if it has no
  // members.
  if (!reader.GetDocument()) return members.empty();
  qvReportDoc& cell = CreateCellDocument(*reader.GetDocument(), area, mode, matrix);
  for (qvRef<qvPDFObject>& member : members)
    cell.AddObject(std::move(member), 0);
  return true;
}
