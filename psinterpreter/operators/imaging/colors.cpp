// The current colour: device colours, colour spaces and patterns.
#include "psinterpreter/graphics/colors.h"
#include "psinterpreter/graphics/patterns.h"
#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/operators/tables.h"

namespace {

std::vector<float> PopValues(psInterpreter& ps, int count) {
  std::vector<float> values;
  values.reserve(static_cast<std::size_t>(count));
  // All operands are converted before any is dropped, so a typecheck from AsNumber leaves them on
  // the stack.
  for (const psObject& operand : ps.Operands(static_cast<std::size_t>(count)))
    values.push_back(static_cast<float>(operand.AsNumber()));
  ps.Drop(values.size());
  return values;
}

void PushValues(psInterpreter& ps, std::span<const float> values) {
  for (const float value : values)
    ps.PushReal(value);
}

template <std::size_t count>
std::array<float, count> PopDeviceValues(psInterpreter& ps) {
  ps.Require(count);
  std::array<float, count> values;
  // The last component is on top, so the array is filled from its end: for `setrgbcolor` blue
  // comes off first and goes to index 2.
  for (std::size_t i = count; i-- > 0;)
    values[i] = psClampedComponent(static_cast<float>(ps.PopNumber()));
  return values;
}

template <std::size_t count>
void SetDeviceColor(psInterpreter& ps) {
  ps.Graphics().SetDeviceColor(PopDeviceValues<count>(ps));
}

void SetHSBColor(psInterpreter& ps) {
  ps.Graphics().SetDeviceColor(psHSBToRGB(PopDeviceValues<3>(ps)));
}

// All at once, for making a colour runs procedures, which may fail or set colours themselves.
struct ColorChoice {
  void Install(psGState& state) const {
    // While the colour is fixed the operators still take their operands and report their errors,
    // but the state keeps its colour.
    if (state.color_is_fixed) return;
    state.color_space = space;
    state.color_space_array = array;
    state.given_color = given;
    state.color = painted;
    state.pattern = pattern;
  }
  void SetValues(psInterpreter& ps, std::vector<float> values) {
    // Needs `space` and `array` to be set already. `given` is what the program asked for and what
    // `currentcolor` reads back; `painted` is derived from it.
    given = psNewColor(ps, space, array, std::move(values));
    painted = psColorForRecords(given);
  }

  psColorSpaceRef space;
  psObject array;
  psColorRef given = nullptr;
  psColorRef painted = nullptr;
  psObject pattern = {};
};

psObject CurrentSpaceArray(psInterpreter& ps) {
  const psGState& state = ps.GState();
  // The state may hold something other than an array here, such as a bare name. Then a new array
  // with just the family name is made, so callers can rely on getting an array.
  if (state.color_space_array.Is(psType::Array)) return state.color_space_array;
  return ps.Memory().NewArray({ps.Name(psColorFamilyName(state.color_space->family))});
}

void SetColorSpace(psInterpreter& ps) {
  const psObject object = ps.Pop();
  ColorChoice choice = {psNewColorSpace(ps, object, psTints::OnlyCalculators), object};
  // A Pattern space has no initial values, so `given`, `painted` and `pattern` stay null until a
  // pattern is set.
  if (choice.space->family != psColorFamily::Pattern)
    choice.SetValues(ps, psInitialColorValues(*choice.space));
  choice.Install(ps.GState());
}

void CurrentColorSpace(psInterpreter& ps) {
  ps.Push(CurrentSpaceArray(ps));
}

void MakePattern(psInterpreter& ps) {
  ps.Require(2);
  // The matrix lies above the dictionary, so it has to come off first.
  const qvMatrix matrix = psToMatrix(ps.Pop());
  ps.Push(psMakePattern(ps, ps.PopDict(), matrix));
}

void SetPattern(psInterpreter& ps) {
  ColorChoice choice = {ps.GState().color_space, CurrentSpaceArray(ps)};
  // With another space current, that space becomes the base of a new Pattern space, and its array
  // becomes element 1 of the new array. After `setrgbcolor`, an uncoloured pattern thus takes
  // three values in the RGB space.
  if (choice.space->family != psColorFamily::Pattern) {
    auto space = std::make_shared<psColorSpace>();
    space->family = psColorFamily::Pattern;
    space->components = 0;
    space->base = choice.space;
    choice = {std::move(space), ps.Memory().NewArray({ps.Name("Pattern"), choice.array})};
  }
  choice.pattern = ps.Pop();
  // A null pattern selects the Pattern space and leaves no colour at all.
  if (choice.pattern.IsNull()) return choice.Install(ps.GState());

  // A coloured pattern keeps this one-component placeholder and takes no values from the stack;
  // only an uncoloured one replaces it below.
  psColor color = {ps.Graphics().DeviceSpace(1), {0}, {}, {}};
  if (psIsUncoloredPattern(choice.pattern.AsDict())) {
    const psColorSpaceRef& base = choice.space->base;
    // This must come before element 1 is read: the one-element array from CurrentSpaceArray has
    // none.
    if (!base) psThrow(psErrorCode::RangeCheck);
    choice.given =
        psNewColor(ps, base, psObject(choice.array.AsArray()[1]), PopValues(ps, base->components));
    // This is a copy, so the pattern added below doesn't get into a colour that others may share.
    color = *psColorForRecords(choice.given);
  }
  color.pattern = psRealizePattern(ps, choice.pattern);
  choice.painted = std::make_shared<psColor>(std::move(color));
  choice.Install(ps.GState());
}

void SetColor(psInterpreter& ps) {
  ColorChoice choice = {ps.GState().color_space, ps.GState().color_space_array};
  // SetPattern pops the pattern itself, so nothing may be taken from the stack before this.
  if (choice.space->family == psColorFamily::Pattern) return SetPattern(ps);
  choice.SetValues(ps, PopValues(ps, choice.space->components));
  choice.Install(ps.GState());
}

void CurrentColor(psInterpreter& ps) {
  const psGState& state = ps.GState();
  if (const psColor* color = state.given_color.get()) {
    if (color->space->family == psColorFamily::Indexed) {
      // The value of an Indexed colour is a position in a table, so it goes back as an integer.
      ps.PushInteger(static_cast<int>(color->values[0]));
    } else {
      PushValues(ps, color->values);
    }
  }
  // The pattern goes on top of the values of its base, the order in which SetPattern takes them.
  if (state.color_space->family == psColorFamily::Pattern) ps.Push(state.pattern);
}

std::vector<float> CurrentDeviceValues(psInterpreter& ps) {
  const psColorRef& color = ps.GState().given_color;
  // No colour is given after a coloured pattern or a fresh choice of the Pattern space; a single 0
  // then stands in as a gray value.
  return color ? psDeviceValues(*color) : std::vector{0.0f};
}

void CurrentGray(psInterpreter& ps) {
  ps.PushReal(psToGray(CurrentDeviceValues(ps)));
}

void CurrentRGBColor(psInterpreter& ps) {
  PushValues(ps, psToRGB(CurrentDeviceValues(ps)));
}

void CurrentCMYKColor(psInterpreter& ps) {
  PushValues(ps, psToCMYK(CurrentDeviceValues(ps)));
}

void CurrentHSBColor(psInterpreter& ps) {
  // The device values may be gray, RGB or CMYK, so they pass through RGB first.
  PushValues(ps, psRGBToHSB(psToRGB(CurrentDeviceValues(ps))));
}

// Operator objects point to these rows, so the table must last as long as any of them.
constexpr psOperatorEntry color_operators[] = {
    {"setgray", SetDeviceColor<1>},
    {"setrgbcolor", SetDeviceColor<3>},
    {"setcmykcolor", SetDeviceColor<4>},
    {"sethsbcolor", SetHSBColor},
    {"setcolorspace", SetColorSpace},
    {"currentcolorspace", CurrentColorSpace},
    {"setcolor", SetColor},
    {"currentcolor", CurrentColor},
    {"currentgray", CurrentGray},
    {"currentrgbcolor", CurrentRGBColor},
    {"currentcmykcolor", CurrentCMYKColor},
    {"currenthsbcolor", CurrentHSBColor},
    {"makepattern", MakePattern},
    {"setpattern", SetPattern},
};

}  // namespace

psOperatorTable psColorOperators() {
  return color_operators;
}
