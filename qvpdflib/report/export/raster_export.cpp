/*
 * Draws the chosen pages of a document through a raster device, in bands, into TIFF or JPEG files.
 * Both exports differ only in the device that they hand to DrawPagesAsPictures. They create it
 * inside the callback of qvRunExport, so an exception from opening the file arises within that
 * call.
 */
#include "report/export/raster_export.h"

#include "dc/raster/jpeg_dc.h"
#include "dc/raster/tiff_dc.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"

namespace {

void DrawPagesAsPictures(qvReportDoc& document, qvRasterDC& dc, qvPageRange range) {
  const auto color = static_cast<COLORREF>(document.GetSetting(u"BackColor").ToInteger());
  // Without a colour of its own, the document leaves the device's background as it was.
  if (color != qvNoColor) dc.background = color;
  qvDrawExport(document, dc, qvChooseExportPages(document, range), [&](const qvExportPage& page) {
    dc.DrawBands({page.area.left, page.area.top}, page.unit,
                 [&](qvDC& band) { document.DrawPageObjects(band, page.index); });
  });
}

}  // namespace

HRESULT qvExportToTiff(qvReportDoc& document, const std::filesystem::path& file,
                       std::uint32_t resolution, std::uint32_t format, qvPageRange range) {
  return qvRunExport(document, [&] {
    DrawPagesAsPictures(document, *qvTiffDC::Create(file, resolution, format), range);
  });
}

HRESULT qvExportToJPeg(qvReportDoc& document, const std::filesystem::path& file,
                       std::uint32_t resolution, std::uint32_t level, qvPageRange range) {
  return qvRunExport(document, [&] {
    qvJPegDC dc(file, resolution, level);
    DrawPagesAsPictures(document, dc, range);
  });
}
