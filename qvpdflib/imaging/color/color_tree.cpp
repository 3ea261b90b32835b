/*
 * Reduces pixels to a palette with a tree that splits by one bit of the channels at each level.
 * Adding a pixel counts it in a node at full depth; a heap orders the nodes that hold pixels, and
 * the first is folded into its parent until few enough remain. Their averages form the palette in
 * heap order, so ColorFor walks down to the node left for a pixel and takes its place as the
 * index.
 */
#include "imaging/color/color_tree.h"

namespace {

// Levels use bits 7 to 1; colours that differ only in the lowest bit share a leaf and are
// averaged.
constexpr int color_tree_depth = 7;

}  // namespace

qvColorTree::qvColorTree(std::span<const std::uint32_t> pixels, bool four_channels,
                         std::size_t most_colors)
    : four_channels_(four_channels) {
  for (const std::uint32_t pixel : pixels)
    Add(pixel);
  // A fold needn't shrink the heap, as a parent without pixels of its own enters it then.
  // most_colors must be at least 1: the root has no parent to take it.
  while (heap_.size() - 1 > most_colors)
    FoldFirst();
  for (std::size_t place = 1; place < heap_.size(); ++place) {
    const Node& node = nodes_[heap_[place].node];
    std::uint32_t& color = palette_.emplace_back();
    for (std::size_t channel = 0; channel < 4; ++channel)
      color |= std::uint32_t((node.sums[channel] + node.count / 2) / node.count) << 8 * channel;
  }
}

std::uint8_t qvColorTree::SlotOf(std::uint32_t pixel, int depth) const {
  const auto bit = [&](std::size_t channel) {
    return qvChannelOf(pixel, channel) >> (7 - depth) & 1;
  };
  // Three channels give each combination its own slot. With four, sixteen combinations share eight
  // slots: bit(1) alone makes 3, and so do bit(2) and bit(0).
  return static_cast<std::uint8_t>(four_channels_ ? 3 * bit(1) + 2 * bit(2) + bit(3) + bit(0)
                                                  : 4 * bit(1) + 2 * bit(0) + bit(2));
}

void qvColorTree::Add(std::uint32_t pixel) {
  std::uint32_t node = 0;
  for (int depth = 0; depth < color_tree_depth; ++depth) {
    const std::uint8_t slot = SlotOf(pixel, depth);
    std::uint32_t& child = nodes_[node].children[slot];
    // 0 is the root, which is nobody's child, so it can mean "none".
    if (!child) {
      child = static_cast<std::uint32_t>(nodes_.size());
      nodes_.push_back({.parent = node, .slot = slot, .depth = std::uint8_t(depth + 1)});
      ++nodes_[node].child_count;
    }
    node = child;
  }
  Node& leaf = nodes_[node];
  for (std::size_t channel = 0; channel < 4; ++channel)
    leaf.sums[channel] += qvChannelOf(pixel, channel);
  ++leaf.count;
  Sort(node);
}

// The first one never has children.
void qvColorTree::FoldFirst() {
  const Node& node = nodes_[heap_[1].node];
  Exchange(1, heap_.size() - 1);
  heap_.pop_back();
  MoveDown(1);

  Node& parent = nodes_[node.parent];
  for (std::size_t channel = 0; channel < 4; ++channel)
    parent.sums[channel] += node.sums[channel];
  parent.count += node.count;
  --parent.child_count;
  parent.children[node.slot] = 0;
  // Comes after the changes above, because the key is made from the counts.
  Sort(node.parent);
}

std::uint32_t qvColorTree::ColorFor(std::uint32_t pixel) const {
  const Node* node = &nodes_[0];
  while (node->depth < color_tree_depth) {
    const std::uint32_t child = node->children[SlotOf(pixel, node->depth)];
    if (!child) break;
    node = &nodes_[child];
  }
  // For pixels the tree was built from; their path ends at a node in the heap. Place 0 is unused,
  // hence the 1.
  return palette_[node->place - 1];
}

// ---- The heap: fewer children first, then fewer pixels for its depth ----

void qvColorTree::Sort(std::uint32_t number) {
  Node& node = nodes_[number];
  if (!node.place) {
    node.place = static_cast<std::uint32_t>(heap_.size());
    heap_.push_back({0, number});
  }
  // Of equal counts the deeper goes first: 1000 pixels count 7 at depth 7, 31 at depth 5.
  heap_[node.place].key = std::uint64_t{node.child_count} << 32 | node.count >> node.depth;
  MoveDown(node.place);
  MoveUp(node.place);
}

void qvColorTree::MoveDown(std::size_t place) {
  for (std::size_t child = 2 * place; child < heap_.size(); place = child, child *= 2) {
    if (child + 1 < heap_.size() && heap_[child + 1].key < heap_[child].key) ++child;
    if (heap_[place].key <= heap_[child].key) return;
    Exchange(place, child);
  }
}

void qvColorTree::MoveUp(std::size_t place) {
  for (; place > 1 && heap_[place].key < heap_[place / 2].key; place /= 2)
    Exchange(place, place / 2);
}

// Entries move only together with the places their nodes remember; Sort and ColorFor depend on
// these.
void qvColorTree::Exchange(std::size_t a, std::size_t b) {
  std::swap(heap_[a], heap_[b]);
  nodes_[heap_[a].node].place = static_cast<std::uint32_t>(a);
  nodes_[heap_[b].node].place = static_cast<std::uint32_t>(b);
}
