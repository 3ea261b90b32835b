/*
 * Keeps rendered pages in a list ordered by last use, and draws them scaled to the zoom that is
 * wanted. Enqueue only notes a page; Flush renders what was noted and then trims the list from its
 * old end.
 */
#include "view/painting/page_images.h"

#include <algorithm>

#include "platform/canvas/canvas_rows.h"
#include "report/content/reading/page_content.h"
#include "report/document/report_doc.h"
#include "report/document/showing/rendering.h"

bool qvImageResourceQueue::DrawPageImage(qvCanvas& canvas, std::size_t page, int zoom) {
  constexpr int near_zoom = 30;
  const auto image = std::ranges::find(images_, page, &PageImage::page);
  // A picture made at zoom 100 serves 70 to 130.
  if (image == images_.end() || std::abs(image->zoom - zoom) > near_zoom) return false;
  // Splicing moves the node itself, so the iterator stays valid for the lines below.
  images_.splice(images_.begin(), images_, image);
  qvOpaqueCanvasRows rows(*image->pixels);
  // By the zoom the picture was made at; the canvas's matrix does the rest. At 100 a pixel is 20
  // twips.
  const double twips = 2000.0 / image->zoom;
  return canvas.DrawPicture(
      {.rows = &rows, .placement = qvMatrix::Scale(rows.Width() * twips, rows.Height() * twips)},
      {});
}

void qvImageResourceQueue::Enqueue(std::size_t page) {
  if (std::ranges::count(queued_, page) == 0) queued_.push_back(page);
}

void qvImageResourceQueue::Flush(int zoom) {
  for (const std::size_t page : std::exchange(queued_, {}))
    RenderPage(page, zoom);
  constexpr int a_few = 4;
  const int wanted = document_.GetSetting(u"PagesInCache").ToInteger();
  while (std::ssize(images_) > (wanted > 0 ? wanted : a_few))
    images_.pop_back();
}

void qvImageResourceQueue::RenderPage(std::size_t page, int zoom) {
  // First, so that a page never has two pictures.
  Discard(page);
  const qvPDFPage* const pdf = document_.Pdf().GetPagePtr(page);
  if (!pdf) return;
  const qvRectF area = qvShownAreaOf(*pdf);
  const double scale = zoom / 2000.0;
  // Four bytes for each pixel; the cap keeps the conversion to an integer defined.
  const double bytes = std::min(4 * area.Width() * scale * area.Height() * scale, 1e18);
  if (!document_.Pdf().GetLimits().Allows(static_cast<std::uint64_t>(bytes))) return;
  std::unique_ptr<qvCanvas> pixels =
      document_.RenderPageToImage(page, {.area = area,
                                         .dots_per_inch = qvDotsPerInchOfZoom(zoom),
                                         .annotations = false,
                                         .page_number = false});
  if (pixels) images_.push_front({page, zoom, std::move(pixels)});
}

void qvImageResourceQueue::Discard(std::optional<std::size_t> page) {
  images_.remove_if([&](const PageImage& image) { return !page || image.page == *page; });
}
