/*
 * Turns the drawings of a page into shapes of its layout. Add cuts and splits each drawing, then
 * either makes a shape of it at once or lets it wait in a group that FlushGroup renders as one
 * picture. A waiting group is flushed before a later shape is added, so the stacking order holds.
 * Pictures that KeepScan takes enter the layout without an image and are remembered in scans_.
 * SettleScans later drops those whose words replace them and gives the others their image, so the
 * last group has to be flushed before it runs.
 */
#include "export/docx/device/graphics.h"

#include <algorithm>
#include <cmath>

#include "export/docx/device/ruled_path.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/text/text_reader.h"
#include "imaging/image.h"
#include "platform/canvas/canvas.h"
#include "report/export/picture_files.h"

namespace {

// Starting from Close keeps the first MoveTo from counting as the end of a figure, and repeated
// MoveTo verbs are passed over. A figure followed by another MoveTo is open unless it ended with
// Close. At the end of the path, equal first and last points count as closed too. The path must
// have at least one point.
bool HasOpenFigure(const qvPath& path) {
  qvPath::Verb last = qvPath::Verb::Close;
  for (const qvPath::Verb verb : path.Verbs()) {
    if (verb == qvPath::Verb::MoveTo && last != qvPath::Verb::Close && last != verb) return true;
    last = verb;
  }
  const bool ends_at_start = path.Points().front() == path.Points().back();
  return last != qvPath::Verb::Close && last != qvPath::Verb::MoveTo && !ends_at_start;
}

// Browsers leave gaps in the line under a word, for letters that reach below it. They clip it to a
// box from which those gaps are cut out.
bool IsUnderlineWithGaps(const qvKeptDrawing& drawing) {
  constexpr float thickest = 60;
  const std::optional<qvRectF> rule =
      drawing.path && !drawing.pen.IsVisible() ? drawing.path->AsRectangle() : std::nullopt;
  if (!rule || drawing.fill.style != FillStyle::Solid) return false;
  const qvRectF box = drawing.Box();
  if (box.Height() > thickest || box.Width() < 2 * box.Height()) return false;
  bool has_gaps = false;
  // Clip parts that are no path, or are plain rectangles, say nothing about gaps. Each other part
  // must pass the tests below, and at least one is needed.
  for (const qvClip* part = drawing.clip.get(); part; part = part->GetParent().get()) {
    if (part->GetKind() != qvClip::Kind::Path || part->GetPath()->AsRectangle()) continue;
    const auto& points = part->GetPath()->Points();
    // Four points for the box and four for at least one gap.
    if (points.size() < 8) return false;
    const qvRectF& all = part->GetRectangle();
    const bool is_cut_box = std::all_of(points.begin(), points.begin() + 4, [&](qvPointF point) {
      const auto is_at = [](float a, float b) { return std::fabs(a - b) < 1; };
      return (is_at(point.x, all.left) || is_at(point.x, all.right)) &&
             (is_at(point.y, all.top) || is_at(point.y, all.bottom));
    });
    // The cut box must hold the whole rule, give or take 10. Otherwise dropping the clip would
    // show more of the rule than just its gaps.
    if (!is_cut_box || drawing.ToPage(all).Inflated(10, 10).Intersected(box) != box) return false;
    has_gaps = true;
  }
  return has_gaps;
}

// Words belong to a box by their centre alone, so a word that juts over the edge still counts.
bool HasMiddleOf(const DocxBox& box, const DocxBox& words) {
  const int x = words.CenterX(), y = words.CenterY();
  return box.Contains({x, y, x, y});
}

// What was recognised there.
std::vector<zwDocxTextWriter*> FindUnseenWords(const zwDocxPageLayout& page, const DocxBox& box) {
  return page.runs.Collect(
      box, [&](const auto& run) { return run.is_unseen && HasMiddleOf(box, run.bounds); });
}

}  // namespace

zwDocxGraphics::zwDocxGraphics(DocxPackage& package, const qvDC& device)
    : package_(package), device_(device), media_(package.Parts()) {}

qvRectF zwDocxGraphics::PageBox() const {
  return package_.Layout().GetDrawnArea();
}

// A picture that is turned or translucent is rendered whatever the options say. The other effects
// count only when the option asks for them; without it such drawings become ordinary shapes.
bool zwDocxGraphics::NeedsRendering(const qvKeptDrawing& drawing) const {
  const qvTransparency& transparency = drawing.transparency;
  if (drawing.image && (!drawing.IsUprightPicture() || transparency.fill_alpha < 1)) return true;
  if (!package_.Options().RenderAsImageShapesWithClipping) return false;
  return drawing.IsPatterned() || drawing.FillsWhatItWindsTwice() || transparency.soft_mask ||
         transparency.transfer || transparency.blend_mode != BlendMode::Normal ||
         drawing.IsClipped(PageBox());
}

void zwDocxGraphics::Add(qvKeptDrawing drawing, const zwDocxHyperlinkWriter* link) {
  if (drawing.Reach().Intersected(PageBox()).IsEmpty() || !drawing.CutRectangle(PageBox())) return;
  if (IsUnderlineWithGaps(drawing)) drawing.clip = nullptr;
  // Each part goes through Add again with the same pen, fill and link. This ends when
  // zwDocxPartRuledPath returns nothing for a part.
  if (const std::vector<qvPathRef> parts = zwDocxPartRuledPath(drawing); !parts.empty()) {
    for (const qvPathRef& part : parts) {
      drawing.path = part;
      Add(drawing, link);
    }
    return;
  }
  // A filled shape is closed, and its outline must not be.
  if (drawing.path && drawing.fill.IsVisible() && drawing.pen.IsVisible() &&
      HasOpenFigure(*drawing.path)) {
    // The fill goes first, without a pen, so that the outline lies above it. Having no pen, it
    // can't enter this branch again. An open path of two points has no area, so only its outline
    // is left.
    qvKeptDrawing area = drawing;
    area.pen = qvPen::None();
    if (drawing.path->Points().size() > 2) Add(std::move(area), link);
    drawing.fill = qvFill::None();
  }
  const auto kept = std::make_shared<const qvKeptDrawing>(std::move(drawing));
  if (NeedsRendering(*kept)) return AddToGroup(kept, link);
  // Whatever waits in the group was drawn earlier and must enter the layout first, or it would end
  // up above this shape.
  FlushGroup();
  if (AddShape(kept, link)) return;
  // The canvas shows as much of a damaged picture as there is.
  AddToGroup(kept, link);
}

// Returns false only when the bitmap can't be written, which lets Add fall back on rendering. A
// path with nothing to show, or a picture kept as a scan, counts as done.
bool zwDocxGraphics::AddShape(const std::shared_ptr<const qvKeptDrawing>& drawing,
                              const zwDocxHyperlinkWriter* link) {
  const qvMatrix to_paper = package_.Layout().ToPaper();
  std::unique_ptr<zwDocxShapeWriter> shape;
  if (drawing->path) {
    shape = std::make_unique<zwDocxShapeWriter>(drawing, to_paper);
    if (shape->points.empty() || shape->PaintColor() == qvNoColor) return true;
  } else {
    if (KeepScan({drawing}, drawing->Box(), link, false)) return true;
    auto part = media_.WriteBitmapMedia(*drawing);
    if (!part) return false;
    shape =
        std::make_unique<zwDocxShapeWriter>(to_paper.BoundsOf(drawing->Box()), std::move(*part));
  }
  shape->hyperlink = link;
  package_.Layout().AddShape(std::move(shape));
  return true;
}

void zwDocxGraphics::AddToGroup(std::shared_ptr<const qvKeptDrawing> drawing,
                                const zwDocxHyperlinkWriter* link) {
  const qvRectF page = PageBox();
  const qvRectF box = drawing->Reach().Intersected(page);
  const qvRectF both = group_box_.United(box);
  // A drawing apart from the group starts a new one if it would stretch the group's box by a third
  // of the page or more. On a page 12000 wide, a group from 1000 to 3000 and a box from 8000 to
  // 9000 make 8000 together, 6000 more than before and above the limit of 4000. A change of link
  // also ends the group, because the finished picture carries just one.
  const bool is_far = box.Intersected(group_box_).IsEmpty() &&
                      (both.Width() - group_box_.Width() >= page.Width() / 3 ||
                       both.Height() - group_box_.Height() >= page.Height() / 3);
  if (is_far || link != group_link_) FlushGroup();
  group_.push_back(std::move(drawing));
  group_box_ = group_box_.United(box);
  group_link_ = link;
}

void zwDocxGraphics::FlushGroup() {
  if (group_.empty()) return;
  // Group and box are emptied before anything is written, while group_link_ stays for the shapes
  // made below.
  const Drawings drawings = std::exchange(group_, {});
  const qvRectF area = std::exchange(group_box_, {});
  if (KeepScan(drawings, area, group_link_, true)) return;
  if (auto picture = Render(drawings, area)) {
    picture->hyperlink = group_link_;
    package_.Layout().AddShape(std::move(picture));
    return;
  }
  // Rendering failed, so each drawing is tried as a shape of its own. The result is not looked at:
  // a picture that fails here too is left out.
  for (const auto& drawing : drawings)
    AddShape(drawing, group_link_);
}

// True means that the caller has nothing more to do, even if the layout returned no shape and
// nothing was remembered.
bool zwDocxGraphics::KeepScan(const Drawings& drawings, const qvRectF& area,
                              const zwDocxHyperlinkWriter* link, bool is_rendered) {
  zwDocxPageLayout& page = package_.Layout();
  const auto is_picture = [](const auto& drawing) { return drawing->image != nullptr; };
  if ((page.options.OCRFromPDFRenderingMode != 2 && page.options.OCROptions != 2) ||
      std::ranges::none_of(drawings, is_picture))
    return false;
  // The empty relationship holds the picture's place in the stacking order until SettleScans fills
  // it. The layout owns the shape; scans_ just points to it.
  auto picture =
      std::make_unique<zwDocxShapeWriter>(page.ToPaper().BoundsOf(area), DocxRelationship());
  picture->hyperlink = link;
  if (zwDocxShapeWriter* const shape = page.AddShape(std::move(picture)))
    scans_.push_back({shape, drawings, area, is_rendered});
  return true;
}

DocxBox zwDocxGraphics::OnPaper(const qvRectF& area) const {
  return DocxBox::Around(package_.Layout().ToPaper().BoundsOf(area));
}

// Scanners may leave a margin.
bool zwDocxGraphics::IsMostOfPage(const DocxBox& box) const {
  const zwDocxPageLayout& page = package_.Layout();
  // Two thirds of the page's area or more.
  return 3 * box.Area() >= std::int64_t{2} * page.PageWidth() * page.PageHeight();
}

// Drawn very small, letters and rules fade into the paper; photos, maps and bars don't. Scanners
// leave dark edges, so the outer sixteenth says nothing.
std::int64_t zwDocxGraphics::MeasureFigures(const Drawings& drawings, const qvRectF& area) const {
  constexpr int spot = 240;      // twips: a sixth of an inch
  constexpr int tolerance = 32;  // of 255
  const qvRectF all = area.Intersected(PageBox());
  const qvRectF seen = all.Inflated(-all.Width() / 16, -all.Height() / 16);
  const DocxBox box = OnPaper(seen);
  // One pixel for each spot, and at least one each way. A page of 12240 by 15840 twips loses a
  // sixteenth on each side, which leaves 10710 by 13860, or 44 by 57 pixels.
  const qvPoint size{std::max(box.Width() / spot, 1), std::max(box.Height() / spot, 1)};
  const auto picture = qvDrawArea(device_, seen, size, [&](qvDC& dc) {
    for (const auto& drawing : drawings)
      drawing->Replay(dc);
  });
  std::vector<int> spots;
  for (int y = 0; y < size.y; ++y) {
    for (const std::uint32_t pixel : picture->Row(y)) {
      // What alpha lacks is added as white, so a fully transparent pixel counts as bare paper.
      const int unpainted = 255 - static_cast<int>(pixel >> 24);
      spots.push_back(qvGrayOf(static_cast<std::int32_t>(pixel)) + unpainted);
    }
  }
  // The median gray is taken for the paper, so tinted or dark paper works as well. There is at
  // least one spot, so the median exists.
  const auto middle = spots.begin() + std::ssize(spots) / 2;
  std::ranges::nth_element(spots, middle);
  const auto stands_out = [paper = *middle](int gray) {
    return std::abs(gray - paper) > tolerance;
  };
  // Each spot that stands out counts as 57600 square twips, which makes the sum comparable with
  // the area of words.
  return std::int64_t{spot} * spot * std::ranges::count_if(spots, stands_out);
}

// Words cover little of a letter or a form, but there is nothing else. Of a smaller picture of text
// they cover 16 to 35 %, and 3 % of a chart or a photo.
bool zwDocxGraphics::ShowsOnlyWords(const Drawings& drawings, const qvRectF& area,
                                    std::span<const DocxBox> covered) const {
  const DocxBox box = OnPaper(area);
  std::int64_t words_area = 0;
  for (const zwDocxTextWriter* const run : FindUnseenWords(package_.Layout(), box))
    words_area += run->bounds.Area();
  for (const DocxBox& words : covered)
    words_area += HasMiddleOf(box, words) ? words.Area() : 0;
  // A picture without any words is never replaced. On most of a page, figures may take up to four
  // times the area of the words. A smaller picture needs words on a tenth of it: one of 4800 by
  // 2400 twips needs 1152000 square twips.
  if (words_area == 0) return false;
  return IsMostOfPage(box) ? MeasureFigures(drawings, area) <= 4 * words_area
                           : 10 * words_area >= box.Area();
}

// Those of text, unless the page has more text of its own.
void zwDocxGraphics::FindReplacedScans(const Drawings& covers) {
  std::int64_t own_area = 0, recognised_area = 0;
  for (const zwDocxTextWriter* const run : package_.Layout().runs)
    (run->is_unseen ? recognised_area : own_area) += run->bounds.Area();
  // What the export itself recognised is among the page's own text by now.
  std::vector<DocxBox> covered;
  // The covers' area moves from the page's own text to the recognised text, as the loop above
  // counted it as own.
  for (const auto& cover : covers) {
    covered.push_back(OnPaper(cover->Box()));
    recognised_area += covered.back().Area();
    own_area -= covered.back().Area();
  }
  // On a tie the page's own text wins, and no scan is marked as replaced.
  if (recognised_area <= own_area) return;

  // Many scans come in strips, some of which are bare, and may be missing here. Smaller pictures
  // that don't touch each other are no strips.
  constexpr int tolerance = 40;
  qvRectF area;
  for (const Scan& scan : scans_)
    area = area.United(scan.area);
  const DocxBox whole = OnPaper(area);
  // A strip spans the whole width or height of all scans together, within the tolerance.
  const auto is_strip = [&](const Scan& scan) {
    return scan.shape->Width() + tolerance >= whole.Width() ||
           scan.shape->Height() + tolerance >= whole.Height();
  };
  std::int64_t gaps = whole.Area();
  Drawings strips;
  for (const Scan& scan : scans_) {
    if (!is_strip(scan)) continue;
    gaps -= scan.shape->bounds.Area();
    std::ranges::copy(scan.drawings, std::back_inserter(strips));
  }
  // Allows a seam of 40 twips between neighbours, along the shorter side. Three scans in a whole
  // of 12000 by 15000 may leave 40 * 2 * 12000 = 960000 square twips bare. A single scan is
  // allowed none.
  const std::int64_t most_gaps =
      tolerance * (std::ssize(scans_) - 1) * std::min(whole.Width(), whole.Height());
  const bool has_gaps = gaps > most_gaps;
  // Those at the head and foot of the page are often bare.
  const qvRectF column{area.left, PageBox().top, area.right, PageBox().bottom};
  const bool is_part_of_page = !has_gaps && scans_.size() > 1 && IsMostOfPage(OnPaper(column));
  const bool is_whole_replaced =
      ((!has_gaps || IsMostOfPage(whole)) && ShowsOnlyWords(strips, area, covered)) ||
      (is_part_of_page && ShowsOnlyWords(strips, column, covered));
  // Strips can be replaced together, even a bare one. Every scan is also judged by its own words,
  // whether it is a strip or not.
  for (Scan& scan : scans_)
    scan.is_replaced =
        (is_whole_replaced && is_strip(scan)) || ShowsOnlyWords(scan.drawings, scan.area, covered);
}

// Never both: recognised words take the place of their picture, or are left out where it stays.
void zwDocxGraphics::ReplaceScans(const Drawings& covers) {
  zwDocxPageLayout& page = package_.Layout();
  if (page.options.OCRFromPDFRenderingMode != 2 || !page.has_invisible_text || scans_.empty())
    return;
  page.Text().Finish();
  FindReplacedScans(covers);
  // Words are detached where the scan stays and attached again where it is replaced. They are
  // found by is_unseen, so a later scan can still reverse the choice.
  const auto settle_words = [&](const Scan& scan) {
    for (zwDocxTextWriter* const run : FindUnseenWords(page, scan.shape->bounds))
      run->detached = !scan.is_replaced;
  };
  // This first pass detaches the words of all scans that stay; the next goes upwards and lets the
  // later scan decide. If a translucent picture stays above a replaced scan, the replaced one gets
  // its words back. If the upper picture is opaque, it detaches them again.
  for (const Scan& scan : scans_) {
    if (!scan.is_replaced) settle_words(scan);
  }
  // Where one lies upon another, the upper one shows the words, unless it lets them through.
  for (const Scan& scan : scans_) {
    if (scan.is_replaced || std::ranges::any_of(scan.drawings, &qvKeptDrawing::IsOpaquePicture))
      settle_words(scan);
  }
  // Where the page has recognised words, the layout leaves out a picture of all of it.
  const auto is_left = [](const auto* run) { return run->is_unseen && !run->detached; };
  const auto stays_as_page = [](const Scan& scan) {
    return !scan.is_replaced && scan.shape->IsFullPage();
  };
  page.has_invisible_text =
      std::ranges::none_of(scans_, stays_as_page) &&
      (std::ranges::any_of(page.runs, is_left) || std::ranges::any_of(scans_, &Scan::is_replaced));
}

bool zwDocxGraphics::SettleScans(const Drawings& covers) {
  zwDocxPageLayout& page = package_.Layout();
  bool is_replaced = false;
  ReplaceScans(covers);
  // Taking the list away leaves none for the next page, and no pointers to shapes that are removed
  // below.
  for (const Scan& scan : std::exchange(scans_, {})) {
    is_replaced = is_replaced || scan.is_replaced;
    Drawings drawings = scan.drawings;
    if (page.options.OCRFromPDFRenderingMode != 3) {
      std::ranges::copy_if(covers, std::back_inserter(drawings), [&](const auto& cover) {
        return !cover->Box().Intersected(scan.area).IsEmpty();
      });
    }
    std::optional<DocxRelationship> part;
    // The picture can be written as it is only if it came alone, outside a group, and no cover was
    // added. Otherwise, or if writing fails, it is rendered together with its covers.
    if (!scan.is_replaced && !scan.is_rendered && drawings.size() == 1)
      part = media_.WriteBitmapMedia(*drawings.front());
    if (!scan.is_replaced && !part) {
      part = media_.WriteRendered(drawings, scan.area, page.options.RenderAsImageDPI * page.unit,
                                  device_);
      scan.shape->rendered_count = static_cast<int>(drawings.size());
    }
    if (part) scan.shape->image = std::move(*part);
    // No image means that words replaced the scan or that rendering failed too; either way its
    // shape leaves the layout.
    scan.shape->detached = !part;
  }
  page.shapes.RemoveDetached();
  return is_replaced;
}

std::unique_ptr<zwDocxShapeWriter> zwDocxGraphics::Render(const Drawings& drawings,
                                                          const qvRectF& area) {
  const zwDocxPageLayout& page = package_.Layout();
  auto part =
      media_.WriteRendered(drawings, area, page.options.RenderAsImageDPI * page.unit, device_);
  if (!part) return nullptr;
  auto picture =
      std::make_unique<zwDocxShapeWriter>(page.ToPaper().BoundsOf(area), std::move(*part));
  picture->rendered_count = static_cast<int>(drawings.size());
  return picture;
}
