// Shadings of all seven types: a colour for each place. What paints is made once, when it is
// first asked for (shading_program.h).
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "colorspace/functions/function.h"
#include "colorspace/shadings/shading_program.h"
#include "colorspace/spaces/color_space.h"
#include "pdf/syntax/objects/resource.h"
#include "pdf/syntax/reading/made_once.h"
#include "platform/geometry.h"

// All that makes up a shading; what its type doesn't use stays empty.
struct qvPDFShadingDescription {
  std::int32_t ShadingType = 2;
  bool AntiAlias = false;
  std::int32_t BitsPerCoordinate = 0;
  std::int32_t BitsPerComponent = 0;
  std::int32_t BitsPerFlag = 0;
  std::int32_t VerticesPerRow = 0;
  qvArray<double> BBox = {}, Matrix = {}, Background = {}, Coords = {}, Decode = {}, Domain = {};
  bool extends_start = false;
  bool extends_end = false;
  qvRef<qvPDFColorSpace> ColorSpace = {};
  qvRef<qvPDFFunction> Function = {};
  Bytes data = {};  // of a mesh
};

class qvPDFShading : public qvPDFResource {
 public:
  static constexpr std::uint32_t no_color = qvPDFColorSpace::no_color;

  qvPDFShading() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;
  void Clear() override;
  ResourceType GetResourceType() const override { return ResourceType::Shading; }
  bool IsSameResource(const qvPDFResource& other) const override;

  void SetFromDescription(qvPDFShadingDescription description);

  // Null when the shading can't be painted. Who changes members after the first call says so
  // with Reset.
  const qvShadingRef& Prepare() const;
  void Reset() { has_program_.Reset(); }

  qvRef<qvPDFColorSpace> GetColorSpace() const;
  // 0x00BBGGRR at a point of the shading's space; no_color where it paints nothing.
  std::uint32_t GetColorAt(qvPointF point) const;
  // One colour in place of all; gray without a function.
  std::uint32_t GetAverageColor() const;
  bool ExtendsStart() const { return Extend.GetCount() > 0 && Extend[0].ToBoolean(); }
  bool ExtendsEnd() const { return Extend.GetCount() > 1 && Extend[1].ToBoolean(); }

  // 0xAARRGGBB pixels, rows top-down, 0 where nothing is painted. The matrix leads from pixels to
  // the shading's space. The background belongs to patterns; what paints a shading by itself goes
  // without.
  void Paint(const qvMatrix& pixel_to_shading, int width, int height,
             std::span<std::uint32_t> pixels, bool with_background = false) const;

  std::int32_t ShadingType = 0;
  qvVariant ColorSpace;
  qvArray<double> Background;
  qvArray<double> BBox;
  bool AntiAlias = false;
  qvPDFObjArray<qvPDFFunction> Function;  // one, or one for each component
  qvArray<double> Domain;
  qvArray<double> Matrix;
  qvArray<double> Coords;
  CVariantArray Extend;
  std::int32_t BitsPerCoordinate = 0;
  std::int32_t BitsPerComponent = 0;
  std::int32_t BitsPerFlag = 0;
  std::int32_t VerticesPerRow = 0;
  qvArray<double> Decode;

 private:
  std::uint32_t GetBackgroundPixel() const;  // 0 when there is none
  qvShadingRef MakeProgram() const;
  qvShadingRef MakeGradient() const;
  qvShadingRef MakeMesh(const qvColorConverterRef& converter) const;
  qvFunctionRef MakeFunction() const;
  void MakeRamp(const qvColorConverter& converter) const;

  mutable qvMadeOnce has_program_;
  mutable qvShadingRef program_;
  mutable qvColorRampRef ramp_;  // of all types with a function of one input
};
