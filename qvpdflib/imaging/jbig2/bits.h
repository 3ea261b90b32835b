// Reads what JBIG2 segments consist of besides arithmetic codes: fields, Huffman codes, blocks
// of bytes. Reading beyond the end gives zeros and is remembered, so that a caller may read
// several fields and ask once.
#pragma once

#include "imaging/coding/bits.h"

class Jbig2Bits {
 public:
  Jbig2Bits() : Jbig2Bits(std::span<const std::uint8_t>()) {}
  explicit Jbig2Bits(std::span<const std::uint8_t> data) : data_(data), reader_(data) {}

  // At most 32 bits.
  std::uint32_t Read(int count) { return count == 0 ? 0 : reader_.Read(count); }
  std::uint8_t ReadByte() { return static_cast<std::uint8_t>(Read(8)); }
  std::int8_t ReadSignedByte() { return static_cast<std::int8_t>(Read(8)); }

  void SkipToByte() { reader_.SkipToByte(); }
  // All whole bytes that are left.
  std::span<const std::uint8_t> Rest() {
    SkipToByte();
    return data_.subspan(reader_.UsedBytes());
  }
  // The next whole bytes; fewer when the data ends before.
  std::span<const std::uint8_t> Take(std::size_t count) {
    const std::span<const std::uint8_t> rest = Rest();
    failed_ = Failed() || count > rest.size();
    const auto taken = rest.first(std::min(count, rest.size()));
    data_ = rest.subspan(taken.size());
    reader_ = BitReader(data_);
    return taken;
  }

  bool Failed() const { return failed_ || reader_.IsPastEnd(); }
  void Fail() { failed_ = true; }

 private:
  std::span<const std::uint8_t> data_;
  BitReader reader_;
  bool failed_ = false;
};
