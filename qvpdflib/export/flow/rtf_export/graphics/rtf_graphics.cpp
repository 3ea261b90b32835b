/*
 * Collects the drawings of a page and writes them at its end, because whether a filled area can be
 * a shape depends on what comes later. StartPage has to come first: it sets the page and the unit
 * by which Add cuts and the rest converts. At EndPage, each drawing in turn becomes a shape or
 * joins the waiting group, and Flush turns the group into one picture, a metafile or pixels.
 * Shapes and groups share one count; once it is used up, the rest of the page gathers in a single
 * group.
 */
#include "export/flow/rtf_export/graphics/rtf_graphics.h"

#include <algorithm>
#include <cmath>

#include "core/streams/stream.h"
#include "dc/export/export_services.h"
#include "export/flow/rtf_export/graphics/emf_writer.h"
#include "platform/rounding.h"
#include "report/export/picture_files.h"

namespace {

// Word processors grow slow with more: the rest of such a page is one picture.
constexpr int kMostShapesOnPage = 400;
// A group that grows beyond this becomes pixels.
constexpr std::size_t kMostDrawingsInMetafile = 20'000;
constexpr std::size_t kMostWaitingDrawings = 200'000;
// A metafile holds them unpacked.
constexpr std::int64_t kMostPixelsInMetafile = 250'000;
// A filled area no wider than this counts as a line, which hides nothing worth a check. Pens up to
// this width may lose their caps.
constexpr float kThickestRule = 60;
constexpr double kRenderedDotsPerInch = 200;

// A fill or pen that isn't visible can't get in the way, so its style and opacity aren't looked
// at.
bool HasPlainPaint(const qvKeptDrawing& drawing) {
  if (!drawing.transparency.IsPlain()) return false;
  if (drawing.image)
    return drawing.IsUprightPicture() && !(drawing.image->stencil && drawing.fill.brush);
  const qvFill& fill = drawing.fill;
  const qvPen& pen = drawing.pen;
  return (!fill.IsVisible() || (fill.style == FillStyle::Solid && fill.Opacity() == 1)) &&
         (!pen.IsVisible() || (qvOpacity(pen.GetColor()) == 1 && pen.GetStretch().IsIdentity()));
}

bool IsWrittenAsJpeg(const qvDrawnImage& image) {
  // Both need transparent pixels, which JPEG doesn't have.
  if (image.mask || image.stencil) return false;
  return (image.encoded.data && qvIsJpeg(image.encoded.code)) ||
         (image.rows->GetFormat() == qvPictureRows::Format::BGRA &&
          qvIsJpeg(static_cast<qvEncodedPicture::Code>(image.compression)));
}

}  // namespace

void qvRtfGraphics::StartPage(const qvRectF& area, double unit) {
  page_ = area;
  unit_ = unit;
  shape_count_ = examined_areas_ = 0;
}

qvMatrix qvRtfGraphics::ToPaper(const qvKeptDrawing& drawing) const {
  // The shift comes before the scale, as the origin is in units of the page: with origin 100 and
  // unit 0.5, an x of 300 lands at 100.
  return qvMatrix::Translation(-drawing.origin.x, -drawing.origin.y)
      .Then(qvMatrix::Scale(unit_, unit_));
}

// Never empty.
qvRect qvRtfGraphics::ToPaper(const qvRectF& box) const {
  const qvRect rect = qvRounded(qvMatrix::Scale(unit_, unit_).BoundsOf(box));
  // A hairline may round to no width at all; it gets one twip.
  return {rect.left, rect.top, std::max(rect.right, rect.left + 1),
          std::max(rect.bottom, rect.top + 1)};
}

void qvRtfGraphics::Add(qvKeptDrawing drawing) {
  if (!drawing.CutRectangle(page_)) return;
  // Taken before the drawing is moved away.
  const qvRectF reach = drawing.Reach().Intersected(page_);
  if (reach.IsEmpty()) return;
  drawings_.push_back({std::make_shared<const qvKeptDrawing>(std::move(drawing)), reach});
  if (drawings_.size() < kMostWaitingDrawings) return;
  // The next area to be examined then exceeds the limit, and MayHideSomething answers yes without
  // a search. This lasts until StartPage, so later areas of the page are treated the same way.
  examined_areas_ = kMostShapesOnPage;  // nobody knows what is still to come
  EndPage({});
}

void qvRtfGraphics::EndPage(std::span<const qvRect> texts) {
  // The order of the drawings is the order of painting, and must be kept.
  for (std::size_t index = 0; index < drawings_.size(); ++index)
    Write(index, texts);
  Flush();
  drawings_.clear();
}

void qvRtfGraphics::Write(std::size_t index, std::span<const qvRect> texts) {
  const qvKeptDrawing& drawing = *drawings_[index].kept;
  // A shape is written before the group that waits, so it must not lie over that.
  const bool is_over_group = !drawings_[index].reach.Intersected(group_box_).IsEmpty();
  // Readers push onto the page what reaches beyond it.
  constexpr float overhang = 20;
  const qvRectF box = drawing.Box().Inflated(1, 1);
  // The checks end at the first failure. MayHideSomething comes last, since it searches all later
  // drawings and uses up one of the examined areas. A picture may lie over the group, because the
  // group can be written before it; any other shape there joins the group instead.
  const bool may_be_shape = shape_count_ < kMostShapesOnPage && (drawing.image || !is_over_group) &&
                            box.Intersected(page_.Inflated(overhang, overhang)) == box &&
                            HasPlainPaint(drawing) && !drawing.IsClipped(page_) &&
                            !MayHideSomething(index, texts);
  // Puts the group beneath the picture.
  if (may_be_shape && is_over_group) Flush();
  if (!may_be_shape || !WriteShape(drawing)) AddToGroup(drawings_[index]);
  // Frees the drawing early unless the group holds it too. Later calls look only at entries with a
  // higher index, so the null is never read.
  drawings_[index].kept = nullptr;
}

// Some readers put every shape but a picture in front of text and pictures, whatever it says.
bool qvRtfGraphics::MayHideSomething(std::size_t index, std::span<const qvRect> texts) {
  const qvKeptDrawing& drawing = *drawings_[index].kept;
  const qvRectF box = drawing.Box();
  if (drawing.image || !drawing.fill.IsVisible() ||
      std::min(box.Width(), box.Height()) <= kThickestRule)
    return false;
  // Each search runs over all texts and later drawings. Past the limit the answer is yes, which
  // sends the area to the group and keeps the time for a page bounded.
  if (++examined_areas_ > kMostShapesOnPage) return true;
  // Texts are given in twips on paper, the other drawings in units of the page, so each is
  // compared with its own form of the box.
  const qvRect on_paper = ToPaper(box);
  return std::ranges::any_of(
             texts, [&](const qvRect& text) { return !text.Intersected(on_paper).IsEmpty(); }) ||
         std::ranges::any_of(std::span(drawings_).subspan(index + 1), [&](const Drawing& later) {
           return !later.reach.Intersected(box).IsEmpty();
         });
}

// ---- Shapes ----

bool qvRtfGraphics::WriteShape(const qvKeptDrawing& drawing) {
  const bool is_written = drawing.path ? WritePathShape(drawing) : WritePictureShape(drawing);
  shape_count_ += is_written;
  return is_written;
}

bool qvRtfGraphics::WritePathShape(const qvKeptDrawing& drawing) {
  const qvPen& pen = drawing.pen;
  const bool shows_caps = pen.GetLineCap() != LineCap::Butt && pen.GetWidth() > kThickestRule;
  if (pen.IsVisible() && (shows_caps || !pen.GetDashArray().empty())) return false;
  const qvPathRef path = drawing.path->Transformed(ToPaper(drawing));
  const qvRtfShapes::Paint paint{drawing.pen.Transformed(ToPaper(drawing)),
                                 drawing.fill.IsVisible() ? drawing.fill.color : qvNoColor};
  if (path->Points().size() == 2 && path->Verbs()[1] == qvPath::Verb::LineTo) {
    // A line encloses nothing, so without a pen there is nothing to write, and it still counts as
    // done.
    if (paint.pen.IsVisible()) shapes_.WriteLine(path->Points()[0], path->Points()[1], paint.pen);
    return true;
  }
  if (const std::optional<qvRectF> rectangle = path->AsRectangle()) {
    shapes_.WriteRectangle(*rectangle, paint);
    return true;
  }
  // An area that only blanks the page out. Several figures may have holes, and stay together.
  if (paint.fill != page_color_ || path->Bounds().IsEmpty()) return false;
  constexpr double tolerance = 4;
  const std::vector<qvPath::Polygon> figures = path->Flattened(tolerance);
  if (figures.size() != 1 || !figures[0].closed || figures[0].points.size() < 3) return false;
  shapes_.WriteFreeform(figures[0], path->Bounds(), paint);
  return true;
}

bool qvRtfGraphics::WritePictureShape(const qvKeptDrawing& drawing) {
  using enum qvRtfShapes::PictureFormat;
  const qvDrawnImage image = qvWithEnoughPixels(*drawing.image, qvMatrix::Scale(0, 0));
  // Only what is asked for; the format written below follows the file that was really made.
  // Without a file, the picture goes to the group.
  const auto type = IsWrittenAsJpeg(image) ? qvImageFile::Type::Jpeg : qvImageFile::Type::Png;
  const auto file = files_.Make(image, drawing.fill.color, type);
  if (!file) return false;
  shapes_.WritePicture(ToPaper(drawing.Box()), file->type == qvImageFile::Type::Jpeg ? Jpeg : Png,
                       {image.rows->Width(), image.rows->Height()}, file->bytes);
  return true;
}

// ---- Groups ----

bool qvRtfGraphics::FitsMetafile(const qvKeptDrawing& drawing) const {
  // The drawing isn't in the group yet, so its size may be one below the limit at most, while
  // group_pixels_ includes the picture already: 500 by 500 just fits.
  if (!HasPlainPaint(drawing) || group_.size() >= kMostDrawingsInMetafile) return false;
  const qvDrawnImage* const image = drawing.image.get();
  // Whatever the file says, some readers fill by the even-odd rule and draw solid lines.
  if (!image) {
    return !drawing.FillsWhatItWindsTwice() &&
           (!drawing.pen.IsVisible() || drawing.pen.GetStroke().dashes.empty());
  }
  return !image->mask && !image->stencil && group_pixels_ <= kMostPixelsInMetafile;
}

void qvRtfGraphics::AddToGroup(const Drawing& drawing) {
  constexpr float near = 720;
  // An empty group has an empty box, so everything is far from it, and Flush then does nothing.
  const bool is_far = drawing.reach.Inflated(near, near).Intersected(group_box_).IsEmpty();
  if (is_far && shape_count_ < kMostShapesOnPage) Flush();
  if (const qvDrawnImage* const image = drawing.kept->image.get())
    group_pixels_ += std::int64_t{image->rows->Width()} * image->rows->Height();
  // One drawing that doesn't fit is enough: the flag stays set for the whole group until Flush.
  // The pixels must be added before this line, since FitsMetafile reads them.
  group_needs_pixels_ = group_needs_pixels_ || !FitsMetafile(*drawing.kept);
  group_.push_back(drawing.kept);
  group_box_ = group_box_.United(drawing.reach);
}

void qvRtfGraphics::Flush() {
  if (group_.empty()) return;
  // The flag is reset whatever happens. If the pixels can't be rendered, the metafile takes over
  // and shows what it can.
  if (!std::exchange(group_needs_pixels_, false) || !WritePixels()) WriteMetafile();
  ++shape_count_;
  group_.clear();
  group_box_ = {};
  group_pixels_ = 0;
}

bool qvRtfGraphics::WritePixels() {
  // The box is in units of the page, so the resolution is scaled as well: at a unit of 0.5 it is
  // 100 dots, which makes 200 to the inch on paper.
  const auto picture = qvRenderDrawings(group_, group_box_, kRenderedDotsPerInch * unit_, device_);
  if (!picture) return false;
  shapes_.WritePicture(ToPaper(group_box_), qvRtfShapes::PictureFormat::Png, picture->size,
                       picture->png);
  return true;
}

void qvRtfGraphics::WriteMetafile() {
  const qvRect area = ToPaper(group_box_);
  qvEmfWriter metafile(area);
  qvClipRef clip;
  qvPoint origin;
  for (const auto& drawing : group_) {
    const qvClipRef needed = drawing->IsClipped(page_) ? drawing->clip : nullptr;
    // Each change of clip costs records, so equal neighbours share one. The origin counts too,
    // because the matrix that places the clip depends on it.
    if (needed != clip || drawing->origin != origin) metafile.SetClip(needed, ToPaper(*drawing));
    clip = needed;
    origin = drawing->origin;
    AddToMetafile(metafile, *drawing);
  }
  const std::string file = metafile.Finish();
  shapes_.WritePicture(area, qvRtfShapes::PictureFormat::Metafile,
                       {MulDiv(area.Width(), 2540, 1440), MulDiv(area.Height(), 2540, 1440)},
                       {reinterpret_cast<const std::uint8_t*>(file.data()), file.size()});
}

void qvRtfGraphics::AddToMetafile(qvEmfWriter& metafile, const qvKeptDrawing& drawing) const {
  const qvMatrix to_paper = ToPaper(drawing);
  if (drawing.image) {
    qvBasicStream bitmap;
    // A picture that can't be written as a bitmap is left out; the rest of the group stays.
    if (!qvWriteBitmapInfo(bitmap, *drawing.image, drawing.fill.color)) return;
    metafile.DrawBitmap(
        drawing.image->placement.Then(to_paper).BoundsOf({0, 0, 1, 1}),
        {reinterpret_cast<const char*>(bitmap.Data().data()), bitmap.Data().size()});
    return;
  }
  const qvPathRef path = drawing.path->Transformed(to_paper);
  // The fill comes first, so that the line lies on top of it.
  if (drawing.fill.IsVisible()) metafile.FillPath(*path, drawing.rule, drawing.fill.color);
  if (drawing.pen.IsVisible()) metafile.StrokePath(*path, drawing.pen.Transformed(to_paper));
}
