// Pages as TIFF and JPEG files. A resolution of 0 is 200 dots per inch; the formats and levels are
// those of qvTiffDC and qvJPegDC.
#pragma once

#include <cstdint>
#include <filesystem>

#include "platform/base.h"
#include "report/export/page_range.h"

class qvReportDoc;

HRESULT qvExportToTiff(qvReportDoc& document, const std::filesystem::path& file,
                       std::uint32_t resolution, std::uint32_t format, qvPageRange range = {});
HRESULT qvExportToJPeg(qvReportDoc& document, const std::filesystem::path& file,
                       std::uint32_t resolution, std::uint32_t level, qvPageRange range = {});
