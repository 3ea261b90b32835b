// Memory for the cells of a heap: blocks of equal places for each size, so that making a cell
// takes a few instructions and what is left can be visited in order. With the address sanitizer
// each cell is an allocation of its own, so that every use of a dead one is found.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

class JSCell;

// Stands in every place right behind the address that a cell begins with.
enum class JSCellState : std::uint8_t { Free, Unmarked, Marked };

class JSCellSpace {
 public:
  JSCellSpace() = default;
  ~JSCellSpace();
  JSCellSpace(const JSCellSpace&) = delete;
  JSCellSpace& operator=(const JSCellSpace&) = delete;

  // Throws std::bad_alloc.
  void* Allocate(std::size_t size);
  // Takes a place back in which no cell came to life.
  void Release(void* place);
  // Destroys the cells that aren't marked and takes the marks off the others.
  void Sweep();

  std::size_t Count() const { return count_; }
  // Bytes in use by cells.
  std::size_t Size() const { return size_; }

 private:
  static constexpr std::size_t step = 16;
  static constexpr std::size_t largest = 256;  // greater cells are allocated one by one
  static constexpr std::size_t block_size = 1 << 16;
  static constexpr std::size_t blocks_at_once = 16;  // taken from the system

  struct FreePlace;
  struct Block;
  struct LargeCell {
    void* place;
    std::size_t size;
  };

  void* AllocateFresh(std::size_t size);
  void* TakeBlock();
  void SweepBlock(Block& block, FreePlace*& free);
  void SweepLargeCells();

  // For each size: places that are free again, and the block whose places are handed out next.
  FreePlace* free_[largest / step + 1] = {};
  Block* open_[largest / step + 1] = {};
  std::vector<Block*> blocks_;
  std::vector<char*> regions_;  // blocks_at_once blocks each
  std::vector<LargeCell> large_;
  std::size_t count_ = 0;
  std::size_t size_ = 0;
};
