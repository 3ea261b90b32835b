// Pages as a DOCX file.
#pragma once

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "platform/base.h"
#include "report/export/page_range.h"

class qvIOBasic;
class qvReportDoc;

struct qvDocxRequest {
  qvPageRange range = {};
  // By the keys of zwDocxSettings, in place of the document's own for this export.
  std::vector<std::pair<std::string, std::string>> settings = {};
};

HRESULT qvExportToDocx(qvReportDoc& document, const std::filesystem::path& file,
                       const qvDocxRequest& request);
// The stream gets the file in one piece, when it is complete.
HRESULT qvExportToDocx(qvReportDoc& document, qvIOBasic& stream, const qvDocxRequest& request);
