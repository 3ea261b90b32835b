// Cross-reference streams: the table of a file's objects as a compressed stream of short rows,
// whose dictionary is the trailer as well.
#pragma once

#include <span>

#include "core/filters/coder.h"
#include "core/values/variant.h"
#include "pdf/syntax/xref/xref.h"

class qvPDFSource;

// The rows as bytes, each field as narrow as its values allow; `widths` becomes the entry W.
Bytes qvEncodeXrefRows(std::span<const XREF_ELEMENT> rows, CVariantArray& widths);

// Reads the cross-reference stream that begins where the source's main stream stands ("12 0
// obj") into the source's table, as far as newer sections left room, and gives its dictionary.
// False when this is no such stream, or holds rows that can't be true.
bool qvLoadXrefStream(qvPDFSource& source, qvDictionary& trailer);
