// The document's front door to the formats that folders above it write and read: each operation
// goes to its services. Pictures of pages are made here, in raster_export.cpp.
#include "core/settings/docx_settings.h"
#include "report/document/files/document_file.h"
#include "report/document/host/document_services.h"
#include "report/document/report_doc.h"

const std::string& qvReportDoc::GetExportError() {
  return topDocument().File().export_error;
}

void qvReportDoc::SetExportError(std::string cause) {
  topDocument().File().export_error = std::move(cause);
}

std::string qvReportDoc::GetVersionText() {
  return "Varkel Folvane 6.0 2.9 64-bit";
}

HRESULT qvReportDoc::ExportToDocx(const std::filesystem::path& file, const qvDocxRequest& request) {
  return GetServices().ExportToDocx(*this, file, request);
}

HRESULT qvReportDoc::ExportToDocx(qvIOBasic& stream, const qvDocxRequest& request) {
  return GetServices().ExportToDocx(*this, stream, request);
}

zwDocxSettings& qvReportDoc::GetDocxSettings() {
  std::shared_ptr<zwDocxSettings>& settings = File().docx_settings;
  if (!settings) settings = std::make_shared<zwDocxSettings>();
  return *settings;
}

HRESULT qvReportDoc::ExportToRTF(const std::filesystem::path& file, const qvRtfRequest& request) {
  return GetServices().ExportToRTF(*this, file, request);
}

HRESULT qvReportDoc::ExportToRTF(qvIOBasic& stream, const qvRtfRequest& request) {
  return GetServices().ExportToRTF(*this, stream, request);
}

HRESULT qvReportDoc::ExportToHTML(const std::filesystem::path& file, const qvHtmlRequest& request) {
  return GetServices().ExportToHTML(*this, file, request);
}

HRESULT qvReportDoc::ExportToHTML5(const std::filesystem::path& file,
                                   const qvHtml5Request& request) {
  return GetServices().ExportToHTML5(*this, file, request);
}

HRESULT qvReportDoc::ExportToHTML5(qvIOBasic& stream, const qvHtml5Request& request) {
  return GetServices().ExportToHTML5(*this, stream, request);
}

HRESULT qvReportDoc::ImportFromRtf(const std::filesystem::path& file) {
  return GetServices().ImportFromRtf(*this, file);
}
