/*
 * Reads the rectangles of objects as bounded integers and moves objects or composites.
 */
#include "export/flow/layout/layout_element.h"

#include <algorithm>

qvRect qvGetLayoutRect(const qvPDFObject& object) {
  // Two bounded edges are at most 20 million apart, so even 80 times that fits into 32 bits.
  const auto bounded = [](std::int32_t value) {
    return std::clamp(value, -10'000'000, 10'000'000);
  };
  const qvRect rect = object.GetIntegerRect().Normalized();
  return {bounded(rect.left), bounded(rect.top), bounded(rect.right), bounded(rect.bottom)};
}

// Shifts the unrounded edges, so fractions of a position survive.
void qvMoveLayoutObject(qvPDFObject& object, std::int32_t dx, std::int32_t dy) {
  object.SetEdges(object.GetBoundRect().Offset(static_cast<float>(dx), static_cast<float>(dy)));
}

void qvLayoutElement::Move(std::int32_t dx, std::int32_t dy) {
  object_ ? qvMoveLayoutObject(*object_, dx, dy) : composite_->Move(dx, dy);
}
