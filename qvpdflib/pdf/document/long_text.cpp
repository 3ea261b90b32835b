/*
 * Reads text from a string or a stream, loading a reference first. What is neither, or can't be
 * loaded, gives empty text.
 */
#include "pdf/document/long_text.h"

#include "pdf/syntax/reading/source.h"

qvString qvReadLongText(const qvVariant& value, qvPDFSource* source) {
  qvRef<qvPDFCoreObject> object(dynamic_cast<qvPDFCoreObject*>(value.GetObject()));
  if (value.IsReference() && source)
    object = source->Load<qvPDFCoreObject>(value.GetNumber(), "PDFCoreObject");
  if (!object) return value.IsString() ? value.PDFText() : qvString();
  // No source goes along, so a reference in the content isn't followed.
  if (!object->IsStream()) return qvReadLongText(object->GetContent(), nullptr);
  const Bytes bytes = object->GetBody().GetData().value_or(Bytes());
  return qvString::FromPDFText({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}
