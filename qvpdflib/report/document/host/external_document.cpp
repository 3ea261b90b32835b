/*
 * Opens a package as the content of a document and leaves the conversion of its pages for later.
 * The package reads the whole stream first; then the document gets as many pages as it has, and
 * each page takes its size and a reference to the package with its own index. A package that can't
 * be opened ends as an entry in the document's list of errors and as a result with the same text.
 */
#include "report/document/host/external_document.h"

#include <algorithm>

#include "core/packages/metro_string.h"
#include "core/streams/stream.h"
#include "pdf/document/saving/copy_bytes.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

bool qvIsPackage(qvIOBasic& stream) {
  constexpr std::string_view signature = "PK\3\4";
  qvBasicStream head;
  return qvCopyBytes(stream, 0, signature.size(), head) &&
         std::ranges::equal(head.Data(), signature);
}

qvImportResult qvOpenExternalDocument(qvReportDoc& document,
                                      const std::shared_ptr<IqvExternalDocument>& package,
                                      qvIOBasic& stream) {
  try {
    stream.Move(0, StreamOrigin::Start);
    package->Open(stream);
  } catch (const opc::MetroException& problem) {
    // A failed package still leaves the document with one page.
    document.Pdf().SetPageCount(1);
    qvAddPackageError(document, problem.what());
    const bool is_other = problem.Kind() == opc::ErrorType::PartNotFound;
    return {is_other ? PDFOpenResult::NotPDF : PDFOpenResult::Damaged, problem.what()};
  }
  document.Pdf().SetPageCount(package->GetPageCount());
  for (std::size_t index = 0; index < package->GetPageCount(); ++index) {
    const qvReportDoc::PageReading reading(document, static_cast<std::int32_t>(index));
    qvReportPage& page = *document.GetPage(index);
    package->ApplyPageSize(index, page.Pdf()->GetPageFormat());
    // The index goes along because the page must name its counterpart when it has itself
    // converted.
    page.SetExternalSource(package, index);
  }
  return {PDFOpenResult::Opened};
}

void qvAddPackageError(qvReportDoc& document, std::string_view text) {
  constexpr std::size_t longest = 500;  // the text may quote a whole attribute
  document.AddError(0, qvString::FromWide(u"Document"), qvString::FromWide(u"Pages"), E_FAIL,
                    qvString::FromUTF8(text.substr(0, longest)), 0);
}
