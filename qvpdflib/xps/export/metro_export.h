// Documents and objects as XAML; qvReportDoc::ExportToMetro makes XPS files. The document is
// afterwards as it was; a failure is its export error.
#pragma once

#include <string>

#include "core/filters/coder.h"
#include "platform/base.h"

class qvPDFObject;
class qvReportDoc;

namespace xps {

// A package whose pages are XAML canvases.
HRESULT ExportToXaml(qvReportDoc& document, Bytes& package);
// The last element that the object draws, as XAML; empty when it draws none.
std::string RenderToXpsMarkup(qvReportDoc& document, qvPDFObject& object);

}  // namespace xps
