// The way into the DOCX export. A stream gets the file in one piece, when it is complete.
#include "export/docx/docx_export.h"

#include <fstream>
#include <iterator>
#include <span>
#include <string>

#include "core/settings/docx_settings.h"
#include "export/docx/device/docx_dc.h"
#include "export/docx/package/part_store.h"
#include "platform/page_work.h"
#include "platform/system/settings.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"
#include "report/search/searchable_page.h"

namespace {

// Those of the document, or of the user's file when there is one; then those of the request.
zwDocxSettings ChooseSettings(qvReportDoc& document, const qvDocxRequest& request) {
  // The order of the three sources matters: whatever is set later stands, so a value in the
  // request wins over the user's file and the document.
  zwDocxSettings settings = document.GetDocxSettings();
  if (const auto path = qvGetSetting("Default", "default_docxsettings_xmlfile")) {
    std::ifstream file(*path, std::ios::binary);
    settings.Load(Bytes(std::istreambuf_iterator<char>(file), {}));
  }
  for (const auto& [key, value] : request.settings) {
    // One unknown key ends the whole export. It is thrown outside the try block of ExportPackage,
    // so that block adds no message of its own.
    if (!settings.SetText(key, value)) throw qvExportError("there is no setting " + key);
  }
  return settings;
}

void ReportDocxProblem(qvReportDoc& document, std::string_view text) {
  document.AddError(0, qvString::FromUTF8("Export"), {}, E_FAIL, qvString::FromUTF8(text), 0);
}

// One that is lost must not cost the others.
std::vector<std::size_t> ChooseReadablePages(qvReportDoc& document, qvPageRange range) {
  std::vector<std::size_t> pages = qvChooseExportPages(document, range);
  // The predicate also reports, so each lost page leaves its own message. Indexes count from 0 and
  // messages from 1: index 4 is told as "page 5".
  std::erase_if(pages, [&](std::size_t index) {
    if (document.Pdf().GetPagePtr(index)) return false;
    ReportDocxProblem(document, "page " + std::to_string(index + 1) + " cannot be read");
    return true;
  });
  // With an empty list there is nothing to draw, so the export ends here instead of making a file
  // without pages.
  if (pages.empty()) throw qvExportError("no page of the range can be read");
  return pages;
}

// Writing that nobody has recognised has gone with its picture.
void ReportLostWriting(qvReportDoc& document, std::span<const std::size_t> pages_without_scan) {
  std::string pages;
  for (const std::size_t index : pages_without_scan) {
    const qvPageWork work(index);
    if (!qvSearchablePage(document, index).HasUnreadWords(document)) continue;
    pages += (pages.empty() ? "" : ", ") + std::to_string(index + 1);
  }
  // The comma tells one page from several: "3" gives "page 3", while "3, 7" gives "pages 3, 7".
  if (!pages.empty())
    ReportDocxProblem(document, "writing that wasn't recognised is missing, with its picture, on " +
                                    ((pages.find(',') == pages.npos ? "page " : "pages ") + pages));
}

// Target is a file path or a stream, and the constructor of DocxPartStore takes either. The work
// runs as a lambda inside qvRunExport, so whatever it throws goes there.
template <class Target>
HRESULT ExportPackage(qvReportDoc& document, Target& target, const qvDocxRequest& request) {
  return qvRunExport(document, [&] {
    // Settings and pages are chosen before a DocxPartStore exists for the target, so a wrong key
    // or an unreadable range ends the export before the package is begun.
    const zwDocxSettings settings = ChooseSettings(document, request);
    const std::vector<std::size_t> pages = ChooseReadablePages(document, request.range);
    try {
      zwDocxDC dc(document, settings, pages, std::make_unique<DocxPartStore>(target));
      qvDrawExport(document, dc, pages);
      // Both questions to the device come after qvDrawExport, when all pages have gone through it.
      ReportLostWriting(document, dc.pages_without_scan);
      if (dc.HasLostAllWords())
        ReportDocxProblem(document,
                          "the words behind the scanned pages were left out; with the setting "
                          "Special:OCRFromPDFRenderingMode=2 they take the place of the scans");
    } catch (const qvExportError&) {  // it says all there is to say
      // Handlers are tried in order, so this one must stay before that for std::exception.
      // Otherwise the general message below could be added to one that is already exact.
      throw;
    } catch (const std::exception&) {
      // The general message is an addition: the bare throw passes on the same exception, with its
      // type.
      ReportDocxProblem(document,
                        "Error exporting to DOCX, check if DOCX parsing dll is available");
      throw;
    }
  });
}

}  // namespace

HRESULT qvExportToDocx(qvReportDoc& document, const std::filesystem::path& file,
                       const qvDocxRequest& request) {
  return ExportPackage(document, file, request);
}

HRESULT qvExportToDocx(qvReportDoc& document, qvIOBasic& stream, const qvDocxRequest& request) {
  return ExportPackage(document, stream, request);
}
