// A document opened from a text or a file, with the engine's classes, for tests of this folder.
#pragma once

#include <filesystem>
#include <string>

#include "core/streams/stream.h"
#include "pdf/document/document.h"
#include "pdf/document/pages/page.h"
#include "tests/support/pdf_classes.h"

struct OpenedPDF : qvPDFDocument {
  OpenedPDF() : qvPDFDocument(PageClasses()) {}
  explicit OpenedPDF(const std::string& text) : OpenedPDF() {
    result = Open(qvBasicStream::Owning({text.begin(), text.end()}));
  }
  explicit OpenedPDF(const std::filesystem::path& file) : OpenedPDF() { result = OpenFile(file); }

  PDFOpenResult result = PDFOpenResult::Damaged;
};
