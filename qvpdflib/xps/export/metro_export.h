// Documents as XPS files, and documents and objects as XAML. The document is afterwards as it was;
// a failure is its export error.
#pragma once

#include <filesystem>
#include <string>

#include "core/filters/coder.h"
#include "platform/base.h"
#include "report/export/page_range.h"

class qvPDFObject;
class qvReportDoc;

namespace xps {

HRESULT ExportToMetro(qvReportDoc& document, const std::filesystem::path& file, qvPageRange range);
// A package whose pages are XAML canvases.
HRESULT ExportToXaml(qvReportDoc& document, Bytes& package);
// The last element that the object draws, as XAML; empty when it draws none.
std::string RenderToXpsMarkup(qvReportDoc& document, qvPDFObject& object);

}  // namespace xps
