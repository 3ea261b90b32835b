#include "report/document/files/rights.h"

#include "pdf/document/encryption/encryption.h"
#include "report/document/report_doc.h"

namespace {

bool PermitsChange(qvReportDoc& document, PDFPermission permission) {
  return document.topDocument().Pdf().Permits(permission) &&
         !document.GetSetting(u"ReadOnly").ToInteger();
}

}  // namespace

bool qvMayModify(qvReportDoc& document) {
  return PermitsChange(document, PDFPermission::Modify);
}

bool qvMayAnnotate(qvReportDoc& document) {
  return PermitsChange(document, PDFPermission::Annotate);
}

bool qvMayFillForms(qvReportDoc& document) {
  return qvMayModify(document) || qvMayAnnotate(document) ||
         PermitsChange(document, PDFPermission::FillForms);
}

bool qvMayCopy(qvReportDoc& document) {
  return document.topDocument().Pdf().Permits(PDFPermission::Copy);
}

bool qvMayChange(qvReportDoc& document, const qvPDFObject& object) {
  return qvMayModify(document) || (object.IsAnnotation() && qvMayAnnotate(document));
}
