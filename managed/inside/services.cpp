#include "managed/inside/services.h"

#include "export/docx/docx_export.h"

namespace Varkel::Folvane::Inside {

namespace {

class Services final : public IqvDocumentServices {
 public:
  // ---- DOCX ----
  HRESULT ExportToDocx(qvReportDoc& document, const std::filesystem::path& file,
                       const qvDocxRequest& request) const override {
    return zwDocxExport(document, file, request);
  }
  HRESULT ExportToDocx(qvReportDoc& document, qvIOBasic& stream,
                       const qvDocxRequest& request) const override {
    return zwDocxExport(document, stream, request);
  }

  // ---- XPS ----

  // ---- Excel ----

  // ---- RTF, text and HTML ----

  // ---- PostScript ----

  // ---- Printing ----
};

}  // namespace

const IqvDocumentServices& EngineServices() {
  static const Services services;
  return services;
}

}  // namespace Varkel::Folvane::Inside
