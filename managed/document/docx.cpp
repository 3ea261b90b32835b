// How a host turns pages into a document that one can go on writing in.
#include "export/docx/docx_export.h"
#include "managed/document.h"
#include "managed/inside/link.h"
#include "managed/inside/services.h"
#include "managed/inside/written_file.h"

namespace Varkel::Folvane {

using namespace Inside;

// Both overloads write a range of pages as DOCX through qvExportToDocx while the document is at
// rest, and answer false when it reports failure. The stream overload writes through a WrittenFile
// and succeeds only when that has ended well too.
bool IqvDocument::ExportToDOCX(const std::filesystem::path& file, int first_page, int last_page,
                               const DocxSettings& settings) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return SUCCEEDED(qvExportToDocx(document, file, {RangeOf(first_page, last_page), settings}));
  });
}

bool IqvDocument::ExportToDOCX(IqvStream& stream, int first_page, int last_page,
                               const DocxSettings& settings) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    if (!stream.CanWrite())
      throw ArgumentException("IqvDocument::ExportToDOCX: cannot write to stream.");
    WrittenFile file(stream);
    // End runs only after a successful export, and a false from it makes the whole call false.
    return SUCCEEDED(qvExportToDocx(document, *file.Target(),
                                    {RangeOf(first_page, last_page), settings})) &&
           file.End();
  });
}

}  // namespace Varkel::Folvane
