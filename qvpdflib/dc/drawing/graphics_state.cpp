/*
 * Compares transparencies, sets up the state of a new page and keeps the stack of saved states.
 * Restore takes back what the last Save pushed, and Reset empties the stack.
 */
#include "dc/drawing/graphics_state.h"

#include <cmath>

#include "platform/units.h"

namespace {

// Opacities are compared as they are written: with four decimals.
long Decimals(float value) {
  // 0.99996 becomes 10000 and counts as opaque; 0.99994 becomes 9999 and doesn't.
  return std::lround(value * 10000);
}

}  // namespace

bool qvTransparency::IsOpaque() const {
  return blend_mode == BlendMode::Normal && !soft_mask && Decimals(stroke_alpha) == 10000 &&
         Decimals(fill_alpha) == 10000;
}

bool operator==(const qvTransparency& a, const qvTransparency& b) {
  // Transfer curves are compared by pointer, so equal curves held apart make a difference.
  return Decimals(a.stroke_alpha) == Decimals(b.stroke_alpha) &&
         Decimals(a.fill_alpha) == Decimals(b.fill_alpha) && a.blend_mode == b.blend_mode &&
         a.alpha_is_shape == b.alpha_is_shape && a.soft_mask == b.soft_mask &&
         a.transfer == b.transfer;
}

GraphicsState GraphicsState::ForPage(const qvRect& page_rectangle, float pen_width) {
  GraphicsState state;
  state.ctm = qvMatrix::Translation(-page_rectangle.left / qvTwipsPerPoint,
                                    -page_rectangle.top / qvTwipsPerPoint);
  state.base_matrix = state.ctm;
  state.page = page_rectangle;
  state.default_width = pen_width;
  return state;
}

bool GraphicsStates::Restore() {
  // Without a saved state the current one stays as it is.
  if (saved_.empty()) return false;
  now_ = std::move(saved_.back());
  saved_.pop_back();
  return true;
}

void GraphicsStates::Reset(GraphicsState state) {
  saved_.clear();
  now_ = std::move(state);
}
