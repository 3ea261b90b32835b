// Where the links of a document lead, in the words that the export's links take: an address, or
// "Pages[N]".
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "platform/geometry.h"

class qvReportDoc;

struct DocxLinkArea {
  qvRectF area;  // twips
  std::string target;
};

// Of the link annotations of a page, which are mostly not drawn.
std::vector<DocxLinkArea> zwDocxReadPageLinks(qvReportDoc& document, std::size_t page);
// Of the "HyperLink" of an object, which may also be the title of a bookmark. Empty when it leads
// nowhere.
std::string zwDocxResolveObjectLink(qvReportDoc& document, std::string_view link);
