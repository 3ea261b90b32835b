// How a host turns pages into pictures.
#include "managed/document.h"
#include "managed/inside/link.h"
#include "managed/inside/services.h"

namespace Varkel::Folvane {

using namespace Inside;

// Has the engine write pages or the selection as picture files while the document is at rest. A
// failure comes back as a bare false; the engine keeps a text about export errors, which is read
// here.
std::string IqvDocument::ExportErrorText() const {
  return WithDocument(*this, [](qvReportDoc& document) { return document.GetExportError(); });
}

bool IqvDocument::ExportToTiff(const std::filesystem::path& file, unsigned resolution,
                               unsigned format, int first_page, int last_page) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    // Resolution and format go on untested, so it is the engine that refuses bad values.
    return SUCCEEDED(
        document.ExportToTiff(file, resolution, format, RangeOf(first_page, last_page)));
  });
}

bool IqvDocument::ExportToJPeg(const std::filesystem::path& file, unsigned resolution,
                               unsigned level, int first_page, int last_page) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(
        document.ExportToJPeg(file, resolution, level, RangeOf(first_page, last_page)));
  });
}

bool IqvDocument::ExportSelectionToJPeg(const std::filesystem::path& file, unsigned resolution,
                                        unsigned level) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    // Takes no range of pages, since the selection decides what is drawn.
    return SUCCEEDED(document.ExportSelectionToJPeg(file, resolution, level));
  });
}

}  // namespace Varkel::Folvane
