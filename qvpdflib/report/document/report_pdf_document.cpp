#include "report/document/report_pdf_document.h"

#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

qvRef<qvPDFPage> qvReportPdfDocument::CreatePage() {
  return qvMakeRef<qvReportPdfPage>(*this);
}

bool qvReportPdfDocument::LimitPageSizeToDOCXMax() const {
  return report_.GetSetting(u"LimitPageSizeToDOCXMax").ToInteger() != 0;
}

void qvReportPdfDocument::OnParseError(const qvPDFParseError& error) {
  report_.AddError(static_cast<std::int32_t>(error.number), qvString::FromBytes(error.type_name),
                   qvString::FromBytes(error.key_name), error.code,
                   qvString::FromBytes(error.message), error.position);
}
