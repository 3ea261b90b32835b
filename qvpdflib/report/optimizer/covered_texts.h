// Words that something opaque was painted over: those under a scan, or a heading that has got
// another one. Nobody sees them, so they stay as they are.
#pragma once

#include <optional>
#include <vector>

#include "report/objects/containers/members.h"
#include "report/text/object/text.h"

class qvCovers {
 public:
  // Only the largest ones count, of all or of those in an area: a map may have 100,000.
  explicit qvCovers(const qvMembers& objects, const std::optional<qvRect>& area = {});
  // Another one, which is no frame or picture of the content.
  void Add(const qvPDFObject& object, std::size_t place, const qvRect& area) {
    covers_.push_back({&object, place, area});
  }
  // Of a text at that place among them.
  bool Hide(const qvText& text, std::size_t place) const;
  // Those that hide all letters of a line together, as bars over each word do; none where some of
  // these are seen.
  std::vector<qvRect> FindOver(const qvRect& letters, std::size_t place,
                               const qvString& layer) const;

 private:
  struct Cover {
    const qvPDFObject* object;
    std::size_t place;
    qvRect area;
  };
  std::vector<Cover> covers_;
};
