/*
 * Fills with a picture by giving devices one cell and the matrix that lays it out. SetPicture is
 * the one place that derives the tiling from area, mode and matrix, so moving and loading go
 * through it; DrawCell then paints the picture once for each tile of the cell. Records hold what
 * SetPicture needs, not the cell.
 */
#include "report/objects/brushes/image_brush.h"

#include "dc/device.h"
#include "report/model/records/record.h"

void qvImageBrush::SetPicture(qvRef<qvPicture> picture, const qvRectF& area, qvTileMode mode,
                              const qvMatrix& matrix) {
  picture_ = std::move(picture);
  area_ = area.Normalized();
  mode_ = mode;
  tiling_ = qvMakeTiling(area_, mode, matrix);
  SetColor(0);
  SetKind(FillStyle::Image);
}

void qvImageBrush::DrawCell(qvDC& dc) const {
  if (!picture_ || area_.IsEmpty()) return;
  for (const qvMatrix& place : qvPlaceTiles(area_, mode_)) {
    // A picture that is larger than its tile would cover the others.
    dc.SaveState();
    // Starts from the restored clip each time; without the restore, the second tile would be cut
    // to its overlap with the first.
    dc.SetClipPath(qvClip::Rectangle(dc.State().clip, place.BoundsOf(area_)));
    picture_->DrawImage(dc, picture_->GetPlacement().Then(place));
    dc.RestoreState();
  }
}

qvRef<qvBrush> qvImageBrush::MakeMoved(const qvMatrix& move) const {
  const auto moved = qvMakeRef<qvImageBrush>(GetDocument());
  moved->SetPicture(picture_, area_, mode_, tiling_.matrix.Then(move));
  // SetPicture sets the colour to 0, so the opacity alone has to be copied.
  moved->SetOpacity(GetOpacity());
  return moved;
}

void qvImageBrush::Init() {
  picture_ = {};
  area_ = {};
  mode_ = qvTileMode::None;
  tiling_ = {};
  qvBrush::Init();
}

void qvImageBrush::Save(qvRecordWriter& writer) {
  qvBrush::Save(writer);
  writer.Write(std::uint8_t{picture_ != nullptr});
  if (!picture_) return;
  writer.Write(area_);
  writer.Write(mode_);
  writer.Write(tiling_.matrix);
  picture_->Save(writer);
}

bool qvImageBrush::Load(qvRecordReader& reader) {
  std::uint8_t has_picture = 0;
  if (!qvBrush::Load(reader) || !reader.Read(has_picture)) return false;
  // From here on, a failed load leaves the brush without a picture, and DrawCell then paints
  // nothing.
  picture_ = nullptr;
  if (!has_picture) return true;
  qvRectF area;
  qvTileMode mode{};
  qvMatrix matrix;
  auto picture = qvMakeRef<qvPicture>(GetDocument());
  if (!reader.Read(area) || !reader.Read(mode) || !reader.Read(matrix) ||
      mode > qvTileMode::FlipXY || !picture->Load(reader)) {
    return false;
  }
  SetPicture(std::move(picture), area, mode, matrix);
  return true;
}
