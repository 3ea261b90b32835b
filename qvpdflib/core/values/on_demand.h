// Members that most objects of a class never use, in a block that is made when the first of them is
// changed. Until then they cost one pointer, and read as they are declared.
#pragma once

#include <memory>

template <class Block>
class qvOnDemand {
 public:
  qvOnDemand() = default;
  qvOnDemand& operator=(const qvOnDemand& other) {
    block_ = other.block_ ? std::make_unique<Block>(*other.block_) : nullptr;
    return *this;
  }

  const Block& operator*() const {
    static const Block usual{};
    return block_ ? *block_ : usual;
  }
  const Block* operator->() const { return &**this; }
  explicit operator bool() const { return block_ != nullptr; }

  Block& Edit() {
    if (!block_) block_ = std::make_unique<Block>();
    return *block_;
  }
  // Records set every member; the value that one has already makes no block.
  template <class Value>
  void Set(Value Block::*member, Value value) {
    if (!((**this).*member == value)) Edit().*member = std::move(value);
  }
  void Reset() { block_ = nullptr; }

 private:
  std::unique_ptr<Block> block_;
};
