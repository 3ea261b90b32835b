// RTF or plain text becomes pages of a document (README.md). All pages are made beside the document
// first, so it stays as it was when that fails.
#pragma once

#include <filesystem>

#include "core/filters/coder.h"
#include "pdf/document/opening/open_result.h"
#include "platform/base.h"

class qvReportDoc;

class qvRtfImport {
 public:
  // Begins on the first page, which gets the file's paper and keeps what it has; further pages come
  // right behind it. It can't be undone; what was done before can, unless pages had to make way.
  static HRESULT Import(qvReportDoc& document, const std::filesystem::path& file);
  // Into a document without pages.
  static qvImportResult Open(qvReportDoc& document, ByteView file);
};
