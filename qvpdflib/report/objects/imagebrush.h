// A picture as a fill: laid out once, or repeated, every other one mirrored if wanted.
#pragma once

#include "report/objects/brush.h"
#include "report/objects/picture.h"

class qvImageBrush : public qvBrush {
 public:
  // Numbers as files know them.
  enum class TileMode : std::uint32_t { None = 0, Tile = 1, FlipX = 2, FlipY = 3, FlipXY = 4 };

  explicit qvImageBrush(qvReportDoc* document = nullptr)
      : qvBrush(qvObjectTypeImageBrush, document) {}

  // The picture lies in the brush's own space (twips, y downwards), of which the area shows one
  // tile; the matrix leads from there to the page.
  void SetPicture(qvRef<qvPicture> picture, const qvRectF& area, TileMode mode,
                  const qvMatrix& matrix);
  const qvPicture* GetPicture() const { return picture_.get(); }
  TileMode GetTileMode() const { return mode_; }

  const qvTiling* GetTiling() const override { return &tiling_; }
  void DrawCell(qvDC& dc) const override;

  qvRef<qvBrush> MakeMoved(const qvMatrix& move) const override;

  std::string_view GetTypeName() const override { return "imgbrush"; }
  void Init() override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;

 private:
  bool FlipsX() const { return mode_ == TileMode::FlipX || mode_ == TileMode::FlipXY; }
  bool FlipsY() const { return mode_ == TileMode::FlipY || mode_ == TileMode::FlipXY; }

  qvRef<qvPicture> picture_;
  qvRectF area_;
  TileMode mode_ = TileMode::None;
  qvTiling tiling_;
};
