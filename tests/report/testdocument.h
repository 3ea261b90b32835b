// A document with one page of 500 by 500 points, and what its objects tell the host.
#pragma once

#include "pdf/document/classes.h"
#include "pdf/syntax/classtable.h"
#include "report/document/reportdoc.h"
#include "report/pages/reportpage.h"

inline const qvPDFClassTable& TestClasses() {
  static const qvPDFClassTable classes = [] {
    qvPDFClassTable table;
    qvAddDocumentClasses(table);
    return table;
  }();
  return classes;
}

inline qvRef<qvReportDoc> MakeTestDocument() {
  auto document = qvMakeRef<qvReportDoc>(TestClasses());
  document->Pdf().SetPageCount(1);
  document->Pdf().GetPagePtr(0)->GetPageFormat().SetMediaBox(0, 0, 500, 500);
  return document;
}
