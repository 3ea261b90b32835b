// Where a line under or through words lies, for those that came with a page: it stands in the value
// of that attribute. Other lines have the value 1, and lie where the font wants them.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>

struct qvTextRule {
  float down = 0;  // from the baseline to its middle, em
  float thickness = 0;

  static bool IsRule(std::int32_t value) { return (value & is_rule) != 0; }
  static std::optional<qvTextRule> FromValue(std::int32_t value) {
    if (!IsRule(value)) return std::nullopt;
    return qvTextRule{static_cast<float>(value >> 15 & most) / steps_down - farthest,
                      static_cast<float>(value & most) / steps_thick};
  }
  std::int32_t AsValue() const {
    const auto part = [](float size, float steps) {
      return std::clamp(static_cast<std::int32_t>(std::lround(size * steps)), 0, most);
    };
    return is_rule | part(std::clamp(down, -farthest, farthest) + farthest, steps_down) << 15 |
           part(std::min(thickness, 1.0f), steps_thick);
  }

 private:
  static constexpr std::int32_t is_rule = 1 << 30, most = 0x7FFF;
  static constexpr float farthest = 2, steps_down = 8000, steps_thick = 32'000;
};
