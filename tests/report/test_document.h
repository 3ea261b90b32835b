// A document with one page of 500 by 500 points, and what its objects tell the host.
#pragma once

#include <string>

#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "tests/support/pdf_classes.h"

inline qvRef<qvReportDoc> MakeTestDocument() {
  auto document = qvMakeRef<qvReportDoc>(PageClasses());
  document->Pdf().SetPageCount(1);
  document->Pdf().GetPagePtr(0)->GetPageFormat().SetMediaBox(0, 0, 500, 500);
  return document;
}

// A number without its fraction.
inline std::string AttributeText(qvObject& object, const char16_t* name) {
  AttributeValue value;
  if (object.GetAttribute(name, value) != S_OK) return "no such attribute";
  return value.As<qvString>() ? value.ToString().ToUTF8() : std::to_string(value.ToInteger());
}
