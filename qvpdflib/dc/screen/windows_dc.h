// The screen devices: they translate the state of a drawing into calls of the canvas, which does
// the rest. qvWindowsDC draws lines and areas without smooth edges, as windows want their frames
// and marks; qvGdiplusDC (below) smooths them and is what pages are drawn with.
//
// A device takes the canvas as it finds it: the canvas's matrix leads from twips to pixels, its
// clip is as far as the device can go, and both are put back when the device is gone. So a
// device can draw within the drawing of another one.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "dc/device.h"
#include "dc/screen/glyph_pictures.h"
#include "platform/canvas/canvas.h"
#include "platform/canvas/paint.h"

class qvWindowsDC : public qvDC {
 public:
  explicit qvWindowsDC(qvCanvas& canvas);
  ~qvWindowsDC() override;

  DCKind GetKind() const override { return DCKind::Screen; }
  qvCanvas& GetCanvas() const { return canvas_; }

  int GetSmoothingMode() const override { return smoothing_; }
  // How many twips a point of dashes takes: 20, but for hosts that draw in pixels.
  void SetDrawingUnit(int unit) { drawing_unit_ = unit; }
  void SetSmoothText(bool is_smooth) { smooths_text_ = is_smooth; }
  int GetInterpolationMode() const override { return interpolation_; }

  void DrawPath(const qvPathRef& path, FillRule rule) override;
  bool NeedsImage(const qvRectF& box) override;
  void DrawImage(const qvDrawnImage& image) override;
  float DrawText(const qvTextRun& run) override;
  void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em_to_page,
                  std::span<const qvPlacedGlyph> glyphs) override;
  void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                          const qvMatrix& glyph_to_page) override;
  void ApplyTextClip() override;

  qvPoint SetViewportOrigin(qvPoint origin) override;
  void SetClipPath(const qvClipRef& clip) override;
  void ResetState(const qvRect& page, float pen_width) override;
  void SaveState() override;
  bool RestoreState() override;

  // While it lives, the device goes no further than the area (twips), whatever clip is set. It
  // begins and ends without a clip.
  class Confinement {
   public:
    Confinement(qvWindowsDC& dc, const qvRectF& area);
    ~Confinement() { dc_.SetBaseClip(former_); }
    Confinement(const Confinement&) = delete;
    Confinement& operator=(const Confinement&) = delete;

   private:
    qvWindowsDC& dc_;
    qvCanvasClip former_;
  };

  bool BeginGroup(const Group& group) override;
  void EndGroup() override;

  void LimitWork() override;
  bool IsExhausted() const override { return canvas_.GetWorkLeft() <= 0; }

 protected:
  // From twips to pixels, in place of the canvas's own matrix until the device is gone.
  void SetPageMatrix(const qvMatrix& matrix);
  const qvMatrix& GetFoundMatrix() const { return found_matrix_; }

  int smoothing_ = 0;
  int interpolation_ = 0;

 private:
  // A clip that was worked out, under the present matrix and base.
  struct KnownClip {
    qvClipRef clip;
    qvCanvasClip pixels;
  };
  struct SavedClip {
    qvCanvasClip pixels;
    qvPoint origin;  // for which it holds
  };
  // What drawing begins with: the device's own, and those of open groups.
  struct Base {
    qvCanvasClip clip;
    std::size_t depth = 0;  // of saved states
    bool has_layer = false;
    bool knocks_out = false;
    qvPoint origin;
    qvTransparency transparency;  // with which the group is laid down
  };

  // Masks and clips that hold only for one matrix and base.
  void ForgetKnown();
  void NarrowClip(const qvClip& part);
  void SetBaseClip(const qvCanvasClip& clip);
  // Content that is drawn on its own, within what this device draws. On the page: in the same
  // space, so that masks hold for it too.
  void DrawNested(qvCanvas& canvas, const std::function<void(qvDC&)>& draw,
                  bool on_page = false) const;
  qvInk Ink(COLORREF color, float opacity);
  qvMaskRef MaskOf(const qvRef<IqvSoftMask>& mask);

  void Stroke(const qvPath& path, const qvInk& ink);
  void Fill(const qvPath& path, FillRule rule);
  void FillWithGradient(const qvPath& path, FillRule rule, const qvGradient& gradient, qvInk ink);
  void FillWithTiles(const qvPath& path, FillRule rule, const qvTiling& tiling, qvInk ink);
  void FillWithPixels(const qvPath& path, FillRule rule, qvInk ink);
  std::unique_ptr<qvTileSource> MakeTiles(const qvTiling& tiling, const qvMatrix& to_surface) const;
  // The cells of the selected fill that show in a part of a surface.
  void DrawCells(qvCanvas& canvas, const qvTiling& tiling, const qvMatrix& cell_to_surface,
                 const qvRectF& box) const;

  qvCanvas& canvas_;
  qvMatrix found_matrix_;
  qvMatrix page_matrix_;  // without the viewport's origin
  std::vector<Base> bases_;
  std::vector<SavedClip> saved_clips_;  // one for each saved state
  std::vector<KnownClip> known_clips_;
  std::size_t next_known_ = 0;
  qvPathBuilder text_clip_;
  qvGlyphPictures glyph_pictures_;
  qvRef<IqvSoftMask> known_mask_;
  qvMaskRef known_mask_pixels_;
  struct KnownTiles {
    qvFill fill;
    qvMatrix matrix;
    std::unique_ptr<qvTileSource> source;
  } known_tiles_;

  // Cells and masks may hold patterns and masks in turn, also themselves.
  static constexpr int deepest_nesting = 12;
  int nesting_ = 0;
  bool limits_work_ = false;
  bool smooths_text_ = true;
  int drawing_unit_ = 20;
};

class qvGdiplusDC : public qvWindowsDC {
 public:
  explicit qvGdiplusDC(qvCanvas& canvas) : qvWindowsDC(canvas) { smoothing_ = -1; }
  void SetSmoothingMode(int mode) override { smoothing_ = mode; }
  void SetInterpolationMode(int mode) override { interpolation_ = mode; }
};
