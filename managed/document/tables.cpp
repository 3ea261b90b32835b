// How a host has loose words joined into lines and paragraphs, and gets tables as a workbook.
#include "export/flow/excel/excel_export.h"
#include "managed/document.h"
#include "managed/inside/link.h"
#include "managed/inside/services.h"

namespace Varkel::Folvane {

using namespace Inside;

// Has the engine join text at a given level, in the whole document or on one page, and writes a
// range of pages as a workbook. Each call runs while the document is at rest and answers false on
// a failing code.
bool IqvDocument::OptimizeDocument(int level) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return qvPermits(document, qvRight::Modify) && SUCCEEDED(document.OptimizeDocument(level));
  });
}

bool IqvDocument::OptimizeDocument(int level, int page_number) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    // The engine counts from 0, so page 1 goes on as 0. A number below 1 is refused before the
    // right is even asked for.
    return page_number >= 1 && qvPermits(document, qvRight::Modify) &&
           SUCCEEDED(document.OptimizeDocument(level, page_number - 1));
  });
}

bool IqvDocument::ExportToExcel(const std::filesystem::path& file, IqvExcelExportOption options,
                                int first_page, int last_page) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(qvExportToExcel(document, file, options, RangeOf(first_page, last_page)));
  });
}

}  // namespace Varkel::Folvane
