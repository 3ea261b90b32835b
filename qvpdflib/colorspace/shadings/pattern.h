// Patterns: a cell that is repeated, or a shading.
#pragma once

#include "colorspace/shadings/shading.h"
#include "pdf/syntax/objects/resource.h"

class qvPDFPattern : public qvPDFResource {
 public:
  qvPDFPattern() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;
  ResourceType GetResourceType() const override { return ResourceType::Pattern; }
  bool IsSameResource(const qvPDFResource& other) const override;
  bool HasResources() const override { return !IsShading(); }
  bool saveOnlyToMainStream() const override { return !IsShading(); }

  bool IsShading() const { return PatternType == 2; }
  bool TakesFillColor() const { return !IsShading() && PaintType == 2; }
  // From the pattern's space to that in which the page, or the form, begins.
  qvMatrix GetMatrix() const;
  qvRectF GetBBox() const;

  // ---- Shadings ----
  // False when there is none that can be painted.
  bool PrepareShading() const;
  // At a point of the page (or form); as with a shading.
  std::uint32_t GetShadingColorAt(qvPointF point) const;
  // The shading with its background; the matrix leads from pixels to the page (or form).
  bool Paint(const qvMatrix& pixel_to_page, int width, int height,
             std::span<std::uint32_t> pixels) const;

  std::int32_t PatternType = 1;
  std::int32_t PaintType = 0;  // 1 coloured, 2 takes the colour of the fill
  std::int32_t TilingType = 0;
  qvArray<double> BBox;
  double XStep = 0;
  double YStep = 0;
  qvArray<double> Matrix;
  qvPDFLink<qvPDFShading> Shading;
  qvPDFLink<qvPDFResource> ExtGState;  // holds while a shading is painted
};

// Those of a content whose own space comes to lie like that in the page's.
void qvTransformPatterns(qvResourceMap& resources, const qvMatrix& matrix);
