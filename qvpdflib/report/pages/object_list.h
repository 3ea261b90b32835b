// The objects of a page in their order. Hosts delete thousands of them one after the other, and
// undo brings them back in the same way; so the list keeps a gap where it was changed last, as
// editors do with text, and a change costs only its distance from the one before.
#pragma once

#include <cstddef>
#include <vector>

#include "report/objects/pdf_object.h"

class qvObjectList {
 public:
  using Objects = std::vector<qvRef<qvPDFObject>>;

  // Closes the gap. Ask again after each Insert and Remove: what it answered then has holes.
  Objects& All() const;

  // Below that object; on top when that is null or not here.
  void Insert(qvRef<qvPDFObject> object, const qvPDFObject* above);
  // Null when it isn't here.
  qvRef<qvPDFObject> Remove(const qvPDFObject& object);
  // The next one above it; null for the topmost, and when it isn't here.
  qvPDFObject* FindAbove(const qvPDFObject& object);

 private:
  // Puts the gap right below it; false when it isn't here.
  bool MoveGapBelow(const qvPDFObject& object);
  void MoveGap(std::size_t start);

  mutable Objects objects_;
  mutable std::size_t gap_start_ = 0;  // beyond the end: at the end
  mutable std::size_t gap_size_ = 0;
};
