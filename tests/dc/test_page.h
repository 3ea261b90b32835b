// One page with everything that a device draws, so that devices can be compared.
#pragma once

#include <functional>

#include "dc/device.h"
#include "dc/drawing/counted.h"

constexpr qvRect test_page{0, 0, 8400, 11900};  // A5, twips

// The pen and brush stay changed afterwards; the clip and the transparency are cleared, not put
// back to what they were.
void DrawTestPage(qvDC& dc);

// Brushes and masks made of what a test gives them.

class TestGradient : public qvCounted<IqvFill> {
 public:
  explicit TestGradient(qvGradient gradient) : gradient_(std::move(gradient)) {}
  FillStyle GetStyle() const override {
    // Decided by the end radius alone; a radial gradient with radius 0 would pass for a linear
    // one.
    return gradient_.end_radius > 0 ? FillStyle::RadialGradient : FillStyle::LinearGradient;
  }
  COLORREF GetColor() const override { return 0; }
  const qvGradient* GetGradient() const override { return &gradient_; }

 private:
  qvGradient gradient_;
};

// A pattern brush whose cell is drawn by the given function. The function can run as long as the
// brush lives, so whatever it captures by reference must last that long.
class TestTiles : public qvCounted<IqvFill> {
 public:
  using Draw = std::function<void(qvDC&)>;
  TestTiles(const qvTiling& tiling, Draw draw) : tiling_(tiling), draw_(std::move(draw)) {}
  FillStyle GetStyle() const override { return FillStyle::Pattern; }
  COLORREF GetColor() const override { return 0; }
  const qvTiling* GetTiling() const override { return &tiling_; }
  void DrawCell(qvDC& dc) const override { draw_(dc); }

 private:
  qvTiling tiling_;
  Draw draw_;
};

class TestShading : public qvCounted<IqvFill> {
 public:
  FillStyle GetStyle() const override { return FillStyle::Shading; }
  COLORREF GetColor() const override { return 0; }
  // Fills width * height pixels, row after row, each found on the page through pixel_to_page.
  bool PaintPixels(const qvMatrix& pixel_to_page, int width, int height,
                   std::span<std::uint32_t> pixels) const override;
};

// Its content is drawn anew at each request; keeping the result is up to the device.
class TestMask : public qvCounted<IqvSoftMask> {
 public:
  using Draw = std::function<void(qvDC&)>;
  TestMask(const qvRectF& box, bool luminosity, Draw draw)
      : box_(box), luminosity_(luminosity), draw_(std::move(draw)) {}
  bool IsLuminosity() const override { return luminosity_; }
  qvRectF GetBox() const override { return box_; }
  void DrawContent(qvDC& dc) const override { draw_(dc); }

 private:
  qvRectF box_;
  bool luminosity_;
  Draw draw_;
};
