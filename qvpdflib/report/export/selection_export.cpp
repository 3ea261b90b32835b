/*
 * Draws the selected objects of the current page into a JPEG just large enough for them. A first
 * pass gathers the objects and the area that they cover; only then is the device created, so an
 * empty selection throws before that.
 */
#include "report/export/selection_export.h"

#include <cmath>

#include "dc/raster/jpeg_dc.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"
#include "report/pages/report_page.h"

HRESULT qvExportSelectionToJPeg(qvReportDoc& document, const std::filesystem::path& file,
                                std::uint32_t resolution, std::uint32_t level) {
  return qvRunExport(document, [&] {
    std::vector<qvRef<qvPDFObject>> objects;
    qvRectF area;
    if (qvReportPage* const page = document.GetCurrentPage()) {
      for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
        if (!object->GetSelected()) continue;
        // A line is painted half to each side of its path, so a pen of 20 adds 10 around.
        const float half = object->GetPen().IsVisible() ? object->GetPen().GetWidth() / 2 : 0;
        area = area.United(object->GetCoveredRect().Inflated(half, half));
        area = area.United(object->GetTextReach());
        objects.push_back(object);
      }
    }
    if (area.IsEmpty()) throw qvExportError("nothing is selected on the current page");
    // Rounded up so that no edge is lost, and capped because a larger float wouldn't fit an int.
    const auto twips = [](float length) { return int(std::min(std::ceil(length), 1e9f)); };
    qvJPegDC dc(file, resolution, level);
    dc.StartPage(twips(area.Width()), twips(area.Height()));
    dc.DrawBands({area.left, area.top}, 1, [&](qvDC& band) {
      for (const qvRef<qvPDFObject>& object : objects)
        document.DrawObject(band, *object);
    });
    dc.EndPage();
    dc.EndDocument();
  });
}
