/*
 * Turns the elements of a content stream into calls on a device: the state's clip, transparency
 * and colours are set first, then the element is drawn with its brush and pen. While a drawing
 * lives it is the device's owner and can be called back for the glyphs of Type 3 fonts, which run
 * through a further drawing on the given device. Pictures and text are drawn by free functions
 * that need no drawing, and text tries several ways until one has painted it.
 */
#include "report/content/targets/content_drawing.h"

#include "colorspace/images/sample_source.h"
#include "core/filters/filters.h"
#include "dc/screen/windows_dc.h"
#include "dc/text/glyph_outlines.h"
#include "pdf/syntax/reading/source.h"
#include "report/content/reading/content_interpreter.h"

#include <cmath>

// Drawings on one device nest: each puts back the owner it found, so the one made last has to end
// first.
qvContentDrawing::qvContentDrawing(qvDC& dc, qvContentContextRef context)
    : dc_(dc), context_(std::move(context)), former_owner_(dc.SetOwner(this)) {
  context_->SetPurpose(dc.purpose);
}

qvContentDrawing::~qvContentDrawing() {
  dc_.SetOwner(former_owner_);
}

int qvContentDrawing::GetPageHeight() const {
  const qvPDFPage* const page = context_->GetPage();
  return page ? page->GetPageFormat().GetCropAdjustedRect().bottom : 0;
}

void qvContentDrawing::Prepare(const qvContentState& state) {
  if (dc_.State().clip != state.clip) dc_.SetClipPath(state.clip);
  dc_.SetTransparency(state.transparency);
  dc_.SetColors(state.fill.color, state.stroke.color);
}

// ---- Elements --------------------------------------------------------------------------

void qvContentDrawing::DrawPath(const qvContentState& state, const qvPathRef& path, FillRule rule,
                                bool fills, bool strokes) {
  Prepare(state);
  // The device keeps its brush and pen between elements, so the part that isn't painted needs None
  // set.
  dc_.SelectBrush(fills ? state.fill.fill : qvFill::None());
  dc_.SelectPen(strokes ? state.GetPen() : qvPen::None());
  dc_.DrawPath(path, rule);
}

void qvContentDrawing::DrawImage(const qvContentState& state, qvPDFImage& image,
                                 const qvResourceMap& resources) {
  Prepare(state);
  dc_.SelectBrush(state.fill.fill);
  // A printer gets a file's picture as it is: with its inks, and without being decoded.
  const bool is_paper = dc_.purpose == DrawingPurpose::Print;
  // A picture with number 0, or one that the device declines, goes on to be decoded below.
  if (is_paper && image.GetSourceNumber() != 0 && dc_.DrawXObject({&image, state.ctm})) return;
  if (!qvDrawImage(dc_, image, resources, state.ctm, KeepOpen(image, resources)))
    context_->Report(qvContentProblem::Unreadable, image.GetId());
}

// A logo or a stamp is placed many times, and decoded for the first two of them. Null for a picture
// that wasn't met lately.
qvDrawnImage* qvContentDrawing::KeepOpen(qvPDFImage& image, const qvResourceMap& resources) {
  if (!dc_.HasPixels()) return nullptr;
  for (RecentImage& recent : recent_images_) {
    if (recent.image.get() == &image && recent.resources == &resources) return &recent.drawn;
  }
  // The fifth picture takes the place of the first (4 % 4 is 0) and drops its open rows. The new
  // entry stays without rows until the picture is met again and qvDrawImage fills it.
  recent_images_[next_recent_++ % recent_images_.size()] = {
      qvRef<qvPDFImage>(&image), &resources, {}};
  return nullptr;
}

void qvContentDrawing::DrawText(const qvContentState& state, const qvContentText& text) {
  Prepare(state);
  qvDrawText(dc_, text, state.text_mode, state.fill.fill, state.GetPen());
}

bool qvContentDrawing::InterpretContent(qvDC& dc, qvPDFCoreObject& stream,
                                        qvPDFCoreObject* resources, const qvMatrix& matrix) {
  return qvDrawGlyphContent(context_, dc, stream, resources, matrix);
}

// Two pixels of the picture stay for each one of the device, so that averaging them looks the same.
static int ChooseReduction(qvDC& dc, const qvPDFImage& image, const qvMatrix& to_page) {
  const auto* const screen = dynamic_cast<const qvWindowsDC*>(&dc);
  if (!screen) return 1;
  const qvMatrix to_pixels = to_page.Then(screen->GetCanvas().GetMatrix());
  int reduction = 1;
  // A picture 1000 pixels wide shown on 100 passes at 400 and 800 but not at 1600, so it is
  // reduced by 4, to 250. Its height has to pass as well.
  while (reduction < 8 &&
         image.GetWidth() >= 4 * reduction * std::hypot(to_pixels.a, to_pixels.b) &&
         image.GetHeight() >= 4 * reduction * std::hypot(to_pixels.c, to_pixels.d)) {
    reduction *= 2;
  }
  return reduction > 1 && qvLastFilterId(image) == int(FilterId::DCT) ? reduction : 1;
}

// Pages may give the name of a colour space a meaning of their own.
static qvPictureOrigin OriginOf(const qvPDFImage& image, const qvResourceMap& resources) {
  if (image.ColorSpace.IsName()) {
    const qvRef<qvPDFColorSpace> space = image.GetColorSpace(&resources);
    if (space && space.get() != &qvPDFColorSpace::Device(space->GetFamily())) return {};
  }
  return {qvWeak<qvPDFSource>(image.GetSource()), image.GetSourceNumber()};
}

bool qvDrawImage(qvDC& dc, const qvPDFImage& image, const qvResourceMap& resources,
                 const qvMatrix& to_page, qvDrawnImage* kept) {
  // Nothing is drawn, but nothing was found unreadable either.
  if (!dc.NeedsImage(to_page.BoundsOf({0, 0, 1, 1}))) return true;
  qvDrawnImage once;
  qvDrawnImage& drawn = kept ? *kept : once;
  const int reduction = ChooseReduction(dc, image, to_page);
  // Rows opened for one reduction don't serve another, as when a kept picture is placed again at a
  // different size.
  if (!drawn.rows || drawn.reduction != reduction) {
    drawn.reduction = reduction;
    drawn.rows = image.OpenRows(&resources, reduction);
    if (!drawn.rows) return false;
    drawn.mask = image.OpenMask(&resources);
  }
  if (!kept && dc.CanPassThroughImage(qvEncodedPicture::Code::JpegMedium)) {
    if (std::optional<Bytes> file = image.GetPlainJpeg(&resources)) {
      drawn.encoded.code = qvEncodedPicture::Code::JpegMedium;
      drawn.encoded.data = std::make_shared<const Bytes>(std::move(*file));
    }
  }
  if (dc.GetKind() == DCKind::Export) drawn.origin = OriginOf(image, resources);
  // Rows run downwards while the unit square runs upwards: (0, 0) becomes (0, 1), its top left
  // corner.
  drawn.placement = qvMatrix{1, 0, 0, -1, 0, 1}.Then(to_page);
  drawn.stencil = image.IsStencil();
  drawn.interpolate = image.Interpolate;
  // A matte of 0xFF8000 gives red 255, green 128 and blue 0.
  if (const auto matte = image.GetMatte(&resources))
    drawn.matte = qvRGB(*matte >> 16 & 255, *matte >> 8 & 255, *matte & 255);
  dc.DrawImage(drawn);
  // Asked after drawing, as damage may show only while the rows are read.
  return !drawn.rows->IsDamaged() && !(drawn.mask && drawn.mask->IsDamaged());
}

namespace {

// Runs the glyphs of a Type 3 font straight on the device: with a pattern, no two look the same.
class PatternedGlyphs : public IqvGlyphTarget {
 public:
  PatternedGlyphs(qvDC& dc, const qvFill& fill) : dc_(dc), fill_(fill) {}

  // Stays empty: only fonts without a face are laid out on this target, so there are no outlines
  // to draw.
  void DrawGlyphs(const std::shared_ptr<const qvFontFace>&, const qvMatrix&,
                  std::span<const qvPlacedGlyph>) override {}
  void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                          const qvMatrix& glyph_to_page) override {
    if (!dc_.GetOwner()) return;
    dc_.SaveState();
    // The glyph's content takes its fill from the device's state, so the brush has to be selected
    // before it runs.
    dc_.SelectBrush(fill_);
    dc_.GetOwner()->InterpretContent(dc_, content, resources, glyph_to_page);
    dc_.RestoreState();
  }

 private:
  qvDC& dc_;
  qvFill fill_;
};

}  // namespace

void qvDrawText(qvDC& dc, const qvContentText& text, TextRenderMode mode, const qvFill& fill,
                const qvPen& pen) {
  if (dc.GetKind() == DCKind::Export) {  // who takes the characters asks how they are painted
    dc.SetTextRenderMode(mode);
    dc.SetTextColor(fill.color);
    if (qvStrokesText(mode)) dc.SelectPen(pen);
  }
  // For an export the mode set above still includes clipping, which is dropped only for the ways
  // of drawing below.
  if (dc.TakeText(text)) return;
  // What clips is kept by the interpreter.
  mode = qvWithoutClipping(mode);
  const bool keeps_text = dc.GetKind() == DCKind::Pdf;  // also what can't be seen, to be found
  // The pattern fills the outlines of the whole run as one path. The mode then becomes invisible,
  // so that the codes aren't painted over it.
  if (fill.brush && qvFillsText(mode) && text.font.GetFace() && !keeps_text) {
    qvGlyphOutlines outlines;
    text.font.LayoutGlyphRun(outlines, text.em_to_page, text.codes, text.places);
    dc.SelectBrush(fill);
    dc.SelectPen(qvStrokesText(mode) ? pen : qvPen::None());
    if (!outlines.IsEmpty()) dc.DrawPath(outlines.TakePath(), FillRule::Winding);
    mode = TextRenderMode::Invisible;
  }
  if (fill.brush && mode != TextRenderMode::Invisible && !keeps_text && !text.font.GetFace()) {
    PatternedGlyphs glyphs(dc, fill);
    text.font.LayoutGlyphRun(glyphs, text.em_to_page, text.codes, text.places);
    mode = TextRenderMode::Invisible;
  }
  // On a device without pixels, invisible text still goes on as codes.
  if (mode == TextRenderMode::Invisible && dc.HasPixels()) return;
  if (keeps_text) dc.SelectBrush(fill);
  dc.SetTextRenderMode(mode);
  dc.SetTextColor(fill.color);
  if (qvStrokesText(mode)) dc.SelectPen(pen);
  dc.DrawCodes(text);
}

// The glyph starts from the device's clip and transparency, and the device's fill serves for its
// strokes as well. Without content it gives false before anything is drawn.
bool qvDrawGlyphContent(const qvContentContextRef& context, qvDC& dc, qvPDFCoreObject& stream,
                        qvPDFCoreObject* resources, const qvMatrix& matrix) {
  const qvContentContext::Running running(*context, stream);
  const auto content = running ? context->GetContent(stream) : nullptr;
  if (!content) return false;
  qvContentState state;
  state.ctm = matrix;
  state.clip = dc.State().clip;
  state.transparency = dc.State().transparency;
  state.fill.fill = state.stroke.fill = dc.State().fill;
  // A font without resources of its own falls back on those of the context.
  const auto* const font = dynamic_cast<qvPDFResource*>(resources);
  const bool has_resources = font && font->GetResources().HasValue();
  qvContentDrawing drawing(dc, context);
  qvContentInterpreter(context, drawing,
                       has_resources ? font->GetResources() : context->GetResources(), state)
      .Run(*content);
  return true;
}

// ---- Groups ----------------------------------------------------------------------------

void qvContentDrawing::BeginGroup(const qvContentState& state, const qvDC::Group& group) {
  // The clip and transparency set here are those of the state around the group, not of its
  // members.
  Prepare(state);
  dc_.BeginGroup(group);
}

void qvContentDrawing::EndGroup() {
  dc_.EndGroup();
}
