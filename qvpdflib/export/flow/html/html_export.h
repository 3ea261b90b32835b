// Pages as web pages. A failure leaves no file behind, and an entry in the document's errors.
#pragma once

#include <filesystem>

#include "platform/base.h"
#include "report/export/flow_requests.h"

class qvIOBasic;
class qvReportDoc;

// S_FALSE when the document has glyphs of which nobody knows the characters.
HRESULT qvExportToHtml(qvReportDoc& document, const std::filesystem::path& file,
                       const qvHtmlRequest& request);
HRESULT qvExportToHtml5(qvReportDoc& document, const std::filesystem::path& file,
                        const qvHtml5Request& request);
HRESULT qvExportToHtml5(qvReportDoc& document, qvIOBasic& stream, const qvHtml5Request& request);
