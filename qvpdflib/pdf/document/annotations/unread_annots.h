// A look at an annotation of a page before it is read: a page can have 50,000 of them, and who only
// wants to know whether one is a field or acts by itself needs no object for that.
#pragma once

#include <cstddef>

#include "core/values/variant.h"

class qvPDFPage;

// Its keys as the file has them, valid as long as `room`. Null when it is an object by now, or
// stands in the list itself.
const qvDictionary* qvFindUnreadAnnot(qvPDFPage& page, std::size_t index, qvVariant& room);
