// Pages as a workbook. The texts of each page are made a table beside the document, which stays as
// it is; tables that lie on the page already go in as they are.
#pragma once

#include <filesystem>

#include "core/vocabulary.h"
#include "platform/base.h"
#include "report/export/page_range.h"

class qvReportDoc;

HRESULT qvExportToExcel(qvReportDoc& document, const std::filesystem::path& file,
                        Varkel::Folvane::IqvExcelExportOption options, qvPageRange range);
