// RC4, the cipher of the older encryption of documents. Its key stream runs on from call to
// call; encrypting and decrypting are the same.
#pragma once

#include <array>

#include "core/filters/coder.h"

class qvRC4Context {
 public:
  // The key has one byte at least.
  explicit qvRC4Context(ByteView key);
  void Crypt(std::span<std::uint8_t> data);

 private:
  std::array<std::uint8_t, 256> state_;
  std::uint8_t i_ = 0;
  std::uint8_t j_ = 0;
};
