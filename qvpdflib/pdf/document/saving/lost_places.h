// When a file lacks pages of its document, because they were deleted or not chosen, links,
// bookmarks and names still lead to them. Readers take a place without a page for damage, so
// whatever leads there is left out, and so is what the structure says about those pages. The
// document keeps it all: the pages may come back.
#pragma once

#include <cstddef>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/values/variant.h"

class qvPDFDocument;
class qvPDFSource;
class qvPDFTree;

class qvPDFLostPlaces {
 public:
  using Names = std::set<std::string, std::less<>>;
  // `written` are the indexes of the pages that the file has. The names are those that an earlier
  // pass of the same save has taken out.
  qvPDFLostPlaces(qvPDFDocument& document, std::span<const std::size_t> written, Names names = {});

  // Does the file have all pages that anything could lead to?
  bool IsEmpty() const;
  // Takes the names, bookmarks, articles and the structure of lost pages out, until the alternates
  // of the save are gone.
  void LeaveOutNames();
  const Names& GetLostNames() const { return lost_names_; }
  // Is this a key that only leads to a lost page?
  bool IsLost(std::string_view key, const qvVariant& value, qvPDFSource* source) const;
  // The same for what refers to a page itself.
  bool IsLostPage(const qvVariant& value, qvPDFSource* source) const;

 private:
  void LeaveOutBookmarks();
  bool IsLostPlace(const qvVariant& value, qvPDFSource* source, int level = 0) const;
  bool IsLostAction(const qvVariant& value, qvPDFSource* source) const;

  qvPDFDocument& document_;
  std::vector<bool> is_written_;  // by the index of the page
  Names lost_names_;
};
