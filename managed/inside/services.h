// Plugs the exporters and importers into the documents of hosts.
#pragma once

#include "report/document/host/document_services.h"
#include "report/export/page_range.h"

namespace Varkel::Folvane::Inside {

const IqvDocumentServices& EngineServices();

// Of page numbers as hosts count them.
constexpr qvPageRange RangeOf(int first_page, int last_page) {
  return {std::int64_t{first_page} - 1, std::int64_t{last_page} - 1};
}

}  // namespace Varkel::Folvane::Inside
