// Properties that authors give to elements of a tagged document: "Part number", "Material".
#pragma once

#include "pdf/syntax/objects/core_object.h"

class qvPDFUserProperty : public qvPDFCoreObject {
 public:
  qvPDFUserProperty() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvString N;
  qvVariant V;
  qvString F;      // the value as it is shown
  bool H = false;  // hidden
};

class qvPDFUserProperties : public qvPDFCoreObject {
 public:
  qvPDFUserProperties() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName O;  // who understands it: "UserProperties"
  qvPDFObjArray<qvPDFUserProperty> P;

  void Add(const qvString& name, const qvString& value);
};

class qvPDFCatalog;

// Says in the catalog's MarkInfo whether any element has some.
void qvMarkUserProperties(qvPDFCatalog& catalog, bool has_them);
