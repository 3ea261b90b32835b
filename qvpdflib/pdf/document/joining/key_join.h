// The key table of a class whose base has one already.
#pragma once

#include <initializer_list>
#include <span>
#include <vector>

#include "pdf/syntax/objects/key_table.h"

// The base's rows, then those of the class itself. Made once:
//   static const auto keys = qvJoinKeys(qvPDFAnnot::GetKeyTable(), {...});
inline std::vector<DictionaryEntries> qvJoinKeys(std::span<const DictionaryEntries> base,
                                                 std::initializer_list<DictionaryEntries> own) {
  std::vector<DictionaryEntries> keys(base.begin(), base.end());
  keys.insert(keys.end(), own);
  return keys;
}
