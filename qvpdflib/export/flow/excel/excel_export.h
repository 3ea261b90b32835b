// Pages as a workbook.
#pragma once

#include <filesystem>

#include "core/vocabulary.h"
#include "platform/base.h"
#include "report/export/page_range.h"

class qvReportDoc;

HRESULT qvExportToExcel(qvReportDoc& document, const std::filesystem::path& file,
                        Varkel::Folvane::IqvExcelExportOption options, qvPageRange range);
