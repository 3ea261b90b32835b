/*
 * Hands out memory for the heap's cells and takes it back. Small cells come from blocks that each
 * hold places of one size, first from a list of freed places, then from the unused rest of the
 * open block; large ones are allocated singly. Sweep destroys the cells that aren't marked, clears
 * the marks of the others and counts anew, so marking must be finished before it runs.
 */
#include "javascript/engine/memory/cell_space.h"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "javascript/engine/memory/heap.h"

namespace {

#ifdef __SANITIZE_ADDRESS__
// With the address sanitizer each cell is an allocation of its own, so that it can notice accesses
// beyond a cell or after its end.
constexpr bool one_by_one = true;
#else
constexpr bool one_by_one = false;
#endif

// JSCell::state_, also where no cell lives.
JSCellState& StateOf(void* place) {
  // The state follows the pointer to the virtual functions. FreePlace has its state at the same
  // offset behind next, so it can be read whether a cell lives there or not.
  return *reinterpret_cast<JSCellState*>(static_cast<char*>(place) + sizeof(void*));
}

// True when the cell stays.
bool SweepCell(void* place) {
  JSCellState& state = StateOf(place);
  if (state == JSCellState::Marked) {
    state = JSCellState::Unmarked;
    return true;
  }
  static_cast<JSCell*>(place)->~JSCell();
  state = JSCellState::Free;
  return false;
}

}  // namespace

struct JSCellSpace::FreePlace {
  FreePlace* next;
  JSCellState state;
};

struct JSCellSpace::Block {
  std::uint32_t place_size;
  std::uint32_t used = 0;  // places that were handed out since the block was made

  char* First() { return reinterpret_cast<char*>(this) + step; }
  std::size_t Places() const { return (block_size - step) / place_size; }
  static Block* Of(void* place) {
    // Works because blocks are aligned to their size: clearing the low bits of an address inside
    // leads to the start.
    return reinterpret_cast<Block*>(reinterpret_cast<std::uintptr_t>(place) & ~(block_size - 1));
  }
};

JSCellSpace::~JSCellSpace() {
  // Nothing is marked, so this destroys every cell.
  Sweep();
  for (char* region : regions_)
    std::free(region);
}

void* JSCellSpace::Allocate(std::size_t size) {
  size = (size + step - 1) & ~(step - 1);
  void* place;
  if (one_by_one || size > largest) {
    place = ::operator new(size);
    // Until a cell is constructed here, a sweep must not call a destructor on the raw memory.
    StateOf(place) = JSCellState::Free;
    large_.push_back({place, size});
  } else {
    FreePlace*& free = free_[size / step];
    if (free == nullptr) {
      place = AllocateFresh(size);
    } else {
      place = free;
      free = free->next;
    }
  }
  ++count_;
  size_ += size;
  return place;
}

void JSCellSpace::Release(void* place) {
  --count_;
  // Searched from the back, where the newest cells are. No destructor is run here.
  const auto large = std::find_if(large_.rbegin(), large_.rend(),
                                  [place](const LargeCell& cell) { return cell.place == place; });
  if (large != large_.rend()) {
    size_ -= large->size;
    ::operator delete(place);
    large_.erase(std::next(large).base());
    return;
  }
  const std::size_t place_size = Block::Of(place)->place_size;
  size_ -= place_size;
  FreePlace*& free = free_[place_size / step];
  free = new (place) FreePlace{free, JSCellState::Free};
}

void* JSCellSpace::AllocateFresh(std::size_t size) {
  Block*& open = open_[size / step];
  if (open == nullptr || open->used == open->Places()) {
    open = new (TakeBlock()) Block{static_cast<std::uint32_t>(size)};
    blocks_.push_back(open);
  }
  char* place = open->First() + open->used * size;
  ++open->used;
  StateOf(place) = JSCellState::Free;
  return place;
}

void* JSCellSpace::TakeBlock() {
  // Counts on AllocateFresh adding each block to blocks_; otherwise the same piece of a region
  // would be given out twice.
  const std::size_t next = blocks_.size() % blocks_at_once;
  if (next == 0) {
    void* region = std::aligned_alloc(block_size, blocks_at_once * block_size);
    if (region == nullptr) throw std::bad_alloc();
    regions_.push_back(static_cast<char*>(region));
  }
  return regions_.back() + next * block_size;
}

void JSCellSpace::Sweep() {
  count_ = 0;
  size_ = 0;
  SweepLargeCells();
  // SweepBlock links every free place again, also those that were free before, so the old lists
  // have to go first.
  std::fill(std::begin(free_), std::end(free_), nullptr);
  for (Block* block : blocks_)
    SweepBlock(*block, free_[block->place_size / step]);
}

void JSCellSpace::SweepBlock(Block& block, FreePlace*& free) {
  // Stops at used, since places beyond it have no state yet. Going backwards puts the lowest
  // address at the head of the list.
  for (std::size_t i = block.used; i-- > 0;) {
    char* place = block.First() + i * block.place_size;
    if (StateOf(place) != JSCellState::Free && SweepCell(place)) {
      ++count_;
      size_ += block.place_size;
    } else {
      free = new (place) FreePlace{free, JSCellState::Free};
    }
  }
}

void JSCellSpace::SweepLargeCells() {
  const auto dead = std::remove_if(large_.begin(), large_.end(), [this](const LargeCell& cell) {
    if (StateOf(cell.place) != JSCellState::Free && SweepCell(cell.place)) {
      ++count_;
      size_ += cell.size;
      return false;
    }
    ::operator delete(cell.place);
    return true;
  });
  large_.erase(dead, large_.end());
}
