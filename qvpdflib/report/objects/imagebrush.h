// A picture as a fill: laid out once, or repeated, every other one mirrored if wanted.
#pragma once

#include "dc/image.h"
#include "report/objects/brush.h"

class qvImageBrush : public qvBrush {
 public:
  // Numbers as files know them.
  enum class TileMode : std::uint32_t { None = 0, Tile = 1, FlipX = 2, FlipY = 3, FlipXY = 4 };

  explicit qvImageBrush(qvReportDoc* document = nullptr)
      : qvBrush(qvObjectTypeImageBrush, document) {}

  // The picture lies in the brush's own space (twips, y downwards), of which the area shows one
  // tile; the matrix leads from there to the page.
  void SetPicture(qvDrawnImage picture, const qvRectF& area, TileMode mode, const qvMatrix& matrix);
  const qvDrawnImage& GetPicture() const { return picture_; }
  TileMode GetTileMode() const { return mode_; }

  const qvTiling* GetTiling() const override { return &tiling_; }
  void DrawCell(qvDC& dc) const override;

  qvRef<qvBrush> MakeMoved(const qvMatrix& move) const override;

  std::string_view GetTypeName() const override { return "imgbrush"; }
  void Init() override;

 protected:
  FillStyle GetStoredStyle() const override { return FillStyle::None; }

 private:
  bool FlipsX() const { return mode_ == TileMode::FlipX || mode_ == TileMode::FlipXY; }
  bool FlipsY() const { return mode_ == TileMode::FlipY || mode_ == TileMode::FlipXY; }

  qvDrawnImage picture_;
  qvRectF area_;
  TileMode mode_ = TileMode::None;
  qvTiling tiling_;
};
