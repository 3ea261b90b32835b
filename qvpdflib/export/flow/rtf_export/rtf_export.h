// Pages as RTF, or as plain text.
#pragma once

#include <filesystem>

#include "platform/base.h"
#include "report/export/page_range.h"

class qvIOBasic;
class qvReportDoc;

// The first four are those of IqvRtfExportOption.
enum class qvRtfExportOptions { Advanced, Full, RtfText, Text, AnsiText };

struct qvRtfRequest {
  qvRtfExportOptions option = qvRtfExportOptions::Advanced;
  bool use_tabs = false;
  qvPageRange range = {};
};

HRESULT qvExportToRTF(qvReportDoc& document, const std::filesystem::path& file,
                      const qvRtfRequest& request);
HRESULT qvExportToRTF(qvReportDoc& document, qvIOBasic& stream, const qvRtfRequest& request);
