// The one LZW coder, for PDF, PostScript, TIFF and GIF.
#pragma once

#include <cstdint>
#include <memory>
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

// For data that comes in pieces and whose length nobody knows: codes for 8 bits, the most
// significant bit first. It takes no byte behind the one that holds the end code.
class LzwPieceDecoder {
 public:
  explicit LzwPieceDecoder(bool early_change);
  ~LzwPieceDecoder();

  // Appends to `out` until that has grown by about `room` bytes; answers how many bytes it used.
  std::size_t Decode(std::span<const std::uint8_t> data, std::vector<std::uint8_t>& out,
                     std::size_t room);
  // Nothing more will come: the end code was read, or the data is damaged.
  bool Ended() const { return ended_; }
  bool Complete() const { return complete_; }

 private:
  struct State;
  std::unique_ptr<State> state_;
  bool ended_ = false;
  bool complete_ = false;
};
