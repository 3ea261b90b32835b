// What a stream says about one of its filters: how wide a fax line is, how pixels were
// predicted.
#pragma once

#include "core/filters/filters.h"
#include "pdf/syntax/objects/core_object.h"

class qvPDFDecodeParams : public qvPDFCoreObject {
 public:
  qvPDFDecodeParams() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  std::int32_t K = 0;
  bool EndOfLine = false;
  bool EncodedByteAlign = false;
  std::int32_t Columns = 0;  // 0 = what the filter takes for granted
  std::int32_t Rows = 0;
  bool EndOfBlock = true;
  bool BlackIs1 = false;
  std::int32_t DamagedRowsBeforeError = 0;
  std::int32_t Colors = 0;
  std::int32_t Predictor = 0;
  std::int32_t BitsPerComponent = 0;
  std::int32_t EarlyChange = 1;
  std::int32_t ColorTransform = -1;  // -1 = the picture knows
  qvPDFLink<qvPDFCoreObject> JBIG2Globals;

  // All that decoders ask for, with the defaults of the filter.
  FilterParameters GetParameters(FilterId filter) const;
};
