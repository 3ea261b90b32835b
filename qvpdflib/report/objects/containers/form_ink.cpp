/*
 * Tells whether something painted by a form lies within a few pixels of a place. IsNear draws the
 * surroundings of the place and keeps a flag for each pixel, which answers further questions until
 * the zoom or the document changes or a place leaves the known area. The form isn't among the
 * things compared, so one qvFormInk has to serve one form. InkDC makes the drawing cheaper by
 * filling boxes for text and for images without masks.
 */
#include "report/objects/containers/form_ink.h"

#include <algorithm>
#include <cmath>
#include <ctime>

#include "dc/screen/windows_dc.h"
#include "platform/page_work.h"
#include "report/content/targets/glyph_place.h"
#include "report/document/report_doc.h"
#include "report/objects/containers/form_xobject.h"

namespace {

constexpr double twips_of_pixel = 2000;  // on a screen with a zoom of 1
constexpr int farthest_reach = 2;        // pixels

class InkDC : public qvGdiplusDC {
 public:
  using qvGdiplusDC::qvGdiplusDC;

  bool TakeText(const qvContentText& text) override {
    qvGlyphPlaces places;
    if (!places.Begin(text, State().text_render_mode)) return true;
    std::optional<qvRectF> line;
    for (std::size_t i = 0; i < text.codes.size(); ++i) {
      const qvGlyphPlace place = places.Of(text, i);
      const qvRectF box = place.GetBox();
      // Boxes of level or upright text are joined into one for the line. At a slant, their union
      // would cover far more than the text, so each glyph is filled by itself: a direction of 0.7,
      // 0.7 is slanted, 0, 1 is not.
      const bool is_slanted =
          std::min(std::fabs(place.direction.x), std::fabs(place.direction.y)) > 0.05f;
      if (is_slanted && line) Fill(*std::exchange(line, std::nullopt));
      line = line ? line->United(box) : box;
    }
    if (line) Fill(*line);
    return true;
  }

  // Decoding it only pays where it may have holes.
  void DrawImage(const qvDrawnImage& image) override {
    if (image.mask || image.stencil) return qvGdiplusDC::DrawImage(image);
    qvPathBuilder square;
    square.AddRectangle({0, 0, 1, 1});
    Fill(square.Finish()->Transformed(image.placement));
  }

 private:
  void Fill(const qvRectF& box) {
    if (box.Intersected(visible).IsEmpty()) return;
    qvPathBuilder outline;
    outline.AddRectangle(box);
    Fill(outline.Finish());
  }
  void Fill(const qvPathRef& path) {
    const qvFill fill = State().fill;
    const qvPen pen = State().pen;
    SelectBrush(qvFill::Solid(0));
    SelectPen(qvPen::None());
    DrawPath(path, FillRule::Winding);
    SelectBrush(fill);
    SelectPen(pen);
  }
};

qvRect PixelsOf(const qvRectF& rect, double scale) {
  const auto pixel = [=](float twips) {
    constexpr double farthest = 1 << 24;
    return static_cast<int>(std::clamp(std::floor(twips * scale), -farthest, farthest));
  };
  // With a scale of 0.05, edges at 0 and 390 take in the pixels 0 to 19, so the right side is 20.
  // A rectangle without extent still gets one pixel.
  return {pixel(rect.left), pixel(rect.top), pixel(rect.right) + 1, pixel(rect.bottom) + 1};
}

}  // namespace

bool qvFormInk::IsNear(qvFormXObject& form, qvPointF place, int zoom, int pixels) {
  const qvRect at = PixelsOf({place.x, place.y, place.x, place.y}, zoom / twips_of_pixel);
  const qvPoint pixel{at.left, at.top};
  const std::uint32_t changes = form.GetDocument()->topDocument().GetChangeCount();
  if (zoom != zoom_ || changes != changes_ || !known_.Contains(pixel.x, pixel.y)) {
    zoom_ = zoom;
    changes_ = changes;
    Draw(form, pixel);
  }
  // Searches a square. The reach mustn't exceed farthest_reach, since IsInked answers false beyond
  // the drawn border.
  for (int y = pixel.y - pixels; y <= pixel.y + pixels; ++y) {
    for (int x = pixel.x - pixels; x <= pixel.x + pixels; ++x) {
      if (IsInked(x, y)) return true;
    }
  }
  return false;
}

bool qvFormInk::IsInked(int x, int y) const {
  const qvRect drawn = known_.Inflated(farthest_reach, farthest_reach);
  if (!drawn.Contains(x, y)) return false;
  return inked_[static_cast<std::size_t>(y - drawn.top) * drawn.Width() + (x - drawn.left)];
}

// The longer it takes, the more has to be known afterwards.
void qvFormInk::Draw(qvFormXObject& form, qvPoint pixel) {
  const double scale = zoom_ / twips_of_pixel;
  const int half = takes_long_ ? 96 : 32;
  known_ = qvRect{pixel.x - half, pixel.y - half, pixel.x + half, pixel.y + half}.Intersected(
      PixelsOf(form.GetCoveredRect(), scale).Inflated(farthest_reach, farthest_reach));
  // Away from the form, too, the pixel asked for has to be known, or the same question would draw
  // again each time.
  known_ = known_.United({pixel.x, pixel.y, pixel.x + 1, pixel.y + 1});
  // IsInked works out the same rectangle to find its flags, so the two have to agree.
  const qvRect drawn = known_.Inflated(farthest_reach, farthest_reach);

  const qvPageWork work;
  const std::clock_t start = std::clock();
  qvCanvas canvas(drawn.Width(), drawn.Height());
  canvas.SetMatrix(
      {scale, 0, 0, scale, static_cast<double>(-drawn.left), static_cast<double>(-drawn.top)});
  {
    InkDC dc(canvas);
    const auto twips = [=](int place) { return static_cast<float>(place / scale); };
    dc.visible = {twips(drawn.left), twips(drawn.top), twips(drawn.right), twips(drawn.bottom)};
    dc.zoom = zoom_;
    dc.LimitWork();
    form.Draw(dc);
  }
  constexpr std::clock_t long_time = CLOCKS_PER_SEC / 100;
  // Once slow, a form stays so: later areas are up to 192 pixels wide instead of 64.
  takes_long_ |= std::clock() - start > long_time;
  inked_.clear();
  for (int y = 0; y < drawn.Height(); ++y) {
    // The highest byte is the opacity, so faint paint counts as ink whatever its colour.
    for (const std::uint32_t color : canvas.Row(y))
      inked_.push_back(color >> 24 != 0);
  }
}
