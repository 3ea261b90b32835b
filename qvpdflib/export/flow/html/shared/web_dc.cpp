#include "export/flow/html/shared/web_dc.h"

#include <algorithm>
#include <cmath>

#include "dc/drawing_owner.h"
#include "dc/text/glyph_outlines.h"
#include "fonts/codes/glyph_names.h"
#include "platform/rounding.h"
#include "report/export/export_links.h"

namespace html {
namespace {

// Those for private use mean something in their own font only.
bool IsKnownToBrowsers(char16_t unit) {
  return unit >= u' ' && !(unit >= 0xE000 && unit <= 0xF8FF) && unit != 0xFFFD;
}

bool IsSecondHalf(char16_t unit) {
  return (unit & 0xFC00) == 0xDC00;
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
  link_areas_.clear();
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

// ---- Links ----

void qvWebDC::AddLinkArea(const qvRectF& area, const std::string& target) {
  const qvRectF box = GetMatrixToPaper().BoundsOf(area).Intersected(paper);
  if (!box.IsEmpty()) link_areas_.push_back({box, target});
}

std::string qvWebDC::AttributesOfLink(const std::string& link) const {
  const bool names_page = link.empty() || qvReadLinkedPage(link) || !targets_.resolve;
  const std::string target = names_page ? link : targets_.resolve(link);
  if (const std::optional<std::size_t> page = qvReadLinkedPage(target)) {
    const auto place = std::ranges::find(targets_.pages, *page);
    return place == targets_.pages.end()
               ? std::string()
               : AttributesOfPage(static_cast<std::size_t>(place - targets_.pages.begin()));
  }
  if (target.empty() || !qvIsSafeLink(target)) return {};
  return " href=\"" + EscapeText(target) + "\"";
}

void qvWebDC::LinkWords(qvDrawnLine& line) {
  const qvRectF bounds = line.GetBounds();
  std::vector<LinkArea*> near;
  for (LinkArea& area : link_areas_) {
    if (!area.box.Intersected(bounds).IsEmpty()) near.push_back(&area);
  }
  if (near.empty()) return;
  const qvMatrix to_paper =
      qvMatrix::Rotation(-line.angle).Then(qvMatrix::Translation(line.origin.x, line.origin.y));
  std::vector<qvDrawnRun> runs;
  for (qvDrawnRun& run : line.runs) {
    const auto link_at = [&](float start, float end) -> LinkArea* {
      const qvPointF middle = to_paper.Apply({(start + end) / 2, -run.rise - run.style.size / 4});
      const auto found = std::ranges::find_if(
          near, [&](const LinkArea* area) { return area->box.Contains(middle.x, middle.y); });
      return found == near.end() ? nullptr : *found;
    };
    // Only the ends of what is read from the right are known.
    const std::size_t step = run.has_right_to_left ? run.text.size() : 1;
    const auto area_of = [&](std::size_t first) {
      return run.style.link.empty() ? link_at(run.places[first], run.places[first + step])
                                    : nullptr;
    };
    for (std::size_t first = 0, end; first < run.text.size(); first = end) {
      LinkArea* const area = area_of(first);
      for (end = first + step;
           end < run.text.size() && (IsSecondHalf(run.text[end]) || area_of(end) == area);)
        end += step;
      qvDrawnRun piece = run;
      piece.text = run.text.substr(first, end - first);
      piece.places.assign(run.places.begin() + static_cast<std::ptrdiff_t>(first),
                          run.places.begin() + static_cast<std::ptrdiff_t>(end) + 1);
      if (area) piece.style.link = area->target;
      if (area) area->has_words = true;
      runs.push_back(std::move(piece));
    }
  }
  line.runs = std::move(runs);
}

void qvWebDC::WriteOtherLinks(double page_offset) {
  for (const LinkArea& area : link_areas_) {
    const std::string attributes = area.has_words ? std::string() : AttributesOfLink(area.target);
    if (attributes.empty()) continue;
    markup_ << "<a" << attributes
            << " style=\"position:absolute;z-index:9;left:" << ToPoints(area.box.left)
            << "pt;top:" << ToPoints(area.box.top + page_offset)
            << "pt;width:" << ToPoints(area.box.Width())
            << "pt;height:" << ToPoints(area.box.Height()) << "pt;\"></a>\n";
  }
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
  const bool is_for_machines = DrawsOutlines() && bar_fonts_.Show(text.font, text.codes);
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
