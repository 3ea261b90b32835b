// Documents after a save, and how their pages differ from what was to be saved.
#pragma once

#include <string>

#include "report/document/report_doc.h"

qvRef<qvReportDoc> SaveAndOpen(qvReportDoc& document);
// Of the first page.
std::string SavedContent(qvReportDoc& document);
// How many pixels of their first pages clearly differ, at 72 dots an inch.
int CountDifferences(qvReportDoc& one, qvReportDoc& other);
inline int CountDifferencesAfterSave(qvReportDoc& document) {
  return CountDifferences(document, *SaveAndOpen(document));
}
