// Objects whose order has changed, but which may be drawn where they were: nothing that they touch
// would come to lie on the other side of them. The picture is the same, and they stay within the
// marks by which the structure of the document knows them.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "report/objects/pdf_object.h"

struct qvOrderedObject {
  qvPDFObject* object;
  std::size_t drawn;  // behind so many elements of the content
  // The element that it was, for those that should be drawn there.
  std::optional<std::size_t> home;
};

// For each of the objects, which are in their new order. Of very many, only the first are looked
// at.
std::vector<bool> qvFindThoseAtHome(std::vector<qvOrderedObject> objects);
