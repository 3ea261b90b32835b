/*
 * Turns the color spaces and colors of PostScript jobs into psColorSpace and psColor, and converts
 * components between gray, RGB, CMYK and HSB. psNewColorSpace finds the family by name and has its
 * reader fill the space; spaces built on another come back to it through ReadBase. psNewColor
 * brings values into range and runs the tint procedure, which gives the alternate color.
 * psDeviceValues follows that color, or the table of an Indexed space, to components such as
 * psToGray, psToRGB and psToCMYK take.
 */
#include "psinterpreter/graphics/colors.h"

#include <algorithm>

#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/graphics/functions.h"
#include "psinterpreter/graphics/lab_palette.h"
#include "psinterpreter/objects/conversions.h"

namespace {

// A row's place plus one is the value of its psColorFamily: DeviceRGB, in row 1, is 2.
struct FamilyEntry {
  std::string_view name;
  int components;  // 0: its parameters say
};
// In the order of psColorFamily.
constexpr FamilyEntry families[] = {{"DeviceGray", 1},  {"DeviceRGB", 3},   {"DeviceCMYK", 4},
                                    {"Pattern", 0},     {"Indexed", 1},     {"Separation", 1},
                                    {"DeviceN", 0},     {"CIEBasedABC", 3}, {"CIEBasedA", 1},
                                    {"CIEBasedDEF", 3}, {"CIEBasedDEFG", 4}};

const psObject& Parameter(const psObject& space, std::size_t index) {
  if (index >= space.AsArray().size()) psThrow(psErrorCode::RangeCheck);
  return space.AsArray()[index];
}

bool HasTints(const psColorSpace& space) {
  return space.family == psColorFamily::Separation || space.family == psColorFamily::DeviceN;
}

psColorSpaceRef ReadBase(psInterpreter& ps, const psObject& object, psTints tints) {
  psColorSpaceRef base = psNewColorSpace(ps, object, tints);
  if (base->family == psColorFamily::Pattern) psThrow(psErrorCode::RangeCheck);
  return base;
}

void ReadLookup(psInterpreter& ps, const psObject& lookup, psColorSpace& space) {
  const auto components = static_cast<std::size_t>(space.base->components);
  // hival is the last index, not a count: 255 over three components takes 256 * 3 = 768 bytes.
  // Shorter strings are filled up with zeros, longer ones cut.
  const std::size_t size = static_cast<std::size_t>(space.hival + 1) * components;
  space.charge.Add(size);
  if (lookup.Is(psType::String)) {
    space.lookup.assign(lookup.AsBytes().data(),
                        lookup.AsBytes().data() + std::min<std::size_t>(size, lookup.Length()));
    space.lookup.resize(size);
    return;
  }
  if (!lookup.Is(psType::Array)) psThrow(psErrorCode::TypeCheck);
  // A procedure leaves the components for one index on the stack, from where they go into the
  // table as bytes. Dropping them keeps the stack level for the next call.
  for (int index = 0; index <= space.hival; ++index) {
    ps.PushInteger(index);
    ps.Call(lookup.Executable());
    psAppendColorBytes(space.lookup, psColorOnStack(ps, *space.base), *space.base);
    ps.Drop(components);
  }
}

void ReadIndexed(psInterpreter& ps, const psObject& object, psColorSpace& space) {
  constexpr int highest_index = 4095;
  const psObject base = Parameter(object, 1);
  space.base = ReadBase(ps, base, psTints::Sampled);
  space.hival = Parameter(object, 2).AsInteger();
  // Checked before ReadLookup, which takes the size of its table from hival.
  if (space.base->family == psColorFamily::Indexed || space.hival < 0 ||
      space.hival > highest_index) {
    psThrow(psErrorCode::RangeCheck);
  }
  ReadLookup(ps, Parameter(object, 3), space);
  if (space.base->family == psColorFamily::CIEBasedABC)
    psResolveLabPalette(ps, Parameter(base, 1).AsDict(), space);
}

void ReadInks(psInterpreter& ps, const psObject& object, psTints tints, psColorSpace& space) {
  constexpr std::size_t most_colorants = 255, longest_name = 255;
  const psObject names = Parameter(object, 1);
  // A single name counts as a list of one. The span then points at names, which has to live as
  // long.
  const std::span<const psObject> list =
      names.Is(psType::Array) ? names.AsArray() : std::span(&names, 1);
  if (list.empty() || list.size() > (space.family == psColorFamily::DeviceN ? most_colorants : 1)) {
    psThrow(psErrorCode::RangeCheck);
  }
  for (const psObject& name : list) {
    space.colorants.emplace_back(name.AsText().substr(0, longest_name));
    space.charge.Add(sizeof(std::string) + space.colorants.back().size());
  }
  space.components = static_cast<int>(list.size());
  space.base = ReadBase(ps, Parameter(object, 2), psTints::Sampled);
  const psObject procedure = Parameter(object, 3);
  if (!procedure.Is(psType::Array)) psThrow(psErrorCode::TypeCheck);
  space.tint = psCalculatorFunction(ps, procedure.Executable(), space.components, *space.base);
  // Sampling is left out unless asked for. The space may then have no function, which
  // psCurrentSpaceForSamples and psColorForRecords look for.
  if (!space.tint && tints == psTints::Sampled) {
    space.tint = psSampledFunction(ps, procedure, space.components, *space.base);
  }
}

// Changes nothing unless exactly `count` numbers are there, so what the caller had before stays as
// the default.
template <std::size_t count>
bool ReadNumbers(const psDict& keys, std::string_view key, std::array<double, count>& numbers) {
  const std::vector<double> given = psNumbers(keys, key);
  if (given.size() == count) std::ranges::copy(given, numbers.begin());
  return given.size() == count;
}

// Its procedures aren't looked at: no other space has a lightness up to 100 beside two components
// with a sign.
void RecognizeLab(const psDict& keys, psColorSpace& space) {
  std::array<double, 6> range;
  if (space.family != psColorFamily::CIEBasedABC || !ReadNumbers(keys, "RangeABC", range)) return;
  const auto has_sign = [&](std::size_t at) { return range[at] < 0 && range[at + 1] > 0; };
  // [0 100 -128 127 -128 127] passes, [0 1 0 1 0 1] doesn't.
  if (range[0] == 0 && range[1] == 100 && has_sign(2) && has_sign(4)) space.lab_range = range;
}

// False without a white point.
bool ReadCalibration(const psDict& keys, psColorSpace& space) {
  // A missing black point or matrix is no failure; the default stays. The white point alone
  // decides.
  ReadNumbers(keys, "BlackPoint", space.BlackPoint);
  if (space.components == 3) ReadNumbers(keys, "MatrixABC", space.MatrixABC);
  RecognizeLab(keys, space);
  return ReadNumbers(keys, "WhitePoint", space.WhitePoint);
}

}  // namespace

std::string_view psColorFamilyName(psColorFamily family) {
  return families[static_cast<std::size_t>(family) - 1].name;
}

bool psIsDeviceSpace(const psColorSpace& space) {
  return space.family <= psColorFamily::DeviceCMYK;
}

psColorSpaceRef psNewColorSpace(psInterpreter& ps, const psObject& object, psTints tints) {
  // Spaces can be nested through their bases; this bounds the depth of the recursion.
  const Limits::Level level(ps.Memory().GetLimits());
  if (!level) psThrow(psErrorCode::LimitCheck);
  const std::string_view name = (object.Is(psType::Array) ? Parameter(object, 0) : object).AsText();
  const auto row = std::ranges::find(families, name, &FamilyEntry::name);
  if (row == std::end(families)) psThrow(psErrorCode::Undefined);
  const auto family = static_cast<psColorFamily>(row - std::begin(families) + 1);
  // The device space with as many components is the result for a device family, and the substitute
  // for a CIE-based one without a white point.
  const psColorSpaceRef& device =
      ps.Graphics().DeviceSpace(static_cast<std::size_t>(row->components));
  if (family == device->family) return device;

  auto space = std::make_shared<psColorSpace>();
  space->family = family;
  space->components = row->components;
  space->charge = psCharge(ps.Memory(), sizeof(psColorSpace));
  if (family == psColorFamily::Pattern) {
    if (object.Is(psType::Array) && object.Length() > 1)
      space->base = ReadBase(ps, Parameter(object, 1), tints);
  } else if (family == psColorFamily::Indexed) {
    ReadIndexed(ps, object, *space);
  } else if (HasTints(*space)) {
    ReadInks(ps, object, tints, *space);
  } else if (!ReadCalibration(Parameter(object, 1).AsDict(), *space)) {
    return device;
  }
  return space;
}

psColorSpaceRef psCurrentSpaceForSamples(psInterpreter& ps) {
  const psColorSpaceRef space = ps.GState().color_space;
  if (space->family == psColorFamily::Pattern) psThrow(psErrorCode::RangeCheck);
  if (!HasTints(*space) || space->tint) return space;
  // The space was read without a function, so it is read again from its array, which the graphics
  // state keeps.
  return psNewColorSpace(ps, psObject(ps.GState().color_space_array), psTints::Sampled);
}

psColorRef psNewColor(psInterpreter& ps, const psColorSpaceRef& space, const psObject& object,
                      std::vector<float> values) {
  auto color = std::make_shared<psColor>(psColor{space, std::move(values), {}, {}});
  if (space->family == psColorFamily::Indexed) {
    // With a hival of 255, 3.7 becomes 3, 300 becomes 255 and -1 becomes 0. psDeviceValues uses it
    // as an index without another check.
    color->values[0] =
        std::clamp(std::trunc(color->values[0]), 0.0f, static_cast<float>(space->hival));
  } else if (psIsDeviceSpace(*space) || HasTints(*space)) {
    std::ranges::transform(color->values, color->values.begin(), psClampedComponent);
  }
  // The procedure runs on the clamped values. It is taken from object, which therefore has to be
  // the array of this space. A base with tints gets an alternate color of its own in turn.
  if (HasTints(*space)) {
    const psColorSpaceRef& base = color->space->base;
    const psObject base_object = Parameter(object, 2);
    color->alternate = psNewColor(ps, base, base_object,
                                  psRunOnValues(ps, Parameter(object, 3), color->values, *base));
  }
  return color;
}

std::vector<float> psInitialColorValues(const psColorSpace& space) {
  // Inks begin at full strength and other components at 0, except the black of DeviceCMYK.
  std::vector<float> values(static_cast<std::size_t>(space.components), HasTints(space) ? 1 : 0);
  if (space.family == psColorFamily::DeviceCMYK) values[3] = 1;
  return values;
}

psColorRef psColorForRecords(psColorRef color) {
  // Without a function in its space, a color with tints is replaced by its alternate.
  return color->alternate && !color->space->tint ? color->alternate : color;
}

std::vector<float> psDeviceValues(const psColor& color) {
  if (color.alternate) return psDeviceValues(*color.alternate);
  const psColorSpace& space = *color.space;
  std::vector<float> values = color.values;
  if (space.family == psColorFamily::Indexed) {
    if (HasTints(*space.base)) return {0};
    const auto entry =
        space.lookup.begin() + static_cast<int>(color.values[0]) * space.base->components;
    values.assign(entry, entry + space.base->components);
    for (float& value : values)
      value /= 255;
  }
  std::ranges::transform(values, values.begin(), psClampedComponent);
  return values;
}

float psToGray(std::span<const float> v) {
  if (v.size() == 1) return v[0];
  // Equal components skip the weights, whose rounding could change a pure gray. Of four components
  // this is the ink: 0.2 three times and 0.5 black give 1 - 0.7 = 0.3.
  const float weighted =
      v[0] == v[1] && v[1] == v[2] ? v[0] : 0.3f * v[0] + 0.59f * v[1] + 0.11f * v[2];
  return v.size() == 3 ? weighted : 1 - std::min(1.0f, weighted + v[3]);
}

std::array<float, 3> psToRGB(std::span<const float> v) {
  if (v.size() == 1) return {v[0], v[0], v[0]};
  if (v.size() == 3) return {v[0], v[1], v[2]};
  const auto light = [&](float ink) { return 1 - std::min(1.0f, ink + v[3]); };
  return {light(v[0]), light(v[1]), light(v[2])};
}

std::array<float, 4> psToCMYK(std::span<const float> v) {
  if (v.size() == 4) return {v[0], v[1], v[2], v[3]};
  const auto [red, green, blue] = psToRGB(v);
  const float brightest = std::max({red, green, blue});
  // What the brightest component lacks becomes black: (0.2, 0.5, 0.8) gives (0.6, 0.3, 0, 0.2),
  // and psToRGB leads back to the same color.
  return {brightest - red, brightest - green, brightest - blue, 1 - brightest};
}

std::array<float, 3> psHSBToRGB(std::array<float, 3> hsb) {
  const auto [hue, saturation, v] = hsb;
  if (saturation < 0.01f) return {v, v, v};
  // Hue goes from 0 to 1 around the circle, in six sectors. 0.25 is 1.5: sector 1, half way, which
  // at full saturation and brightness gives (0.5, 1, 0). Hue 1 is sector 6, which the remainder
  // below turns into 0 again, red.
  const int sector = static_cast<int>(hue * 6);
  const float within = hue * 6 - static_cast<float>(sector);
  const float p = (1 - saturation) * v;
  const float q = (1 - within * saturation) * v;
  const float t = (1 - (1 - within) * saturation) * v;
  const std::array<float, 3> by_sector[] = {{v, t, p}, {q, v, p}, {p, v, t},
                                            {p, q, v}, {t, p, v}, {v, p, q}};
  return by_sector[sector % 6];
}

std::array<float, 3> psRGBToHSB(std::array<float, 3> rgb) {
  const auto [red, green, blue] = rgb;
  const auto [least, most] = std::minmax({red, green, blue});
  const float spread = most - least;
  // Grays have no hue, and the divisions below would be by zero or nearly so.
  if (spread < psTolerance) return {0, 0, most};
  // The least component tells the third of the circle: 0 to 2 for blue, 2 to 4 for red, 4 to 6 for
  // green. (0.5, 1, 0) gives 1 + 0.5 = 1.5, so hue 0.25. Pure red has blue and green equal;
  // testing blue first makes it 0, not 6.
  const float sixths = red == least    ? 3 - (green - blue) / spread
                       : blue == least ? 1 - (red - green) / spread
                                       : 5 - (blue - red) / spread;
  return {sixths / 6, spread / most, most};
}
