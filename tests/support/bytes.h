// Texts as bytes and back, for tests of what takes bytes.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

inline std::span<const std::uint8_t> View(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

inline std::string Text(std::span<const std::uint8_t> bytes) {
  return {bytes.begin(), bytes.end()};
}
