// What a document asks of the folders above it: the formats that it is turned into and made from.
// `managed` plugs them in (managed/inside/services.h); a document without a host has none of them.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "core/filters/coder.h"
#include "core/vocabulary.h"
#include "pdf/document/opening/open_result.h"
#include "platform/base.h"
#include "report/export/docx_request.h"
#include "report/export/page_range.h"

class IqvDocumentPrinter;
class IqvExternalDocument;
class qvIOBasic;
class qvPDFImage;
class qvPDFObject;
class qvReportDoc;
struct qvHtml5Request;
struct qvHtmlRequest;
struct qvRtfRequest;

// Has no state. In the base each operation answers E_NOTIMPL.
class IqvDocumentServices {
 public:
  virtual ~IqvDocumentServices() = default;

  // ---- Out ----
  virtual HRESULT ExportToDocx(qvReportDoc&, const std::filesystem::path&,
                               const qvDocxRequest&) const {
    return E_NOTIMPL;
  }
  virtual HRESULT ExportToDocx(qvReportDoc&, qvIOBasic&, const qvDocxRequest&) const {
    return E_NOTIMPL;
  }
  virtual HRESULT ExportToRTF(qvReportDoc&, const std::filesystem::path&,
                              const qvRtfRequest&) const {
    return E_NOTIMPL;
  }
  virtual HRESULT ExportToRTF(qvReportDoc&, qvIOBasic&, const qvRtfRequest&) const {
    return E_NOTIMPL;
  }
  virtual HRESULT ExportToHTML(qvReportDoc&, const std::filesystem::path&,
                               const qvHtmlRequest&) const {
    return E_NOTIMPL;
  }
  virtual HRESULT ExportToHTML5(qvReportDoc&, const std::filesystem::path&,
                                const qvHtml5Request&) const {
    return E_NOTIMPL;
  }
  virtual HRESULT ExportToHTML5(qvReportDoc&, qvIOBasic&, const qvHtml5Request&) const {
    return E_NOTIMPL;
  }
  virtual HRESULT ExportToExcel(qvReportDoc&, const std::filesystem::path&,
                                Varkel::Folvane::IqvExcelExportOption, qvPageRange) const {
    return E_NOTIMPL;
  }
  virtual HRESULT ExportToMetro(qvReportDoc&, const std::filesystem::path&, qvPageRange) const {
    return E_NOTIMPL;
  }
  virtual HRESULT ExportToXaml(qvReportDoc&, std::vector<std::uint8_t>& /*package*/) const {
    return E_NOTIMPL;
  }
  virtual HRESULT RenderToXpsMarkup(qvReportDoc&, qvPDFObject&, std::string& /*markup*/) const {
    return E_NOTIMPL;
  }
  // Null in the base.
  virtual std::shared_ptr<IqvDocumentPrinter> CreatePrinter(qvReportDoc&) const { return {}; }

  // ---- In ----
  // Not yet opened; null in the base.
  virtual std::shared_ptr<IqvExternalDocument> CreateXpsPackage(qvReportDoc&) const { return {}; }
  // RTF or plain text.
  virtual HRESULT ImportFromRtf(qvReportDoc&, const std::filesystem::path&) const {
    return E_NOTIMPL;
  }
  // Fills a document without pages; `failure` tells why RTF couldn't be read.
  virtual PDFOpenResult OpenRtf(qvReportDoc&, ByteView /*file*/, std::string& /*failure*/) const {
    return PDFOpenResult::NotPDF;
  }
  // Fills a document without pages. After an error of the job, which `failure` then tells, the
  // pages that were made before stay.
  virtual PDFOpenResult OpenPostScript(qvReportDoc&, ByteView /*file*/,
                                       std::string& /*failure*/) const {
    return PDFOpenResult::NotPDF;
  }
  // The first page as a form.
  virtual HRESULT ConvertPostScript(qvReportDoc&, ByteView /*file*/,
                                    qvRef<qvPDFImage>& /*form*/) const {
    return E_NOTIMPL;
  }
};
