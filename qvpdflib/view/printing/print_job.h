// One job of a document, from its first page until it is sent. A job that is dropped sends nothing.
#pragma once

#include <memory>
#include <optional>
#include <set>

#include "report/document/report_doc.h"
#include "view/printing/page_drawings.h"
#include "view/printing/sheet_plan.h"

class qvPrintJob {
 public:
  // The document outlives it. All members throw qvPrintError for what ends the job.
  qvPrintJob(qvReportDoc& document, std::unique_ptr<qvPrinter> printer, const qvJobSetup& setup);

  // False for a page that can't be printed; the job goes on without it.
  bool PrintOnePage(std::size_t index);
  // The numbers of those that are larger than their paper.
  const std::set<int>& GetCutPages() const { return cut_pages_; }
  qvSheetPlan& GetPlan() { return plan_; }
  qvPageDrawings& GetDrawings() { return drawings_; }

  // Answers the number that the spooler gave to the last part; 0 without any sheet.
  int Send();
  // The first one of a page, or of a part that was refused.
  const std::optional<qvPrintError>& GetFailure() const { return failure_; }

 private:
  void WriteSheets(std::span<const qvSheet> sheets, const std::filesystem::path& file) const;

  qvReportDoc& document_;
  qvReportDoc::PageLock lock_{document_};
  std::unique_ptr<qvPrinter> printer_;
  qvString title_;
  qvSheetPlan plan_;
  qvPageDrawings drawings_;
  std::set<int> cut_pages_;
  std::optional<qvPrintError> failure_;
};

// Throws qvExportError for a page that can't be read.
qvPageToPrint qvDescribePageToPrint(qvReportDoc& document, std::size_t index);
// Of document and page. Files say how many, so there is a bound: throws qvPrintError beyond it.
void qvCheckCopies(int copies);
