// The document's side of the DOCX export.
#include "core/settings/docx_settings.h"
#include "report/document/files/document_file.h"
#include "report/document/host/document_services.h"
#include "report/document/report_doc.h"

// Both overloads leave the work to the document's services and return their result unchanged; they
// differ only in writing to a path or a stream.
HRESULT qvReportDoc::ExportToDocx(const std::filesystem::path& file, const qvDocxRequest& request) {
  return GetServices().ExportToDocx(*this, file, request);
}

HRESULT qvReportDoc::ExportToDocx(qvIOBasic& stream, const qvDocxRequest& request) {
  return GetServices().ExportToDocx(*this, stream, request);
}

zwDocxSettings& qvReportDoc::GetDocxSettings() {
  // A reference to the pointer in the file, so that the new settings are stored there and later
  // calls find them.
  std::shared_ptr<zwDocxSettings>& settings = File().docx_settings;
  if (!settings) settings = std::make_shared<zwDocxSettings>();
  return *settings;
}

std::string qvReportDoc::GetVersionText() {
  return "Varkel Folvane 6.0 2.9 64-bit";
}
