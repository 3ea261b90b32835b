// Saving and restoring the graphics state, and the pen.
#include <algorithm>

#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/operators/tables.h"

namespace {

psGState& StateIn(const psObject& object) {
  // The check makes the cast below valid. The result refers into the storage, so assigning to it
  // changes every object that shares this storage.
  if (!object.Is(psType::GState)) psThrow(psErrorCode::TypeCheck);
  return static_cast<psGStateStorage*>(object.Storage())->state;
}

template <void (psGraphics::*action)()>
void OnGraphics(psInterpreter& ps) {
  (ps.Graphics().*action)();
}

// Saved clips belong to the level of `gsave`, not to an object.
psGState DetachedState(psInterpreter& ps) {
  psGState state = ps.GState();
  // Only the copy loses its clips; the current state keeps its own.
  state.saved_clips.reset();
  return state;
}

void GState(psInterpreter& ps) {
  auto& storage = ps.Memory().New<psGStateStorage>(DetachedState(ps));
  // New has counted only the storage itself; this adds a rendering and a page device to what the
  // object costs until it is collected.
  ps.Memory().Grow(storage, sizeof(psRendering) + sizeof(psPageDevice));
  ps.Push(psObject::Holding(psType::GState, &storage));
}

void CurrentGState(psInterpreter& ps) {
  // The object is read with Top and not popped, because it is also the result of the operator.
  StateIn(psWritable(ps.Top())) = DetachedState(ps);
}

void SetGState(psInterpreter& ps) {
  // A copy, so the object keeps its state and can be set again.
  psGState state = StateIn(ps.Pop());
  // States in objects carry no saved clips, so those of the current level are taken over before
  // the state is replaced. Without this a `cliprestore` after `setgstate` would miss them.
  state.saved_clips = ps.GState().saved_clips;
  ps.GState() = std::move(state);
}

void ClipSave(psInterpreter& ps) {
  constexpr int deepest = 1000;
  auto& saved = ps.GState().saved_clips;
  // Each entry stores its depth, so the list needn't be walked: the 1000th `clipsave` succeeds and
  // the next is a limitcheck.
  const int depth = saved ? saved->depth + 1 : 1;
  if (depth > deepest) psThrow(psErrorCode::LimitCheck);
  // The new entry points to the former head, which other copies of the state may share. Its charge
  // lives inside it and is given back when the last reference to the entry goes.
  saved = std::make_shared<psGState::SavedClip>(
      ps.GState().clip, saved, depth, psCharge(ps.Memory(), 2 * sizeof(psGState::SavedClip)));
}

void ClipRestore(psInterpreter& ps) {
  psGState& state = ps.GState();
  // The local pointer keeps the entry alive while the state moves on to the one below.
  if (const auto saved = state.saved_clips) {
    state.clip = saved->clip;
    state.saved_clips = saved->below;
  } else if (const psGState* outer = ps.Graphics().Saved()) {
    // Without a `clipsave` on this level the clip comes from the saved outer state, which stays
    // saved. If there is none either, the clip doesn't change.
    state.clip = outer->clip;
  }
}

// A member of the state or of its pen.
template <class Value>
Value& MemberOf(psGState& state, Value psGState::*member) {
  return state.*member;
}
template <class Value>
Value& MemberOf(psGState& state, Value psPen::*member) {
  return state.pen.*member;
}

template <auto member>
void SetMember(psInterpreter& ps) {
  auto& value = MemberOf(ps.GState(), member);
  // `value` is declared as a reference, so decltype gives a reference type and the comparison
  // needs the `&`. Members that are neither bool nor float are treated as small integers.
  if constexpr (std::is_same_v<decltype(value), bool&>) {
    value = ps.PopBoolean();
  } else if constexpr (std::is_same_v<decltype(value), float&>) {
    value = static_cast<float>(ps.PopNumber());
  } else {
    value = static_cast<std::uint8_t>(ps.PopInteger());
  }
}

template <auto member>
void CurrentMember(psInterpreter& ps) {
  auto& value = MemberOf(ps.GState(), member);
  if constexpr (std::is_same_v<decltype(value), bool&>) {
    ps.PushBoolean(value);
  } else if constexpr (std::is_same_v<decltype(value), float&>) {
    ps.PushReal(value);
  } else {
    ps.PushInteger(value);
  }
}

void SetFlat(psInterpreter& ps) {
  // Values outside are moved to the nearest bound without an error: 0 becomes 0.2 and 150 becomes
  // 100, and `currentflat` reports the changed value.
  ps.GState().flatness = static_cast<float>(std::clamp(ps.PopNumber(), 0.2, 100.0));
}

void SetDash(psInterpreter& ps) {
  constexpr std::uint32_t most_lengths = 128;
  ps.Require(2);
  double phase = ps.PopNumber();
  const psObject array = ps.Pop(psType::Array);
  // Only the first 128 lengths count; longer arrays are cut without an error.
  const std::vector<double> lengths =
      psNumbers(array.Interval(0, std::min(array.Length(), most_lengths)));
  // Emptiness is tested first because min and max need at least one element. An empty array is
  // allowed, and so is [0 3], but [0 0] and [-1 3] are a rangecheck.
  if (!lengths.empty() && (std::ranges::min(lengths) < 0 || std::ranges::max(lengths) == 0)) {
    psThrow(psErrorCode::RangeCheck);
  }
  psPen& pen = ps.GState().pen;
  // When set, this replaces the phase of the program and is measured in line widths: 0.5 with a
  // width of 4 gives 2. The width of this moment counts, so a later `setlinewidth` doesn't change
  // the phase.
  if (const auto& in_widths = ps.Graphics().pen_dash_phase) phase = *in_widths * pen.width;
  // Copies of the state share the dash by pointer, so a new one is made and theirs stays as it
  // was. Real throws undefinedresult for a phase beyond a float, before the pen is changed.
  pen.dash = std::make_shared<psDash>(psDash{{lengths.begin(), lengths.end()},
                                             static_cast<float>(psObject::Real(phase).AsNumber())});
}

void CurrentDash(psInterpreter& ps) {
  // Without a dash the default psDash supplies both results, so the operator pushes an array and a
  // phase in either case.
  const psDash dash = ps.GState().pen.dash ? *ps.GState().pen.dash : psDash();
  ps.Push(
      psNewRealArray(ps.Memory(), std::vector<double>(dash.lengths.begin(), dash.lengths.end())));
  ps.PushReal(dash.phase);
}

constexpr psOperatorEntry gstate_operators[] = {
    {"gsave", OnGraphics<&psGraphics::GSave>},
    {"grestore", OnGraphics<&psGraphics::GRestore>},
    {"grestoreall", OnGraphics<&psGraphics::GRestoreAll>},
    {"initgraphics", OnGraphics<&psGraphics::InitGraphics>},
    {"gstate", GState},
    {"currentgstate", CurrentGState},
    {"setgstate", SetGState},
    {"clipsave", ClipSave},
    {"cliprestore", ClipRestore},
    {"setlinewidth", SetMember<&psPen::width>},
    {"currentlinewidth", CurrentMember<&psPen::width>},
    {"setlinecap", SetMember<&psPen::cap>},
    {"currentlinecap", CurrentMember<&psPen::cap>},
    {"setlinejoin", SetMember<&psPen::join>},
    {"currentlinejoin", CurrentMember<&psPen::join>},
    {"setmiterlimit", SetMember<&psPen::miter_limit>},
    {"currentmiterlimit", CurrentMember<&psPen::miter_limit>},
    {"setdash", SetDash},
    {"currentdash", CurrentDash},
    {"setflat", SetFlat},
    {"currentflat", CurrentMember<&psGState::flatness>},
    {"setsmoothness", SetMember<&psGState::smoothness>},
    {"currentsmoothness", CurrentMember<&psGState::smoothness>},
    {"setstrokeadjust", SetMember<&psGState::stroke_adjust>},
    {"currentstrokeadjust", CurrentMember<&psGState::stroke_adjust>},
    {"setoverprint", SetMember<&psGState::overprint>},
    {"currentoverprint", CurrentMember<&psGState::overprint>},
};

}  // namespace

psOperatorTable psGStateOperators() {
  return gstate_operators;
}

void psCopyGState(const psObject& source, const psObject& target) {
  // Both sides are checked by StateIn before anything is copied. GState and CurrentGState store
  // states without saved clips, so plain assignment is enough between such objects.
  StateIn(psWritable(target)) = StateIn(source);
}
