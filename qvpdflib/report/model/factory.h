// Makes objects of every class by type number.
#pragma once

#include <string_view>

#include "report/model/attributes/attribute_value.h"
#include "report/model/object.h"

// An object as a user would draw it: rounded frames and ovals are frames with that shape. Null for
// numbers that stand for no class, or for one that only its owner can make.
qvRef<qvObject> qvCreateByType(ObjectTypeConstants type, qvReportDoc* document);

// With which the names of such objects begin: "qvLine".
std::u16string_view qvTypeNamePrefix(ObjectTypeConstants type);

// What the attribute is on a new object.
AttributeValue qvDefaultValue(const Attribute& row, qvReportDoc* document = nullptr);

// Looks the object up that the reference knows by name only.
void qvResolve(qvObject& user, qvSharedReference& reference);
