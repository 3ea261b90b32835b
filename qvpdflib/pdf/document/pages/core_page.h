// A page as hosts walk it: its resources by category, its annotations and its measuring tools as
// lists of objects. The page makes it when it is asked for; nothing here is written to files.
#pragma once

#include "pdf/document/pages/resource_lists.h"

class qvPDFPage;

class qvPDFCorePage : public qvPDFResourceLists {
 public:
  qvPDFCorePage() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  // Fills the lists anew.
  void RebuildResourceLists(qvPDFPage& page);

  qvPDFObjArray<qvPDFCoreObject> Annotations;
  qvPDFObjArray<qvPDFCoreObject> VP;       // viewports
  qvPDFObjArray<qvPDFCoreObject> LGIDict;  // places on the earth
};
