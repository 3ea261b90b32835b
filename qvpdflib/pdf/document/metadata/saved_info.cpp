/*
 * Fills an information object from the trailer's Info entry, whether that is a reference or stands
 * in place, then lays the entries set on the object earlier over those of the file.
 */
#include "pdf/document/metadata/saved_info.h"

#include "pdf/document/document.h"
#include "pdf/syntax/reading/source.h"

void qvReadSavedInfo(qvPDFDocument& document, qvPDFCoreObject& info) {
  const qvVariant& value = document.GetTrailer()["Info"];
  qvPDFSource* const source = document.GetSource();
  // A damaged file may have anything else there, which tells nothing.
  const bool is_there = value.IsReference() && source && source->Resolve(value).GetDictionary();
  if (!is_there && !value.GetDictionary()) return;
  // The copy has to come before the read, or the entries set earlier could no longer be told from
  // the file's.
  const qvPDFContent set = info.CopyContent();
  if (is_there)
    info.Read(*source, value.GetNumber());
  else
    info.ReadValue(value, source);
  const qvDictionary* const keys = set.value.GetDictionary();
  if (!keys || keys->IsEmpty()) return;
  qvPDFContent both = info.CopyContent();
  for (const auto& [name, own] : *keys)
    both.value.GetDictionary()->Set(name, own);
  if (is_there)
    info.Read(std::move(both), *source, value.GetNumber());
  else
    info.ReadValue(std::move(both.value), source);
}
