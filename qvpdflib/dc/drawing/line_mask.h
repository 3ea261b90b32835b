// Pens have plain colours, so a line with a pattern is an area that is filled through this mask.
// A device that can paint such lines itself asks the mask for its path and pen.
#pragma once

#include "dc/device.h"
#include "dc/drawing/counted.h"

class qvLineMask : public qvCounted<IqvSoftMask> {
 public:
  qvLineMask(qvPathRef path, const qvPen& pen) : path_(std::move(path)), pen_(pen) {}

  const qvPathRef& GetPath() const { return path_; }
  const qvPen& GetPen() const { return pen_; }

  bool IsLuminosity() const override { return false; }
  bool IsShape() const override { return true; }
  qvRectF GetBox() const override {
    return path_->Bounds().Inflated(pen_.GetReach(), pen_.GetReach());
  }
  void DrawContent(qvDC& dc) const override {
    dc.SelectBrush(qvFill::None());
    dc.SelectPen(pen_);
    dc.DrawPath(path_, FillRule::Winding);
  }
  qvRef<IqvSoftMask> MakeMoved(const qvMatrix& move) const override {
    return qvMakeRef<qvLineMask>(path_->Transformed(move), pen_.Transformed(move));
  }

 private:
  qvPathRef path_;
  qvPen pen_;
};
