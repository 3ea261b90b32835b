/*
 * By default no name leads to an object.
 */
#include "pdf/syntax/objects/owner.h"

#include "pdf/syntax/objects/core_object.h"

qvRef<qvPDFCoreObject> IqvPDFOwner::FindNamedObject(std::string_view, std::string_view) {
  return {};
}
