/*
 * Gives documents their exporters, importers and printer through one object without state, which
 * each Session sets on its document. The methods work on the document they are handed and forward
 * to the converter concerned.
 */
#include "managed/inside/services.h"

#include "export/flow/rtf_import/rtf_import.h"
#include "import/postscript/converter.h"
#include "view/printing/report_doc_print.h"
#include "xps/export/metro_export.h"
#include "xps/package/xps_package.h"

namespace Varkel::Folvane::Inside {

namespace {

class Services final : public IqvDocumentServices {
 public:
  // ---- Out ----
  HRESULT ExportToXaml(qvReportDoc& document, Bytes& package) const override {
    return xps::ExportToXaml(document, package);
  }
  HRESULT RenderToXpsMarkup(qvReportDoc& document, qvPDFObject& object,
                            std::string& markup) const override {
    // The HRESULT is S_OK whenever this returns, so a failure can reach the caller only as an
    // exception.
    markup = xps::RenderToXpsMarkup(document, object);
    return S_OK;
  }
  std::shared_ptr<IqvDocumentPrinter> CreatePrinter(qvReportDoc& document) const override {
    return std::make_shared<zwReportDocPrint>(document);
  }

  // ---- In ----
  std::shared_ptr<IqvExternalDocument> CreateXpsPackage(qvReportDoc& document) const override {
    return xps::CreatePackageForImport(document);
  }
  qvImportResult OpenRtf(qvReportDoc& document, ByteView file) const override {
    return qvRtfImport::Open(document, file);
  }
  qvImportResult OpenPostScript(qvReportDoc& document, ByteView file) const override {
    // Other files get a default result, and no converter is built for them.
    if (!qvPSToFolvane::IsPostScript(file)) return {};
    return qvPSToFolvane(document, file).Convert();
  }
  HRESULT ConvertPostScript(qvReportDoc& document, ByteView file,
                            qvRef<qvPDFImage>& form) const override {
    // The answer depends on form alone, so it has to come in null if E_FAIL is to mean that
    // nothing was converted.
    if (qvPSToFolvane::IsPostScript(file)) form = qvPSToFolvane(document, file).ConvertToForm();
    return form ? S_OK : E_FAIL;
  }
};

}  // namespace

const IqvDocumentServices& EngineServices() {
  // Built at the first call and kept until the program ends, so the reference outlasts the
  // documents that use it.
  static const Services services;
  return services;
}

}  // namespace Varkel::Folvane::Inside
