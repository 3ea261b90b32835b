// The way into the DOCX export, for the services of a document.
#pragma once

#include <filesystem>

#include "platform/base.h"
#include "report/export/docx_request.h"

class qvIOBasic;
class qvReportDoc;

// They fail as all exports do (report/export/export_driver.h). A stream gets the file in one piece,
// when it is complete.
HRESULT zwDocxExport(qvReportDoc& document, const std::filesystem::path& file,
                     const qvDocxRequest& request);
HRESULT zwDocxExport(qvReportDoc& document, qvIOBasic& stream, const qvDocxRequest& request);
