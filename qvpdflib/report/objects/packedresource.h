// Resources of a document inside of records. A form, a pattern or a shading refers to fonts,
// pictures and functions without end, so it travels as a small document of its own.
#pragma once

#include "report/pages/contentcontext.h"

class qvRecordReader;
class qvRecordWriter;

// Null, and what can't be read any more, is written as nothing.
void qvWritePackedResource(qvRecordWriter& writer, qvRef<qvPDFResource> resource);

struct qvUnpackedResource {
  qvRef<qvPDFResource> resource;  // null when nothing was written
  qvContentContextRef context;    // in which its content is read
};
// What it refers to lives as long as the reader's document. False for damaged bytes.
bool qvReadPackedResource(qvRecordReader& reader, qvUnpackedResource& unpacked);
