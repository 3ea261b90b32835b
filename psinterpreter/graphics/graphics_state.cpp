/*
 * Holds the current graphics state and the stack of saved ones. A plain save has floor 0 and goes
 * when it is restored; a numbered floor outlasts GRestore and stays until Unwind takes it away
 * with all above it. Restoring assigns to the one state_, so references to it stay valid. Device
 * colours share three spaces made by the constructor, so a space can be compared by its pointer.
 * Clips form a chain in which each owns the one around it.
 */
#include "psinterpreter/graphics/graphics_state.h"

#include <algorithm>

namespace {

constexpr std::size_t max_saved_states = 20'000;
// Letting go of a chain destroys its links one inside the other, so its length bounds how deep
// that recursion goes.
constexpr int max_clip_depth = 10'000;

psColorSpaceRef NewDeviceSpace(psColorFamily family, int components) {
  auto space = std::make_shared<psColorSpace>();
  space->family = family;
  space->components = components;
  return space;
}

}  // namespace

void psGState::Trace(psTracer& tracer) const {
  // An object that joins the state has to join this list too, or the tracer won't hear of it.
  // rendering and device must not be null.
  for (const psObject& object :
       {color_space_array, pattern, font, root_font, device->parameters,
        rendering->black_generation, rendering->undercolor_removal, rendering->color_rendering}) {
    tracer.Mark(object);
  }
  tracer.Mark(rendering->transfer);
  for (const psRendering::Screen& screen : rendering->screens)
    tracer.Mark(screen.spot);
}

psGraphics::psGraphics(psMemory& memory)
    : memory_(memory),
      device_spaces_{NewDeviceSpace(psColorFamily::DeviceGray, 1),
                     NewDeviceSpace(psColorFamily::DeviceRGB, 3),
                     NewDeviceSpace(psColorFamily::DeviceCMYK, 4)},
      state_(memory) {
  // Both must exist before InitGraphics, which takes the default matrix from the device.
  state_.rendering = std::make_shared<psRendering>();
  state_.device = std::make_shared<psPageDevice>();
  InitGraphics();
}

void psGraphics::Trace(psTracer& tracer) const {
  state_.Trace(tracer);
  for (const SavedState& saved : stack_)
    saved.state.Trace(tracer);
}

void psGraphics::InitGraphics() {
  state_.ctm = state_.device->default_matrix;
  state_.path.Clear();
  state_.clip.reset();
  state_.pen = {};
  SetDeviceColor(std::array{0.0f});
}

void psGraphics::Concat(const qvMatrix& matrix) {
  const qvMatrix m = matrix.Then(state_.ctm);
  for (const double entry : {m.a, m.b, m.c, m.d, m.e, m.f}) {
    // Negated so that NaN fails as well; the CTM is still untouched here.
    if (!(std::fabs(entry) <= std::numeric_limits<float>::max()))
      psThrow(psErrorCode::UndefinedResult);
  }
  state_.ctm = m;
}

void psGraphics::Clip(qvPathRef path, FillRule rule) {
  psClipRef outer = state_.clip;
  // Programs clip to upright rectangles again and again; two of them are one.
  if (const auto rectangle = path->AsRectangle(); rectangle && outer) {
    if (const auto around = outer->path->AsRectangle()) {
      const qvRectF both = rectangle->Intersected(*around);
      if (both == *around) return;
      qvPathBuilder builder;
      // Without an overlap the path of the new clip stays empty.
      if (!both.IsEmpty()) builder.AddRectangle(both);
      path = builder.Finish();
      // Rectangles from 0 to 100 and from 50 to 200 become one from 50 to 100, which takes the
      // place of the old, so the depth doesn't grow.
      outer = outer->outer;
    }
  }
  auto clip = std::make_shared<psClip>();
  clip->depth = outer ? outer->depth + 1 : 1;
  if (clip->depth > max_clip_depth) psThrow(psErrorCode::LimitCheck);
  clip->charge = psCharge(memory_, sizeof(psClip) + psSizeOfPath(*path));
  clip->path = std::move(path);
  clip->rule = rule;
  clip->outer = std::move(outer);
  state_.clip = std::move(clip);
}

const psColorSpaceRef& psGraphics::DeviceSpace(std::size_t components) const {
  return device_spaces_[components == 4 ? 2 : components == 3 ? 1 : 0];
}

void psGraphics::SetDeviceColor(std::span<const float> values) {
  if (state_.color_is_fixed) return;
  const psColorSpaceRef& space = DeviceSpace(values.size());
  if (state_.color_space != space) {
    state_.color_space = space;
    state_.color_space_array = {};
    state_.pattern = {};
  } else if (state_.color && state_.color == state_.given_color &&
             std::ranges::equal(state_.color->values, values)) {
    return;
  }
  state_.color = std::make_shared<psColor>(psColor{space, {values.begin(), values.end()}, {}, {}});
  state_.given_color = state_.color;
}

void psGraphics::Push(std::uint64_t floor, std::uint32_t save) {
  if (stack_.size() == max_saved_states) psThrow(psErrorCode::LimitCheck);
  stack_.push_back({state_, floor, save});
  // The new level starts without clips from clipsave; the copy on the stack keeps its own.
  state_.saved_clips.reset();
}

void psGraphics::GSave() {
  Push(0, 0);
}

void psGraphics::GRestore() {
  if (stack_.empty()) return;
  if (stack_.back().floor != 0) {
    state_ = stack_.back().state;
    return;
  }
  state_ = std::move(stack_.back().state);
  stack_.pop_back();
}

void psGraphics::GRestoreAll() {
  // Stops at the topmost floor or, without one, at the oldest save; the states above are dropped
  // unread.
  while (stack_.size() > 1 && stack_.back().floor == 0)
    stack_.pop_back();
  GRestore();
}

std::uint64_t psGraphics::PushFloor(std::uint32_t save) {
  // Counted from 1 and not reused, so a floor that is gone can't be mistaken for a later one.
  Push(++last_floor_, save);
  return last_floor_;
}

void psGraphics::Unwind(std::uint64_t floor) {
  for (auto saved = stack_.end(); saved != stack_.begin();) {
    if ((--saved)->floor != floor) continue;
    state_ = std::move(saved->state);
    stack_.erase(saved, stack_.end());
    return;
  }
}

void psGraphics::UnwindSave(std::uint32_t save) {
  // The number must not be 0, which plain gsaves and Scopes carry.
  const auto is_it = [&](const SavedState& saved) { return saved.save == save; };
  const auto saved = std::find_if(stack_.rbegin(), stack_.rend(), is_it);
  if (saved != stack_.rend()) Unwind(saved->floor);
}
