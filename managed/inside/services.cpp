#include "managed/inside/services.h"

#include "export/docx/docx_export.h"
#include "export/flow/excel/excel_export.h"
#include "export/flow/html/html_export.h"
#include "export/flow/rtf_export/rtf_export.h"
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
  HRESULT ExportToDocx(qvReportDoc& document, const std::filesystem::path& file,
                       const qvDocxRequest& request) const override {
    return zwDocxExport(document, file, request);
  }
  HRESULT ExportToDocx(qvReportDoc& document, qvIOBasic& stream,
                       const qvDocxRequest& request) const override {
    return zwDocxExport(document, stream, request);
  }
  HRESULT ExportToRTF(qvReportDoc& document, const std::filesystem::path& file,
                      const qvRtfRequest& request) const override {
    return qvExportToRtf(document, file, request);
  }
  HRESULT ExportToRTF(qvReportDoc& document, qvIOBasic& stream,
                      const qvRtfRequest& request) const override {
    return qvExportToRtf(document, stream, request);
  }
  HRESULT ExportToHTML(qvReportDoc& document, const std::filesystem::path& file,
                       const qvHtmlRequest& request) const override {
    return qvExportToHtml(document, file, request);
  }
  HRESULT ExportToHTML5(qvReportDoc& document, const std::filesystem::path& file,
                        const qvHtml5Request& request) const override {
    return qvExportToHtml5(document, file, request);
  }
  HRESULT ExportToHTML5(qvReportDoc& document, qvIOBasic& stream,
                        const qvHtml5Request& request) const override {
    return qvExportToHtml5(document, stream, request);
  }
  HRESULT ExportToExcel(qvReportDoc& document, const std::filesystem::path& file,
                        IqvExcelExportOption options, qvPageRange range) const override {
    return qvExportToExcel(document, file, options, range);
  }
  HRESULT ExportToMetro(qvReportDoc& document, const std::filesystem::path& file,
                        qvPageRange range) const override {
    return xps::ExportToMetro(document, file, range);
  }
  HRESULT ExportToXaml(qvReportDoc& document, Bytes& package) const override {
    return xps::ExportToXaml(document, package);
  }
  HRESULT RenderToXpsMarkup(qvReportDoc& document, qvPDFObject& object,
                            std::string& markup) const override {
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
  HRESULT ImportFromRtf(qvReportDoc& document, const std::filesystem::path& file) const override {
    return qvRtfImport::Import(document, file);
  }
  PDFOpenResult OpenRtf(qvReportDoc& document, ByteView file, std::string& failure) const override {
    return qvRtfImport::Open(document, file, failure);
  }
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
};

}  // namespace

const IqvDocumentServices& EngineServices() {
  static const Services services;
  return services;
}

}  // namespace Varkel::Folvane::Inside
