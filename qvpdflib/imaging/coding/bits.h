// Bits in a row of bytes: what the fax, LZW and JBIG2 codes are made of. BitReader and BitWriter
// take the most significant bit of a byte first, as nearly all formats do; GIF wants the others.
// The reader keeps 64 bits at hand, so that a decoder looks up several at once; behind the end
// of the data it gives zeros and says so.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

enum class BitOrder { MostSignificantFirst, LeastSignificantFirst };

template <BitOrder order>
class BasicBitReader {
 public:
  explicit BasicBitReader(std::span<const std::uint8_t> data)
      : begin_(data.data()), next_(data.data()), end_(data.data() + data.size()) {}

  // After this at least 56 bits can be peeked at and skipped.
  void Fill() {
    if (end_ - next_ >= 8) {
      window_ |= msb_first ? Load(next_) >> held_ : Load(next_) << held_;
      next_ += (63 - held_) >> 3;
      held_ |= 56;
    } else {
      FillSlowly();
    }
  }
  // The next bits as a number; 1 to 32 of them, no more than Fill has made sure of.
  std::uint32_t Peek(int count) const {
    if constexpr (msb_first) return static_cast<std::uint32_t>(window_ >> 32) >> (32 - count);
    return static_cast<std::uint32_t>(window_) & (~std::uint32_t{0} >> (32 - count));
  }
  void Skip(int count) {
    window_ = msb_first ? window_ << count : window_ >> count;
    held_ -= count;
  }
  // How many 1 bits, or 0 bits, come next among those at hand.
  int CountOnes() const { return CountZerosOf(~window_); }
  int CountZeros() const { return CountZerosOf(window_); }

  std::uint32_t Read(int count) {
    Fill();
    const std::uint32_t value = Peek(count);
    Skip(count);
    return value;
  }
  void SkipToByte() { Skip(held_ & 7); }

  // Bits consumed since the beginning. More than the data has: some of them were invented.
  std::uint64_t Position() const {
    return static_cast<std::uint64_t>(next_ - begin_ + invented_) * 8 -
           static_cast<std::uint64_t>(held_);
  }
  std::uint64_t Size() const { return static_cast<std::uint64_t>(end_ - begin_) * 8; }
  bool IsAtEnd() const { return Position() >= Size(); }
  bool IsPastEnd() const { return Position() > Size(); }
  // Bytes that were consumed, a partly used one included.
  std::size_t UsedBytes() const {
    return static_cast<std::size_t>((IsPastEnd() ? Size() : Position() + 7) / 8);
  }

 private:
  static constexpr bool msb_first = order == BitOrder::MostSignificantFirst;

  static std::uint64_t Load(const std::uint8_t* bytes) {
    std::uint64_t word;
    std::memcpy(&word, bytes, 8);
    constexpr bool as_stored = (std::endian::native == std::endian::big) == msb_first;
    return as_stored ? word : __builtin_bswap64(word);
  }
  void FillSlowly() {
    for (; held_ < 56; held_ += 8) {
      if (next_ == end_) {
        ++invented_;
        continue;
      }
      window_ |= std::uint64_t{*next_++} << (msb_first ? 56 - held_ : held_);
    }
  }
  int CountZerosOf(std::uint64_t word) const {
    return std::min(msb_first ? std::countl_zero(word) : std::countr_zero(word), held_);
  }

  const std::uint8_t* begin_;
  const std::uint8_t* next_;  // the first byte that is not in the window
  const std::uint8_t* end_;
  std::uint64_t window_ = 0;     // the next bits, from the highest one down (or the lowest one up)
  int held_ = 0;                 // how many of them count
  std::ptrdiff_t invented_ = 0;  // zero bytes given behind the end
};
using BitReader = BasicBitReader<BitOrder::MostSignificantFirst>;

template <BitOrder order>
class BasicBitWriter {
 public:
  // Appends the low `count` bits of the value, at most 32; its other bits must be 0.
  void Put(std::uint32_t value, int count) {
    if constexpr (msb_first) {
      window_ = window_ << count | value;
    } else {
      window_ |= std::uint64_t{value} << held_;
    }
    held_ += count;
    while (held_ >= 8)
      PutByte();
  }
  void PadToByte() {
    if (held_ > 0) Put(0, 8 - held_);
  }
  // The complete bytes so far.
  std::vector<std::uint8_t>& Bytes() { return bytes_; }

 private:
  static constexpr bool msb_first = order == BitOrder::MostSignificantFirst;

  void PutByte() {
    held_ -= 8;
    if constexpr (msb_first) {
      bytes_.push_back(static_cast<std::uint8_t>(window_ >> held_));
    } else {
      bytes_.push_back(static_cast<std::uint8_t>(window_));
      window_ >>= 8;
    }
  }

  std::vector<std::uint8_t> bytes_;
  std::uint64_t window_ = 0;
  int held_ = 0;
};
using BitWriter = BasicBitWriter<BitOrder::MostSignificantFirst>;

// The same bytes, the bits of each in the opposite order.
inline std::vector<std::uint8_t> ReverseBits(std::span<const std::uint8_t> bytes) {
  std::vector<std::uint8_t> reversed(bytes.begin(), bytes.end());
  for (std::uint8_t& byte : reversed) {
    byte = static_cast<std::uint8_t>(byte >> 4 | byte << 4);
    byte = static_cast<std::uint8_t>((byte >> 2 & 0x33) | (byte & 0x33) << 2);
    byte = static_cast<std::uint8_t>((byte >> 1 & 0x55) | (byte & 0x55) << 1);
  }
  return reversed;
}
