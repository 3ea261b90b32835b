/*
 * Reads a shading dictionary into a psShading, checks it, and packs meshes that come as plain
 * numbers. psReadShading leaves the mesh until last, because ReadMesh needs ColorSpace, Function
 * and Decode to tell how many values a colour has and whether there are ranges for them. For an
 * array, PackMesh runs WalkMesh twice, once to find the range of each channel and once to write
 * scaled bytes. Data from another source keeps the bit layout that its dictionary names.
 */
#include "psinterpreter/graphics/shadings.h"

#include <algorithm>

#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/graphics/colors.h"
#include "psinterpreter/graphics/functions.h"
#include "psinterpreter/objects/conversions.h"

namespace {

constexpr int free_mesh = 4, lattice_mesh = 5, coons_mesh = 6, tensor_mesh = 7;

// Calls `flag(value)`, and `number(channel, value)` with 0 for x, 1 for y, and from 2 on for the
// components of a colour.
template <class Flag, class Number>
void WalkMesh(int type, std::size_t components, std::span<const double> numbers, Flag flag,
              Number number) {
  for (std::size_t at = 0; at < numbers.size();) {
    std::size_t points = 1, colors = 1;
    if (type != lattice_mesh) {
      const double edge = numbers[at++];
      if (edge < 0 || edge > 3) psThrow(psErrorCode::RangeCheck);
      flag(static_cast<std::uint8_t>(edge));
      if (type != free_mesh) {
        // A patch with flag 0 brings all its points and 4 colours; with another flag it leaves out
        // the 4 points and 2 colours of the edge it shares. For type 6 with 3 components that is
        // 24 + 12 = 36 numbers after the flag, or 16 + 6 = 22.
        points = (type == coons_mesh ? 12 : 16) - (edge < 1 ? 0 : 4);
        colors = edge < 1 ? 4 : 2;
      }
    }
    // `at` is at most the size here, so the subtraction can't wrap. A record that is cut short is
    // an error.
    if (numbers.size() - at < 2 * points + colors * components) psThrow(psErrorCode::RangeCheck);
    for (std::size_t i = 0; i < 2 * points; ++i)
      number(i % 2, numbers[at++]);
    for (std::size_t i = 0; i < colors * components; ++i)
      number(2 + i % components, numbers[at++]);
  }
}

// With a Function, a mesh colour is the one value that goes into it, whatever the colour space.
std::size_t ValuesOfMeshColor(const psShading& shading) {
  return static_cast<std::size_t>(shading.Function.empty() ? shading.ColorSpace->components : 1);
}

void PackMesh(std::span<const double> numbers, psShading& shading) {
  const std::size_t components = ValuesOfMeshColor(shading);
  shading.BitsPerFlag = shading.ShadingType == lattice_mesh ? 0 : 8;
  shading.BitsPerCoordinate = 24;
  shading.BitsPerComponent = 16;

  constexpr double infinity = std::numeric_limits<double>::infinity();
  // The ends start out reversed, so that the first value of a channel sets both.
  std::vector<double> least(2 + components, infinity), most(2 + components, -infinity);
  WalkMesh(
      shading.ShadingType, components, numbers, [](std::uint8_t) {},
      [&](std::size_t channel, double value) {
        least[channel] = std::min(least[channel], value);
        most[channel] = std::max(most[channel], value);
      });
  shading.Decode.clear();
  for (std::size_t channel = 0; channel < least.size(); ++channel) {
    // Without numbers the infinities would still stand; this leads to the range 0 to 1.
    if (numbers.empty()) least[channel] = 0;
    // A channel with a single value would make the share below 0 / 0. If all are 5 the range
    // becomes 5 to 10, if all are 0 it becomes 0 to 1.
    if (most[channel] <= least[channel])
      most[channel] = least[channel] + std::max(1.0, std::fabs(least[channel]));
    shading.Decode.insert(shading.Decode.end(), {least[channel], most[channel]});
  }

  // A number takes 3 bytes at most: a coordinate 3, a colour value 2, a flag 1.
  shading.charge.Add(3 * numbers.size());
  shading.data.reserve(3 * numbers.size());
  WalkMesh(
      shading.ShadingType, components, numbers,
      [&](std::uint8_t flag) { shading.data.push_back(flag); },
      [&](std::size_t channel, double value) {
        const int bits = channel < 2 ? shading.BitsPerCoordinate : shading.BitsPerComponent;
        const double share = (value - least[channel]) / (most[channel] - least[channel]);
        // The greatest value has the share 1, which would need one bit more, so it is cut to the
        // last code. With 16 bits, 0.5 becomes 32768, written as 128 and 0, the high byte first.
        const int packed = std::min(static_cast<int>(std::ldexp(share, bits)), (1 << bits) - 1);
        for (int shift = bits - 8; shift >= 0; shift -= 8)
          shading.data.push_back(static_cast<std::uint8_t>(packed >> shift));
      });
}

int ReadBitCount(const psDict& keys, std::string_view key, std::initializer_list<int> allowed) {
  const int bits = keys.Get(key).AsInteger();
  if (std::ranges::count(allowed, bits) == 0) psThrow(psErrorCode::RangeCheck);
  return bits;
}

// What no reader could take apart is refused here, where the job hears of it.
void ReadMesh(const psDict& keys, psShading& shading) {
  if (shading.ShadingType == lattice_mesh) {
    shading.VerticesPerRow = keys.Get("VerticesPerRow").AsInteger();
    if (shading.VerticesPerRow < 2) psThrow(psErrorCode::RangeCheck);
  }
  const psObject source = keys.Get("DataSource");
  // For an array the bit counts are set by PackMesh, which also replaces the Decode of the
  // dictionary.
  if (source.Is(psType::Array)) return PackMesh(psNumbers(source), shading);
  shading.BitsPerCoordinate = ReadBitCount(keys, "BitsPerCoordinate", {1, 2, 4, 8, 12, 16, 24, 32});
  shading.BitsPerComponent = ReadBitCount(keys, "BitsPerComponent", {1, 2, 4, 8, 12, 16});
  if (shading.ShadingType != lattice_mesh)
    shading.BitsPerFlag = ReadBitCount(keys, "BitsPerFlag", {2, 4, 8});
  // One pair each for x, y and every colour value: 10 numbers for 3 components, 6 with a Function.
  if (shading.Decode.size() < 2 * (2 + ValuesOfMeshColor(shading)))
    psThrow(psErrorCode::RangeCheck);
  shading.data = psReadDataSource(source, shading.charge);
}

constexpr std::pair<std::string_view, std::vector<double> psShading::*> shading_lists[] = {
    {"Background", &psShading::Background}, {"BBox", &psShading::BBox},
    {"Matrix", &psShading::Matrix},         {"Coords", &psShading::Coords},
    {"Domain", &psShading::Domain},         {"Decode", &psShading::Decode}};

}  // namespace

std::shared_ptr<psShading> psReadShading(psInterpreter& ps, const psDict& keys) {
  auto shading = std::make_shared<psShading>();
  shading->charge = psCharge(ps.Memory(), sizeof(psShading));
  const int type = shading->ShadingType = keys.Get("ShadingType").AsInteger();
  if (type < 1 || type > tensor_mesh) psThrow(psErrorCode::RangeCheck);
  shading->ColorSpace = psNewColorSpace(ps, keys.Get("ColorSpace"), psTints::Sampled);
  if (shading->ColorSpace->family == psColorFamily::Pattern) psThrow(psErrorCode::RangeCheck);
  shading->AntiAlias = keys.GetBoolean("AntiAlias", false);
  for (const auto& [key, member] : shading_lists) {
    *shading.*member = psNumbers(keys, key);
    shading->charge.Add((*shading.*member).size() * sizeof(double));
  }
  if ((type == 2 && shading->Coords.size() != 4) || (type == 3 && shading->Coords.size() != 6)) {
    psThrow(psErrorCode::RangeCheck);
  }
  if (const auto extend = keys.Find("Extend", psType::Array); extend && extend->Length() == 2) {
    shading->extends_start = extend->AsArray()[0].AsBoolean();
    shading->extends_end = extend->AsArray()[1].AsBoolean();
  }

  if (type < free_mesh || keys.Find("Function")) {
    const psObject functions = keys.Get("Function");
    const auto list = functions.Is(psType::Array) ? functions.AsArray() : std::span(&functions, 1);
    // Either one function gives all the components, or there is one for each.
    if (list.size() != 1 && std::ssize(list) != shading->ColorSpace->components)
      psThrow(psErrorCode::RangeCheck);
    for (const psObject& function : list)
      shading->Function.push_back(psReadFunction(ps, function));
  }
  if (type >= free_mesh) ReadMesh(keys, *shading);
  return shading;
}
