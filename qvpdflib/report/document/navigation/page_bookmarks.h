// The bookmarks that lead to a page which is deleted. They leave the outline with the page, and
// come back with it.
#pragma once

#include <cstddef>
#include <vector>

#include "platform/base.h"

class qvPDFBookmark;
class qvPDFPage;

class qvPageBookmarks {
 public:
  qvPageBookmarks();
  qvPageBookmarks(qvPageBookmarks&& other) noexcept;
  ~qvPageBookmarks();

  // One that has others below it which stay goes only with whole branches.
  void TakeOut(qvPDFPage& page, bool whole_branches);
  void PutBack();

 private:
  struct Item {
    qvRef<qvPDFBookmark> parent;
    qvRef<qvPDFBookmark> bookmark;
    std::size_t place;
  };
  void TakeOutBelow(qvPDFBookmark& parent, const qvPDFPage& page, bool whole_branches);

  std::vector<Item> items_;
};
