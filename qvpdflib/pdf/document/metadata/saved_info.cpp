#include "pdf/document/metadata/saved_info.h"

#include "pdf/document/document.h"
#include "pdf/syntax/reading/source.h"

void qvReadSavedInfo(qvPDFDocument& document, qvPDFCoreObject& info) {
  const qvVariant& value = document.GetTrailer()["Info"];
  qvPDFSource* const source = document.GetSource();
  // A damaged file may have anything else there, which tells nothing.
  if (value.IsReference() && source && source->Resolve(value).GetDictionary())
    info.Read(*source, value.GetNumber());
  if (value.GetDictionary()) info.ReadValue(value, source);
}
