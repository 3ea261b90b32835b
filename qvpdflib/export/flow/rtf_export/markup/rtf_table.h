// The rows of a table, with their borders, backgrounds and merged cells.
#pragma once

#include <string>

#include "export/flow/rtf_export/markup/rtf_resources.h"

// Where it lies on the page, whatever stands before it.
std::string qvFormatPlacedRtfTable(const qvDrawnTable& table, const qvRtfResources& resources);
// In the flow of the text, so far from the left edge of its column.
std::string qvFormatFlowingRtfTable(const qvDrawnTable& table, const qvRtfResources& resources,
                                    std::int32_t indent);
