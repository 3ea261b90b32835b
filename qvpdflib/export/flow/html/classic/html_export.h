// Pages as classic HTML, which old browsers show as well.
#pragma once

#include <filesystem>
#include <string>

#include "core/vocabulary.h"
#include "platform/base.h"
#include "report/export/page_range.h"

class qvReportDoc;

struct qvHtmlRequest {
  Varkel::Folvane::IqvHtmlExportOption options = {};
  std::string image_naming = {};  // "folder of pictures|folder of backgrounds|prefix of names"
  int resolution_limit = 0;       // of pictures, dots per inch; 0 = none
  qvPageRange range = {};
};

// S_FALSE when the document has glyphs of which nobody knows the characters.
HRESULT qvExportToHTML(qvReportDoc& document, const std::filesystem::path& file,
                       const qvHtmlRequest& request);
