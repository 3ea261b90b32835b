// The document's side of RTF, text and HTML.
#include "report/document/host/document_services.h"
#include "report/document/report_doc.h"

// Each member here passes the document itself and the caller's arguments unchanged to the object
// from GetServices(), and returns that object's HRESULT as it is. A change to what a format writes
// therefore belongs there.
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

// The one call here without a request, so a caller can't narrow the import by options or a page
// range.
HRESULT qvReportDoc::ImportFromRtf(const std::filesystem::path& file) {
  return GetServices().ImportFromRtf(*this, file);
}
