// The device that writes an RTF file: its frame, its pages and what is drawn on them. All that is
// collected. Whoever draws a page then has its shapes written, and its text placed here, or lets
// that flow (rtf_layout_renderer.h).
#pragma once

#include <optional>
#include <string>

#include "export/flow/rtf_export/graphics/rtf_graphics.h"
#include "export/flow/rtf_export/markup/rtf_resources.h"
#include "export/flow/rtf_export/rtf_export.h"
#include "fonts/bar_fonts.h"

class qvRtfDC : public qvPageTextDC {
 public:
  struct Information {
    std::u16string title;
    std::u16string author;
    std::u16string generator;
  };
  qvRtfDC(qvIOBasic& pages, qvRtfExportOptions option, std::u16string_view default_face,
          COLORREF page_color);

  // What stands before the pages, when all are written: it lists their fonts and colours.
  std::string FormatHead(const Information& information) const;
  bool EndDocument() override;
  void StartPage(int width, int height) override;

  void DrawPath(const qvPathRef& path, FillRule rule) override;
  bool NeedsImage(const qvRectF&) override { return HasShapes(); }
  bool CanPassThroughImage(qvEncodedPicture::Code code) const override { return qvIsJpeg(code); }
  void DrawImage(const qvDrawnImage& image) override;
  bool TakeText(const qvContentText& text) override;
  void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em_to_page,
                  std::span<const qvPlacedGlyph> glyphs) override;
  void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                          const qvMatrix& glyph_to_page) override;
  bool BeginGroup(const Group& group) override;
  void EndGroup() override { groups_.End(); }

  // ---- When the page is drawn ----
  // Before anything of it is written.
  void AddResources(const qvPageText& text) { resources_.Add(text); }
  // Into the paragraph with which the page has begun. Turned lines are among them, and leave the
  // text.
  void WriteShapes(qvPageText& text);
  // Tables first, then a frame for each block.
  void WritePlacedText(qvPageText text);

  bool HasShapes() const { return option_ != qvRtfExportOptions::RtfText; }
  const qvRtfResources& GetResources() const { return resources_; }
  void Write(std::string_view markup);
  // Inside of a paragraph.
  void WriteTextBox(const qvTextBlock& block);
  // What follows stands on the same page, in columns of these widths; none = across the page.
  void StartColumns(std::span<const std::int32_t> widths);

 private:
  void WritePageSetup();
  void AddDrawing(qvKeptDrawing drawing);

  qvIOBasic& output_;
  qvRtfExportOptions option_;
  qvRtfResources resources_;
  qvRtfGraphics graphics_;
  qvBarFonts bar_fonts_;
  qvOpenGroups groups_{*this};
  std::optional<qvPoint> page_size_;  // of the last page
  bool has_columns_on_page_ = false;
  int glyph_depth_ = 0;
};
