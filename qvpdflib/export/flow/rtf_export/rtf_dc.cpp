/*
 * Turns the drawing calls of a page into RTF: paths, pictures and glyph outlines are kept as
 * shapes, while text is mostly left to the base device. StartPage ends the page before, opens a
 * section if one is needed and leaves a thin paragraph open. WriteShapes fills and ends that
 * paragraph, so it has to come before any other text of the page. Tables and frames follow from
 * WritePlacedText, or a flow writes through Write and StartColumns. EndDocument closes the brace
 * that FormatHead opens, though the head is formatted last.
 */
#include "export/flow/rtf_export/rtf_dc.h"

#include <algorithm>
#include <cmath>

#include "core/streams/stream.h"
#include "dc/drawing_owner.h"
#include "dc/text/glyph_outlines.h"
#include "export/flow/rtf_export/markup/rtf_frames.h"
#include "export/flow/rtf_export/markup/rtf_table.h"
#include "export/flow/rtf_export/markup/rtf_words.h"
#include "platform/system/clock.h"

namespace {

// Of a drawing that lets nothing through there.
std::optional<qvRectF> OpaqueAreaOf(const qvKeptDrawing& drawing, const qvRectF& page) {
  // The whole box counts as covered, so a path has to be a plain rectangle: the box of a circle
  // would also take in text at its corners that is still seen.
  if (!drawing.transparency.IsOpaque() || drawing.IsClipped(page)) return std::nullopt;
  const qvFill& fill = drawing.fill;
  if (drawing.image) {
    if (!drawing.IsOpaquePicture()) return std::nullopt;
  } else if (fill.style != FillStyle::Solid || fill.Opacity() < 1 || !drawing.path->AsRectangle()) {
    return std::nullopt;
  }
  return drawing.Box();
}

std::string FormatCreationTime() {
  const std::int64_t now = qvNow();
  // RTF gives this time without a zone, so it is that of the local clock.
  const qvDateTime time = qvDateFromSeconds(now + qvLocalOffset(now));
  return "{\\creatim" + qvRtfWord("yr", time.year) + qvRtfWord("mo", time.month) +
         qvRtfWord("dy", time.day) + qvRtfWord("hr", time.hour) + qvRtfWord("min", time.minute) +
         qvRtfWord("sec", time.second) + '}';
}

// Of a text that its clip cuts, the glyphs whose middle is inside; one that lies wholly outside is
// kept.
qvContentText CutTextAtClip(const qvContentText& text, const qvClipRef& clip) {
  const auto is_inside = [&](std::size_t glyph) {
    // Half the advance along and 0.3 em up is about the middle of a letter. Only the direction and
    // size of the matrix are applied, as the place is already one on the page.
    const qvPointF middle = text.em_to_page.ApplyVector({text.codes[glyph].advance / 2, 0.3f});
    // A glyph has to lie within each rectangle up the chain of clips. Clips of other kinds are
    // passed over and cut nothing.
    for (const qvClip* part = clip.get(); part; part = part->GetParent().get()) {
      if (part->GetKind() == qvClip::Kind::Rectangle &&
          !part->GetRectangle().Normalized().Contains(text.places[glyph].x + middle.x,
                                                      text.places[glyph].y + middle.y))
        return false;
    }
    return true;
  };
  std::size_t first = 0, end = text.codes.size();
  // Only the two ends are trimmed, since the result must be one unbroken span. Of five glyphs with
  // the first and last outside, first is 1 and end is 4, so three are left.
  while (first < end && !is_inside(first))
    ++first;
  while (first < end && !is_inside(end - 1))
    --end;
  if (first == end) return text;
  // The cut text ends where the first glyph dropped behind it stood.
  return {text.font, text.codes.subspan(first, end - first),
          text.places.subspan(first, end - first),
          end < text.places.size() ? text.places[end] : text.end, text.em_to_page};
}

}  // namespace

qvRtfDC::qvRtfDC(qvIOBasic& pages, qvRtfExportOptions option, std::u16string_view default_face,
                 COLORREF page_color)
    : qvPageTextDC(Tables::Kept),
      output_(pages),
      option_(option),
      resources_(default_face),
      graphics_(pages, *this, page_color) {}

void qvRtfDC::Write(std::string_view markup) {
  output_.Write(markup);
}

// ---- The document and its pages ----

std::string qvRtfDC::FormatHead(const Information& information) const {
  return "{\\rtf1\\ansi\\ansicpg1252\\uc1{\\info{\\title " + qvEscapeRtf(information.title) +
         "}\r\n{\\author " + qvEscapeRtf(information.author) + "}\r\n{\\comment " +
         qvEscapeRtf(information.generator) + "}\r\n" + FormatCreationTime() + "}\r\n" +
         resources_.Format() +
         // Without a style sheet, frames are opaque in some readers.
         "{\\stylesheet{\\s0 Normal;}}\r\n";
}

bool qvRtfDC::EndDocument() {
  // The frames of the last page need a paragraph after them as well.
  Write(qvRtfThinParagraph);
  Write("\\par\r\n}");
  return !output_.Failed();
}

void qvRtfDC::WritePageSetup() {
  // \sectd resets what a section has, so size and margins are named again after each one.
  Write(qvRtfWord("pgwsxn", page_size_->x) + qvRtfWord("pghsxn", page_size_->y) +
        "\r\n\\marglsxn0\\margrsxn0\\margtsxn0\\margbsxn0" +
        (page_size_->x > page_size_->y ? "\\lndscpsxn\r\n" : "\r\n"));
}

// On a page 16838 high this is 16718, as six thin paragraphs of 20 are held back. A page must have
// begun, or there is no size to read.
std::int32_t qvRtfDC::GetEndOfText() const {
  constexpr std::int32_t thin_paragraphs = 6;  // that hold shapes, frames and the page's end
  return page_size_->y - thin_paragraphs * qvRtfThinParagraphHeight;
}

void qvRtfDC::StartPage(int width, int height) {
  qvPageTextDC::StartPage(width, height);
  groups_.Clear();
  graphics_.StartPage(qvMatrix::Scale(1 / page_unit, 1 / page_unit).BoundsOf(paper), page_unit);
  const std::optional<qvPoint> last_size = std::exchange(page_size_, qvPoint{width, height});
  // The flag is taken on the left of the "or", so it is cleared even if the size has changed too.
  // The first page has no last size, which differs from any, so it gets a section as well.
  const bool needs_section = std::exchange(has_columns_on_page_, false) || last_size != page_size_;
  if (last_size) {
    // Frames belong to the paragraph after them.
    Write(qvRtfThinParagraph);
    // A new section begins a new page by itself; without one, \page has to do it.
    Write(needs_section ? "\\par\\sect" : "\\par\\page\r\n");
  } else {
    Write(qvRtfWord("paperw", width) + qvRtfWord("paperh", height) +
          // Text may stand anywhere on the page.
          "\r\n\\margl0\\margr0\\margt0\\margb0\r\n");
  }
  if (needs_section) {
    Write("\\sectd\r\n");
    WritePageSetup();
  }
  // Behind text, some readers put the first page's lines over what covers them. No page comes
  // before it where its shapes could get to.
  const std::size_t text = last_size ? 0 : 1;
  // The first of the two last blanks only ends the control word, the second is text; the first
  // page goes without that one.
  Write(qvRtfThinParagraph.substr(0, qvRtfThinParagraph.size() - text));
}

void qvRtfDC::StartColumns(std::span<const std::int32_t> widths) {
  // The section begun here is told not to break the page, so the next page needs one of its own.
  has_columns_on_page_ = true;
  Write(qvRtfThinParagraph);
  Write("\\sect\\sectd\\sbknone");
  WritePageSetup();
  // Without widths the section keeps the single column that \sectd gives it.
  if (widths.empty()) return;
  Write(qvRtfWord("cols", std::ssize(widths)) + "\\colsx0");
  for (std::int64_t number = 0; const std::int32_t width : widths)
    Write(qvRtfWord("colno", ++number) + qvRtfWord("colw", width) + "\\colsr0");
  Write("\r\n");
}

void qvRtfDC::WriteTextBox(const qvTextBlock& block) {
  Write(qvFormatRtfTextBox(block, resources_, paper, graphics_.TakeOrder()));
}

void qvRtfDC::WriteShapes(qvPageText& text) {
  std::vector<qvRect> boxes;
  std::ranges::transform(text.blocks, std::back_inserter(boxes), &qvTextBlock::box);
  std::ranges::transform(text.tables, std::back_inserter(boxes), &qvDrawnTable::box);
  // The boxes are gathered while the turned lines are still among the blocks.
  graphics_.EndPage(boxes);
  // The lines that are turned go to the end, both parts keeping their order. They become text
  // boxes and are erased, so that neither frames nor a flow write them again.
  const auto turned = std::ranges::stable_partition(text.blocks, [&](const qvTextBlock& block) {
    return !HasShapes() || !block.AsLine() || block.AsLine()->angle == 0;
  });
  for (const qvTextBlock& line : turned)
    WriteTextBox(line);
  text.blocks.erase(turned.begin(), turned.end());
  Write("\\par\r\n");
}

void qvRtfDC::WritePlacedText(qvPageText text) {
  // For readers that don't place tables, the room above each brings it to its height.
  std::ranges::stable_sort(text.tables, {}, [](const auto& table) { return table.box.top; });
  // The paragraph with the shapes has taken this much. With tables from 1000 to 3000 and from 3500
  // on, the spacers are 980 and 500 high.
  std::int32_t reached = qvRtfThinParagraphHeight;
  for (const qvDrawnTable& table : text.tables) {
    Write(qvFormatRtfSpacer(table.box.top - reached) + qvFormatPlacedRtfTable(table, resources_));
    // A table beside a longer one must not move this back up.
    reached = std::max(reached, table.box.bottom);
  }
  if (!text.tables.empty()) Write(qvFormatRtfSpacer(0));
  for (const qvTextBlock& block : text.blocks)
    Write(qvFormatRtfFrame(block, resources_, paper));
}

// ---- Paths and pictures ----

void qvRtfDC::AddDrawing(qvKeptDrawing drawing) {
  if (!HasShapes()) return;
  // Shapes lie behind the text, so one that hid some of it on the page does so no more.
  const qvMatrix to_paper = qvMatrix::Scale(page_unit, page_unit);
  const qvRectF page = qvMatrix::Scale(1 / page_unit, 1 / page_unit).BoundsOf(paper);
  // This has to happen as the drawing arrives: it can hide only the text that was drawn before it.
  if (const std::optional<qvRectF> area = OpaqueAreaOf(drawing, page))
    CoverText(to_paper.BoundsOf(*area));
  graphics_.Add(std::move(drawing));
}

// The cells of a table have borders and backgrounds of their own.
void qvRtfDC::DrawPath(const qvPathRef& path, FillRule rule) {
  if (!path || path->IsEmpty() || IsInTable()) return;
  if (State().pen.IsVisible() || State().fill.IsVisible())
    AddDrawing({groups_.GetSurroundings(), State().pen, State().fill, path, rule, nullptr});
}

void qvRtfDC::DrawImage(const qvDrawnImage& image) {
  if (!image.rows) return;
  // The picture is copied, since the drawing is kept beyond this call.
  AddDrawing({groups_.GetSurroundings(), qvPen::None(), State().fill, nullptr, FillRule::Winding,
              std::make_shared<const qvDrawnImage>(image)});
}

bool qvRtfDC::BeginGroup(const Group& group) {
  groups_.Begin(group);
  return true;
}

// ---- Text ----

bool qvRtfDC::TakeText(const qvContentText& text) {
  const bool has_bars = HasShapes() && !IsInTable() && bars_.Has(text, GetOwner());
  // Outside of the placed layout text goes on as it is, even when invisible; what writes the page
  // decides about that later.
  if (option_ != qvRtfExportOptions::Advanced && !has_bars) return qvPageTextDC::TakeText(text);
  if (!qvPaintsText(State().text_render_mode)) return true;
  if (IsInTable()) return qvPageTextDC::TakeText(text);
  const qvPointF along = text.font.IsUpright() ? qvPointF{0, -1} : qvPointF{1, 0};
  // Text that RTF can turn by its angle stays characters, without the ends that its clip hides.
  // The rest is drawn below, to look right at the cost of being text.
  if (!has_bars && qvRtfCanTurnBy(qvAngleOfDirection(text.em_to_page.ApplyVector(along))))
    return qvPageTextDC::TakeText(CutTextAtClip(text, State().clip));
  DrawCodes(text);
  return true;
}

// Glyphs that can't be written as characters are still seen.
void qvRtfDC::DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em_to_page,
                         std::span<const qvPlacedGlyph> glyphs) {
  const TextRenderMode mode = State().text_render_mode;
  if (!HasShapes() || !qvPaintsText(mode)) return;
  qvGlyphOutlines outlines;
  outlines.DrawGlyphs(face, em_to_page, glyphs);
  // Blanks have no outline and need no shape.
  if (outlines.IsEmpty()) return;
  AddDrawing({groups_.GetSurroundings(), qvStrokesText(mode) ? State().pen : qvPen::None(),
              qvFillsText(mode) ? qvFill::Solid(State().text_color) : qvFill::None(),
              outlines.TakePath(), FillRule::Winding, nullptr});
}

void qvRtfDC::DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                                 const qvMatrix& glyph_to_page) {
  // A glyph's procedure may show text whose glyphs are procedures too, even itself. The count ends
  // such a chain at the fourth level.
  constexpr int deepest = 4;
  if (!HasShapes() || !GetOwner() || glyph_depth_ >= deepest ||
      State().text_render_mode == TextRenderMode::Invisible)
    return;
  ++glyph_depth_;
  RunGlyphProcedure(content, resources, glyph_to_page);
  --glyph_depth_;
}
