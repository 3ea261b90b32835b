// Text as runs of glyphs, or as outlines with hidden glyphs above them.
#include "dc/text/content_line.h"
#include "dc/text/glyph_outlines.h"
#include "fonts/font.h"
#include "fonts/glyph_text.h"
#include "platform/text.h"
#include "report/objects/pdf_object.h"
#include "xps/export/metro_dc.h"

namespace xps {
namespace {

// Finds out what a font draws for one code.
struct GlyphFinder : IqvGlyphTarget {
  void DrawGlyphs(const std::shared_ptr<const qvFontFace>& its_face, const qvMatrix& its_matrix,
                  std::span<const qvPlacedGlyph> glyphs) override {
    // An empty call leaves the face null, which AddShownGlyphs takes to mean that the code draws
    // nothing here.
    if (glyphs.empty()) return;
    face = its_face;
    em_to_page = its_matrix;
    placed = glyphs.front();
  }

  std::shared_ptr<const qvFontFace> face;
  qvMatrix em_to_page;
  qvPlacedGlyph placed;
};

// What markup can't hold must not shift the characters after it against their glyphs.
std::u16string AsMarkupHoldsIt(std::u16string_view text) {
  std::u16string held;
  for (std::size_t at = 0; at < text.size();) {
    // Each character is replaced by exactly one of the same length in UTF-16: a tab becomes a
    // space and U+FFFE becomes U+FFFD. That keeps the count which the shares of hidden text are
    // based on.
    const char32_t character = NextCharacter(text, at);
    const bool is_none = character == 0xFFFE || character == 0xFFFF;
    AppendWide(held, character < U' ' ? U' ' : is_none ? U'\uFFFD' : character);
  }
  return held;
}

}  // namespace

void qvMetroDC::SetCurrentObject(std::string_view link) {
  if (link == drawn_link_) return;
  // The open run has to end before link_ changes, since EndRun gives its glyphs the link that is
  // set at that moment. An unchanged link lets the run go on.
  EndRun();
  drawn_link_ = link;
  link_ = resolve_link_ && !link.empty() ? resolve_link_(link) : MetroString();
}

float qvMetroDC::DrawText(const qvTextRun& run) {
  const qvRef<qvPDFFont> font = State().font;
  if (!font) return run.x;
  const qvContentLine line(*font, run, reverse_text);
  const TextRenderMode mode = State().text_render_mode;
  if (const auto rules = line.Rules(); !rules.empty() && line.Width() != 0 && qvPaintsText(mode)) {
    const qvTextLine::Rule& rule = rules.front();
    SaveState();
    SelectPen(qvPen(rule.width, State().text_color));
    // A line is drawn with the stroke's alpha, but this one belongs to filled text and has to be
    // as transparent as that. The saved state brings both pen and alpha back.
    State().transparency.stroke_alpha = State().transparency.fill_alpha;
    DrawLine(rule.from.x, rule.from.y, rule.to.x, rule.to.y);
    RestoreState();
  }
  DrawCodes(line.AsContentText());
  return run.x + line.Width();
}

void qvMetroDC::DrawCodes(const qvContentText& text) {
  if (text.codes.empty() || !Enter(State().transparency)) return;
  const TextRenderMode mode = State().text_render_mode;
  // Glyphs can only be filled. Stroked text, or a font that can't be written, is painted as
  // outlines and gets hidden text above them; a mode that paints nothing gets the hidden text
  // alone.
  const bool is_plain = qvFillsText(mode) && !qvStrokesText(mode);
  if (is_plain && text.font.CanWriteAsGlyphs())
    return AddShownGlyphs(text, ColorOf(State().text_color, State().transparency.fill_alpha));
  if (qvPaintsText(mode)) DrawOutlines(text);
  for (std::size_t i = 0; i < text.codes.size(); ++i)
    AddHiddenText(text, i, TakeTextOf(text.font, text.codes[i].code));
}

// ---- Outlines ----

void qvMetroDC::DrawOutlines(const qvContentText& text) {
  // Without a face there are no outlines to lay out, so the base class draws the codes.
  if (!text.font.GetFace()) return qvDC::DrawCodes(text);
  qvGlyphOutlines outlines;
  text.font.LayoutGlyphRun(outlines, text.em_to_page, text.codes, text.places);
  DrawOutlinesOfText(outlines.TakePath());
}

void qvMetroDC::DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                                   const qvMatrix& glyph_to_page) {
  // A glyph procedure can show text whose glyphs are procedures again; the depth ends such a chain
  // at deepest_nesting.
  if (!GetOwner() || glyph_depth_ >= deepest_nesting) return;
  ++glyph_depth_;
  RunGlyphProcedure(content, resources, glyph_to_page);
  Enter(State().transparency);
  --glyph_depth_;
}

// ---- Glyphs ----

std::u16string qvMetroDC::TakeTextOf(const qvPDFFont& font, std::uint32_t code) {
  // The first code takes all of the actual text and leaves an empty string behind, so the codes
  // after it get no characters rather than the same ones again.
  if (actual_text_) return AsMarkupHoldsIt(std::exchange(*actual_text_, {}));
  return AsMarkupHoldsIt(qvTextOfCode(font, code));
}

void qvMetroDC::AddShownGlyphs(const qvContentText& text, ST_RscRefColor color) {
  const qvMatrix to_units = ToUnits();
  const double em = std::hypot(text.em_to_page.a, text.em_to_page.b);
  const qvFontFace* face = nullptr;
  FontPart* font = nullptr;
  for (std::size_t i = 0; i < text.codes.size(); ++i) {
    const std::u16string characters = TakeTextOf(text.font, text.codes[i].code);
    GlyphFinder found;
    // Codes are laid out one at a time, since each may come from another face, with a matrix of
    // its own.
    text.font.LayoutGlyphRun(found, text.em_to_page, text.codes.subspan(i, 1),
                             text.places.subspan(i, 1));
    if (!found.face) {
      // A code without a glyph still keeps its characters as hidden text, except for a single
      // space, which is dropped.
      if (characters != u" ") AddHiddenText(text, i, characters);
      continue;
    }
    // The font is registered again only where the face changes. It is marked as whole only for the
    // font's own face, not for a substitute.
    if (std::exchange(face, found.face.get()) != found.face.get()) {
      font = &output_.RegisterFont(found.face);
      if (text.font.IsWhole() && found.face == text.font.GetFace()) font->SetWhole();
    }
    FontPart::Glyph glyph = font->Use(found.placed.glyph);
    const qvMatrix& own = found.em_to_page;
    // The width of this glyph's em against that of the text: 9 against 12 gives 0.75.
    auto narrowing = static_cast<float>(std::hypot(own.a, own.b) / em);
    // A substitute's glyphs are narrowed one by one: a matrix for each would part the words.
    const bool is_only_narrowed =
        narrowing < 0.999f && own.c == text.em_to_page.c && own.d == text.em_to_page.d;
    // A glyph 0.6 wide is asked for at 0.6 * 0.75 = 0.45. With that it takes the matrix of the
    // text, so the run can go on, and its advance stays undivided. If there is none, the narrow
    // matrix remains, and an advance of 0.45 is divided by 0.75 to count in its smaller em.
    if (const auto narrowed = is_only_narrowed
                                  ? font->UseNarrowed(glyph.number, glyph.width * narrowing)
                                  : std::nullopt) {
      glyph = *narrowed;
      found.em_to_page = text.em_to_page;
      narrowing = 1;
    }
    // The translation is left out of the style, or no two glyphs at different places would share a
    // run.
    AddGlyph({font, found.em_to_page.Then(to_units).WithoutTranslation(), color}, glyph, characters,
             {found.placed.x, found.placed.y}, text.codes[i].advance / narrowing);
  }
}

// The characters of a ligature share its width.
void qvMetroDC::AddHiddenText(const qvContentText& text, std::size_t index,
                              std::u16string_view characters) {
  FontPart* const font = output_.RegisterDefaultFont();
  const float size = text.font.GetApparentEm();
  // The negated comparison also turns away a size that is not a number; the advance is divided by
  // it below.
  if (!font || !(size > 0)) return;
  qvMatrix em_to_page = qvMatrix::Scale(size, size).Then(text.em_to_page);
  // Upright text advances downwards: this turn takes the direction (1, 0) to (0, -1) before the
  // text's own matrix applies.
  if (text.font.IsUpright()) em_to_page = qvMatrix{0, -1, 1, 0, 0, 0}.Then(em_to_page);
  const GlyphRun::Style style{font, em_to_page.Then(ToUnits()).WithoutTranslation(), std::nullopt};
  const float advance = text.codes[index].advance / size;
  // Shares go by UTF-16 units: three letters on an advance of 0.9 get 0.3 each, and a surrogate
  // pair gets two shares. An empty text counts as one, which avoids a division by zero.
  const float share = advance / static_cast<float>(std::max<std::size_t>(characters.size(), 1));
  if (characters.empty())
    return AddGlyph(style, font->UseStretched(U' ', share), {}, text.places[index], share);
  for (std::size_t at = 0, next = 0; at < characters.size(); at = next) {
    const char32_t character = NextCharacter(characters, next);
    const float width = share * static_cast<float>(next - at);
    // Only the direction and scale of the matrix apply here, for the place of the code is added
    // afterwards.
    const qvPointF way = em_to_page.ApplyVector({share * static_cast<float>(at), 0});
    AddGlyph(style, font->UseStretched(character, width), characters.substr(at, next - at),
             {text.places[index].x + way.x, text.places[index].y + way.y}, width);
  }
}

void qvMetroDC::AddGlyph(const GlyphRun::Style& style, FontPart::Glyph glyph,
                         std::u16string_view text, qvPointF place, float advance) {
  const Point2D at = ToUnits().Apply(place);
  MetroString name;
  // The exchange comes first in the condition so that the owner is noted even when there is no
  // run. A name is only asked for when the owner changes or no run is open.
  if (std::exchange(run_owner_, GetOwner()) != GetOwner() || !run_) {
    if (const auto* const object = dynamic_cast<const qvPDFObject*>(GetOwner()))
      name = output_.TakeName(*object);
  }
  // A name forces a new run, because it has to stand on the first glyphs of its object. Otherwise
  // the run goes on as long as the style is equal and Add accepts the glyph.
  if (name.empty() && run_ && run_->GetStyle() == style && run_->Add(glyph, text, at, advance))
    return;
  EndRun();
  // A matrix without an inverse or a place that isn't finite can't be written, so such a glyph is
  // dropped after the former run has ended.
  if (!style.em_to_units.Inverse() || !std::isfinite(at.x + at.y)) return;
  run_.emplace(style, at).Add(glyph, text, at, advance);
  run_name_ = std::move(name);
}

void qvMetroDC::EndRun() {
  if (!run_) return;
  const bool is_xaml = output_.GetOptions().xaml;
  const std::vector<std::shared_ptr<Glyphs>> pieces = run_->Finish(!is_xaml);
  run_.reset();
  for (const std::shared_ptr<Glyphs>& glyphs : pieces) {
    // Only the first piece gets the name, since a name may occur once; the exchange leaves it
    // empty for the others.
    glyphs->Name = std::exchange(run_name_, {});
    glyphs->NavigateUri = link_;
    if (!is_xaml || glyphs->RenderTransform.IsIdentity()) {
      Append(glyphs);
      continue;
    }
    // Glyphs of XAML are written without a matrix.
    const auto canvas = std::make_shared<Canvas>();
    canvas->RenderTransform = std::exchange(glyphs->RenderTransform, {});
    canvas->Children = {glyphs};
    Append(canvas);
  }
}

}  // namespace xps
