// A document opened from a text or a file, with the engine's classes, for tests of this folder.
#pragma once

#include <filesystem>
#include <string>

#include "colorspace/classes.h"
#include "core/streams/stream.h"
#include "fonts/classes.h"
#include "pdf/document/classes.h"
#include "pdf/document/document.h"
#include "pdf/document/pages/page.h"
#include "pdf/syntax/objects/class_table.h"

inline const qvPDFClassTable& DocumentClasses() {
  static const qvPDFClassTable classes = [] {
    qvPDFClassTable table;
    qvAddColorClasses(table);
    qvAddFontClasses(table);
    qvAddFontClasses(table);
    qvAddDocumentClasses(table);
    return table;
  }();
  return classes;
}

struct OpenedPDF : qvPDFDocument {
  OpenedPDF() : qvPDFDocument(DocumentClasses()) {}
  explicit OpenedPDF(const std::string& text) : OpenedPDF() {
    result = Open(qvBasicStream::Owning({text.begin(), text.end()}));
  }
  explicit OpenedPDF(const std::filesystem::path& file) : OpenedPDF() { result = OpenFile(file); }

  PDFOpenResult result = PDFOpenResult::Damaged;
};
