/*
 * Ties the keys of a border style to the members that hold them.
 */
#include "pdf/document/annotations/annot_border.h"

std::span<const DictionaryEntries> qvPDFAnnotBorder::GetKeyTable() const {
  using enum KeyType;
  // The standards of W and S are what PDF assumes for missing keys: a solid line, 1 point wide.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFAnnotBorder::Type>(1, "Type", {.since = 13, .help = u"Type"}),
      Key<Real, &qvPDFAnnotBorder::W>(2, "W", {.standard = 1, .since = 13, .help = u"Width"}),
      Key<Name, &qvPDFAnnotBorder::S>(3, "S", {.standard = "S", .since = 13, .help = u"Style"}),
      Key<Integers, &qvPDFAnnotBorder::D>(4, "D", {.since = 13, .help = u"Dashes and gaps"}),
      Key<Values, &qvPDFAnnotBorder::C>(5, "C", {.since = 13, .help = u"Colour"}),
  };
  return keys;
}
