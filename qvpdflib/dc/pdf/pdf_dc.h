// The device that turns drawing into PDF content: of pages, forms, appearances and the cells of
// patterns. It notes the state as it is selected and writes of it what a drawing needs and the
// stream doesn't have yet; so a state that is saved, selected and restored without being drawn
// with costs no byte.
//
// Fonts, pictures, patterns and the like become resources, which the content calls by name: of
// the document's current page, or of the form that is being written. Whoever needs the stream
// complete ends the page or deletes the device: both close what is open.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "colorspace/shadings/pattern.h"
#include "dc/device.h"
#include "dc/pdf/content.h"

class StreamWrapper;
class qvPDFDocument;
class qvPDFExtGState;
class qvPDFImage;
class qvPDFMask;
class qvTextLine;

class qvPdfDC : public qvDC {
 public:
  // Of a page that is so high (twips): PDF counts from the bottom. 0: the top is at 0, as forms
  // with their origin there want it.
  qvPdfDC(StreamWrapper& out, int page_height, qvPDFDocument& document);
  // For everything with resources of its own.
  qvPdfDC(StreamWrapper& out, int page_height, qvResourceMap& names);
  ~qvPdfDC() override;

  DCKind GetKind() const override { return DCKind::Pdf; }
  // From twips to the points of the content.
  qvMatrix GetPageMatrix() const;
  // From twips to the space from which patterns count.
  qvMatrix GetPatternMatrix() const;

  // ---- Drawing into the midst of other content ----
  // From the space in which that content begins to twips.
  void SetDefaultSpace(const qvMatrix& to_page);
  // What is in force there.
  struct Surroundings {
    qvMatrix ctm;    // from its user space to twips
    qvClipRef clip;  // isn't written again for what it clips
    qvTransparency transparency;
    bool distorts_text = false;  // by a horizontal scale or a rise
  };
  // What is drawn between both doesn't depend on the surroundings, and leaves them as they were.
  void BeginInsertion(const Surroundings& surroundings);
  void EndInsertion();

  void DrawPath(const qvPathRef& path, FillRule rule) override;

  void DrawImage(const qvDrawnImage& image) override;
  bool CanPassThroughImage(qvEncodedPicture::Code code) const override;
  bool SupportsXObjects() const override { return true; }
  bool DrawXObject(const qvXObjectPlacement& placement) override;

  float DrawText(const qvTextRun& run) override;
  void DrawCodes(const qvContentText& text) override;
  void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em_to_page,
                  std::span<const qvPlacedGlyph> glyphs) override;
  void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                          const qvMatrix& glyph_to_page) override;
  // Glyphs without a font of the document bring one along, with those that are used. Pages whose
  // devices share these fonts share them in the document.
  void ShareFaceFonts(const qvPdfDC& other) { face_fonts_ = other.face_fonts_; }
  void ApplyTextClip() override;

  // Opens what the mode stands for and closes what was open. Drawing does so by itself; who
  // writes into the stream between two drawings asks for None before.
  void SetContentMode(ContentMode mode) override;
  qvPoint SetViewportOrigin(qvPoint origin) override;
  void EndPage() override;

  bool BeginGroup(const Group& group) override;
  void EndGroup() override;

  // The name is that of the layer among the page's properties.
  void BeginOptionalContent(const qvString& layer) override;
  void BeginMarkedContent(std::string_view tag, std::string_view properties) override;
  void EndMarkedContent() override;
  void BeginActualText(std::u16string_view text) override;
  void EndActualText() override { EndMarkedContent(); }
  // Marked content whose clips begin and end inside of it. The layer is a group or a membership.
  void BeginLayer(const qvRef<qvPDFResource>& layer);
  void BeginTag(std::string_view tag, std::string_view properties);
  void EndLayerOrTag();
  // Pictures and forms bring their own layer along, unless it is written around them.
  void SetBringsOwnLayers(bool brings) { brings_own_layers_ = brings; }

  // For brushes that know a pattern of their own (IqvFill::ApplyToPdfDC). Its matrix leads to
  // the content's points.
  void UsePattern(qvRef<qvPDFPattern> pattern) { brush_pattern_ = std::move(pattern); }
  // What was drawn into the stream becomes the content of a form or a pattern.
  static void SetContent(qvPDFResource& resource, StreamWrapper& stream);

 private:
  struct OpenGroup {
    std::size_t depth = 0;  // of saved states
    qvPoint origin;
    qvTransparency transparency;
    // Of groups that are a form:
    qvRef<qvPDFImage> form;
    std::unique_ptr<StreamWrapper> stream;
    std::unique_ptr<qvPdfContent> content;
  };
  struct KnownPattern {
    qvFill fill;
    qvRef<qvPDFPattern> pattern;
  };
  struct GlyphRun;
  using FaceFonts = std::map<std::shared_ptr<const qvFontFace>, qvRef<qvPDFFont>>;

  // ---- State (pdf_dc.cpp) ----
  // Everything but the pen that a drawing needs is in force after it. Null: not used.
  void Prepare(const qvPdfPaint* fill, float fill_alpha, const qvPdfPaint* stroke,
               float stroke_alpha);
  void PrepareClip();
  void PrepareTransparency(float stroke_alpha, float fill_alpha);
  void PreparePaint(const qvPdfPaint& wanted, bool of_lines);
  void PreparePen();
  void WriteColor(COLORREF color, bool of_lines);
  bool WriteDocumentColor(const qvPdfPaint& paint, const std::optional<qvPdfPaint>& before,
                          bool of_lines);
  void WriteClipPart(const qvClip& part);
  void WritePath(const qvPath& path, bool for_lines);
  // False when the fill is no line (line_mask.h), or can't be written as one.
  bool FillAsLine(const qvPath& area);
  void DrawPathWith(const qvPathRef& path, FillRule rule, const qvPdfPaint* fill,
                    const qvPdfPaint* stroke);
  void PaintPath(const qvPathRef& path, FillRule rule, bool fills, bool strokes);
  void WriteRectangle(const qvRectF& rect);
  qvPdfContent& Point(qvPointF point);
  // What holds for one origin only.
  void ForgetPlaces();

  // ---- Patterns, masks and groups (fill.cpp) ----
  // Null when the fill can't be a pattern of the document.
  qvRef<qvPDFPattern> PatternOf(const qvFill& fill);
  qvRef<qvPDFPattern> PatternOf(const qvGradient& gradient);
  qvRef<qvPDFPattern> MakePattern(const qvFill& fill);
  qvRef<qvPDFPattern> MakeHatch(HatchStyle style);
  qvRef<qvPDFPattern> MakeTiles(const IqvFill& brush, const qvTiling& tiling);
  void WritePattern(const qvFill& fill, bool of_lines);
  // Fills with such a brush by other means.
  void FillWithoutPattern(const qvPathRef& path, FillRule rule);
  void FillWithOpacities(const qvPathRef& path, FillRule rule, const qvGradient& gradient);
  void FillWithPixels(const qvPathRef& path, FillRule rule, const IqvFill& brush);
  // Draws the content of a form or pattern: on the page, or from the top left corner on.
  void DrawNested(qvPDFResource& resource, bool on_page, const std::function<void(qvDC&)>& draw);
  qvRef<qvPDFImage> MakeForm(const qvRectF& box, qvDictionary group) const;
  qvRef<qvPDFMask> MakeMask(const IqvSoftMask& mask);

  // ---- Pictures (image.cpp) ----
  void Place(const qvRef<qvPDFResource>& object, const qvMatrix& to_page,
             const std::function<void(qvPdfContent&)>& before = {});
  qvRef<qvPDFResource> WithoutLayer(const qvRef<qvPDFResource>& object);
  // Selects the fill with which a stencil is painted; false when nothing would be seen.
  bool PrepareStencil();
  bool PlaceInline(qvPDFImage& image, const qvMatrix& to_page);

  // ---- Text (text.cpp) ----
  void ShowGlyphs(const GlyphRun& all);
  void PrepareText(const GlyphRun& run);
  void PrepareFont(qvPDFFont& font, double size);
  void BeginTextLine(const qvMatrix& matrix);
  void WriteTextLine(const GlyphRun& run, std::size_t first, std::span<const int> gaps);
  void DrawRules(const qvTextLine& line);

  int page_height_;
  std::optional<qvMatrix> to_default_space_;  // from twips; none = to the points of the content
  qvRectF page_area_;  // all that can be seen, without an origin; empty = not known
  std::unique_ptr<qvPdfContent> page_content_;
  std::vector<OpenGroup> groups_;
  qvPdfContent* content_;  // of the innermost group that is a form, or of the page

  qvMatrix text_line_;  // of the open text object: where its present line begins
  qvPathBuilder text_clip_;
  std::shared_ptr<FaceFonts> face_fonts_ = std::make_shared<FaceFonts>();

  qvRef<qvPDFPattern> brush_pattern_;
  std::vector<KnownPattern> known_patterns_;
  std::size_t next_known_pattern_ = 0;
  std::map<std::vector<double>, qvRef<qvPDFPattern>> known_gradients_;  // by all their numbers
  qvRef<qvPDFColorSpace> uncolored_space_;  // of patterns that take a colour
  std::vector<std::pair<qvTransparency, qvRef<qvPDFExtGState>>> known_states_;
  bool brings_own_layers_ = true;
  struct LayerlessCopy {
    qvRef<qvPDFResource> original;  // held, so that nothing else takes its address
    qvRef<qvPDFResource> copy;
  };
  std::map<const qvPDFResource*, LayerlessCopy> without_layer_;

  // Cells and masks may hold patterns and masks in turn, also themselves.
  static constexpr int deepest_nesting = 12;
  int nesting_ = 0;
};
