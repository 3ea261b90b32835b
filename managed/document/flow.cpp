// How a host takes the words of pages into a word processor or onto the web, and RTF or text in.
#include "export/flow/html/classic/html_export.h"
#include "export/flow/html/html5/html5_export.h"
#include "export/flow/rtf_export/rtf_export.h"
#include "export/flow/rtf_import/rtf_import.h"
#include "managed/document.h"
#include "managed/inside/link.h"
#include "managed/inside/services.h"
#include "managed/inside/written_file.h"

namespace Varkel::Folvane {

using namespace Inside;

// Each export runs inside WithDocumentAtRest, hands its options to the exporter together with the
// page range from RangeOf, and turns the result into a bool with SUCCEEDED. The overloads that
// take a path pass it straight on. Those that take a stream first refuse one that cannot be
// written to, then let the exporter write to the target of a WrittenFile and close with End. The
// import takes the same route, but asks for the right to modify first.
bool IqvDocument::ExportToRTF(const std::filesystem::path& file, IqvRtfExportOption option,
                              bool use_tabs, int first_page, int last_page) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(qvExportToRTF(
        document, file,
        {static_cast<qvRtfExportOptions>(option), use_tabs, RangeOf(first_page, last_page)}));
  });
}

bool IqvDocument::ExportToRTF(IqvStream& stream, IqvRtfExportOption option, bool use_tabs,
                              int first_page, int last_page) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    // An unwritable stream throws instead of giving false, so a host can tell a wrong argument
    // from a failed export. The test stands before WrittenFile takes the stream.
    if (!stream.CanWrite())
      throw ArgumentException("IqvDocument::ExportToRtf: stream cannot be written to.");
    WrittenFile file(stream);
    // End runs only after a successful export, and its answer counts too: true means that both
    // steps succeeded.
    return SUCCEEDED(qvExportToRTF(document, *file.Target(),
                                   {static_cast<qvRtfExportOptions>(option), use_tabs,
                                    RangeOf(first_page, last_page)})) &&
           file.End();
  });
}

bool IqvDocument::ExportToHTML(const std::filesystem::path& file, IqvHtmlExportOption options,
                               int first_page, int last_page) {
  return ExportToHTMLEx(file, options, {}, 0, first_page, last_page);
}

bool IqvDocument::ExportToHTMLEx(const std::filesystem::path& file, IqvHtmlExportOption options,
                                 std::string_view image_naming, int downsampling_resolution,
                                 int first_page, int last_page) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(qvExportToHTML(document, file,
                                    {options, std::string(image_naming), downsampling_resolution,
                                     RangeOf(first_page, last_page)}));
  });
}

bool IqvDocument::ExportToHTML5(const std::filesystem::path& file, IqvHtml5ExportOptions options,
                                int first_page, int last_page) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    // The empty braces leave the image naming at its default, the place that ExportToHTML5Ex fills
    // with the host's text.
    return SUCCEEDED(
        qvExportToHTML5(document, file, {options, {}, RangeOf(first_page, last_page)}));
  });
}

bool IqvDocument::ExportToHTML5Ex(IqvStream& stream, IqvHtml5ExportOptions options,
                                  std::string_view image_naming, int first_page, int last_page) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    if (!stream.CanWrite())
      throw ArgumentException("IqvDocument::ExportToHTML5Ex: stream cannot be written to.");
    WrittenFile file(stream);
    return SUCCEEDED(qvExportToHTML5(
               document, *file.Target(),
               {options, std::string(image_naming), RangeOf(first_page, last_page)})) &&
           file.End();
  });
}

bool IqvDocument::ImportFromRtf(const std::filesystem::path& file) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    // Without the right, && stops before Import is called. The host gets false for that, just as
    // for a failed import.
    return qvPermits(document, qvRight::Modify) && SUCCEEDED(qvRtfImport::Import(document, file));
  });
}

}  // namespace Varkel::Folvane
