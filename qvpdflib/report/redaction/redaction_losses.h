// What has left a page by a redaction, and is known elsewhere in its document.
#pragma once

#include <set>
#include <utility>
#include <vector>

#include "pdf/document/pages/unused_resources.h"
#include "platform/geometry.h"

struct qvRedactionLosses {
  // The middles of all glyphs, in twips of the page.
  std::vector<qvPointF> glyphs;
  // Marked content that has lost something: the form that it stands in (null for the page), and its
  // number there.
  std::set<std::pair<const qvPDFCoreObject*, std::int32_t>> marks;
  // Pictures, forms and annotations, each with the one that the page shows instead, or null.
  std::vector<std::pair<qvRef<qvPDFCoreObject>, qvRef<qvPDFCoreObject>>> objects;
  // All that a list of resources may still name.
  qvResourceList resources;
  // Those among them that annotations were drawn with.
  qvResourceList appearances;
};
