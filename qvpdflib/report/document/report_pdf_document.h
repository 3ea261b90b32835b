// The PDF part of an editable document. Its pages are of the kind that can have objects, and what
// it finds in a file goes to the document that owns it: errors, and the design
// (files/design_data.h).
#pragma once

#include <optional>

#include "pdf/document/document.h"

class qvPDFClassTable;
class qvReportDoc;

class qvReportPdfDocument : public qvPDFDocument {
 public:
  qvReportPdfDocument(const qvPDFClassTable& classes, qvReportDoc& report)
      : qvPDFDocument(classes), report_(report) {}

  qvReportDoc& Report() const { return report_; }
  qvRef<qvPDFPage> CreatePage() override;
  bool LimitPageSizeToDOCXMax() const override;
  void OnParseError(const qvPDFParseError& error) override;
  bool WantsPrivateData() const override;
  bool ReadPrivateData(const qvPDFPrivateData& data) override;
  std::optional<qvPDFPrivateData> MakePrivateData() override;

 private:
  qvReportDoc& report_;  // owns this part
};
