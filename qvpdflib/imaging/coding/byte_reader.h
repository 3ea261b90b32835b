// Numbers in a row of bytes, for picture files. Reading beyond the end gives zeros and is
// remembered, so that a reader checks once for a whole group.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>

class NumberReader {
 public:
  enum class First { LowByte, HighByte };
  explicit NumberReader(std::span<const std::uint8_t> data, First first = First::LowByte)
      : data_(data), first_(first) {}

  std::uint8_t Byte() { return static_cast<std::uint8_t>(Number(1)); }
  std::uint16_t Word() { return static_cast<std::uint16_t>(Number(2)); }
  std::uint32_t Long() { return Number(4); }
  // The next bytes themselves; all that are left when there are fewer.
  std::span<const std::uint8_t> Take(std::uint64_t count) {
    const std::size_t left = data_.size() - position_;
    if (count > left) good_ = false;
    const auto taken = data_.subspan(position_, std::min<std::uint64_t>(count, left));
    position_ += taken.size();
    return taken;
  }
  void Skip(std::uint64_t count) { Take(count); }
  void Seek(std::uint64_t position) {
    if (position > data_.size()) good_ = false;
    position_ = static_cast<std::size_t>(std::min<std::uint64_t>(position, data_.size()));
  }

  std::size_t Position() const { return position_; }
  bool IsGood() const { return good_; }

 private:
  std::uint32_t Number(std::size_t size) {
    std::uint32_t value = 0;
    std::size_t shift = 0;
    for (const std::uint8_t byte : Take(size)) {
      value = first_ == First::HighByte ? value << 8 | byte : value | std::uint32_t{byte} << shift;
      shift += 8;
    }
    return value;
  }

  std::span<const std::uint8_t> data_;
  First first_;
  std::size_t position_ = 0;
  bool good_ = true;
};
