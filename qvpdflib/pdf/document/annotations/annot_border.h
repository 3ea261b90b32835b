// How the border of an annotation looks.
#pragma once

#include "pdf/syntax/objects/core_object.h"

class qvPDFAnnotBorder : public qvPDFCoreObject {
 public:
  qvPDFAnnotBorder() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  double W = 1;             // points
  qvName S;                 // S solid, D dashed, B bevelled, I inset, U underline
  qvArray<std::int32_t> D;  // lengths of dashes and gaps
  CVariantArray C;
};
