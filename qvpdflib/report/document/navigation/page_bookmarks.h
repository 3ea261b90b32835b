// The bookmarks that lead to a page which is deleted. They leave the outline with the page, and
// come back with it; one that has others below it stays, and leads to the first of them.
#pragma once

#include <cstddef>
#include <functional>
#include <vector>

#include "platform/base.h"

class qvPDFBookmark;
class qvPDFPage;
class qvReportDoc;

class qvPageBookmarks {
 public:
  qvPageBookmarks();
  qvPageBookmarks(qvPageBookmarks&& other) noexcept;
  ~qvPageBookmarks();

  // Those that have others below them stay, or with "DeleteBookmarksOfDeletedPages" these take
  // their place.
  void TakeOut(qvReportDoc& document, qvPDFPage& page);
  void PutBack();

 private:
  struct Item {
    qvRef<qvPDFBookmark> parent;
    qvRef<qvPDFBookmark> bookmark;
    std::size_t place;
    std::size_t below;  // how many have taken that place
  };
  void LeadToFirstBelow(qvPDFBookmark& bookmark);
  void TakeOutBelow(qvPDFBookmark& parent, const qvPDFPage& page);

  std::vector<Item> items_;
  std::vector<std::function<void()>> lead_back_;
  bool parents_go_ = false;
};
