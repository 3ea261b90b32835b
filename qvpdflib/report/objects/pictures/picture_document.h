// Picture files as documents: each picture of the file is a page, as large as the file says.
#pragma once

#include "core/streams/stream.h"
#include "pdf/document/opening/open_result.h"

class qvReportDoc;

// By its first bytes.
bool qvIsPictureFile(qvIOBasic& stream);

// Into a document without pages, which has at least one afterwards. Damaged when not even the
// first picture can be read; a later one ends the document, and joins its errors.
qvImportResult OpenImageFileAsDocument(qvReportDoc& document, qvIOBasic& stream);
