// Leads the links of a document that is joined with another one to where their places are then.
#pragma once

#include <map>
#include <string>
#include <unordered_map>

#include "pdf/document/navigation/actions.h"

class qvPDFBookmark;
class qvPDFPage;
class qvPDFPageList;

// For each page that was drawn on others the first of these. Pages that come along stand for
// themselves.
using qvPDFPagesInstead = std::unordered_map<const qvPDFPage*, qvPDFPage*>;

class qvPDFJoinedLinks {
 public:
  explicit qvPDFJoinedLinks(const qvPDFPagesInstead& pages) : pages_(pages) {}

  // Named places that have got another name, by the old ones. Those of the older form, which links
  // call by a name instead of a text, have a slash in front.
  using NewNames = std::map<std::string, std::string, std::less<>>;
  NewNames new_names;

  void Follow(qvPDFPageList& pages) const;
  // And all below it.
  void Follow(qvPDFBookmark& root) const;
  void Follow(qvPDFDestination& destination) const;

 private:
  void Follow(qvPDFLink<qvPDFDestination>& link) const;

  const qvPDFPagesInstead& pages_;
};
