#include "managed/inside/services.h"

#include "import/postscript/converter.h"

namespace Varkel::Folvane::Inside {

namespace {

class Services final : public IqvDocumentServices {
 public:
  // ---- DOCX ----

  // ---- XPS ----

  // ---- Excel ----

  // ---- RTF, text and HTML ----

  // ---- PostScript ----
  PDFOpenResult OpenPostScript(qvReportDoc& document, ByteView file,
                               std::string& failure) const override {
    if (!qvPSToFolvane::IsPostScript(file)) return PDFOpenResult::NotPDF;
    qvPSToFolvane converter(document, file);
    const PDFOpenResult result = converter.Convert();
    if (result == PDFOpenResult::Damaged) failure = converter.GetFailure();
    return result;
  }
  HRESULT ConvertPostScript(qvReportDoc& document, ByteView file,
                            qvRef<qvPDFImage>& form) const override {
    if (qvPSToFolvane::IsPostScript(file)) form = qvPSToFolvane(document, file).ConvertToForm();
    return form ? S_OK : E_FAIL;
  }

  // ---- Printing ----
};

}  // namespace

const IqvDocumentServices& EngineServices() {
  static const Services services;
  return services;
}

}  // namespace Varkel::Folvane::Inside
