/*
 * Answers a lookup of named objects with an empty reference, whatever the names.
 */
#include "pdf/syntax/owner.h"

#include "pdf/syntax/coreobject.h"

qvRef<qvPDFCoreObject> IqvPDFOwner::FindNamedObject(std::string_view, std::string_view) {
  return {};
}
