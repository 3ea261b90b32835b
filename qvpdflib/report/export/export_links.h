// Where the links of a document lead, in the words that exports take: an address, or "Pages[N]".
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/geometry.h"

class qvReportDoc;

// Where on its page a link leads is told in the twips of that page, as it is shown. A side that the
// document doesn't name is 0; without a height, the link leads to the page as a whole.
struct qvExportLink {
  qvRectF area;  // twips
  std::string target;
  std::optional<qvPointF> place = {};
};

// Of the link annotations of a page, which are mostly not drawn.
std::vector<qvExportLink> qvReadExportLinks(qvReportDoc& document, std::size_t page);
// Of the "HyperLink" of an object, which may also be the title of a bookmark. Empty when it leads
// nowhere.
std::string qvResolveExportLink(qvReportDoc& document, std::string_view link);
std::optional<qvPointF> qvFindExportPlace(qvReportDoc& document, std::string_view link);

// The page of "Pages[N]", from 0; nothing for any other target.
std::optional<std::size_t> qvReadLinkedPage(std::string_view target);
// False for addresses that a reader would run, or show as a document of their own.
bool qvIsSafeLink(std::string_view address);
// With a scheme where "www.example.com" has none, and without what no address may hold.
std::string qvMakeLinkUri(std::string_view address);
