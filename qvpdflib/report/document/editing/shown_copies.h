// Files make words bold, or give them a shadow, by showing them several times, and they cut each of
// these texts elsewhere. What somebody writes into one of them goes into the others, so that no
// former word shows through.
#pragma once

#include <string>
#include <vector>

#include "report/objects/pdf_object.h"

class qvText;

class qvShownCopies {
 public:
  // Before somebody writes into it.
  explicit qvShownCopies(qvPDFObject& edited);
  // Afterwards, in the same step of undo.
  void Follow() const;

 private:
  struct Copy {
    qvRef<qvPDFObject> object;
    int begins_at;    // its first character, counted in the edited text; below 0 where it has more
    qvPointF beside;  // how far its letters are from those of the edited text
  };
  void FollowOne(const Copy& copy) const;

  qvRef<qvText> text_;
  std::u16string former_;
  std::vector<Copy> copies_;
};
