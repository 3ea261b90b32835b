/*
 * Draws the current page onto a host's surface, or turns a page, an area or a single object into a
 * picture. A zoom becomes either a matrix from twips to pixels or a density in dots per inch, and
 * the document does the drawing. Both ways onto a surface refuse a missing page and a matrix
 * without an inverse, and tell the device which area is visible before the drawing starts.
 */
#include "report/document/showing/current_page.h"

#include <algorithm>
#include <cmath>

#include "dc/screen/canvas_png.h"
#include "dc/screen/direct_dc.h"
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/document/showing/rendering.h"
#include "report/pages/report_page.h"

namespace {

// Takes the clip from pixels back to the page. Without an inverse the area is empty, which the
// drawing of pages takes as no limit, so no object is skipped.
qvRectF VisibleAreaOf(const qvCanvas& canvas) {
  const qvRect& box = canvas.GetClip().box;
  const auto to_page = canvas.GetMatrix().Inverse();
  if (!to_page) return {};
  return to_page->BoundsOf({static_cast<float>(box.left), static_cast<float>(box.top),
                            static_cast<float>(box.right), static_cast<float>(box.bottom)});
}

double ZoomOf(qvReportDoc& document, int zoom) {
  return zoom < 0 ? static_cast<double>(document.GetSetting(u"ZoomFactor").ToInteger()) : zoom;
}

// Of the current page, as large as hosts are told that it is.
qvMatrix MatrixOfZoom(qvReportDoc& document, double zoom) {
  // Without a page the unit counts as 1; the callers refuse that case afterwards. At zoom 100 a
  // twip is 100 / 2000 = 0.05 pixels, so 12240 twips become 612 pixels, or 1224 with a user unit
  // of 2.
  const qvReportPage* const page = document.GetCurrentPage();
  const double unit = page && page->Pdf() ? page->Pdf()->GetUserUnit() : 1;
  const double scale = unit * qvDotsPerInchOfZoom(zoom) / qvTwipsPerInch;
  return qvMatrix::Scale(scale, scale);
}

HRESULT DrawOnSurface(qvReportDoc& document, qvCanvas& canvas, const qvMatrix& matrix) {
  if (!document.GetCurrentPage()) return E_FAIL;
  if (!matrix.Inverse()) return E_INVALIDARG;
  const qvMatrix former = canvas.GetMatrix();
  canvas.SetMatrix(matrix);
  {
    // The area is worked out from the canvas, so its new matrix must be set by now. The device
    // ends before the former matrix returns.
    qvGdiplusDC dc(canvas);
    dc.visible = VisibleAreaOf(canvas);
    document.DrawPageObjects(dc, document.GetCurrentPageIndex());
  }
  canvas.SetMatrix(former);
  return S_OK;
}

}  // namespace

HRESULT qvDrawCurrentPage(qvReportDoc& document, qvCanvas& canvas, bool prepare, int zoom) {
  return DrawOnSurface(
      document, canvas,
      prepare ? MatrixOfZoom(document, ZoomOf(document, zoom)) : canvas.GetMatrix());
}

HRESULT qvDrawCurrentPageRT(qvReportDoc& document, qvCanvas& canvas, float scale, qvPoint scroll) {
  const qvMatrix zoom = MatrixOfZoom(document, ZoomOf(document, -1) * scale);
  if (!document.GetCurrentPage()) return E_FAIL;
  if (!zoom.Inverse()) return E_INVALIDARG;
  constexpr int farthest = 1 << 30;  // no page reaches so far
  qvDXDC dc(canvas);
  // Scrolling by 300 moves the page 300 pixels to the left. The clamp comes before the minus,
  // because the lowest int has no positive counterpart.
  dc.SetDeviceOffset(
      {-std::clamp(scroll.x, -farthest, farthest), -std::clamp(scroll.y, -farthest, farthest)});
  dc.SetScale(zoom.a, zoom.d);
  dc.visible = VisibleAreaOf(canvas);
  document.DrawPageObjects(dc, document.GetCurrentPageIndex());
  return S_OK;
}

std::unique_ptr<qvCanvas> qvRenderAreaToBitmap(qvReportDoc& document, const qvRectF& area,
                                               std::int32_t page, qvPDFObject* object, int zoom) {
  // An empty area would ask RenderPageToImage for the whole page.
  if (area.IsEmpty()) return nullptr;
  qvRendering rendering{.area = area, .dots_per_inch = qvDotsPerInchOfZoom(zoom)};
  if (object) {
    rendering.background = qvNoColor;
    return qvRenderObjects(document, {&object, 1}, rendering);
  }
  // Another negative number turns into an index beyond the last page, and so gives null.
  return document.RenderPageToImage(page == qvPDFObject::no_page ? document.GetCurrentPageIndex()
                                                                 : static_cast<std::size_t>(page),
                                    rendering);
}

HRESULT qvGetCurrentPageAsImage(qvReportDoc& document, std::vector<std::uint8_t>& png, int zoom) {
  png.clear();
  const double density = qvDotsPerInchOfZoom(ZoomOf(document, zoom));
  const auto canvas =
      document.RenderPageToImage(document.GetCurrentPageIndex(), {.dots_per_inch = density});
  const auto append = [&](std::span<const std::uint8_t> bytes) {
    png.insert(png.end(), bytes.begin(), bytes.end());
    return true;
  };
  return canvas && qvWritePng(*canvas, append, static_cast<int>(std::lround(density))) ? S_OK
                                                                                       : E_FAIL;
}
