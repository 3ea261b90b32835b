// Output intents: for which device the colours of a document were made.
#pragma once

#include "core/filters/coder.h"
#include "pdf/syntax/objects/core_object.h"

// The colour profile of the device, a stream in the format of the ICC.
class qvPDFDestOutputProfile : public qvPDFCoreObject {
 public:
  qvPDFDestOutputProfile() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  std::int32_t N = 0;  // colour components
};

class qvPDFOutputIntent : public qvPDFCoreObject {
 public:
  qvPDFOutputIntent() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName S;  // GTS_PDFA1, GTS_PDFX
  qvString OutputCondition;
  qvString OutputConditionIdentifier;
  qvString RegistryName;  // where the identifier is explained
  qvString Info;
  qvPDFLink<qvPDFDestOutputProfile> DestOutputProfile;
};

// That of ordinary screens: sRGB. Null when there is no memory for it.
qvRef<qvPDFOutputIntent> qvCreateDefaultOutputIntent();
