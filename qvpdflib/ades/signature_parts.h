// The dictionaries inside of a signature: which programs made it, and what it permits afterwards.
#pragma once

#include "pdf/syntax/objects/core_object.h"

class qvSigBuildData : public qvPDFCoreObject {
 public:
  // Called here because a base constructor could not yet reach the GetKeyTable of this class; the
  // other classes below do the same.
  qvSigBuildData() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName Name;
  std::string Date;
  std::int32_t R = 0;
  std::int32_t V = 0;
  bool PreRelease = false;
  qvArray<qvName> OS;
  bool NonEFontNoWarn = false;
  bool TrustedMode = false;
};

class qvSigBuildProp : public qvPDFCoreObject {
 public:
  qvSigBuildProp() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  // Each link may lead to its own object, though all three have the same class.
  qvPDFLink<qvSigBuildData> Filter;
  qvPDFLink<qvSigBuildData> App;
  qvPDFLink<qvSigBuildData> PubSec;
};

class qvSigTransformParams : public qvPDFCoreObject {
 public:
  qvSigTransformParams() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  double V = 1;  // where a file has a name, that stays among the unlisted keys
  // Agrees with the standard value in the key table, as V does.
  std::int32_t P = 1;
  CVariantArray Document;
  CVariantArray Form;
  CVariantArray Signature;
  CVariantArray Annots;
  std::string Msg;
  qvName Action;
  CVariantArray Fields;
};

class qvSigRef : public qvPDFCoreObject {
 public:
  qvSigRef() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName TransformMethod;
  qvPDFLink<qvSigTransformParams> TransformParams;
  qvVariant Data;
  qvName DigestMethod;
  // Raw bytes, which may include zeros: go by size() and not by a terminating zero.
  std::string DigestValue;
  qvArray<std::int32_t> DigestLocation;
};
