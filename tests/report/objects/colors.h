// Colours as attributes and brushes take them.
#pragma once

#include "dc/drawing/pen.h"

constexpr COLORREF pure_red = qvRGB(255, 0, 0);
constexpr COLORREF pure_blue = qvRGB(0, 0, 255);
