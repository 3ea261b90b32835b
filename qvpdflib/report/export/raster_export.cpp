// Pages as TIFF and JPEG files.
#include "dc/raster/jpeg_dc.h"
#include "dc/raster/tiff_dc.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"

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
