/*
 * Collects the destinations that names, open actions, the catalog's actions, bookmarks and pages
 * lead to, and hands each object to the visitor once, however many links share it. The constructor
 * of qvPDFPlacesOnPages uses this walk to sort them by page, and Follow later moves those of one
 * page. The index is taken once: a destination that is added or sent to another page afterwards
 * isn't noticed.
 */
#include "pdf/document/navigation/places_on_pages.h"

#include <unordered_set>

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/navigation/bookmark.h"

void qvForEachPlace(qvPDFDocument& document, const std::function<void(qvPDFDestination&)>& visit,
                    qvPlaceLinks wanted) {
  std::unordered_set<const qvPDFDestination*> known;  // several links may share one
  const auto add = [&](qvPDFDestination* place) {
    if (place && known.insert(place).second) visit(*place);
  };
  const auto add_link = [&](qvPDFLink<qvPDFDestination>& link) { add(link.Get()); };
  for (const qvRef<qvPDFDestination>& place : qvFindNamedDestinations(document))
    add(place.get());
  // An entry may be a destination itself or an action, so both casts are tried; add skips the null
  // of the first.
  for (const qvRef<qvPDFCoreObject>& action : document.CollectOpenActions()) {
    add(dynamic_cast<qvPDFDestination*>(action.get()));
    qvForEachPlaceLink(dynamic_cast<qvPDFAction*>(action.get()), add_link);
  }
  qvPDFCatalog& catalog = document.GetCatalog();
  qvForEachPlaceLink(catalog.AA.Get(), add_link);
  if (qvPDFBookmark* const root = catalog.Outlines.Get()) qvForEachPlaceLink(*root, add_link);
  qvForEachPlaceLink(document.GetPageList(), add_link, wanted);
}

qvPDFPlacesOnPages::qvPDFPlacesOnPages(qvPDFDocument& document) {
  qvForEachPlace(document, [this](qvPDFDestination& place) {
    if (const qvPDFPage* const page = place.GetPage()) places_[page].emplace_back(&place);
  });
}

void qvPDFPlacesOnPages::Follow(const qvPDFPage& page, const qvMatrix& move) const {
  const auto found = places_.find(&page);
  if (found == places_.end()) return;
  for (const qvRef<qvPDFDestination>& place : found->second)
    place->Follow(move);
}
