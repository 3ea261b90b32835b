// AES (FIPS 197) with keys of 128 and 256 bits, on single blocks and on chains of them. Uses
// the processor's own instructions where there are some.
#pragma once

#include <array>

#include "core/filters/coder.h"

class qvAESContext {
 public:
  static constexpr std::size_t block_size = 16;
  using Block = std::array<std::uint8_t, block_size>;

  // False, and nothing changed, unless the key has 16 or 32 bytes. Without hardware the
  // same comes out, slower.
  bool SetKey(ByteView key, bool use_hardware = true);

  void EncryptBlock(std::uint8_t* block) const;
  void DecryptBlock(std::uint8_t* block) const;

  // Cipher block chaining over whole blocks, in place. `chain` is the vector that the first
  // block is mixed with, and afterwards the last encrypted block.
  void EncryptChain(std::span<std::uint8_t> blocks, Block& chain) const;
  void DecryptChain(std::span<std::uint8_t> blocks, Block& chain) const;

 private:
  using Schedule = std::array<std::uint8_t, 15 * block_size>;  // one key for each round

  alignas(16) Schedule encryption_{};
  alignas(16) Schedule decryption_{};
  int rounds_ = 0;
  bool hardware_ = false;
};
