// What lies under a point of a view's window. A point belongs to the page under it, or to the
// nearest one.
#pragma once

#include <cstddef>
#include <optional>

#include "report/objects/pdf_object.h"

class qvReportCell;

struct qvViewHit {
  std::size_t page = 0;
  qvPoint place;              // twips of that page
  qvRef<qvPDFObject> object;  // may be null
  int handle = qvPDFObject::Nowhere;
  int vertex = -1;  // of a polygon

  // Null unless the object is one; the handle is a qvTableGrid::Hit then.
  qvReportCell* GetCell() const;
};

// Nothing while no page is shown. For readers no content is turned into objects, and what is
// hidden is passed over.
std::optional<qvViewHit> qvHitTest(const qvReportView& view, qvPoint point);
