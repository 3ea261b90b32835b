// Resources of a document inside of records. A form, a pattern or a shading refers to fonts,
// pictures and functions without end, so it travels as a small document of its own.
#pragma once

#include <functional>

#include "report/content/reading/content_context.h"

class qvRecordReader;
class qvRecordWriter;

// A file whose only page the function fills. False, and written as nothing, when that answers false
// or the file can't be made.
bool qvWritePackedPage(qvRecordWriter& writer, const qvPDFClassTable& classes,
                       const std::function<bool(qvPDFPage&)>& fill);
// The page is null when nothing was written, and lives as long as the reader's document. False for
// damaged bytes.
bool qvReadPackedPage(qvRecordReader& reader, qvPDFPage*& page);

// Null, and what can't be read any more, is written as nothing.
void qvWritePackedResource(qvRecordWriter& writer, qvRef<qvPDFResource> resource);

struct qvUnpackedResource {
  qvRef<qvPDFResource> resource;  // null when nothing was written
  qvContentContextRef context;    // in which its content is read
};
// What it refers to lives as long as the reader's document. False for damaged bytes.
bool qvReadPackedResource(qvRecordReader& reader, qvUnpackedResource& unpacked);
