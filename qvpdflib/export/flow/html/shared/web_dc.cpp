#include "export/flow/html/shared/web_dc.h"

#include <algorithm>
#include <cmath>

#include "dc/drawing_owner.h"
#include "dc/text/glyph_outlines.h"
#include "fonts/bar_fonts.h"
#include "fonts/codes/glyph_names.h"
#include "platform/rounding.h"

namespace html {
namespace {

// Those for private use mean something in their own font only.
bool IsKnownToBrowsers(char16_t unit) {
  return unit >= u' ' && !(unit >= 0xE000 && unit <= 0xF8FF) && unit != 0xFFFD;
}

// Large operators and brackets hang far below the line, in a font of their own. No character stands
// for them, so they would be taken for the letters that have their codes.
bool IsPieceOfFormula(const qvPDFFont& font, std::uint32_t code) {
  const auto& face = font.GetFace();
  if (!face || font.TakesText() || face->BoundingBox().top > -face->UnitsPerEm() * 3 / 2)
    return false;
  const std::string name = face->GlyphName(font.GetGlyphIndex(code));
  return face->GetFormat() != qvFontFace::Format::TrueType && !name.empty() &&
         qvTextOfGlyphName(name).empty();
}

}  // namespace

// ---- Pages and groups ----

void qvWebDC::StartPage(int width, int height) {
  paper = {0, 0, static_cast<float>(width), static_cast<float>(height)};
  known_clip_.reset();
}

void qvWebDC::ShowArea(const qvRectF& area, double unit) {
  page_unit = unit;
  SetViewportOrigin({qvRounded(area.left), qvRounded(area.top)});
}

void qvWebDC::EndPage() {
  EndActualText();
  FlushText();
  while (!groups_.empty())
    EndGroup();
  qvDC::EndPage();
}

bool qvWebDC::BeginGroup(const Group& group) {
  constexpr std::size_t most_layers = 16;
  const qvTransparency transparency = AsShown(group.transparency);
  const bool is_layer = !transparency.IsOpaque() && layer_count_ < most_layers;
  if (is_layer) {
    FlushText();
    BeginLayer(transparency);
    ++layer_count_;
  }
  SaveState();
  groups_.push_back({states_.Depth(), origin_, is_layer});
  if (is_layer) State().clip = nullptr;
  SetTransparency({});
  return true;
}

void qvWebDC::EndGroup() {
  if (groups_.empty()) return;
  const OpenGroup group = groups_.back();
  FlushText();
  groups_.pop_back();
  if (group.is_layer) {
    EndLayer();
    --layer_count_;
  }
  while (states_.Depth() >= group.depth)
    states_.Restore();
  SetViewportOrigin(group.origin);
}

// ---- Surroundings ----

void qvWebDC::SetClipPath(const qvClipRef& clip) {
  if (clip == State().clip) return;
  if (const PaperClip former = OnPaper(State().clip); OnPaper(clip) != former) FlushText();
  qvDC::SetClipPath(clip);
}

bool qvWebDC::SetTransparency(const qvTransparency& transparency) {
  if (State().transparency != transparency) FlushText();
  return qvDC::SetTransparency(transparency);
}

qvPoint qvWebDC::SetViewportOrigin(qvPoint origin) {
  if (origin != origin_) FlushText();
  return qvDC::SetViewportOrigin(origin);
}

const PaperClip& qvWebDC::OnPaper(const qvClipRef& clip) {
  const qvMatrix to_paper = GetMatrixToPaper();
  if (known_clip_ != clip || known_paper_clip_.to_paper != to_paper) {
    known_clip_ = clip;
    known_paper_clip_ = PaperClip(clip, to_paper, paper);
  }
  return known_paper_clip_;
}

qvRectF qvWebDC::ShownPartOf(const qvRectF& box) {
  return GetMatrixToPaper().BoundsOf(box).Inflated(1, 1).Intersected(OnPaper(State().clip).box);
}

qvRectF qvWebDC::ReachOf(const qvPath& path) const {
  const float reach = State().pen.IsVisible() ? std::max(State().pen.GetReach(), 10.0f) : 0;
  return path.Bounds().Inflated(reach, reach);
}

qvRectF qvWebDC::CoreOf(const qvDrawnLine& line) {
  const float tips = line.GetMainRun().style.size / 4;
  return line.GetBounds().Inflated(-tips, -tips);
}

qvTransparency qvWebDC::AsShown(qvTransparency transparency) const {
  if (mixing < Mixing::Opacity) transparency.fill_alpha = transparency.stroke_alpha = 1;
  if (mixing < Mixing::BlendModes) transparency.blend_mode = BlendMode::Normal;
  if (mixing < Mixing::SoftMasks && transparency.soft_mask && !transparency.soft_mask->IsShape())
    transparency.soft_mask = nullptr;
  if (!transparency.IsOpaque()) transparency.transfer = nullptr;
  return transparency;
}

COLORREF qvWebDC::AsShown(COLORREF color) const {
  const auto curves = AsShown(State().transparency).transfer;
  return curves ? qvWithCurves(color, *curves) : color;
}

std::optional<qvDrawnImage> qvWebDC::AsShown(qvDrawnImage image) const {
  if (!image.rows || !image.placement.Inverse() || (image.stencil && !State().fill.IsVisible()))
    return std::nullopt;
  if (mixing == Mixing::None) image.mask = nullptr;
  const auto curves = AsShown(State().transparency).transfer;
  if (curves && !image.stencil) image = qvWithCurves(std::move(image), *curves);
  return qvWithEnoughPixels(std::move(image), qvMatrix::Scale(0, 0));
}

COLORREF qvWebDC::InkOf(const qvDrawnImage& image) const {
  const qvFill& fill = State().fill;
  return !image.stencil ? 0 : AsShown(fill.brush ? fill.color & 0xFFFFFF : fill.color);
}

std::string qvWebDC::StyleOfPicture(const qvDrawnImage& image, float opacity) const {
  Markup style;
  if (opacity < 1) style << "opacity:" << opacity << "; ";
  // Browsers blur what they enlarge; pages show its pixels as squares from four times on.
  constexpr double four_pixels = 4 * 15;
  const qvMatrix on_paper = image.placement.Then(GetMatrixToPaper());
  if (!image.interpolate &&
      std::hypot(on_paper.a, on_paper.b) >= four_pixels * image.rows->Width() &&
      std::hypot(on_paper.c, on_paper.d) >= four_pixels * image.rows->Height())
    style << "image-rendering:pixelated; ";
  return style.Take();
}

// ---- Glyphs without characters ----

bool qvWebDC::HasCharacters(const qvContentText& text, std::size_t index) {
  const IqvLineFont::Code& code = text.codes[index];
  std::u16string characters;
  text.font.AppendText(code.code, characters);
  const bool is_translated = !characters.empty() && !IsPieceOfFormula(text.font, code.code);
  has_untranslated_text_ |= !is_translated;
  return is_translated && (code.blank || IsKnownToBrowsers(characters.front()));
}

bool qvWebDC::TakeText(const qvContentText& text) {
  const TextRenderMode mode = State().text_render_mode;
  if (!qvPaintsText(mode)) return true;
  const bool is_for_machines = DrawsOutlines() && qvShowsBars(text.font, text.codes);
  const auto is_written = [&](std::size_t index) {
    if (is_for_machines) return false;
    return is_in_actual_text_ || HasCharacters(text, index) || !DrawsOutlines();
  };
  for (std::size_t first = 0, end = 0; first < text.codes.size(); first = end) {
    const bool writes = is_written(end++);
    while (end < text.codes.size() && is_written(end) == writes)
      ++end;
    const qvContentText piece{
        text.font, text.codes.subspan(first, end - first), text.places.subspan(first, end - first),
        end < text.codes.size() ? text.places[end] : text.end, text.em_to_page};
    if (!writes || !qvDrawnTextDC::TakeText(piece)) DrawCodes(piece);
  }
  return true;
}

void qvWebDC::BeginActualText(std::u16string_view text) {
  is_in_actual_text_ = true;
  qvDrawnTextDC::BeginActualText(text);
}

void qvWebDC::EndActualText() {
  is_in_actual_text_ = false;
  qvDrawnTextDC::EndActualText();
}

void qvWebDC::DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em_to_page,
                         std::span<const qvPlacedGlyph> glyphs) {
  qvGlyphOutlines outlines;
  outlines.DrawGlyphs(face, em_to_page, glyphs);
  if (!outlines.IsEmpty()) DrawOutlinesOfText(outlines.TakePath());
}

void qvWebDC::DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                                 const qvMatrix& glyph_to_page) {
  constexpr int deepest_nesting = 3;
  if (!GetOwner() || glyph_depth_ == deepest_nesting) return;
  ++glyph_depth_;
  RunGlyphProcedure(content, resources, glyph_to_page);
  --glyph_depth_;
}

}  // namespace html
