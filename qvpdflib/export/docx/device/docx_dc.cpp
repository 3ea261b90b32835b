/*
 * Takes the drawing calls of a report's pages and sorts them into the text, shapes and links of a
 * Word document. StartPage sets up the package's layout, which the calls after it rely on, and
 * EndPage settles what was gathered and closes the page. Paths and pictures pass through Add, and
 * text through TakeText. Both first ask the optional filter whether anything would be seen, then
 * the optional recognition whether it takes over. The rest goes to the graphics or the text
 * layout, together with the current link.
 */
#include "export/docx/device/docx_dc.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dc/text/glyph_outlines.h"
#include "export/docx/device/graphics.h"
#include "export/docx/device/invisible_content_filter.h"
#include "export/docx/device/recognition.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/package/part_store.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/links.h"
#include "export/docx/text/text_reader.h"
#include "pdf/document/pages/page.h"
#include "platform/other_page_work.h"
#include "report/content/targets/glyph_place.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"
#include "report/export/export_links.h"

namespace {

// Of a box around the origin of a glyph, in parts of what looks like its em.
qvRectF OnPage(const qvContentText& text, const qvRectF& part) {
  const float em = text.font.GetApparentEm();
  // Taking the translation off leaves the box relative to the glyph's origin, so it can be moved
  // to any place.
  return text.em_to_page
      .BoundsOf({part.left * em, part.top * em, part.right * em, part.bottom * em})
      .Offset(static_cast<float>(-text.em_to_page.e), static_cast<float>(-text.em_to_page.f));
}

// One box serves for all glyphs, moved to each place; their real widths and outlines aren't looked
// at.
qvRectF ReachOfText(const qvContentText& text, const qvRectF& part_of_glyph) {
  const qvRectF glyph = OnPage(text, part_of_glyph);
  qvRectF reach;
  for (const qvPointF& place : text.places)
    reach = reach.United(glyph.Offset(place.x, place.y));
  return reach;
}

// All that the glyphs of ordinary fonts can paint, what they mostly paint, and what nearly all of
// them do: there, lines of text don't reach into each other.
constexpr qvRectF kReachOfGlyph{-0.3f, -0.5f, 1.3f, 1.2f};
// The y axis points upwards here, so -0.3 lies below the baseline.
constexpr qvRectF kBodyOfGlyph{0, -0.3f, 0.4f, 0.9f};
constexpr qvRectF kCoreOfGlyph{0.1f, 0.05f, 0.4f, 0.4f};

constexpr COLORREF kPaper = qvRGB(255, 255, 255);

bool ShowsOnPaper(COLORREF color) {
  // The mask ignores the top byte, so white counts as paper whatever that byte holds. qvNoColor
  // has to be compared before it is cut off.
  return color != qvNoColor && (color & 0xFFFFFF) != kPaper;
}

// Some have one without any area.
bool PaintsSomething(const qvFontFace& face, std::uint32_t glyph) {
  return !face.Outline(glyph)->Bounds().IsEmpty();
}

bool HasOutline(const qvPDFFont& font, const IqvLineFont::Code& code) {
  // Glyph 0 is what fonts show for a missing character, so it counts as having no outline, like a
  // font without a face.
  const std::uint32_t glyph = font.GetFace() ? font.GetGlyphIndex(code.code) : 0;
  return glyph != 0 && PaintsSomething(*font.GetFace(), glyph);
}

bool StandsForLetter(const qvPDFFont& font, std::uint32_t code) {
  std::u16string text;
  font.AppendText(code, text);
  // A code that gives no characters at all isn't a letter either, because nothing in an empty text
  // matches.
  return std::ranges::any_of(text, [](char16_t character) {
    const bool is_blank = character <= u' ' || character == u'\u00A0' || character == u'\u3000' ||
                          (character >= 0x2000 && character < 0x2010);
    return !is_blank;
  });
}

// The fonts with which scans hide the text that was recognised.
bool HasOnlyEmptyGlyphs(const qvFontFace& face) {
  constexpr int most = 16;
  for (int glyph = 0; glyph < face.GlyphCount(); ++glyph) {
    // Looks at 16 glyphs at most. A font with more of them answers false even if the first 16 are
    // empty.
    if (glyph == most || PaintsSomething(face, static_cast<std::uint32_t>(glyph))) return false;
  }
  return true;
}

// Blanks paint nothing, and neither do glyphs that the machine lacks; that says nothing of the
// text. But the file's own font may have empty glyphs for letters.
bool HasGlyphsToJudge(const qvContentText& text) {
  const auto& face = text.font.GetFace();
  // Type 3 fonts have no face, as their glyphs are drawn by procedures, but they can still be
  // judged.
  if (!face) return text.font.GetKind() == FontKind::Type3;
  const auto is_empty_letter = [&](const IqvLineFont::Code& code) {
    // Glyph 0 may just mean that the font lacks the letter. It counts as an empty letter when the
    // font has nothing but empty glyphs.
    return text.font.GetFontProgramData() && StandsForLetter(text.font, code.code) &&
           (text.font.GetGlyphIndex(code.code) != 0 || HasOnlyEmptyGlyphs(*face));
  };
  return std::ranges::any_of(text.codes, [&](const IqvLineFont::Code& code) {
    return HasOutline(text.font, code) || is_empty_letter(code);
  });
}

// What the file gives no character for, but a glyph that can be seen: a logo, a sign of its own.
bool IsPictureOnly(const qvContentText& text, const IqvLineFont::Code& code) {
  return !StandsForLetter(text.font, code.code) && HasOutline(text.font, code) &&
         text.font.GetFontProgramData();
}

// Readers take no larger paper, and what lay beyond it would be lost.
double ChooseUnit(const qvExportPage& page) {
  // The 1 avoids a division by zero for an empty area. A page twice as long as the longest side
  // gets 0.5, unless its own unit is smaller.
  const double room = zwDocxSectionWriter::longest_side /
                      std::max<double>({page.area.Width(), page.area.Height(), 1});
  return std::min(page.unit, room);
}

// Large words at a slant, like "DRAFT". Readers write level text only, and that would cover others.
bool IsWatermark(const qvContentText& text) {
  constexpr float least_size = 600;    // twips
  constexpr float least_slant = 0.2f;  // of twice the angle: 6 degrees off a quarter turn
  const qvMatrix& em = text.em_to_page;
  const double length = std::hypot(em.a, em.b);
  // For a baseline at an angle, 2ab divided by the squared length is the sine of twice that angle.
  // It is 0 for level and upright text; 6 degrees give sin 12° = 0.208, just above the limit.
  return std::hypot(em.c, em.d) >= least_size &&
         std::fabs(2 * em.a * em.b) > least_slant * length * length;
}

// Turns the words behind a scan that lies askew about that point, until their lines are level: word
// by word they would be stairs.
struct LevelText {
  LevelText(const qvContentText& text, double turn, qvPointF centre)
      : places(text.places.begin(), text.places.end()), end(text.end), em(text.em_to_page) {
    // Needs at least one place; TakeText has returned before this for text without codes.
    const qvPointF start = text.places.front();
    const qvPointF level = qvMatrix::Translation(-centre.x, -centre.y)
                               .Then(qvMatrix::Rotation(-turn * 180 / std::numbers::pi))
                               .Then(qvMatrix::Translation(centre.x, centre.y))
                               .Apply(start);
    // Just the start is turned about the centre. The other places and the end get the same shift,
    // so the distances within the text stay as they were.
    for (qvPointF& place : places)
      place = {place.x + level.x - start.x, place.y + level.y - start.y};
    end = {end.x + level.x - start.x, end.y + level.y - start.y};
    // The share of the em's upward side that runs along the baseline is taken out, which makes the
    // two perpendicular. With a = 10, b = 0, c = 2 and d = 10 the lean is 0.2, and c becomes 0.
    const double lean = (em.a * em.c + em.b * em.d) / (em.a * em.a + em.b * em.b);
    em.c -= lean * em.a;
    em.d -= lean * em.b;
  }

  std::vector<qvPointF> places;
  qvPointF end;
  qvMatrix em;
};

}  // namespace

// The graphics and the recognition are given the package, so it has to be built before them. The
// filter and the recognition may stay null, which is why they are tested wherever they are used.
zwDocxDC::zwDocxDC(qvReportDoc& document, const zwDocxSettings& settings,
                   std::vector<std::size_t> pages, std::unique_ptr<DocxPartStore> parts)
    : document_(document),
      pages_(std::move(pages)),
      package_(std::make_unique<DocxPackage>(*this, document, settings, std::move(parts))),
      graphics_(std::make_unique<zwDocxGraphics>(*package_, *this)),
      recognition_(zwDocxRecognition::Create(document, *package_)) {
  purpose = DrawingPurpose::Export;
  package_->page_total = static_cast<int>(pages_.size());
  package_->Links().SetExportedPages(pages_);
  if (settings.Options().RemoveInvisibleObjects)
    filter_ = std::make_unique<zwInvisibleContentFilter>();
}

zwDocxDC::~zwDocxDC() = default;

// ---- Pages ----

void zwDocxDC::StartPage(int, int) {
  if (package_->GetPageCount() == 0) FindLinkedPlaces();
  // Before BeginPage the count is this page's place in the list of exported pages; EndPage, which
  // runs after it, has to take one less.
  const std::size_t index = pages_.at(static_cast<std::size_t>(package_->GetPageCount()));
  const qvExportPage shown = qvDescribeExportPage(document_, index);
  const double unit = ChooseUnit(shown);
  const qvRect area = zwDocxToTwips(qvMatrix::Scale(unit, unit).BoundsOf(shown.area));
  const bool is_turned = document_.Pdf().GetPagePtr(index)->GetPageFormat().IsQuarterTurn();
  // Landscape is set for a page that is wider than high, and also for one turned by a quarter.
  package_->BeginPage(area.Width(), area.Height(), area.Height() < area.Width() || is_turned);
  package_->Layout().unit = unit;
  package_->Layout().document_unit = shown.unit;
  page_box_ = package_->Layout().GetDrawnArea();
  // The link and the groups of the page before must not reach into this one.
  link_ = nullptr;
  groups_.Clear();
  if (filter_)
    filter_->SetPageSize(zwDocxToTwips(page_box_.right), zwDocxToTwips(page_box_.bottom));
  if (recognition_) recognition_->BeginPage(index, page_box_);
  // Just the links of the page follow, so other preparation for a page belongs above this return.
  if (!package_->Options().GenerateHyperlinks) return;
  for (const qvExportLink& link : qvReadExportLinks(document_, index))
    AddLinkArea(package_->Links().AddHyperlink(link.target, link.place), link.area);
}

// A page is written before those behind it are drawn, and they may lead back to it.
void zwDocxDC::FindLinkedPlaces() {
  if (!package_->Options().GenerateHyperlinks) return;
  for (const std::size_t page : pages_) {
    const qvOtherPageWork work;
    for (const qvExportLink& link : qvReadExportLinks(document_, page)) {
      // Links without a place can wait: StartPage adds those of its page with or without one.
      if (link.place) package_->Links().AddHyperlink(link.target, link.place);
    }
  }
}

void zwDocxDC::AddLinkArea(const zwDocxHyperlinkWriter* link, const qvRectF& area) {
  // The area comes in page coordinates and is brought to paper by the current layout, so a page
  // must have begun.
  package_->Links().AddLinkArea(link, zwDocxToTwips(package_->Layout().ToPaper().BoundsOf(area)));
}

void zwDocxDC::EndPage() {
  // Drawings still held as a group have to go out before the scans are settled and the page is
  // closed.
  graphics_->FlushGroup();
  if (graphics_->SettleScans(recognition_ ? recognition_->EndPage() : zwDocxGraphics::Drawings()))
    pages_without_scan.push_back(pages_.at(static_cast<std::size_t>(package_->GetPageCount() - 1)));
  if (filter_) filter_->EndPage();
  package_->EndPage();
  qvDC::EndPage();
}

bool zwDocxDC::EndDocument() {
  return package_->EndDocument();
}

void zwDocxDC::ReportLossOfPage(int index) const {
  // The index counts exported pages; the list turns it into the page of the document.
  qvReportLossOfPage(document_, pages_.at(static_cast<std::size_t>(index)));
}

bool zwDocxDC::HasLostAllWords() const {
  // True when hidden words were lost and no others were written; a document that never had words
  // doesn't count.
  return package_->has_lost_hidden_words && !package_->has_words;
}

// ---- What holds for all that is drawn ----

void zwDocxDC::SetCurrentObject(std::string_view link) {
  // The link holds for what is drawn from here on, until the next call; an empty one ends it.
  link_ = link.empty() ? nullptr
                       : package_->Links().AddHyperlink(qvResolveExportLink(document_, link),
                                                        qvFindExportPlace(document_, link));
}

bool zwDocxDC::BeginGroup(const Group& group) {
  // The group is just noted. Its effect reaches the drawings through GetSurroundings when they are
  // added.
  groups_.Begin(group);
  return true;
}

// ---- Paths and pictures ----

void zwDocxDC::DrawPath(const qvPathRef& path, FillRule rule) {
  if (!path || path->IsEmpty() || !(State().pen.IsVisible() || State().fill.IsVisible())) return;
  Add({groups_.GetSurroundings(), State().pen, State().fill, path, rule, nullptr});
}

bool zwDocxDC::NeedsImage(const qvRectF& box) {
  // Pictures that lie wholly off the page needn't be prepared.
  return !qvDrawingSurroundings{nullptr, {}, origin_}.ToPage(box).Intersected(page_box_).IsEmpty();
}

void zwDocxDC::DrawImage(const qvDrawnImage& image) {
  if (!image.rows) return;
  // A drawing has either a path or an image, and later tests rely on that. The image is copied
  // into shared ownership because the drawing may be kept beyond this call.
  Add({groups_.GetSurroundings(), qvPen::None(), State().fill, nullptr, FillRule::Winding,
       std::make_shared<const qvDrawnImage>(image)});
}

void zwDocxDC::Add(qvKeptDrawing drawing) {
  const auto draw = [&](qvDC& dc) { drawing.Replay(dc); };
  // Large pictures, patterns and what surely shows are handed to the filter without a test. The
  // function for that holds a copy, since the drawing itself is moved away at the end; the one for
  // the immediate test may refer to it.
  if (filter_ && (drawing.IsLargePicture() || drawing.IsPatterned() || MustShow(drawing))) {
    filter_->Postpone(drawing.Reach(), [drawing](qvDC& dc) { drawing.Replay(dc); });
  } else if (filter_ && (IsPaper(drawing) || filter_->IsInvisible(drawing.Reach(), *this, draw))) {
    // What can't be seen is dropped, but its area may still be clicked.
    AddLinkArea(link_, drawing.Box());
    return;
  }
  if (recognition_ && recognition_->ReplacesOutline(drawing)) return;
  // Text already laid out beneath an opaque drawing is reported as covered before the drawing is
  // added.
  if (filter_ && HidesWhatIsBelow(drawing))
    package_->Layout().CoverText(
        DocxBox::Around(package_->Layout().ToPaper().BoundsOf(drawing.Box())));
  graphics_->Add(std::move(drawing), link_);
}

// Some scans lie over the text that was recognised in them, and editors paint over what goes.
bool zwDocxDC::HidesWhatIsBelow(const qvKeptDrawing& drawing) const {
  constexpr float least = 120;  // of what can hide a line
  const qvRectF box = drawing.Box();
  // Anything that lets part of the ground through rules it out: transparency, clipping, a picture
  // that isn't opaque, or a fill that isn't a solid rectangle at full opacity.
  if (box.Width() < least || box.Height() < least || !drawing.transparency.IsPlain() ||
      drawing.IsClipped(page_box_))
    return false;
  if (drawing.image) return drawing.IsOpaquePicture();
  return drawing.path->AsRectangle() && drawing.fill.style == FillStyle::Solid &&
         drawing.fill.color != qvNoColor && drawing.fill.Opacity() == 1;
}

// Many pages begin with a white rectangle.
bool zwDocxDC::IsPaper(const qvKeptDrawing& drawing) const {
  // White counts as paper where nothing has been painted yet; over other paint it hides something
  // and has to stay. Needs the filter, which Add has tested.
  return drawing.path && !drawing.pen.IsVisible() && drawing.fill.style == FillStyle::Solid &&
         !ShowsOnPaper(drawing.fill.color) && drawing.transparency.IsPlain() &&
         filter_->IsBare(drawing.Reach());
}

// On bare paper, paint shows whatever its form.
bool zwDocxDC::MustShow(const qvKeptDrawing& drawing) const {
  const bool fills = drawing.fill.IsVisible();
  if (!drawing.path || !drawing.transparency.IsPlain() ||
      !ShowsOnPaper(fills ? drawing.fill.color : drawing.pen.GetColor()) ||
      drawing.IsClipped(page_box_))
    return false;
  // A filled rectangle or a line of two points paints its whole box, so one bare part is enough.
  // Another form, say a triangle, might miss that part, so its whole reach has to be bare.
  const bool covers_its_box =
      fills ? drawing.path->AsRectangle().has_value() : drawing.path->Points().size() == 2;
  return covers_its_box ? filter_->HasBarePart(drawing.Reach()) : filter_->IsBare(drawing.Reach());
}

// ---- Text ----

bool zwDocxDC::MustShow(const qvContentText& text, const qvDrawingSurroundings& around) const {
  // Quick tests come first: plain transparency, a color other than white, a mode that fills, and
  // no clipping of the glyph bodies.
  if (!around.transparency.IsPlain() || !ShowsOnPaper(State().text_color) ||
      !qvFillsText(State().text_render_mode) ||
      around.Clips(around.ToPage(ReachOfText(text, kBodyOfGlyph))))
    return false;
  const qvRectF core = OnPage(text, kCoreOfGlyph);
  for (std::size_t i = 0; i < text.codes.size(); ++i) {
    // One visible glyph whose core touches bare paper proves that the text shows, so the search
    // can stop there.
    if (HasOutline(text.font, text.codes[i]) &&
        filter_->HasBarePart(around.ToPage(core.Offset(text.places[i].x, text.places[i].y))))
      return true;
  }
  return false;
}

bool zwDocxDC::IsInvisibleText(const qvContentText& text, const qvRectF& reach) {
  const auto mode = qvWithoutClipping(State().text_render_mode);
  // Text that is meant to be invisible is there to be read all the same; a setting decides on it.
  if (!filter_ || mode == TextRenderMode::Invisible || State().text_color == qvNoColor ||
      !HasGlyphsToJudge(text))
    return false;
  const qvDrawingSurroundings around = groups_.GetSurroundings();
  // Everything is captured by value, because this may run long after the call, when the state of
  // the device has changed.
  const auto draw = [around, mode, color = State().text_color, pen = State().pen](
                        qvDC& dc, const qvContentText& drawn) {
    around.ApplyTo(dc);
    dc.SetTextRenderMode(mode);
    dc.SetTextColor(color);
    dc.SelectPen(pen);
    dc.DrawCodes(drawn);
  };
  // Where it isn't certain that the text shows, the filter decides by having it drawn.
  if (!MustShow(text, around))
    return filter_->IsInvisible(reach, *this, [&](qvDC& dc) { draw(dc, text); });
  // The text has just views of its codes and places, so both are copied, and a counted reference
  // keeps the font alive until the filter draws. The smaller glyph body is given as its area.
  filter_->Postpone(around.ToPage(ReachOfText(text, kBodyOfGlyph)),
                    [draw, font = qvRef<qvPDFFont>(const_cast<qvPDFFont*>(&text.font)),
                     codes = std::vector(text.codes.begin(), text.codes.end()),
                     places = std::vector(text.places.begin(), text.places.end()), end = text.end,
                     em_to_page = text.em_to_page](qvDC& dc) {
                      draw(dc, {*font, codes, places, end, em_to_page});
                    });
  return false;
}

bool zwDocxDC::TakeText(const qvContentText& text) {
  // An answer of true means that the text has been dealt with, even if nothing is written.
  if (text.codes.empty()) return true;
  if (const double turn = qvScanTurnOf(text, State().text_render_mode); turn != 0) {
    const qvPointF centre{(page_box_.left + page_box_.right) / 2,
                          (page_box_.top + page_box_.bottom) / 2};
    const LevelText level(text, turn, centre);
    // The new text has views into the levelled copy, which lives until this inner call returns.
    return TakeText({text.font, text.codes, level.places, level.end, level.em});
  }
  // The largest glyph box is used, so that nothing a glyph might paint is left out of the test.
  const qvRectF reach =
      qvDrawingSurroundings{nullptr, {}, origin_}.ToPage(ReachOfText(text, kReachOfGlyph));
  if (IsInvisibleText(text, reach)) {
    AddLinkArea(link_, reach);
    return true;
  }
  // Drawings gathered so far come before this text and have to be written first. It also keeps
  // them from being marked as part of a watermark.
  graphics_->FlushGroup();
  if (recognition_ && recognition_->ReplacesText(text, State(), origin_, link_)) return true;
  // Within actual text the glyphs stand for words given separately, so they are neither made a
  // watermark nor split into pictures.
  if (!is_in_actual_text_ && IsWatermark(text)) {
    AddWatermark(text);
    return true;
  }
  if (bars_.Has(text, GetOwner())) {
    AddOutlines(text);
    return true;
  }
  // Cuts the text into runs of pictures and of letters. Two letters, a logo and a letter give the
  // pieces 0 to 2, 2 to 3 and 3 to 4, counted without their ends, so the order of the codes is
  // kept.
  for (std::size_t first = 0, end = 0; first < text.codes.size(); first = end) {
    const auto is_picture = [&](std::size_t index) {
      return !is_in_actual_text_ && IsPictureOnly(text, text.codes[index]);
    };
    const bool draws = is_picture(end++);
    while (end < text.codes.size() && is_picture(end) == draws)
      ++end;
    // A piece ends where the next code stands, and the last one where the whole text ends.
    const qvContentText piece{
        text.font, text.codes.subspan(first, end - first), text.places.subspan(first, end - first),
        end < text.codes.size() ? text.places[end] : text.end, text.em_to_page};
    if (draws)
      AddOutlines(piece);
    else
      package_->Layout().Text().Take(piece, State(), link_, origin_,
                                     groups_.GetSurroundings().transparency.fill_alpha);
  }
  return true;
}

void zwDocxDC::DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                                  const qvMatrix& glyph_to_page) {
  // The flag keeps a procedure that shows text from starting another one inside itself.
  if (!GetOwner() || is_in_procedure_) return;
  is_in_procedure_ = true;
  RunGlyphProcedure(content, resources, glyph_to_page);
  is_in_procedure_ = false;
}

void zwDocxDC::AddOutlines(const qvContentText& text) {
  // Type 3 glyphs have no outlines to collect, so they are drawn as codes instead.
  if (text.font.GetKind() == FontKind::Type3) return DrawCodes(text);
  qvGlyphOutlines outlines;
  text.font.LayoutGlyphRun(outlines, text.em_to_page, text.codes, text.places);
  if (outlines.IsEmpty() || !qvPaintsText(State().text_render_mode)) return;
  // The glyphs become one path, filled with the color of the text and without a pen, which goes to
  // the graphics with the current link.
  graphics_->Add({groups_.GetSurroundings(), qvPen::None(), qvFill::Solid(State().text_color),
                  outlines.TakePath(), FillRule::Winding, nullptr},
                 link_);
}

void zwDocxDC::AddWatermark(const qvContentText& text) {
  const zwDocxElementList<zwDocxShapeWriter>& shapes = package_->Layout().shapes;
  // The list is held by reference, so it grows as shapes are added, and those from this count on
  // belong to the watermark.
  const std::size_t drawn_before = shapes.size();
  AddOutlines(text);
  // Without this, the outlines could still be held back as a group and would miss the mark.
  graphics_->FlushGroup();
  for (std::size_t i = drawn_before; i < shapes.size(); ++i)
    shapes[i]->is_watermark = true;
}

void zwDocxDC::BeginActualText(std::u16string_view text) {
  // Set even with recognition, because TakeText asks it before looking for watermarks and
  // pictures.
  is_in_actual_text_ = true;
  // What is recognised is what the glyphs show.
  if (!recognition_) package_->Layout().Text().BeginActualText(text);
}

void zwDocxDC::EndActualText() {
  is_in_actual_text_ = false;
  // The layout is told of the end even when recognition kept the beginning from it.
  package_->Layout().Text().EndActualText();
}
