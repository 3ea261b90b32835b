// The texts of attributes as values. White space around a text or a number doesn't count, and what
// is no number is 0. A text that can't be such a value throws MetroException.
#pragma once

#include <vector>

#include "xps/model/geometry.h"
#include "xps/model/visuals.h"

namespace xps {

std::int32_t ParseInt(std::string_view text);
double ParseDouble(std::string_view text);
float ParseFloat(std::string_view text);
bool ParseBool(std::string_view text);
Point2D ParsePoint(std::string_view text);
// The same for points of figures, whose complaint is the bare text.
Point2D ParsePointStrict(std::string_view text);
Rect ParseRectangle(std::string_view text);
XpsMatrix ParseMatrix(std::string_view text);
std::vector<float> ParseDashArray(std::string_view text);
std::vector<bool> ParseCaretStops(std::string_view text);

// Black for a text of an unknown form. Colours of a profile are gray, RGB or inks by the count of
// their numbers, for whoever asks for them.
enum class ContextColors { Black, Read };
ST_RscRefColor ParseColor(std::string_view text, ContextColors context);

// An unknown word leaves the value as it is.
template <Word E>
void ParseWord(std::string_view text, E& value) {
  value = WordsOf(value).FindByName(opc::Trim(text)).value_or(value);
}

// One for each entry, empty ones included.
std::vector<GlyphSpecification> ParseGlyphIndices(std::string_view text);

// ---- Geometry (abbreviated_geometry.cpp) ----

std::vector<Point2D> ParsePoints(std::string_view text);
PathGeometry ParseAbbreviatedGeometry(std::string_view text);

}  // namespace xps
