#include "pdf/document/metadata/saved_info.h"

#include "pdf/document/document.h"
#include "pdf/syntax/reading/source.h"

void qvReadSavedInfo(qvPDFDocument& document, qvPDFCoreObject& info) {
  const qvVariant& value = document.GetTrailer()["Info"];
  qvPDFSource* const source = document.GetSource();
  if (value.IsReference() && source) info.Read(*source, value.GetNumber());
  if (value.GetDictionary()) info.ReadValue(value, source);
}
