// All that a page has around an object so far, as far as that matters to a text that gets longer.
// What lies in a form sees the page on which the form lies, too.
#pragma once

#include <vector>

#include "report/objects/pdf_object.h"

class qvSurroundings {
 public:
  using Objects = std::vector<qvRef<qvPDFObject>>;

  // Good until something on the page gets another place in its order.
  explicit qvSurroundings(const qvPDFObject& object);

  // The object lies on no page, or on one without paper.
  bool AreUnknown() const { return !objects_; }
  // In the order in which they are drawn, with the object itself. The members of the forms around
  // it stand in the place of these.
  const Objects& GetObjects() const { return *objects_; }
  const qvRectF& GetPaper() const { return paper_; }

 private:
  const Objects* objects_ = nullptr;  // of the page, or those below
  Objects with_members_;
  qvRectF paper_;
};

// A form as high as a line, as that of a flattened field. Larger ones may be the ground of a page,
// or a drawing.
bool qvIsLineInForm(const qvPDFObject& object, float line);
