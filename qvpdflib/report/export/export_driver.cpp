/*
 * Carries an export from the choice of its pages to its result code. qvDrawExport opens and closes
 * the document on the device and draws inside qvForEachExportPage, which reports progress and
 * describes each page. Failures travel as exceptions up to qvRunExport, which turns them into a
 * result, an error entry and the export error.
 */
#include "report/export/export_driver.h"

#include <algorithm>
#include <cmath>

#include "platform/page_work.h"
#include "report/content/reading/content_context.h"
#include "report/content/reading/page_content.h"
#include "report/document/hand_over.h"

std::vector<std::size_t> qvChooseExportPages(qvReportDoc& document, qvPageRange range) {
  const auto count = static_cast<std::int64_t>(document.GetPageCount());
  const auto sequence = document.GetSetting(u"PageSequence").Take<AttributeValue::Integers>();
  std::vector<std::size_t> pages;
  // Numbers count from 1, and those outside the document are passed over. Order and repeats stay:
  // with five pages, 3, 9, 3 gives the indexes 2 and 2.
  for (const std::int32_t number : sequence) {
    if (number >= 1 && number <= count) pages.push_back(static_cast<std::size_t>(number - 1));
  }
  // Any entry in the sequence puts the range out of use, even if no entry names an existing page.
  // The range counts from 0 and includes its last page: -2 to 9 of five pages gives 0 to 4.
  if (sequence.empty()) {
    for (auto i = std::max<std::int64_t>(range.first, 0); i <= std::min(range.last, count - 1); ++i)
      pages.push_back(static_cast<std::size_t>(i));
  }
  if (pages.empty()) throw qvExportError("there is no page in the range");
  return pages;
}

qvExportPage qvDescribeExportPage(qvReportDoc& document, std::size_t index) {
  const qvPDFPage* const pdf = document.Pdf().GetPagePtr(index);
  if (!pdf) throw qvExportError("page " + std::to_string(index + 1) + " cannot be read");
  const qvRectF area = qvShownAreaOf(*pdf);
  const double unit = pdf->GetUserUnit();
  const auto on_paper = [&](float twips) {
    // At least one twip, so no page is without extent, and at most 2^30, which an int can hold. A
    // width of 6000 with a unit of 2 gives 12000.
    return static_cast<int>(std::clamp(std::round(twips * unit), 1.0, double{1 << 30}));
  };
  return {index, area, unit, on_paper(area.Width()), on_paper(area.Height())};
}

// Pages that could not be read are empty, and nobody would see that in a file of a thousand.
static void NeedComplete(const qvHandOver& hand_over) {
  if (const std::string loss = hand_over.DescribeLoss(); !loss.empty()) throw qvExportError(loss);
}

void qvReportLossOfPage(qvReportDoc& document, std::size_t index) {
  qvPDFPage* const page = document.Pdf().GetPagePtr(index);
  // The page is tested first, so without one the loss isn't taken.
  if (!page || !qvPageWork::TakeLoss()) return;
  const qvReportDoc::PageReading reading(document, static_cast<std::int32_t>(index));
  qvContentContext(*page).Report(qvContentProblem::TooMuch, "Painting");
}

void qvForEachExportPage(qvReportDoc& document, std::span<const std::size_t> pages,
                         const qvPageExporter& work) {
  const auto report = [&](std::int64_t steps, std::int64_t done) {
    if (!document.GetContainer()->Fire_ProcessingProgress(&document, steps, done))
      throw qvExportError("cancelled");
  };
  const qvHandOver hand_over(document);
  std::int64_t step = 0;
  for (const std::size_t index : pages) {
    report(std::ssize(pages), ++step);
    // One for each page, lasting until its loss has been asked for below.
    const qvPageWork one_page;
    work(qvDescribeExportPage(document, index));
    // Devices also paint behind the drawing of the page.
    qvReportLossOfPage(document, index);
  }
  // Tells the host that the pages are over. It can still cancel here.
  report(-1, 0);
  // Thrown before qvDrawExport gets to EndDocument.
  NeedComplete(hand_over);
}

void qvDrawExport(qvReportDoc& document, qvDC& dc, std::span<const std::size_t> pages,
                  const qvPageExporter& draw) {
  if (!dc.IsForFile()) dc.purpose = DrawingPurpose::ViewExport;
  if (!dc.StartDocument()) throw qvExportError("cannot be written");
  qvForEachExportPage(document, pages, [&](const qvExportPage& page) {
    dc.StartPage(page.width, page.height);
    if (draw)
      draw(page);
    else
      document.DrawPageObjects(dc, page.index);
    dc.EndPage();
  });
  if (!dc.EndDocument()) throw qvExportError("cannot be written");
}

HRESULT qvRunExport(qvReportDoc& document, const std::function<void()>& work) {
  const qvRef<qvReportDoc> alive(&document);
  const auto fail = [&](HRESULT result, const char* cause) {
    document.SetExportError(cause);
    document.AddError(0, qvString::FromUTF8("Export"), {}, result, qvString::FromUTF8(cause), 0);
    return result;
  };
  // The handler for std::exception has to come last, since it would also take bad_alloc and answer
  // E_FAIL.
  try {
    // Clears the cause of an earlier export, so that none is left after a success.
    document.SetExportError({});
    const qvHandOver hand_over(document);
    work();
    NeedComplete(hand_over);
    return S_OK;
  } catch (const std::bad_alloc&) {
    return fail(E_OUTOFMEMORY, "not enough memory");
  } catch (const qvResultException& failure) {
    return fail(failure.Result(), failure.what());
  } catch (const std::exception& failure) {
    return fail(E_FAIL, failure.what());
  }
}
