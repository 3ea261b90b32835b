// The values that attributes of XPS markup have. Lengths are units of 1/96 inch, y downwards;
// texts are UTF-8.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/packages/metro_enum.h"
#include "core/packages/metro_string.h"
#include "platform/geometry.h"

namespace xps {

using opc::ErrorType;
using opc::MetroException;
using opc::MetroString;

// A twip is 1/1440 inch, and 1440 / 96 = 15, so a width of 816 units is 12240 twips.
inline constexpr int XpsTwipsPerUnit = 15;

using Point2D = qvPointF;
using XpsMatrix = qvMatrix;

// Holds a corner and a size, not two corners; code that needs right and bottom has to go through
// Edges.
struct Rect {
  float x = 0;
  float y = 0;
  float width = 0;
  float height = 0;

  // With x = 10 and width = 30 the right edge is 40. Nothing is put in order here, so a negative
  // width gives a right edge left of x.
  qvRectF Edges() const { return {x, y, x + width, y + height}; }
  friend bool operator==(const Rect&, const Rect&) = default;
};

// The default is opaque white, so a colour that nobody sets covers what lies beneath it.
struct ST_RscRefColor {
  std::uint32_t argb = 0xFFFFFFFF;
  friend bool operator==(const ST_RscRefColor&, const ST_RscRefColor&) = default;
};

// ---- Numbers with a range: each answers its argument, or throws MetroException ----

float ST_GEZero(float value);
// Zero is refused as well as negative numbers.
std::int32_t ST_IntGEOne(std::int32_t value);
std::int32_t ST_TableSpan(std::int32_t value);

// The text as the name of an element: letters, digits and "_", and no digit first.
MetroString ST_Name(std::string_view text);

// ---- Words ----

enum class ST_Cap : std::uint8_t { Flat, Round, Square, Triangle };
enum class ST_FillRule : std::uint8_t { EvenOdd, NonZero };
enum class ST_LineJoin : std::uint8_t { Bevel, Miter, Round };
enum class ST_StyleSimulations : std::uint8_t { Bold, BoldItalic, Italic, None };
enum class ST_TileMode : std::uint8_t { FlipX, FlipXY, FlipY, None, Tile };
enum class ST_SweepDirection : std::uint8_t { Clockwise, Counterclockwise };
enum class ST_SpreadMethod : std::uint8_t { Pad, Reflect, Repeat };
enum class ST_ColorInterpolationMode : std::uint8_t { ScRgbLinear, SRgbLinear };
enum class ST_FragmentType : std::uint8_t { Content, Footer, Header };

// The argument serves to pick the overload by its type; its value is not used. In this and the
// following tables the words stand in the order of the enumerators: Round is 1, and so is the
// position of "Round". A new enumerator needs its word at the same place and a higher count.
constexpr opc::MetroEnum<ST_Cap, 4> WordsOf(ST_Cap) {
  return {{"Flat", "Round", "Square", "Triangle"}};
}
constexpr opc::MetroEnum<ST_FillRule, 2> WordsOf(ST_FillRule) {
  return {{"EvenOdd", "NonZero"}};
}
constexpr opc::MetroEnum<ST_LineJoin, 3> WordsOf(ST_LineJoin) {
  return {{"Bevel", "Miter", "Round"}};
}
// The words of the markup are longer than the enumerators here: Bold is written as
// "BoldSimulation".
constexpr opc::MetroEnum<ST_StyleSimulations, 4> WordsOf(ST_StyleSimulations) {
  return {{"BoldSimulation", "BoldItalicSimulation", "ItalicSimulation", "None"}};
}
constexpr opc::MetroEnum<ST_TileMode, 5> WordsOf(ST_TileMode) {
  return {{"FlipX", "FlipXY", "FlipY", "None", "Tile"}};
}
constexpr opc::MetroEnum<ST_SweepDirection, 2> WordsOf(ST_SweepDirection) {
  return {{"Clockwise", "Counterclockwise"}};
}
constexpr opc::MetroEnum<ST_SpreadMethod, 3> WordsOf(ST_SpreadMethod) {
  return {{"Pad", "Reflect", "Repeat"}};
}
constexpr opc::MetroEnum<ST_ColorInterpolationMode, 2> WordsOf(ST_ColorInterpolationMode) {
  return {{"ScRgbLinearInterpolation", "SRgbLinearInterpolation"}};
}
constexpr opc::MetroEnum<ST_FragmentType, 3> WordsOf(ST_FragmentType) {
  return {{"Content", "Footer", "Header"}};
}

// Holds for a type that has a WordsOf overload, so templates can tell these enumerations from
// other values. The overloads have to stay in the namespace of their enumerations to be found from
// elsewhere.
template <class E>
concept Word = requires(E item) {
  WordsOf(item);
};

// The enumerators are plain numbers and not flags, so BoldItalic has to be named in both this test
// and the one for italics.
constexpr bool SimulatesBold(ST_StyleSimulations style) {
  return style == ST_StyleSimulations::Bold || style == ST_StyleSimulations::BoldItalic;
}
constexpr bool SimulatesItalic(ST_StyleSimulations style) {
  return style == ST_StyleSimulations::Italic || style == ST_StyleSimulations::BoldItalic;
}

}  // namespace xps
