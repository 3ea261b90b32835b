// What records paint with: colour spaces, colours, functions, shadings, pens and clips. All are
// immutable, hold no object of the language and may outlive the interpreter. What is used again
// comes under the same address, so a client that keeps the pointer makes each resource once.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/filters/coder.h"
#include "platform/geometry.h"
#include "psinterpreter/objects/memory.h"

struct psFunction;
using psFunctionRef = std::shared_ptr<const psFunction>;

// As a PDF function; what its type doesn't use stays empty.
struct psFunction {
  int FunctionType = 2;
  int BitsPerSample = 0;
  int Order = 1;
  double N = 1;
  std::vector<double> Domain, Range, Encode, Decode, C0, C1, Bounds;
  std::vector<int> Size;
  std::vector<psFunctionRef> Functions;
  Bytes data;  // samples, or the text of a calculator function
  psCharge charge;
};

enum class psColorFamily : std::uint8_t {
  DeviceGray = 1,
  DeviceRGB,
  DeviceCMYK,
  Pattern,
  Indexed,
  Separation,
  DeviceN,
  CIEBasedABC,
  CIEBasedA,
  CIEBasedDEF,
  CIEBasedDEFG,
};

struct psColorSpace;
using psColorSpaceRef = std::shared_ptr<const psColorSpace>;

struct psColorSpace {
  // The least and the greatest value of a component.
  std::pair<double, double> RangeOf(std::size_t component) const {
    if (!lab_range) return {0, 1};
    return {(*lab_range)[2 * component], (*lab_range)[2 * component + 1]};
  }

  psColorFamily family = psColorFamily::DeviceGray;
  int components = 1;
  // The base of Indexed, the alternate of Separation and DeviceN, what lies under Pattern (if any).
  psColorSpaceRef base;
  // Indexed
  int hival = 0;
  Bytes lookup;  // exactly (hival + 1) * base->components bytes
  // Separation and DeviceN
  std::vector<std::string> colorants;
  psFunctionRef tint;  // never null in a record: a calculator function, or a sampled one
  // CIE-based
  std::array<double, 3> WhitePoint = {1, 1, 1};
  std::array<double, 3> BlackPoint = {0, 0, 0};
  std::array<double, 9> MatrixABC = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  std::optional<std::array<double, 6>> lab_range;  // of one whose components are L*, a* and b*
  psCharge charge;
};

// As a PDF shading; what its type doesn't use stays empty.
struct psShading {
  int ShadingType = 2;
  psColorSpaceRef ColorSpace;
  bool AntiAlias = false;
  std::vector<double> Background, BBox, Matrix, Coords, Domain, Decode;
  bool extends_start = false;
  bool extends_end = false;
  std::vector<psFunctionRef> Function;  // none, one, or one for each component
  int BitsPerCoordinate = 0;
  int BitsPerComponent = 0;
  int BitsPerFlag = 0;
  int VerticesPerRow = 0;
  Bytes data;  // of a mesh
  psCharge charge;
};
using psShadingRef = std::shared_ptr<const psShading>;

struct psPattern;  // records.h
using psPatternRef = std::shared_ptr<const psPattern>;

struct psColor;
using psColorRef = std::shared_ptr<const psColor>;

struct psColor {
  // With a pattern: the space and values of an uncoloured one, else black.
  psColorSpaceRef space;
  std::vector<float> values;
  psPatternRef pattern;
  // For Separation and DeviceN: the same colour in the alternate space.
  psColorRef alternate;
};

struct psDash {
  std::vector<float> lengths;
  float phase = 0;
};

// In user space: it goes with a CTM.
struct psPen {
  float width = 1;  // may be negative, which counts as positive
  float miter_limit = 10;
  std::uint8_t cap = 0;                // 0 butt, 1 round, 2 square; a program may set others
  std::uint8_t join = 0;               // 0 miter, 1 round, 2 bevel; likewise
  std::shared_ptr<const psDash> dash;  // null, or without lengths: solid
};

struct psClip;
using psClipRef = std::shared_ptr<const psClip>;  // null: nothing is clipped

// What lies inside this path and inside all outer ones. An empty path lets nothing through.
struct psClip {
  ~psClip();

  qvPathRef path;  // in points
  FillRule rule = FillRule::Winding;
  psClipRef outer;
  int depth = 1;  // of the chain
  psCharge charge;
};
