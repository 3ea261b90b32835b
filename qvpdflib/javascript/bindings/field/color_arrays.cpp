/*
 * Converts colours between script arrays such as ["RGB", 1, 0, 0], JSColorValue and the float
 * lists of attributes. The table color_kinds holds the name, the component count and the attribute
 * code of each kind, and all conversions go through it.
 */
#include "javascript/bindings/field/color_arrays.h"

#include <algorithm>
#include <cmath>

namespace {

struct ColorKind {
  std::string_view name;
  int components;
  float code;  // in attributes
};
// In the order of JSColorSpace. Attributes have no colour as white that is all transparent.
constexpr ColorKind color_kinds[] = {{"RGB", 3, 1}, {"CMYK", 4, 3}, {"G", 1, 0}, {"T", 0, 2}};

// The enumeration serves as the index, so a new colour space needs its row at the same position.
const ColorKind& KindOf(const JSColorValue& color) {
  return color_kinds[static_cast<std::size_t>(color.space)];
}

// The pointer must point into color_kinds, as its distance from the start becomes the space: the
// CMYK row gives 1. All components start at 0.
JSColorValue ColorOfKind(const ColorKind* kind) {
  return {static_cast<JSColorSpace>(kind - color_kinds), {}};
}

}  // namespace

int qvColorKindComponentCount(const JSColorValue& color) {
  return KindOf(color).components;
}

JSArray* JSColorToArray(const JSColorValue& color, JSLocalRoots& roots) {
  std::vector<JSValue> elements{roots.NewString(KindOf(color).name)};
  elements.insert(elements.end(), color.components.begin(),
                  color.components.begin() + qvColorKindComponentCount(color));
  return roots.Make<JSArray>(elements);
}

std::optional<JSColorValue> JSArrayToColor(JSValue value, JSLocalRoots& roots) {
  JSArray* const array = JSCast<JSArray>(value);
  const JSValue name = array ? array->Get(0u, roots) : JSValue();
  if (!name.IsString()) return std::nullopt;
  const ColorKind* const kind =
      std::ranges::find(color_kinds, name.AsString()->Text(), &ColorKind::name);
  if (kind == std::end(color_kinds)) return std::nullopt;
  const auto count = static_cast<std::uint32_t>(kind->components);
  // The name takes up one element, so RGB needs at least 4. ["RGB", 1, 0] is rejected, and
  // elements beyond the needed ones are ignored.
  if (array->Length() <= count) return std::nullopt;
  JSColorValue color = ColorOfKind(kind);
  for (std::uint32_t i = 0; i < count; ++i) {
    const double component = array->Get(i + 1, roots).ToNumber(roots);
    // NaN becomes 0, but numbers outside 0 to 1 stay as they are.
    color.components[i] = std::isnan(component) ? 0 : component;
  }
  return color;
}

std::vector<float> JSColorToAttribute(const JSColorValue& color) {
  // Transparent is written as {2, 1, 1, 1, 1}, longer than its row in the table suggests.
  // JSColorFromAttribute matches no row with that and reaches T through its last line.
  if (color.space == JSColorSpace::T) return {KindOf(color).code, 1, 1, 1, 1};
  std::vector<float> numbers{KindOf(color).code};
  for (int i = 0; i < qvColorKindComponentCount(color); ++i)
    numbers.push_back(static_cast<float>(color.components[static_cast<std::size_t>(i)]));
  return numbers;
}

JSColorValue JSColorFromAttribute(std::span<const float> numbers) {
  for (const ColorKind& kind : color_kinds) {
    // The length is compared first, so an empty list never gets as far as numbers[0]. {0, 0.5} has
    // two numbers and code 0, which makes it G.
    if (std::ssize(numbers) != kind.components + 1 || numbers[0] != kind.code) continue;
    JSColorValue color = ColorOfKind(&kind);
    std::ranges::copy(numbers.subspan(1), color.components.begin());
    return color;
  }
  return {JSColorSpace::T, {}};
}
