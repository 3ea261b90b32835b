// Tells the kinds of files apart. Each but PDF has a converter that fills a blank document.
#pragma once

#include <filesystem>
#include <memory>
#include <string_view>

#include "pdf/document/opening/open_result.h"

class qvIOBasic;
class qvReportDoc;

// Whether a file's design is read even where "IgnoreDesignInformationOnOpen" says no.
enum class qvDesignReading { AsSet, Wanted };

// In place of what the document held; the stream may be null. The design is only put aside, in the
// document's qvDocumentFile, and neither the host nor a script hears of the new content.
// Only a name tells that a file is plain text.
PDFOpenResult qvReadFile(qvReportDoc& document, std::shared_ptr<qvIOBasic> stream,
                         std::string_view password, qvDesignReading design,
                         const std::filesystem::path& name = {});
