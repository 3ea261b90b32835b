// Pages as RTF or as plain text. The document stays as it is, and gets no objects for it.
#pragma once

#include <filesystem>

#include "platform/base.h"
#include "report/export/flow_requests.h"

class qvIOBasic;
class qvReportDoc;

HRESULT qvExportToRtf(qvReportDoc& document, const std::filesystem::path& file,
                      const qvRtfRequest& request);
HRESULT qvExportToRtf(qvReportDoc& document, qvIOBasic& stream, const qvRtfRequest& request);
