// Some writers cut a picture into strips. This takes the objects of a content in their order, and
// makes one picture of strips that follow each other and lie edge to edge. The picture counts as
// unmodified, so the content keeps its strips until somebody changes it.
#pragma once

#include <cstdint>
#include <vector>

#include "report/content/writing/editable_content.h"

class qvPicture;

class qvStripJoiner {
 public:
  explicit qvStripJoiner(const Limits& limits) : limits_(limits) {}

  void Add(qvPDFObject& object);
  // What comes next belongs to another picture.
  void EndSeries();

  // For each strip that was joined, the picture that stands for it.
  qvEditableContent::Joins joins;

 private:
  using Strips = std::vector<qvPicture*>;  // the first one has the pixels of all
  bool JoinPairs();
  bool Join(Strips& strips, const Strips& next);

  const Limits& limits_;
  std::vector<Strips> series_;
  std::uint64_t copied_ = 0;  // bytes; one image can be placed any number of times
};
