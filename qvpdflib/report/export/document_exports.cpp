// What exports keep in the document.
#include "core/settings/docx_settings.h"
#include "report/document/files/document_file.h"
#include "report/document/report_doc.h"

// The cause is kept with the top document's file, so documents under one top read and overwrite
// the same text.
const std::string& qvReportDoc::GetExportError() {
  return topDocument().File().export_error;
}

void qvReportDoc::SetExportError(std::string cause) {
  topDocument().File().export_error = std::move(cause);
}

std::string qvReportDoc::GetVersionText() {
  return "Varkel Folvane 6.0 2.9 64-bit";
}

zwDocxSettings& qvReportDoc::GetDocxSettings() {
  std::shared_ptr<zwDocxSettings>& settings = File().docx_settings;
  // Made at the first request; callers then change the shared object itself.
  if (!settings) settings = std::make_shared<zwDocxSettings>();
  return *settings;
}
