// The device that turns drawing into the elements of XPS pages. What the format has no words for
// (shadings, soft masks) becomes a picture; text that no font part can show becomes outlines, with
// hidden glyphs above them so that it is still found.
#pragma once

#include <functional>

#include "dc/device.h"
#include "xps/export/canvas_stack.h"
#include "xps/export/glyph_run.h"
#include "xps/export/package_output.h"

namespace xps {

class qvMetroDC : public qvDC {
 public:
  // The package must outlive the device.
  explicit qvMetroDC(PackageOutput& package);

  // After StartPage: the part of the drawing that the page shows, and by how much it is enlarged.
  void ShowArea(const qvRectF& area, double unit);
  // Makes addresses of what the objects that are drawn lead to; without it their links are left
  // out.
  using Resolver = std::function<MetroString(std::string_view link)>;
  void SetResolver(Resolver resolve) { resolve_link_ = std::move(resolve); }
  // Over what was drawn so far; nobody sees it.
  void AddLink(const qvRectF& area, const MetroString& address);
  // What the action draws last, as XAML, without a page around it.
  MetroString CaptureMarkup(const std::function<void()>& draw);

  void StartPage(int width, int height) override;
  void EndPage() override;
  bool EndDocument() override { return output_.Complete(); }

  void DrawPath(const qvPathRef& path, FillRule rule) override;
  bool NeedsImage(const qvRectF& box) override;
  bool CanPassThroughImage(qvEncodedPicture::Code code) const override { return qvIsJpeg(code); }
  void DrawImage(const qvDrawnImage& image) override;
  bool BeginGroup(const Group& group) override;
  void EndGroup() override;

  void SetCurrentObject(std::string_view link) override;
  float DrawText(const qvTextRun& run) override;
  void DrawCodes(const qvContentText& text) override;
  void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                          const qvMatrix& glyph_to_page) override;
  void BeginActualText(std::u16string_view text) override { actual_text_ = text; }
  void EndActualText() override { actual_text_.reset(); }

 private:
  using Drawing = std::function<void(qvDC&)>;

  // ---- Where elements go (metro_dc.cpp) ----
  qvMatrix ToUnits() const;
  // Into the canvases of the present clip and mask. False when nothing can show there.
  bool Enter(const qvTransparency& transparency);
  // The part of a box (twips) that can show in the entered canvases.
  qvRectF Shown(const qvRectF& box) const;
  void Append(ElementRef element);
  // Elements wait for the page's end: false when another path would need more memory than the
  // document may hold.
  bool HasRoomFor(const qvPath& outline);
  float OpacityOf(const qvTransparency& transparency, float alpha) const;
  // The transfer functions that hold now; null = none.
  std::shared_ptr<const qvColorCurves> GetCurves() const;
  ST_RscRefColor ColorOf(COLORREF color, float alpha) const;
  void SetStroke(Path& path, double units_per_twip) const;

  // ---- Brushes and pictures (metro_brushes.cpp) ----
  // For that area (twips); null when nothing is painted.
  BrushRef MakeBrush(const qvFill& fill, const qvRectF& area, float& opacity);
  BrushRef MakeTileBrush(const qvTiling& tiling, const Drawing& draw);
  ElementRef DrawCell(const qvTiling& tiling, const qvMatrix& to_tile, const qvRectF& tile,
                      const Drawing& draw);
  BrushRef MakeMask(const qvRef<IqvSoftMask>& mask);
  void DrawThroughShape(const qvPathRef& outline, FillRule rule);
  // The matrix leads from the picture's unit square to twips.
  std::shared_ptr<ImageBrush> MakeImageBrush(const PackageOutput::Picture& picture,
                                             const qvMatrix& placement) const;
  std::shared_ptr<ImageBrush> Rasterize(const qvRectF& area, double pixels_per_twip,
                                        const Drawing& draw);
  void AppendPicture(std::shared_ptr<ImageBrush> brush, const qvMatrix& placement);
  double PixelsPerTwip(double resolution) const;

  // ---- Text (metro_text.cpp) ----
  std::u16string TakeTextOf(const qvPDFFont& font, std::uint32_t code);
  void AddGlyph(const GlyphRun::Style& style, FontPart::Glyph glyph, std::u16string_view text,
                qvPointF place, float advance);
  void AddShownGlyphs(const qvContentText& text, ST_RscRefColor color);
  void AddHiddenText(const qvContentText& text, std::size_t index, std::u16string_view characters);
  void DrawOutlines(const qvContentText& text);
  void EndRun();

  PackageOutput& output_;
  qvMatrix to_units_;  // from twips, without the viewport's origin
  qvRectF area_;       // of the page or the tile, in units
  std::optional<CanvasStack> canvases_;
  ElementRef last_element_;
  std::uint64_t held_ = 0;  // bytes, by the paths of the page
  struct OpenGroup {
    std::size_t depth;  // of saved states
    qvPoint origin;
  };
  std::vector<OpenGroup> groups_;

  // Cells and glyphs may hold patterns and glyphs in turn, also themselves.
  static constexpr int deepest_nesting = 3;
  int nesting_ = 0;
  int glyph_depth_ = 0;

  // The last ones that were made, for the same origin.
  struct KnownTiles {
    qvFill fill;
    qvPoint origin;
    BrushRef brush;
  };
  std::vector<KnownTiles> known_tiles_;
  struct {
    qvRef<IqvSoftMask> mask;
    qvPoint origin;
    BrushRef brush;
  } known_mask_;

  std::optional<GlyphRun> run_;  // that more glyphs may join
  MetroString run_name_;
  const IqvDrawingOwner* run_owner_ = nullptr;
  Resolver resolve_link_;
  MetroString drawn_link_;  // as the object has it
  MetroString link_;
  std::optional<std::u16string> actual_text_;  // what no glyph has taken of it
};

}  // namespace xps
