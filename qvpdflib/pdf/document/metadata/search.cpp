/*
 * Ties dictionary keys to the fields of four types, two for indices in files of their own and two
 * for data inside the document. Each table is a static array, because the caller gets only a view
 * of it, which has to stay valid after the return.
 */
#include "pdf/document/metadata/search.h"

#include "pdf/document/metadata/file_specification.h"

std::span<const DictionaryEntries> qvPDFIndex::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFIndex::Type>(1, "Type", {.since = 11, .help = u"Type"}),
      Key<Name, &qvPDFIndex::Name>(2, "Name", {.since = 11, .help = u"Format"}),
      Key<Object, &qvPDFIndex::Index>(
          3, "Index", {.object_type = "FileSpecification", .since = 11, .help = u"The file"}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvPDFSearch::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFSearch::Type>(1, "Type", {.since = 11, .help = u"Type"}),
      Key<Objects, &qvPDFSearch::Indexes>(
          2, "Indexes", {.object_type = "ExternalIndex", .since = 11, .help = u"Indices"}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvPDFSearchIndex::GetKeyTable() const {
  using enum KeyType;
  // There is no row for Type here, unlike in the two tables above. Private is a plain value, so
  // its form is left open.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Date, &qvPDFSearchIndex::LastModified>(1, "LastModified",
                                                 {.since = 14, .help = u"Last change"}),
      Key<Value, &qvPDFSearchIndex::Private>(2, "Private", {.since = 14, .help = u"Data"}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvPDFPieceInfo::GetKeyTable() const {
  using enum KeyType;
  // The link is typed as SearchIndex, whose keys are in the table above.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Object, &qvPDFPieceInfo::SearchIndex>(
          1, "SearchIndex",
          {.object_type = "SearchIndex", .since = 14, .help = u"Index of the text"}),
  };
  return keys;
}
