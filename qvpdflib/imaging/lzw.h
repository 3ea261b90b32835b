// The one LZW coder, for PDF, PostScript, TIFF and GIF.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/base.h"

struct LzwParameters {
  int code_size = 8;         // bits of the smallest codes; GIF has fewer than 8
  int EarlyChange = 1;       // PDF and TIFF widen their codes one entry early
  bool lsb_first = false;    // GIF packs bits least significant first
  bool begins_clear = true;  // with a clear code; GIF only recommends one
  // Decoding stops when there are this many bytes, or a few more.
  std::uint64_t enough = ~std::uint64_t{0};
};

// Damaged data gives what came before the damage; nothing when it doesn't begin as LZW data
// must, or grows beyond the limits.
std::optional<std::vector<std::uint8_t>> qvLZWDecode(std::span<const std::uint8_t> data,
                                                     const LzwParameters& parameters,
                                                     const Limits& limits);
// With a code size below 8 the bytes must be smaller than 2 to that power.
std::vector<std::uint8_t> qvLZWEncode(std::span<const std::uint8_t> data,
                                      const LzwParameters& parameters = {});
