// Which places of a document lie on which page, for content that moves: bookmarks, links, names and
// actions then go on leading to the same words.
#pragma once

#include <functional>
#include <unordered_map>
#include <vector>

#include "pdf/document/navigation/destination.h"
#include "pdf/document/navigation/place_links.h"

// All places that anything in the document leads to, each once.
void qvForEachPlace(qvPDFDocument& document, const std::function<void(qvPDFDestination&)>& visit,
                    qvPlaceLinks wanted = qvPlaceLinks::All);

class qvPDFPlacesOnPages {
 public:
  explicit qvPDFPlacesOnPages(qvPDFDocument& document);

  // Once all that the page shows has moved like that, in points.
  void Follow(const qvPDFPage& page, const qvMatrix& move) const;

 private:
  std::unordered_map<const qvPDFPage*, std::vector<qvRef<qvPDFDestination>>> places_;
};
