// The lists of resources, by category, that hosts see of a page and of a document.
#pragma once

#include "pdf/syntax/objects/resource.h"

class qvPDFResourceLists : public qvPDFCoreObject {
 public:
  // Forms are part of the content, not pictures, and are in no list.
  void AddResource(qvRef<qvPDFResource> resource);

  qvPDFObjArray<qvPDFCoreObject> Fonts;
  qvPDFObjArray<qvPDFCoreObject> Patterns;
  qvPDFObjArray<qvPDFCoreObject> Images;
  qvPDFObjArray<qvPDFCoreObject> ColorSpaces;
  qvPDFObjArray<qvPDFCoreObject> GraphicStates;
  qvPDFObjArray<qvPDFCoreObject> Shadings;
  qvPDFObjArray<qvPDFCoreObject> Properties;
};
