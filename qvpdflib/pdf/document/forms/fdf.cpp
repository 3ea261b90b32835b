/*
 * Describes form data in terms of the form's own field class: the key table says how an FDF
 * dictionary is read into qvFDFDocument, and a field's content is taken by its base class.
 */
#include "pdf/document/forms/fdf.h"

#include "pdf/document/metadata/file_specification.h"

bool qvFDFField::SetContent(qvPDFContent content) {
  if (!qvPDFAcroFormField::SetContent(std::move(content))) return false;
  // Comes after the base has accepted the content, so that kids are loaded under the same type
  // name as the entries of Fields.
  Kids.SetOrigin(GetSource(), "Field");
  return true;
}

std::span<const DictionaryEntries> qvFDFDocument::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Object, &qvFDFDocument::F>(
          1, "F", {.object_type = "FileSpecification", .since = 12, .help = u"The form"}),
      Key<Values, &qvFDFDocument::ID>(2, "ID", {.since = 12, .help = u"Its identifier"}),
      Key<Objects, &qvFDFDocument::Fields>(
          3, "Fields", {.object_type = "Field", .since = 12, .help = u"Fields"}),
      Key<String, &qvFDFDocument::Status>(4, "Status", {.since = 12, .help = u"A message"}),
  };
  return keys;
}
