/*
 * Collects the drawings of a page in one canvas, made when the first drawing asks for it. Prepare
 * hands out the drawing device and widens a pixel rectangle by the area about to be drawn on; that
 * rectangle later tells what to cut out and whether there is anything to write. WriteAll gives the
 * canvas away and so ends the drawing, whereas CutOutUsedArea leaves it ready for more.
 */
#include "export/flow/html/classic/backdrop.h"

#include <algorithm>

#include "platform/page_work.h"

namespace html {

static bool HasSamePixels(const qvCanvas& a, const qvCanvas& b) {
  if (a.Width() != b.Width() || a.Height() != b.Height()) return false;
  for (int y = 0; y < a.Height(); ++y) {
    if (!std::ranges::equal(a.Row(y), b.Row(y))) return false;
  }
  return true;
}

Backdrop::Backdrop(const qvRectF& paper, double unit, std::uint32_t color)
    : paper_(paper), unit_(unit), color_(color) {}

qvDC& Backdrop::Prepare(const qvDC& like, const qvRectF& area) {
  if (!canvas_) {
    constexpr float longest = 5000;  // pixels
    // A pixel is 20 twips unless a side would then pass 5000 pixels: paper 200000 twips wide gets
    // 40 twips to the pixel.
    const float twips = std::max({20.0f, paper_.right / longest, paper_.bottom / longest});
    canvas_ =
        std::make_unique<qvCanvas>(std::max(static_cast<int>(paper_.right / twips), 1),
                                   std::max(static_cast<int>(paper_.bottom / twips), 1), color_);
    to_pixels_ = qvMatrix::Scale(1.0 / twips, 1.0 / twips);
    canvas_->SetMatrix(qvMatrix::Scale(unit_, unit_).Then(to_pixels_));
    dc_.emplace(*canvas_);
    dc_->purpose = DrawingPurpose::ViewExport;
    dc_->LimitWork();
  }
  dc_->mixing = like.mixing;
  dc_->SetOwner(like.GetOwner());
  const qvRectF box = to_pixels_.BoundsOf(area.Intersected(paper_));
  const qvRect pixels{static_cast<int>(box.left), static_cast<int>(box.top),
                      static_cast<int>(box.right), static_cast<int>(box.bottom)};
  used_ =
      used_.United(pixels.Inflated(2, 2).Intersected({0, 0, canvas_->Width(), canvas_->Height()}));
  return *dc_;
}

qvRectF Backdrop::GetUsedArea() const {
  const auto twips = [&](int pixels) { return static_cast<float>(pixels / to_pixels_.a); };
  return {twips(used_.left), twips(used_.top), twips(used_.right), twips(used_.bottom)};
}

void Backdrop::WriteAll(Written& last) {
  // The device draws on the canvas, so it has to go before the canvas is moved away.
  dc_.reset();
  if (!last.canvas || !HasSamePixels(*last.canvas, *canvas_)) last.file = qvMakeImageFile(*canvas_);
  last.canvas = std::move(canvas_);
}

qvImageFile Backdrop::CutOutUsedArea() {
  if (dc_->IsExhausted()) qvPageWork::LeaveOut();
  qvCanvas part(used_.Width(), used_.Height());
  // The rows of the canvas run on to its right edge, but the swap stops at the end of the shorter
  // row.
  for (int y = 0; y < part.Height(); ++y)
    std::ranges::swap_ranges(canvas_->Row(used_.top + y).subspan(used_.left), part.Row(y));
  used_ = {};
  return qvMakeImageFile(part);
}

}  // namespace html
