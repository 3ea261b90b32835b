// The octree of the quantiser: the colours of a picture, of which the least important are folded
// into their parents until few enough are left. A pixel has four channels, the first lowest.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <span>
#include <vector>

constexpr int qvChannelOf(std::uint32_t pixel, std::size_t channel) {
  return static_cast<int>(pixel >> 8 * channel & 255);
}

class qvColorTree {
 public:
  qvColorTree(std::span<const std::uint32_t> pixels, bool four_channels, std::size_t most_colors);

  const std::vector<std::uint32_t>& GetPalette() const { return palette_; }
  // Of the palette, for one of the picture's own pixels.
  std::uint32_t ColorFor(std::uint32_t pixel) const;

 private:
  struct Node {
    std::array<std::int64_t, 4> sums = {};
    std::array<std::uint32_t, 8> children = {};  // 0 = none, for the root is nobody's child
    std::uint32_t parent = 0;
    std::uint32_t count = 0;
    std::uint32_t place = 0;  // in the heap, from 1; 0 = not there
    std::uint8_t child_count = 0;
    std::uint8_t slot = 0;  // in its parent
    std::uint8_t depth = 0;
  };
  // The key stands beside the node's number, so that sorting doesn't have to visit the nodes.
  struct HeapEntry {
    std::uint64_t key = 0;
    std::uint32_t node = 0;
  };

  std::uint8_t SlotOf(std::uint32_t pixel, int depth) const;
  void Add(std::uint32_t pixel);
  void FoldFirst();
  void Sort(std::uint32_t node);
  void MoveDown(std::size_t place);
  void MoveUp(std::size_t place);
  void Exchange(std::size_t a, std::size_t b);

  bool four_channels_;
  std::deque<Node> nodes_{1};
  std::vector<HeapEntry> heap_{1};
  std::vector<std::uint32_t> palette_;
};
