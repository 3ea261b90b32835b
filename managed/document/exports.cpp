// How a host turns pages into pictures, and pictures into words.
#include "managed/document.h"
#include "managed/inside/link.h"
#include "managed/inside/services.h"
#include "report/export/raster_export.h"
#include "report/export/selection_export.h"
#include "report/ocr/page_recognizer.h"

namespace Varkel::Folvane {

using namespace Inside;

// Pages or the selection go out as TIFF or JPEG, and text recognition runs over a range of pages,
// each time with the document at rest. Failures come back as false, and the words for them are
// read afterwards from the document's export error. OCRPageRange writes that text itself, so a
// later call can replace what an earlier one left.
std::string IqvDocument::ExportErrorText() const {
  return WithDocument(*this, [](qvReportDoc& document) { return document.GetExportError(); });
}

bool IqvDocument::ExportToTiff(const std::filesystem::path& file, unsigned resolution,
                               unsigned format, int first_page, int last_page) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(
        qvExportToTiff(document, file, resolution, format, RangeOf(first_page, last_page)));
  });
}

bool IqvDocument::ExportToJPeg(const std::filesystem::path& file, unsigned resolution,
                               unsigned level, int first_page, int last_page) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(
        qvExportToJPeg(document, file, resolution, level, RangeOf(first_page, last_page)));
  });
}

bool IqvDocument::ExportSelectionToJPeg(const std::filesystem::path& file, unsigned resolution,
                                        unsigned level) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(qvExportSelectionToJPeg(document, file, resolution, level));
  });
}

bool IqvDocument::OCRPageRange(int first_page, int last_page, std::string_view language,
                               IqvOCROptions options) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    if (!qvPermits(document, qvRight::Modify)) {
      // Set before the return, so that ExportErrorText can explain this false.
      document.SetExportError("may not be changed without its owner's password");
      return false;
    }
    document.GetRecognizer().language = language;
    const bool is_visible = static_cast<int>(options) & int(IqvOCROptions::qvOCROptionVisibleText);
    // A last_page past the end is cut: 99 in a document of 10 pages becomes 10.
    const int last = std::min(last_page, static_cast<int>(document.GetPageCount()));
    std::string failure;
    // A range without pages fails as its first page does.
    for (int page = first_page; page == first_page || page <= last; ++page) {
      // With first_page 12 and 10 pages, the loop runs once and passes no_page, so the failure
      // comes from OCRSelectedPage itself.
      const std::size_t index = page <= last ? IndexOf(page) : qvPDFDocument::no_page;
      // Recognition stands first in the condition, so later pages are still tried after a failure,
      // but only the first failure is kept.
      if (SUCCEEDED(document.OCRSelectedPage(index, is_visible)) || !failure.empty()) continue;
      // A range of 3 to 5 that fails on 4 gives "page 4: " and the reason; a single page needs no
      // number.
      if (first_page < last) failure = "page " + std::to_string(page) + ": ";
      failure += document.GetExportError();
    }
    // After success this text is empty, which clears the error of an earlier export.
    document.SetExportError(failure);
    return failure.empty();
  });
}

}  // namespace Varkel::Folvane
