// What is selected, as one picture.
#pragma once

#include <cstdint>
#include <filesystem>

#include "platform/base.h"

class qvReportDoc;

// The selected objects of the current page, on white. Resolution and level are those of qvJPegDC.
HRESULT qvExportSelectionToJPeg(qvReportDoc& document, const std::filesystem::path& file,
                                std::uint32_t resolution, std::uint32_t level);
