// How a host turns a document into an XPS file.
#include "managed/document.h"
#include "managed/inside/link.h"
#include "managed/inside/services.h"
#include "xps/export/metro_export.h"

namespace Varkel::Folvane {

bool IqvDocument::ExportToXPS(const std::filesystem::path& file, IqvXPSExportOptions,
                              int first_page, int last_page) {
  return Inside::WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(xps::ExportToMetro(document, file, Inside::RangeOf(first_page, last_page)));
  });
}

}  // namespace Varkel::Folvane
