// Words that something opaque was painted over: those under a scan, or a heading that has got
// another one. Nobody sees them, so they stay as they are.
#pragma once

#include <vector>

#include "report/objects/containers/members.h"
#include "report/text/object/text.h"

class qvCovers {
 public:
  // Only the largest ones count: a map may have 100,000.
  explicit qvCovers(const qvMembers& objects);
  // Of a text at that place among them.
  bool Hide(const qvText& text, std::size_t place) const;

 private:
  struct Cover {
    const qvPDFObject* object;
    std::size_t place;
    qvRect area;
  };
  std::vector<Cover> covers_;
};
