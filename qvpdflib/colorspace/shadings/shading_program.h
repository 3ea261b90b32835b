// Shadings as they paint: made once from what a file says, never changed. All work on rows of
// pixels and leave those alone that they don't paint.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "colorspace/spaces/color_converter.h"
#include "platform/geometry.h"

// 0xFFRRGGBB pixels, rows top-down.
struct qvPixelArea {
  int width = 0;
  int height = 0;
  std::span<std::uint32_t> pixels;

  std::uint32_t* Row(int y) const {
    return pixels.data() + static_cast<std::size_t>(y) * static_cast<std::size_t>(width);
  }
};

class qvShadingProgram {
 public:
  virtual ~qvShadingProgram() = default;
  // The matrix leads from pixels (whole numbers are their corners) to the shading's space.
  virtual void Paint(const qvMatrix& to_shading, const qvPixelArea& area) const = 0;
};
using qvShadingRef = std::shared_ptr<const qvShadingProgram>;

// The colours of shadings that are made of one number: a table over its domain.
class qvColorRamp {
 public:
  qvColorRamp(const qvFunctionProgram& function, const qvColorConverter& converter,
              qvInterval domain);

  // From 0 at the beginning of the domain to 1 at its end.
  std::uint32_t At(float place) const {
    return pixels_[static_cast<std::size_t>(qvInterval().Hold(place) * steps + 0.5f)];
  }
  const qvInterval& GetDomain() const { return domain_; }
  std::span<const std::uint32_t> Pixels() const { return pixels_; }

 private:
  static constexpr int steps = 4096;
  qvInterval domain_;
  std::vector<std::uint32_t> pixels_;
};
using qvColorRampRef = std::shared_ptr<const qvColorRamp>;

// A function of two inputs over a rectangle; the matrix leads from there to the shading's space.
qvShadingRef qvMakePlaneShading(std::array<qvInterval, 2> domain, const qvMatrix& matrix,
                                qvFunctionRef function, qvColorConverterRef converter);

struct qvShadingEnds {
  std::array<double, 3> start{};  // x, y, radius
  std::array<double, 3> end{};
  bool extends_start = false;
  bool extends_end = false;
};
qvShadingRef qvMakeAxialShading(const qvShadingEnds& ends, qvColorRampRef ramp);
qvShadingRef qvMakeRadialShading(const qvShadingEnds& ends, qvColorRampRef ramp);

// Triangles and curved patches as their stream holds them.
struct qvMeshData {
  enum class Kind { FreeTriangles = 4, Lattice = 5, CoonsPatches = 6, TensorPatches = 7 };
  Kind kind = Kind::FreeTriangles;
  int coordinate_bits = 0;
  int component_bits = 0;
  int flag_bits = 0;
  int row_vertices = 0;            // of a lattice
  std::vector<qvInterval> decode;  // x, y, and each component
  std::span<const std::uint8_t> data;
};
// With a ramp, each vertex has a place on it instead of a colour. Null for data that can't be a
// mesh, or asks for too much.
qvShadingRef qvMakeMeshShading(const qvMeshData& data, qvColorRampRef ramp,
                               qvColorConverterRef converter);
