// What one DOCX export is asked for.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "report/export/page_range.h"

struct qvDocxRequest {
  qvPageRange range = {};
  // By the keys of zwDocxSettings, in place of the document's own for this export.
  std::vector<std::pair<std::string, std::string>> settings = {};
};
