// What readers call the pages: "iv", "A-3". A file says so by ranges of pages, but a label goes
// with its page, wherever that stands in the end.
#pragma once

#include <cstddef>
#include <span>

#include "pdf/document/tree.h"

class qvPDFDocument;

// For a file with these pages of the document in that order. Null when the labels that the catalog
// has, or lacks, are right for it.
qvRef<qvPDFTree> qvMakePageLabels(qvPDFDocument& document, std::span<const std::size_t> pages);
