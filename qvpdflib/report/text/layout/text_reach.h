// Finds out how far a text reaches that is drawn on this device: glyphs may stand far out of the
// heights that their font gives its lines.
#pragma once

#include "dc/device.h"

class qvTextReach : public qvDC {
 public:
  // Draws the glyphs of fonts that are procedures.
  explicit qvTextReach(IqvDrawingOwner* owner) { SetOwner(owner); }

  const qvRectF& GetArea() const { return area_; }  // twips

  void DrawPath(const qvPathRef& path, FillRule rule) override;
  bool NeedsImage(const qvRectF& box) override;
  float DrawText(const qvTextRun& run) override { return TakeRun(run); }
  bool TakeText(const qvContentText& text) override;
  void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em_to_page,
                  std::span<const qvPlacedGlyph> glyphs) override;
  void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                          const qvMatrix& glyph_to_page) override;

 private:
  qvRectF area_;
  int glyph_depth_ = 0;
};
