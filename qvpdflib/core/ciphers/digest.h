// What MD5 and SHA-256 share: a message goes through them in blocks of 64 bytes, and is
// closed by a bit, zeros and its length.
#pragma once

#include <algorithm>
#include <cstring>

#include "core/filters/coder.h"

class DigestBlocks {
 public:
  static constexpr std::size_t size = 64;

  template <class Compress>
  void Add(ByteView data, Compress compress) {
    length_ += data.size();
    if (filled_ > 0) {
      const std::size_t part = std::min(size - filled_, data.size());
      std::copy_n(data.begin(), part, block_ + filled_);
      filled_ += part;
      data = data.subspan(part);
      if (filled_ < size) return;
      compress(block_);
      filled_ = 0;
    }
    for (; data.size() >= size; data = data.subspan(size))
      compress(data.data());
    std::copy(data.begin(), data.end(), block_);
    filled_ = data.size();
  }

  template <class Compress>
  void Close(bool big_endian, Compress compress) {
    std::uint64_t bits = length_ * 8;
    if (big_endian) bits = __builtin_bswap64(bits);
    constexpr std::uint8_t padding[size] = {0x80};
    Add({padding, (filled_ < 56 ? 56 : 120) - filled_}, compress);
    std::uint8_t tail[8];
    std::memcpy(tail, &bits, sizeof tail);
    Add(tail, compress);
    length_ = 0;
  }

 private:
  std::uint64_t length_ = 0;  // of the message, in bytes
  std::size_t filled_ = 0;
  std::uint8_t block_[size] = {};
};
