// Colours as dictionaries hold them: one number for gray, three for red, green and blue, four for
// inks, each from 0 to 1.
#pragma once

#include <cstdint>

#include "core/values/variant.h"

// 0x00BBGGRR; 0xFFFFFFFF (no colour) for any other count.
std::uint32_t qvColorToCOLORREF(const CVariantArray& color);
// Red, green and blue.
CVariantArray qvCOLORREFToColor(std::uint32_t color);
