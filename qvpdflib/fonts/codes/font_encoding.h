// Which character stands behind which code, as documents say it: the Encoding of a simple font (a
// base encoding with differences), or the character map of a composite one. A bare name becomes
// such an object too; its value is the name then.
#pragma once

#include <string>

#include "fonts/codes/cmap.h"
#include "pdf/syntax/objects/core_object.h"

// The collection whose glyph numbers (CIDs) a font or map uses: "Adobe", "Japan1", 2.
class CIDSystemInfo : public qvPDFCoreObject {
 public:
  CIDSystemInfo() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;
  // For fonts whose numbers are those of their own glyphs.
  static qvRef<CIDSystemInfo> MakeIdentity();

  std::string Registry;
  std::string Ordering;
  std::int32_t Supplement = 0;
};

class qvPDFFontEncoding : public qvPDFCoreObject {
 public:
  qvPDFFontEncoding() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName BaseEncoding;
  CVariantArray Differences;  // a code, then the names from there on
  qvName CMapName;
  qvPDFLink<CIDSystemInfo> SystemInfo;
  std::int32_t WMode = 0;  // 1 = lines run from top to bottom
  qvVariant UseCMap;       // the name or the stream of the map that this one is made on

  // The map in the object's stream, or the one that its name means; null when there is none.
  qvCMap::Ref GetCMap();

 private:
  qvCMap::Ref ReadCMap(int nesting);
};
