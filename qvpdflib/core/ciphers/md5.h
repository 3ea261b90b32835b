// MD5 (RFC 1321), which the older encryption of documents and their identifiers are made of.
// It protects nothing by itself.
#pragma once

#include <array>

#include "core/ciphers/digest.h"

class qvMD5Context {
 public:
  using Digest = std::array<std::uint8_t, 16>;

  void Update(ByteView data) {
    blocks_.Add(data, [this](const std::uint8_t* block) { Compress(block); });
  }
  // After it the context is ready for another message.
  Digest Final();

 private:
  static constexpr std::array<std::uint32_t, 4> start{0x67452301, 0xEFCDAB89, 0x98BADCFE,
                                                      0x10325476};
  void Compress(const std::uint8_t* block);

  std::array<std::uint32_t, 4> state_ = start;
  DigestBlocks blocks_;
};

qvMD5Context::Digest qvMD5(ByteView data);
