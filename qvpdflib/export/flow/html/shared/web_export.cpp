/*
 * Helpers that read naming strings and titles and draw a selection of pages into a web device
 * context. Drawing sets up the links first, then gives each page its area, its link areas and last
 * its objects.
 */
#include "export/flow/html/shared/web_export.h"

#include <algorithm>

#include "export/flow/html/shared/web_dc.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"
#include "report/export/export_links.h"

namespace html {

// Leading bars are skipped before each field, so "a||b" gives "a", "b" and "". A fourth field is
// dropped.
std::array<std::string, 3> SplitNaming(std::string_view naming) {
  std::array<std::string, 3> fields;
  for (std::string& field : fields) {
    naming.remove_prefix(std::min(naming.find_first_not_of('|'), naming.size()));
    field = naming.substr(0, naming.find('|'));
    naming.remove_prefix(field.size());
  }
  return fields;
}

std::u16string TitleOf(qvReportDoc& document, std::u16string_view otherwise) {
  const std::u16string title = document.GetSetting(u"Title").ToString().ToWide();
  return title.empty() ? std::u16string(otherwise) : title;
}

void DrawWebPages(qvReportDoc& document, qvWebDC& dc, std::span<const std::size_t> pages) {
  // The resolver holds the document by reference, so it mustn't be called once the document is
  // gone.
  dc.SetLinks({.pages = {pages.begin(), pages.end()}, .resolve = [&](const std::string& link) {
                 return qvResolveExportLink(document, link);
               }});
  qvDrawExport(document, dc, pages, [&](const qvExportPage& page) {
    dc.ShowArea(page.area, page.unit);
    for (const qvExportLink& link : qvReadExportLinks(document, page.index))
      dc.AddLinkArea(link.area, link.target);
    document.DrawPageObjects(dc, page.index);
  });
}

}  // namespace html
