// Eight flags in a byte, bit 0 the lowest. Only tests use them.
#pragma once

#include <cstdint>

// 0 clears the flag, 1 sets it, any other value leaves it.
constexpr void qvSetBit(int bit, std::uint8_t& flags, int value) {
  if (bit < 0 || bit > 7 || value < 0 || value > 1) return;
  const auto mask = static_cast<std::uint8_t>(1 << bit);
  flags = static_cast<std::uint8_t>(value == 1 ? flags | mask : flags & ~mask);
}

// Flag first + k takes bit k of the pattern. Where the pattern has more bits than there are
// flags, the last flag takes the value of all the bits that are left over; stored flags were
// made so.
constexpr void qvSetBitRange(int first, int last, std::uint8_t& flags, std::uint8_t pattern) {
  for (int k = 0; k <= last - first && k < 8; ++k) {
    const int left_over = pattern >> (k + 1);
    const bool at_end = k == last - first;
    qvSetBit(first + k, flags, at_end && left_over != 0 ? left_over : pattern >> k & 1);
  }
}
