// Resources of a document inside of records. A form, a pattern or a shading refers to fonts,
// pictures and functions without end, so it travels as a small document of its own.
#pragma once

#include <functional>
#include <memory>

#include "report/content/reading/content_context.h"

class qvRecordReader;
class qvRecordWriter;

// A file whose only page the function fills. What the page's content calls by name goes into files
// of its own, so that a document which gets many such pages has each font and picture once. False,
// and written as nothing, when the function answers false or the file can't be made.
bool qvWritePackedPage(qvRecordWriter& writer, const qvPDFClassTable& classes,
                       const std::function<bool(qvPDFPage&)>& fill);
// The page's document; null when nothing was written. Who goes on using objects of the page itself
// gives it to the document that keeps them. False for damaged bytes.
bool qvReadPackedPage(qvRecordReader& reader, std::unique_ptr<qvPDFDocument>& pack);

// Null, and what can't be read any more, is written as nothing.
void qvWritePackedResource(qvRecordWriter& writer, qvRef<qvPDFResource> resource);

struct qvUnpackedResource {
  qvRef<qvPDFResource> resource;  // null when nothing was written
  qvContentContextRef context;    // in which its content is read
};
// The same one for equal bytes that come into one document. What it refers to lives as long as that
// document, or as the font that it is. False for damaged bytes.
bool qvReadPackedResource(qvRecordReader& reader, qvUnpackedResource& unpacked);
