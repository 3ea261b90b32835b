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

// Does it tell of the colours of a screen or printer, in a form that the part of PDF/A allows?
bool qvIsProfileOfDevice(qvPDFDestOutputProfile& profile, int part);

// Is that a profile, and for so many components of colour?
bool qvDescribesColors(ByteView profile, int components);

// ---- Profiles, as files have them; empty when there is no memory ----
Bytes qvMakeGrayProfile();
// sRGB.
Bytes qvMakeScreenProfile();
// Of cyan, magenta, yellow and black without a profile: the colours in which the engine shows them.
Bytes qvMakeInkProfile();
