/*
 * Translates places in print preview to page indexes from 0, by way of the page numbers from 1 in
 * the print sequence. Outside of preview the table is empty, which both functions take as all
 * pages in their own order.
 */
#include "report/printing/preview_pages.h"

#include <cstdint>
#include <numeric>

#include "pdf/document/metadata/print_sequence.h"
#include "report/document/report_doc.h"

namespace {

std::vector<std::int32_t> GetPreviewTable(qvReportDoc& document) {
  const bool is_preview =
      document.GetReportState() == qvReportDoc::ReportState::qvReportStatePrintPreview;
  return is_preview ? qvGetPrintSequence(document.Pdf()) : std::vector<std::int32_t>();
}

}  // namespace

std::size_t qvFindPreviewedPage(qvReportDoc& document, std::size_t place) {
  const std::vector<std::int32_t> numbers = GetPreviewTable(document);
  if (numbers.empty()) return place;
  // The page count is one past the last index: with numbers {3, 0}, place 0 gives page 2, while
  // places 1 and 2 give the count.
  if (place >= numbers.size() || numbers[place] < 1) return document.GetPageCount();
  return static_cast<std::size_t>(numbers[place]) - 1;
}

std::vector<std::size_t> qvGetPreviewedPages(qvReportDoc& document) {
  std::vector<std::size_t> pages;
  std::vector<bool> is_known(document.GetPageCount());
  for (const std::int32_t number : GetPreviewTable(document)) {
    // A number of 0 wraps to a huge index, which the test below rejects before is_known is read.
    const std::size_t page = static_cast<std::size_t>(number) - 1;
    if (number < 1 || page >= is_known.size() || is_known[page]) continue;
    is_known[page] = true;
    pages.push_back(page);
  }
  if (!pages.empty()) return pages;
  pages.resize(document.GetPageCount());
  std::iota(pages.begin(), pages.end(), std::size_t{0});
  return pages;
}
