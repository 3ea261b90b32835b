// A screen device that is told its zoom and its place, where the others find those in the canvas,
// and that can leave out whole kinds of output. What it draws looks as with qvGdiplusDC.
//
// A point goes through the origin, then the scale, then the device offset, and last through the
// matrix that the canvas had.
#pragma once

#include <cstdint>
#include <span>

#include "dc/screen/windows_dc.h"

class qvDXDC : public qvGdiplusDC {
 public:
  // Each bit switches one kind of output off.
  enum DeviceFlags : std::uint32_t {
    NoArcs = 0x1,
    NoLines = 0x2,
    NoRectangles = 0x4,
    NoPaths = 0x8,  // nor anything else that ends as one
    NoSolidFills = 0x10,
    NoImageFills = 0x20,
    NoPatternFills = 0x40,
    NoClips = 0x80,
    NoImages = 0x100,
    NoText = 0x200,
  };

  using qvGdiplusDC::qvGdiplusDC;
  DCKind GetKind() const override { return DCKind::Direct; }

  // ---- Place ----
  void SetZoom(int percent, qvPointF units_per_pixel = {20, 20});
  void SetScale(double x, double y);
  // In pixels; it counts from the next change of scale or origin on.
  void SetDeviceOffset(qvPoint offset) { offset_ = offset; }
  qvPoint GetDeviceOffset() const { return offset_; }
  // Added to every point. Answers the former one.
  qvPoint SetOrigin(qvPoint origin);
  qvPoint SetViewportOrigin(qvPoint origin) override;
  // Takes back device offset and scale.
  void DeviceToLogical(std::span<qvPoint> points) const;

  // ---- What is left out ----
  void SetDeviceFlags(std::uint32_t flags) { flags_ = flags; }
  void DrawArc(const qvRectF& box, qvPointF start, qvPointF end) override;
  void DrawLine(float x1, float y1, float x2, float y2) override;
  void DrawRectangle(const qvRectF& rect) override;
  void DrawPath(const qvPathRef& path, FillRule rule) override;
  void SelectBrush(const qvFill& fill) override;
  void SetClipPath(const qvClipRef& clip) override;
  void DrawImage(const qvDrawnImage& image) override;
  float DrawText(const qvTextRun& run) override;
  void DrawCodes(const qvContentText& text) override;

 private:
  bool Draws(DeviceFlags kind) const { return (flags_ & kind) == 0; }
  void ApplyTransform();

  qvMatrix scale_;
  qvPoint offset_;
  std::uint32_t flags_ = 0;
};
