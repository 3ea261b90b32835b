// Halftones, transfer, black generation and colour rendering: kept for the program to read back.
// Nothing is screened here, so no spot function is ever run.
#include "psinterpreter/operators/tables.h"

namespace {

// The slot that currenttransfer, currentscreen and currenthalftone read. The setters that take a
// single value fill all slots alike, so the choice shows only after setcolortransfer or
// setcolorscreen.
constexpr std::size_t gray_component = 3;

// The rendering is held by a shared pointer, so it is copied, changed and put back whole. Another
// holder of the old pointer keeps seeing the old values.
template <class Change>
void ChangeRendering(psInterpreter& ps, Change change) {
  auto rendering = std::make_shared<psRendering>(*ps.GState().rendering);
  // The operands are popped inside change. If a pop throws, the copy is discarded and the graphics
  // state still points to the rendering it had.
  change(*rendering);
  ps.GState().rendering = std::move(rendering);
}

// A null procedure means that none was set. The program then gets an empty one, which leaves its
// operand as it is when run.
void PushStoredProcedure(psInterpreter& ps, const psObject& procedure) {
  ps.Push(procedure.IsNull() ? ps.Memory().NewArray(0).Executable() : procedure);
}

template <psObject psRendering::*slot>
void SetProcedure(psInterpreter& ps) {
  ChangeRendering(ps, [&](psRendering& rendering) { rendering.*slot = ps.PopProcedure(); });
}

template <psObject psRendering::*slot>
void CurrentProcedure(psInterpreter& ps) {
  PushStoredProcedure(ps, *ps.GState().rendering.*slot);
}

void SetTransfer(psInterpreter& ps) {
  // The argument is evaluated once, before the fill, so one procedure is popped and stored for all
  // components.
  ChangeRendering(ps, [&](psRendering& rendering) { rendering.transfer.fill(ps.PopProcedure()); });
}

void CurrentTransfer(psInterpreter& ps) {
  PushStoredProcedure(ps, ps.GState().rendering->transfer[gray_component]);
}

void SetColorTransfer(psInterpreter& ps) {
  ChangeRendering(ps, [&](psRendering& rendering) {
    // The last component's procedure lies on top, so the slots are filled from the end. The test
    // precedes the decrement: with four slots i runs 3, 2, 1, 0 and the unsigned index doesn't
    // wrap.
    for (std::size_t i = rendering.transfer.size(); i-- > 0;)
      rendering.transfer[i] = ps.PopProcedure();
  });
}

void CurrentColorTransfer(psInterpreter& ps) {
  for (const psObject& procedure : ps.GState().rendering->transfer)
    PushStoredProcedure(ps, procedure);
}

void SetColorRendering(psInterpreter& ps) {
  ChangeRendering(
      ps, [&](psRendering& rendering) { rendering.color_rendering = ps.Pop(psType::Dict); });
}

void CurrentColorRendering(psInterpreter& ps) {
  const psObject& dictionary = ps.GState().rendering->color_rendering;
  // The empty dictionary that stands for an unset one isn't stored, so what a program puts into it
  // doesn't show in the next answer.
  ps.Push(dictionary.IsNull() ? ps.Memory().NewDict() : dictionary.AsDict());
}

// The dictionary itself is kept as the spot, which lets CurrentHalftone hand back the same object.
// Types other than 1 leave frequency and angle at the defaults of Screen.
psRendering::Screen ScreenOfHalftone(const psObject& halftone) {
  const psDict& keys = halftone.AsDict();
  psRendering::Screen screen = {.spot = halftone};
  if (keys.GetInteger("HalftoneType", 0) == 1) {
    screen.frequency = keys.GetNumber("Frequency", screen.frequency);
    screen.angle = keys.GetNumber("Angle", screen.angle);
  }
  return screen;
}

psRendering::Screen PopScreen(psInterpreter& ps) {
  ps.Require(3);
  // A dictionary is accepted in place of a procedure because PushScreen pushes one after
  // sethalftone, and that result must be able to go back through setscreen.
  const psObject spot = ps.TopIs(psType::Dict) ? ps.Pop() : ps.PopProcedure();
  const auto [frequency, angle] = ps.PopPoint();
  return {frequency, angle, spot};
}

psObject SpotOf(psInterpreter& ps, const psRendering::Screen& screen) {
  if (!screen.spot.IsNull()) return screen.spot;
  const psObject pop = ps.Name("pop").Executable();
  return ps.Memory().NewArray({pop, pop, ps.Name("currentgray").Executable()}).Executable();
}

void PushScreen(psInterpreter& ps, const psRendering::Screen& screen) {
  ps.PushPoint({screen.frequency, screen.angle});
  ps.Push(SpotOf(ps, screen));
}

void SetScreen(psInterpreter& ps) {
  ChangeRendering(ps, [&](psRendering& rendering) { rendering.screens.fill(PopScreen(ps)); });
}

void CurrentScreen(psInterpreter& ps) {
  PushScreen(ps, ps.GState().rendering->screens[gray_component]);
}

void SetColorScreen(psInterpreter& ps) {
  ChangeRendering(ps, [&](psRendering& rendering) {
    for (std::size_t i = rendering.screens.size(); i-- > 0;)
      rendering.screens[i] = PopScreen(ps);
  });
}

void CurrentColorScreen(psInterpreter& ps) {
  for (const psRendering::Screen& screen : ps.GState().rendering->screens)
    PushScreen(ps, screen);
}

void SetHalftone(psInterpreter& ps) {
  ChangeRendering(
      ps, [&](psRendering& rendering) { rendering.screens.fill(ScreenOfHalftone(ps.Pop())); });
}

void CurrentHalftone(psInterpreter& ps) {
  const psRendering::Screen& screen = ps.GState().rendering->screens[gray_component];
  // Without a halftone dictionary, one of type 1 is made up from the screen: after "60 45 {...}
  // setscreen" it holds Frequency 60, Angle 45 and that procedure.
  if (screen.spot.Is(psType::Dict)) return ps.Push(screen.spot);
  psDict& halftone = ps.Memory().NewDict();
  halftone.Put("HalftoneType", psObject::Integer(1));
  halftone.Put("HalftoneName", ps.Name("setscreen"));
  halftone.Put("Frequency", psObject::Real(screen.frequency));
  halftone.Put("Angle", psObject::Real(screen.angle));
  halftone.Put("SpotFunction", SpotOf(ps, screen));
  ps.Push(halftone);
}

constexpr psOperatorEntry rendering_operators[] = {
    {"settransfer", SetTransfer},
    {"currenttransfer", CurrentTransfer},
    {"setcolortransfer", SetColorTransfer},
    {"currentcolortransfer", CurrentColorTransfer},
    {"setblackgeneration", SetProcedure<&psRendering::black_generation>},
    {"currentblackgeneration", CurrentProcedure<&psRendering::black_generation>},
    {"setundercolorremoval", SetProcedure<&psRendering::undercolor_removal>},
    {"currentundercolorremoval", CurrentProcedure<&psRendering::undercolor_removal>},
    {"setcolorrendering", SetColorRendering},
    {"currentcolorrendering", CurrentColorRendering},
    {"setscreen", SetScreen},
    {"currentscreen", CurrentScreen},
    {"setcolorscreen", SetColorScreen},
    {"currentcolorscreen", CurrentColorScreen},
    {"sethalftone", SetHalftone},
    {"currenthalftone", CurrentHalftone},
};

}  // namespace

psOperatorTable psRenderingOperators() {
  return rendering_operators;
}
