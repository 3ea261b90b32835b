// The road that every export takes: which pages, in which order, on which device, and what becomes
// of a failure. The document is handed over as it is in use (report/document/hand_over.h), and is
// afterwards as it was: no page becomes the current one, and content that nobody has edited is
// drawn without making objects.
//
//   return qvRunExport(document, [&] {
//     qvExportFile file(path);
//     SomeDC dc(file.Stream());
//     qvDrawExport(document, dc, qvChooseExportPages(document, range));
//     file.Commit();
//   });
#pragma once

#include <cstddef>
#include <functional>
#include <span>
#include <vector>

#include "dc/export/export_file.h"
#include "platform/geometry.h"
#include "report/export/page_range.h"

class qvDC;
class qvReportDoc;

struct qvExportPage {
  std::size_t index = 0;  // in the document
  qvRectF area;           // what is shown of it, already turned, in the twips of its objects
  double unit = 1;        // how many twips on paper one of those is
  int width = 0;          // twips on paper
  int height = 0;
};

// "PageSequence" where there is one, else what the document has of the range. Throws qvExportError
// when that is nothing.
std::vector<std::size_t> qvChooseExportPages(qvReportDoc& document, qvPageRange range);
qvExportPage qvDescribeExportPage(qvReportDoc& document, std::size_t index);

// Says of a page that some of it is missing, where that is so and nobody has said it yet.
void qvReportLossOfPage(qvReportDoc& document, std::size_t index);

// Tells the host of each page, and hands it on. Throws qvExportError when the host cancels, and
// at the end when the document's own file could not be read: before the new one is committed.
using qvPageExporter = std::function<void(const qvExportPage&)>;
void qvForEachExportPage(qvReportDoc& document, std::span<const std::size_t> pages,
                         const qvPageExporter& work);

// StartDocument; for each page StartPage, its drawing and EndPage; EndDocument. Who draws a page
// twice, in bands or in a layout of his own passes the function that does so. Throws qvExportError.
void qvDrawExport(qvReportDoc& document, qvDC& dc, std::span<const std::size_t> pages,
                  const qvPageExporter& draw = {});

// What the work throws becomes a failure, an entry in "Errors" and the document's export error.
HRESULT qvRunExport(qvReportDoc& document, const std::function<void()>& work);
