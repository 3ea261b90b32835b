/*
 * Resolves the reference at one place of a page's Annots into the caller's room, so that its keys
 * can be read without making an object.
 */
#include "pdf/document/annotations/unread_annots.h"

#include "pdf/document/pages/page.h"
#include "pdf/syntax/reading/source.h"

const qvDictionary* qvFindUnreadAnnot(qvPDFPage& page, std::size_t index, qvVariant& room) {
  qvPDFSource* const source = page.GetSource();
  if (!source || index >= page.GetAnnotCount()) return nullptr;
  const qvVariant& entry = (*page.Get("Annots").GetArray())[index];
  if (!entry.IsReference() || source->GetObject(entry.GetNumber())) return nullptr;
  return source->Resolve(entry, room).GetDictionary();
}
