// Drawings go into the background or become boxes; pictures get files of their own.
#include <algorithm>
#include <cmath>

#include "export/flow/html/classic/html_dc.h"
#include "platform/canvas/canvas_rows.h"
#include "platform/rounding.h"
#include "platform/units.h"

namespace html {
namespace {

// Of a picture that is so many twips wide.
qvPoint LimitResolution(const qvPictureRows& rows, float width, int limit) {
  // Dots per inch, with 1440 twips to the inch; the extra twip keeps the divisor above zero for a
  // picture without width. 3000 pixels over 14400 twips are 300 dots per inch, so a limit of 150
  // leaves 1500 pixels, and the height shrinks by the same ratio.
  const int resolution = MulDiv(rows.Width(), 1440, qvRounded(width + 1));
  if (limit <= 0 || resolution <= limit) return {rows.Width(), rows.Height()};
  return {std::max(MulDiv(rows.Width(), limit, resolution), 1),
          std::max(MulDiv(rows.Height(), limit, resolution), 1)};
}

std::optional<qvImageFile> ResampleBits(const qvDC& device, qvDrawnImage image, COLORREF ink,
                                        qvPoint pixels, qvImageFile::Type type) {
  const qvRectF area{0, 0, static_cast<float>(pixels.x), static_cast<float>(pixels.y)};
  image.placement = qvMatrix::Scale(area.right, area.bottom);
  const std::unique_ptr<qvCanvas> canvas = qvDrawArea(device, area, pixels, [&](qvDC& dc) {
    dc.SelectBrush(qvFill::Solid(ink));
    dc.DrawImage(image);
  });
  // JPEG has no transparency, so pictures with a mask or stencil keep the whole canvas even when
  // JPEG was asked for.
  if (image.mask || image.stencil || type == qvImageFile::Type::Png)
    return qvMakeImageFile(*canvas);
  qvDrawnImage smaller;
  smaller.rows = std::make_shared<qvOpaqueCanvasRows>(*canvas);
  return qvMakeImageFile(smaller, 0, qvImageFile::Type::Jpeg);
}

}  // namespace

// ---- Layers: what they hold is drawn piece by piece ----

void qvHtmlDC::BeginLayer(const qvTransparency& transparency) {
  // The transparency of the layer stands in the state just long enough for GetTransparency to join
  // it with that of the layers outside; then the state gets its own back. Each entry thus already
  // includes all outer layers, and looking at the last one is enough.
  const qvTransparency own = std::exchange(State().transparency, transparency);
  layers_.push_back({GetClip(State().clip), origin_, GetTransparency()});
  State().transparency = own;
}

qvTransparency qvHtmlDC::GetTransparency() const {
  qvTransparency transparency = AsShown(State().transparency);
  if (layers_.empty()) return transparency;
  const qvTransparency& outer = layers_.back().transparency;
  // Strokes take the fill alpha of the layer too. A fill of 0.5 in a layer of 0.5 ends up at 0.25.
  transparency.fill_alpha *= outer.fill_alpha;
  transparency.stroke_alpha *= outer.fill_alpha;
  if (transparency.blend_mode == BlendMode::Normal) transparency.blend_mode = outer.blend_mode;
  // A soft mask is not moved along as the clip is in GetClip, so it is taken over only while the
  // origin is the same.
  if (!transparency.soft_mask && layers_.back().origin == origin_)
    transparency.soft_mask = outer.soft_mask;
  return transparency;
}

qvClipRef qvHtmlDC::GetClip(const qvClipRef& own) {
  if (layers_.empty() || !layers_.back().clip) return own;
  const Layer& layer = layers_.back();
  const qvPoint shift{origin_.x - layer.origin.x, origin_.y - layer.origin.y};
  // Joining clips is done again only when one of them or the shift between the origins has
  // changed; otherwise the kept result is answered.
  if (known_clip_.own != own || known_clip_.of_layer != layer.clip || known_clip_.origin != shift) {
    const qvClipRef moved = qvClip::Moved(layer.clip, qvMatrix::Translation(shift.x, shift.y));
    known_clip_ = {own, layer.clip, shift, qvClip::Joined(moved, own)};
  }
  return known_clip_.joined;
}

// ---- Backdrops ----

qvDC* qvHtmlDC::PrepareBackdrop(const qvRectF& box) {
  // Null means that nothing of the box shows, and callers then draw nothing.
  const qvRectF area = ShownPartOf(box);
  if (area.IsEmpty()) return nullptr;
  if (!background_) {
    background_.emplace(paper, page_unit, qvToARGB(options_.background));
    overlay_.emplace(paper, page_unit, 0);
  }
  // What lies over a picture can't go into the background, which is below all pictures, so it goes
  // on the overlay. Its area is joined to the picture area because later drawings there have to
  // lie over it in turn. That area is one rectangle, so a drawing between two pictures goes on the
  // overlay as well.
  const bool is_over_picture = !area.Intersected(picture_area_).IsEmpty();
  if (is_over_picture) picture_area_ = picture_area_.United(area);
  qvDC& dc = (is_over_picture ? overlay_ : background_)->Prepare(*this, area);
  const qvClipRef clip = GetClip(State().clip);
  // The origin stands first so that it is set in each call. The clip is set again after a change
  // of origin even if it is the same one.
  if (dc.SetViewportOrigin(origin_) != origin_ || dc.State().clip != clip) dc.SetClipPath(clip);
  dc.SetTransparency(GetTransparency());
  dc.SelectPen(State().pen);
  dc.SelectBrush(State().fill);
  return &dc;
}

// Called at the end of the page, but also by DrawImage before a picture covers what was drawn
// here, so a page can have several overlay pictures.
void qvHtmlDC::WriteOverlay() {
  const qvRectF area = overlay_ ? overlay_->GetUsedArea() : qvRectF();
  if (area.IsEmpty()) return;
  WritePicture(
      SaveNextPicture(overlay_->CutOutUsedArea()),
      {qvRounded(qvTwipsToPoints(area.Width())), qvRounded(qvTwipsToPoints(area.Height()))},
      {area.Width(), 0, 0, area.Height(), area.left, area.top}, {});
}

void qvHtmlDC::WriteBackground() {
  if (!background_ || background_->GetUsedArea().IsEmpty()) return;
  // Hands the canvas over for comparison with the next page. The file gets a name of its own for
  // each page, even when its pixels are the same as before.
  background_->WriteAll(last_background_);
  const std::string source =
      SavePicture(options_.backgrounds_folder,
                  options_.background_prefix + "background" + std::to_string(page_index_) + ".png",
                  last_background_.file);
  WriteSpan({}, BackgroundLevel, "background-color:#ffffff;");
  markup_ << "<IMG ALT=\"\" style=\"width:" << qvRounded(paper.right) / 20
          << "pt;height:" << qvTwipsToPoints(qvRounded(paper.bottom)) << "pt;\" SRC=\"" << source
          << "\"></SPAN>\r\n";
}

// ---- Lines and areas ----

void qvHtmlDC::DrawPath(const qvPathRef& path, FillRule rule) {
  if (table_ || !path || path->IsEmpty()) return;
  if (!State().fill.IsVisible() && !State().pen.IsVisible()) return;
  if (options_.has_vector_graphics) {
    if (qvDC* const dc = PrepareBackdrop(ReachOf(*path))) dc->DrawPath(path, rule);
  } else if (const std::optional<qvRectF> rect = path->AsRectangle()) {
    WriteBox(*rect, State().fill, State().pen);
  } else if (State().pen.IsVisible()) {
    WriteRules(*path);
  }
}

void qvHtmlDC::DrawRectangle(const qvRectF& rect) {
  constexpr float pixel = 20;
  const qvRectF box = rect.Normalized();
  // A strip 300 wide and 10 high becomes a span at once, even when other drawings go into a
  // backdrop; WriteBox makes it at least one point thick.
  if (table_ || (box.Width() >= pixel && box.Height() >= pixel)) return qvDC::DrawRectangle(rect);
  WriteBox(box, State().fill, State().pen);
}

// Of a path that has nothing but upright lines.
void qvHtmlDC::WriteRules(const qvPath& path) {
  if (std::ranges::count(path.Verbs(), qvPath::Verb::CurveTo) != 0) return;
  // Gathered first and written only when every edge has passed, since one slanted edge rejects the
  // whole path and must not leave half of it in the markup.
  std::vector<qvRectF> rules;
  for (qvPath::Polygon& figure : path.Flattened(1)) {
    // Repeating the first point turns the closing edge into an ordinary one, so that it is checked
    // and drawn like the others.
    if (figure.closed && !figure.points.empty()) figure.points.push_back(figure.points.front());
    for (std::size_t i = 1; i < figure.points.size(); ++i) {
      const qvPointF from = figure.points[i - 1], to = figure.points[i];
      if (from.x != to.x && from.y != to.y) return;
      const float half = State().pen.GetWidth() / 2;
      // Widens the line across its direction only: with a pen of 20, an upright line at x = 100
      // covers 90 to 110.
      rules.push_back(qvRectF{from.x, from.y, to.x, to.y}.Normalized().Inflated(
          from.x == to.x ? half : 0, from.y == to.y ? half : 0));
    }
  }
  for (const qvRectF& rule : rules)
    WriteBox(rule, qvFill::Solid(State().pen.GetColor()), qvPen::None());
}

void qvHtmlDC::WriteBox(const qvRectF& rect, const qvFill& fill, const qvPen& pen) {
  const qvRectF box = ShownPartOf(rect);
  // Any fill that isn't solid counts as none here, so such a box appears only if it has a pen for
  // its border.
  const bool fills = fill.IsVisible() && fill.style == FillStyle::Solid;
  if (box.IsEmpty() || (!fills && !pen.IsVisible())) return;
  const auto whole_points = [](double twips) {
    return static_cast<std::int64_t>(qvTwipsToPoints(twips));
  };
  const auto length = [&](double twips) { return std::max<std::int64_t>(whole_points(twips), 1); };
  // Places are cut to whole points; the extra twip keeps 39.99 twips at 2 points instead of 1.
  // Lengths are at least one point, so that thin lines don't vanish.
  markup_ << "<SPAN STYLE=\"position:absolute;font-size:0;left:" << whole_points(box.left + 1)
          << "pt;top:" << whole_points(box.top + 1 + page_offset_)
          << "pt;width:" << length(box.Width()) << "pt;height:" << length(box.Height()) << "pt;";
  if (fills) markup_ << "background-color:#" << ColorToHex(AsShown(fill.color)) << ";";
  if (pen.IsVisible()) {
    // Ten twips more round the width to the nearest point: 30 twips give 2 points, 25 give 1.
    markup_ << "border-style:solid;border-width:" << length(pen.GetWidth() * page_unit + 10)
            << "pt;border-color:#" << ColorToHex(AsShown(pen.GetColor()))
            << ";box-sizing:border-box;";
  }
  const qvTransparency transparency = GetTransparency();
  // The span has a single opacity for border and area, so that of the fill decides when there is
  // one.
  const float opacity =
      fills ? transparency.fill_alpha * fill.Opacity() : transparency.stroke_alpha;
  if (opacity < 1) markup_ << "opacity:" << opacity << ";";
  markup_ << "\"></SPAN>";
}

// ---- Pictures ----

void qvHtmlDC::DrawImage(const qvDrawnImage& drawn) {
  const std::optional<qvDrawnImage> image = AsShown(drawn);
  if (!image) return;
  const qvRectF bounds = image->placement.BoundsOf({0, 0, 1, 1});
  const PaperClip clip = OnPaper(GetClip(State().clip));
  const qvTransparency transparency = GetTransparency();
  const qvMatrix placement = image->placement.Then(GetMatrixToPaper());
  const PicturePlace place(placement);
  const qvRectF box = GetMatrixToPaper().BoundsOf(bounds);
  const bool is_cut = clip.Cuts(box);
  // Soft masks, blend modes and cuts through a turned picture are beyond what the span is given,
  // so such a picture is drawn into a backdrop. Without vector graphics it is written as an
  // ordinary picture, but one clipped by figures is left out.
  const bool is_drawing = transparency.soft_mask || transparency.blend_mode != BlendMode::Normal ||
                          (is_cut && !place.transform.empty());
  if (!clip.figures.empty() || (is_drawing && options_.has_vector_graphics)) {
    if (qvDC* const dc = options_.has_vector_graphics ? PrepareBackdrop(bounds) : nullptr)
      dc->DrawImage(drawn);
    return;
  }

  const qvRectF shown = box.Intersected(clip.box);
  const qvPoint pixels =
      LimitResolution(*image->rows, place.box.Width(), options_.resolution_limit);
  const std::string source = shown.IsEmpty() ? std::string() : SourceOf(*image, pixels);
  if (source.empty()) return;
  // Overlay and pictures share one level, where later markup lies on top. What was drawn here
  // earlier must therefore be written before the picture, or it would end up above it.
  if (overlay_ && !overlay_->GetUsedArea().Intersected(shown).IsEmpty()) WriteOverlay();
  picture_area_ = picture_area_.United(shown);
  Markup style;
  // The clip counts from the corner of the picture: if the box begins at 1000 and the shown part
  // at 1200, the cut starts at 200.
  if (is_cut && place.transform.empty()) style << ClipStyle(shown.Offset(-box.left, -box.top));
  style << StyleOfPicture(*image, transparency.fill_alpha);
  WritePicture(source, pixels, placement, style.Text());
}

// Empty for a picture that can't be read.
std::string qvHtmlDC::SourceOf(const qvDrawnImage& image, qvPoint pixels) {
  const COLORREF ink = InkOf(image);
  // Known pictures are kept apart by ink and size in pixels, so the same picture at two
  // resolutions gets two files, while a repeated one only gets the address of the first.
  qvExportServices& known = files_.KnownPictures(ink, pixels);
  if (const std::string* const source = known.LookupImageCache(image)) return *source;
  const std::optional<qvImageFile> picture =
      pixels == qvPoint{image.rows->Width(), image.rows->Height()}
          ? qvMakeImageFile(image, ink, options_.picture_type)
          : ResampleBits(*this, image, ink, pixels, options_.picture_type);
  if (!picture) return {};
  const std::string source = SaveNextPicture(*picture);
  known.AddImageName(source);
  return source;
}

// The counter runs on through all pages and is shared by pictures and overlays, so no two get the
// same name.
std::string qvHtmlDC::SaveNextPicture(const qvImageFile& picture) {
  return SavePicture(options_.images_folder,
                     options_.picture_prefix + path_.stem().string() + "_p" +
                         std::to_string(picture_counter_++) + ExtensionOf(picture),
                     picture);
}

void qvHtmlDC::WritePicture(const std::string& source, qvPoint pixels, const qvMatrix& placement,
                            std::string_view style) {
  const PicturePlace place(placement);
  // 0.75 points are one CSS pixel, the least a side may have, so that a very thin picture still
  // shows.
  const auto side = [](float twips) { return std::max(ToPoints(twips), 0.75); };
  WriteSpan({place.box.left, place.box.top}, PictureLevel, place.transform + std::string(style));
  markup_ << "<IMG ALT=\"\" WIDTH=" << pixels.x << " HEIGHT=" << pixels.y
          << " style=\"width:" << side(place.box.Width())
          << "pt;height:" << side(place.box.Height()) << "pt;\" SRC=\"" << source
          << "\"></SPAN>\r\n";
}

}  // namespace html
