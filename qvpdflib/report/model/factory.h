// Makes objects of every class, by type number or for an annotation of a file, and knows what they
// have in common. One table says all of it (document/factory.cpp).
#pragma once

#include <string_view>

#include "report/model/attributes/attribute_value.h"
#include "report/model/object.h"

class qvPDFAnnot;
class qvPDFObject;
class qvPDFPage;

// An object as a user would draw it: rounded frames and ovals are frames with that shape. Null for
// numbers that stand for no class, or for one that only its owner can make.
qvRef<qvObject> qvCreateByType(ObjectTypeConstants type, qvReportDoc* document);

// With which the names of such objects begin: "qvLine".
std::u16string_view qvTypeNamePrefix(ObjectTypeConstants type);

enum class qvTypeTrait {
  None,
  Figure,  // a new one is only drawn: there is nothing to type into it
  Solid,   // the mouse finds it anywhere in its rectangle
};
bool qvTypeHas(ObjectTypeConstants type, qvTypeTrait trait);

// It hasn't read the annotation yet.
qvRef<qvPDFObject> qvMakeAnnotationObject(qvPDFAnnot& annotation, qvPDFPage& page,
                                          qvReportDoc& document);

// What the attribute is on a new object.
AttributeValue qvDefaultValue(const Attribute& row, qvReportDoc* document = nullptr);

// Looks the object up that the reference knows by name only.
void qvResolve(qvObject& user, qvSharedReference& reference);
