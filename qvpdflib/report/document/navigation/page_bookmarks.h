// The bookmarks that lead to a page which is deleted. They leave the outline with the page, and
// come back with it.
#pragma once

#include <cstddef>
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
  void TakeOutBelow(qvPDFBookmark& parent, const qvPDFPage& page);

  std::vector<Item> items_;
  bool parents_go_ = false;
};
