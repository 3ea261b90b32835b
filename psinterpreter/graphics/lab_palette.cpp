/*
 * Rewrites the palette of an Indexed space as bytes of a Lab one, if its base passes
 * HasLightnessOnly. Each entry of three bytes goes through DecodeABC, MatrixABC, DecodeLMN and
 * MatrixLMN, in that order, and ToLab takes the result. The space changes only after the last
 * entry, so an error in a procedure leaves it as it was.
 */
#include "psinterpreter/graphics/lab_palette.h"

#include <algorithm>
#include <cmath>

#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/graphics/functions.h"
#include "psinterpreter/objects/conversions.h"

namespace {

using Triple = std::array<double, 3>;

Triple Decode(psInterpreter& ps, const psDict& keys, std::string_view name, Triple values) {
  const psObject* const procedures = keys.Find(name);
  if (!procedures) return values;
  if (procedures->Length() != 3) psThrow(psErrorCode::RangeCheck);
  for (std::size_t i = 0; i < 3; ++i) {
    const psObject procedure = procedures->AsArray()[i];
    ps.PushReal(values[i]);
    ps.Call(procedure.Executable());
    values[i] = ps.PopNumber();
  }
  return values;
}

// The numbers lie in columns: the first three are what v[0] adds to each result. Any count but
// nine leaves the values as they are.
Triple Multiply(const psDict& keys, std::string_view name, const Triple& v) {
  const std::vector<double> m = psNumbers(keys, name);
  if (m.size() != 9) return v;
  return {m[0] * v[0] + m[3] * v[1] + m[6] * v[2], m[1] * v[0] + m[4] * v[1] + m[7] * v[2],
          m[2] * v[0] + m[5] * v[1] + m[8] * v[2]};
}

// L*, a* and b*, from X, Y and Z.
std::array<float, 3> ToLab(const Triple& color, const Triple& white) {
  Triple roots;
  for (std::size_t i = 0; i < 3; ++i) {
    // Up to this share a straight line replaces the cube root: a share of 0 gives 4/29, so L* is
    // 0, and the white point gives 1, so L* is 100.
    constexpr double dark = 216.0 / 24389;
    const double share = color[i] / white[i];
    roots[i] = share > dark ? std::cbrt(share) : share * 841 / 108 + 4.0 / 29;
  }
  return {static_cast<float>(116 * roots[1] - 16), static_cast<float>(500 * (roots[0] - roots[1])),
          static_cast<float>(200 * (roots[1] - roots[2]))};
}

// Only the first component carries light, and its procedures say how the others are meant.
bool HasLightnessOnly(const psDict& keys, const psColorSpace& space) {
  // Zeros in m[4] and m[7] leave the second result of MatrixABC to the first component alone.
  // ToLab divides by the white point, hence the check that it is positive.
  const std::array<double, 9>& m = space.MatrixABC;
  const std::vector<double> range = psNumbers(keys, "RangeABC");
  return space.family == psColorFamily::CIEBasedABC && !space.lab_range && m[1] > 0 && m[4] == 0 &&
         m[7] == 0 && std::ranges::min(space.WhitePoint) > 0 &&
         (range.empty() || range == std::vector<double>{0, 1, 0, 1, 0, 1});
}

}  // namespace

void psResolveLabPalette(psInterpreter& ps, const psDict& keys, psColorSpace& indexed) {
  if (!HasLightnessOnly(keys, *indexed.base)) return;
  auto lab = std::make_shared<psColorSpace>(*indexed.base);
  lab->lab_range = {0, 100, -128, 127, -128, 127};
  Bytes colors;
  for (std::size_t at = 0; at < indexed.lookup.size(); at += 3) {
    Triple values;
    for (std::size_t i = 0; i < 3; ++i)
      values[i] = indexed.lookup[at + i] / 255.0;
    values = Multiply(keys, "MatrixABC", Decode(ps, keys, "DecodeABC", values));
    values = Multiply(keys, "MatrixLMN", Decode(ps, keys, "DecodeLMN", values));
    std::array<float, 3> color = ToLab(values, lab->WhitePoint);
    for (std::size_t i = 0; i < 3; ++i) {
      const auto [least, greatest] = lab->RangeOf(i);
      color[i] = std::clamp(color[i], static_cast<float>(least), static_cast<float>(greatest));
    }
    psAppendColorBytes(colors, color, *lab);
  }
  indexed.lookup = std::move(colors);
  indexed.base = std::move(lab);
}
