// Sets content into pages: sections below each other, their columns side by side.
#pragma once

#include "export/flow/rtf_import/setting/area.h"

namespace rtf_import {

// One at least. Their objects are made for the document, which doesn't hear of them.
std::vector<std::unique_ptr<qvLayoutManager>> SetPages(qvReportDoc& document,
                                                       const Content& content,
                                                       Allowance& allowance);

}  // namespace rtf_import
