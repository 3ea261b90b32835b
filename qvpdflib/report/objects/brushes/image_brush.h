// A picture as a fill: laid out once, or repeated, every other one mirrored if wanted.
#pragma once

#include "report/objects/brushes/brush.h"
#include "report/objects/brushes/tiles.h"
#include "report/objects/pictures/picture.h"

class qvImageBrush : public qvBrush {
 public:
  explicit qvImageBrush(qvReportDoc* document = nullptr)
      : qvBrush(qvObjectTypeImageBrush, document) {}

  // The picture lies in the brush's own space (twips, y downwards), of which the area shows one
  // tile; the matrix leads from there to the page.
  void SetPicture(qvRef<qvPicture> picture, const qvRectF& area, qvTileMode mode,
                  const qvMatrix& matrix);
  qvTileMode GetTileMode() const { return mode_; }

  const qvTiling* GetTiling() const override { return &tiling_; }
  void DrawCell(qvDC& dc) const override;

  qvRef<qvBrush> MakeMoved(const qvMatrix& move) const override;

  std::string_view GetTypeName() const override { return "imgbrush"; }
  void Init() override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;

 private:
  qvRef<qvPicture> picture_;
  qvRectF area_;
  qvTileMode mode_ = qvTileMode::None;
  qvTiling tiling_;
};
