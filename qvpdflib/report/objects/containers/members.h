// What objects that hold other objects have in common: groups, forms, the cells of patterns.
#pragma once

#include <optional>
#include <vector>

#include "report/objects/pdf_object.h"

using qvMembers = std::vector<qvRef<qvPDFObject>>;

// What lays one rectangle onto the other; a side without length keeps its scale. Nothing while the
// new one is flat or inside out, as it may be when a host sets its edges one by one.
std::optional<qvMatrix> qvFitRectangle(const qvRectF& from, const qvRectF& to);

// As records behind their number.
void qvSaveMembers(qvRecordWriter& writer, const qvMembers& members);
bool qvLoadMembers(qvRecordReader& reader, qvMembers& members);
