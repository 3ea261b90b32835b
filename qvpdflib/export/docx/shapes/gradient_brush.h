// A gradient as VML can say it: two colours, a list of those between them, and an angle.
#pragma once

#include <memory>
#include <string>

#include "dc/drawing/fill.h"

struct zwDocxGradientBrush {
  COLORREF first_color = qvNoColor;
  COLORREF second_color = qvNoColor;
  float angle = 0;  // degrees
  std::string colors;

  // Null for a brush that is no gradient, or has no colours. Its two colours take on the brush's
  // opacity and that of the drawing.
  static std::shared_ptr<const zwDocxGradientBrush> CreateDocxBrush(const IqvFill& brush,
                                                                    float opacity = 1);

  friend bool operator==(const zwDocxGradientBrush&, const zwDocxGradientBrush&) = default;
};
