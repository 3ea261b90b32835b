// What one export to RTF, text or classic HTML is asked for.
#pragma once

#include <string>

#include "core/vocabulary.h"
#include "report/export/page_range.h"

// The first four are those of IqvRtfExportOption.
enum class qvRtfExportOptions { Advanced, Full, RtfText, Text, AnsiText };

struct qvRtfRequest {
  qvRtfExportOptions option = qvRtfExportOptions::Advanced;
  bool use_tabs = false;
  qvPageRange range = {};
};

struct qvHtmlRequest {
  Varkel::Folvane::IqvHtmlExportOption options = {};
  std::string image_naming = {};  // "folder of pictures|folder of backgrounds|prefix of names"
  int resolution_limit = 0;       // of pictures, dots per inch; 0 = none
  qvPageRange range = {};
};
