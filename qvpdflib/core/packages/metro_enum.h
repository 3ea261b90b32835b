// A fixed list of words that markup uses, as an enumeration and as text:
//   enum class ST_Cap { Flat, Round };
//   inline constexpr MetroEnum<ST_Cap, 2> kCaps{{"Flat", "Round"}};
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>
#include <string_view>

namespace opc {

// The names stand in the order of the enumeration, which counts from 0.
template <class E, std::size_t count>
struct MetroEnum {
  std::array<std::string_view, count> names;

  constexpr std::string_view NameOf(E item) const { return names[static_cast<std::size_t>(item)]; }
  // Letter case counts.
  constexpr std::optional<E> FindByName(std::string_view name) const {
    const auto found = std::find(names.begin(), names.end(), name);
    if (found == names.end()) return std::nullopt;
    return static_cast<E>(found - names.begin());
  }
};

}  // namespace opc
