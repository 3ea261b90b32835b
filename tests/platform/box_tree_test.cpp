/*
 * Compares the boxes the tree reports for an area with those a plain loop over all boxes finds.
 * The generator keeps its default seed, so a failure comes back on the next run.
 */
#include "platform/box_tree.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <set>

TEST(BoxTree, FindsAllThatTouchAnArea) {
  std::mt19937 random;
  const auto number = [&](int end) { return static_cast<float>(random() % end); };
  const auto make_box = [&](int longest) {
    const float x = number(100), y = number(100);
    return qvRectF{x, y, x + number(longest), y + number(longest)};
  };
  // Box 0 holds only NAN, which fails each comparison in the loop below, so the tree must not
  // report it either.
  std::vector<qvRectF> boxes{{NAN, NAN, NAN, NAN}};
  for (int i = 0; i < 300; ++i)
    boxes.push_back(make_box(i % 7 == 0 ? 50 : 3));
  const qvBoxTree tree(boxes);
  for (int i = 0; i < 200; ++i) {
    const qvRectF area = make_box(i % 2 ? 20 : 1);
    std::set<std::size_t> found, there;
    tree.Any(area, [&](std::size_t box) {
      found.insert(box);
      // False lets the search go on, so that all hits are gathered and not just the first.
      return false;
    });
    for (std::size_t box = 0; box < boxes.size(); ++box) {
      if (boxes[box].left <= area.right && boxes[box].right >= area.left &&
          boxes[box].top <= area.bottom && boxes[box].bottom >= area.top)
        there.insert(box);
    }
    EXPECT_EQ(found, there);
  }
  EXPECT_TRUE(tree.Any({0, 0, 200, 200}, [](std::size_t box) { return box == 17; }));
  EXPECT_FALSE(qvBoxTree().Any({0, 0, 200, 200}, [](std::size_t) { return true; }));
}
