// Colours as scripts write them: ["RGB", 1, 0, 0], ["CMYK", 0, 0, 0, 1], ["G", 0.5] and ["T"] for
// none.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "javascript/engine/values/array.h"

enum class JSColorSpace : std::uint32_t { RGB, CMYK, G, T };

struct JSColorValue {
  JSColorSpace space;
  std::array<double, 4> components;
};

int qvColorKindComponentCount(const JSColorValue& color);

JSArray* JSColorToArray(const JSColorValue& color, JSLocalRoots& roots);
// Nothing for what is no such array.
std::optional<JSColorValue> JSArrayToColor(JSValue value, JSLocalRoots& roots);

// To and from the attributes of fields, whose first number tells the space.
std::vector<float> JSColorToAttribute(const JSColorValue& color);
JSColorValue JSColorFromAttribute(std::span<const float> numbers);
