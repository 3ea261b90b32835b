// Shadings of all seven types: a colour for each place, or for meshes, patches that are drawn.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "colorspace/colorspace.h"
#include "pdf/syntax/resource.h"
#include "platform/geometry.h"

class qvPDFShading : public qvPDFResource {
 public:
  qvPDFShading();
  ~qvPDFShading() override;

  ResourceType GetResourceType() const override { return ResourceType::Shading; }
  bool IsSameResource(const qvPDFResource& other) const override;

  int GetShadingType() const;
  qvPDFColorSpace* GetColorSpace() const;
  // 0x00BBGGRR at a point of the shading's space; 0xFFFFFFFF where it paints nothing.
  std::uint32_t GetColorAt(qvPointF point) const;
  std::uint32_t GetAverageColor() const;
  // Paints into 0xAARRGGBB pixels (premultiplied, rows top-down); the matrix leads from pixels to
  // the shading's space. All types, the quick way.
  void Paint(const qvMatrix& pixel_to_shading, int width, int height, std::uint32_t* pixels) const;

 private:
  struct State;
  std::unique_ptr<State> state_;
};
