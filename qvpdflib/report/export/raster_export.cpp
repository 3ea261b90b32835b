// Pages as TIFF and JPEG files.
#include <cmath>

#include "dc/raster/jpeg_dc.h"
#include "dc/raster/tiff_dc.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"
#include "report/pages/report_page.h"

namespace {

void DrawPagesAsPictures(qvReportDoc& document, qvRasterDC& dc, qvPageRange range) {
  const auto color = static_cast<COLORREF>(document.GetSetting(u"BackColor").ToInteger());
  if (color != qvNoColor) dc.background = color;
  qvDrawExport(document, dc, qvChooseExportPages(document, range), [&](const qvExportPage& page) {
    dc.DrawBands({page.area.left, page.area.top}, page.unit,
                 [&](qvDC& band) { document.DrawPageObjects(band, page.index); });
  });
}

}  // namespace

HRESULT qvReportDoc::ExportToTiff(const std::filesystem::path& file, std::uint32_t resolution,
                                  std::uint32_t format, qvPageRange range) {
  return qvRunExport(*this, [&] {
    DrawPagesAsPictures(*this, *qvTiffDC::Create(file, resolution, format), range);
  });
}

HRESULT qvReportDoc::ExportToJPeg(const std::filesystem::path& file, std::uint32_t resolution,
                                  std::uint32_t level, qvPageRange range) {
  return qvRunExport(*this, [&] {
    qvJPegDC dc(file, resolution, level);
    DrawPagesAsPictures(*this, dc, range);
  });
}

HRESULT qvReportDoc::ExportSelectionToJPeg(const std::filesystem::path& file,
                                           std::uint32_t resolution, std::uint32_t level) {
  return qvRunExport(*this, [&] {
    std::vector<qvRef<qvPDFObject>> objects;
    qvRectF area;
    if (qvReportPage* const page = GetCurrentPage()) {
      for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
        if (!object->GetSelected()) continue;
        const float half = object->GetPen().IsVisible() ? object->GetPen().GetWidth() / 2 : 0;
        area = area.United(object->GetCoveredRect().Inflated(half, half));
        area = area.United(object->GetTextArea());
        objects.push_back(object);
      }
    }
    if (area.IsEmpty()) throw qvExportError("nothing is selected on the current page");
    const auto twips = [](float length) { return int(std::min(std::ceil(length), 1e9f)); };
    qvJPegDC dc(file, resolution, level);
    dc.StartPage(twips(area.Width()), twips(area.Height()));
    dc.DrawBands({area.left, area.top}, 1, [&](qvDC& band) {
      for (const qvRef<qvPDFObject>& object : objects)
        DrawObject(band, *object);
    });
    dc.EndPage();
    dc.EndDocument();
  });
}
