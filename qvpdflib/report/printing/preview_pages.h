// In print preview, a document is leafed through as it will be printed: by the places in its
// "PrintSequence", when that lists any pages.
#pragma once

#include <cstddef>
#include <vector>

class qvReportDoc;

// The page at such a place; one that isn't there for a blank sheet, and beyond the end. In other
// states, and without a list, the place is the page.
std::size_t qvFindPreviewedPage(qvReportDoc& document, std::size_t place);
// Each page that can be reached, in the order in which they follow each other.
std::vector<std::size_t> qvGetPreviewedPages(qvReportDoc& document);
