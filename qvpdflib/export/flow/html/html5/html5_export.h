// Pages as HTML5: elements at their places, and form controls that work.
#pragma once

#include <filesystem>
#include <string>

#include "core/vocabulary.h"
#include "platform/base.h"
#include "report/export/page_range.h"

class qvIOBasic;
class qvReportDoc;

struct qvHtml5Request {
  Varkel::Folvane::IqvHtml5ExportOptions options = {};
  // "prefix of names|folder|address of that folder". An export to a file names these itself.
  std::string image_naming = {};
  qvPageRange range = {};
};

HRESULT qvExportToHTML5(qvReportDoc& document, const std::filesystem::path& file,
                        const qvHtml5Request& request);
HRESULT qvExportToHTML5(qvReportDoc& document, qvIOBasic& stream, const qvHtml5Request& request);
