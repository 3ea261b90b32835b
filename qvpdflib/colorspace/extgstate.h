// Extended graphics states: everything that a content stream sets by name.
#pragma once

#include "pdf/syntax/resource.h"

class qvPDFExtGState : public qvPDFResource {
 public:
  qvPDFExtGState();

  ResourceType GetResourceType() const override { return ResourceType::ExtGState; }
  bool IsSameResource(const qvPDFResource& other) const override;

  // Values that are not in the dictionary are absent: GetKeyState tells.
  float CA = 1;
  float ca = 1;
  int BM = 0;  // number of the blend mode, Normal to Exclusion
  bool AIS = false;
  qvRef<qvPDFCoreObject> SMask;  // null for /None
};
