// SHA-256 (FIPS 180-4).
#pragma once

#include <array>

#include "core/ciphers/digest.h"

class qvSHA256Context {
 public:
  using Digest = std::array<std::uint8_t, 32>;

  // Pieces may have any length; what fills no block waits in blocks_ for more data or for Final.
  void Update(ByteView data) {
    blocks_.Add(data, [this](const std::uint8_t* block) { Compress(block); });
  }
  // After it the context is ready for another message.
  Digest Final();

 private:
  static constexpr std::array<std::uint32_t, 8> start{0x6A09E667, 0xBB67AE85, 0x3C6EF372,
                                                      0xA54FF53A, 0x510E527F, 0x9B05688C,
                                                      0x1F83D9AB, 0x5BE0CD19};
  // Reads exactly 64 bytes and adds their effect to state_.
  void Compress(const std::uint8_t* block);

  // Carries the result from block to block, so the order of the pieces matters.
  std::array<std::uint32_t, 8> state_ = start;
  DigestBlocks blocks_;
};

qvSHA256Context::Digest qvSHA256(ByteView data);
