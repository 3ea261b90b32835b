// Patterns: a cell that is repeated, or a shading.
#pragma once

#include "colorspace/shading.h"
#include "pdf/syntax/resource.h"

class qvPDFPattern : public qvPDFResource {
 public:
  qvPDFPattern();

  ResourceType GetResourceType() const override { return ResourceType::Pattern; }
  bool IsSameResource(const qvPDFResource& other) const override;
  bool HasResources() const override { return !IsShading(); }

  bool IsShading() const { return PatternType == 2; }
  qvMatrix GetMatrix() const;  // from the pattern's space to that of the page's beginning
  qvRectF GetBBox() const;

  int PatternType = 1;
  int PaintType = 1;  // 1 coloured, 2 takes the colour of the fill
  int TilingType = 1;
  float XStep = 0;
  float YStep = 0;
  qvArray<float> BBox;
  qvArray<float> Matrix;
  qvRef<qvPDFShading> Shading;
};
