// Values by object number. Numbers run from 1 on in most files, but a small one may as well call
// its only page number 8,388,607: memory is taken in blocks, where there are numbers.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

template <class T>
class qvNumberTable {
 public:
  // Null where nothing was set near the number.
  const T* Find(std::uint32_t number) const {
    const std::size_t block = number / block_size;
    return block < blocks_.size() && blocks_[block] ? &(*blocks_[block])[number % block_size]
                                                    : nullptr;
  }
  T* Find(std::uint32_t number) {
    return const_cast<T*>(static_cast<const qvNumberTable*>(this)->Find(number));
  }
  // A new value is as T's constructor makes it.
  T& operator[](std::uint32_t number) {
    const std::size_t block = number / block_size;
    if (block >= blocks_.size()) blocks_.resize(block + 1);
    if (!blocks_[block]) blocks_[block] = std::make_unique<Block>();
    return (*blocks_[block])[number % block_size];
  }
  void RemoveAll() { blocks_.clear(); }

 private:
  static constexpr std::size_t block_size = 512;
  using Block = std::array<T, block_size>;

  std::vector<std::unique_ptr<Block>> blocks_;
};
