/*
 * Runs 3000 random insertions and removals on the object list and on a plain sequence side by
 * side, and compares the two after every fiftieth step.
 */
#include "report/pages/object_list.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "report/objects/shapes/line.h"

TEST(ObjectList, KeepsTheOrderThatAPlainListKeeps) {
  std::mt19937 random;
  qvObjectList list;
  qvObjectList::Objects plain;
  const auto stranger = qvMakeRef<qvLine>();
  for (int step = 0; step < 3000; ++step) {
    const auto place = plain.begin() + static_cast<std::ptrdiff_t>(random() % (plain.size() + 1));
    // The end has no object, so one that is in neither list stands for it: inserting there
    // appends, and removing it must fail.
    qvPDFObject* const there = place == plain.end() ? stranger.get() : place->get();
    if (random() % 5 < 3) {
      // The insertion invalidates place, so there was read from it before.
      list.Insert(*plain.insert(place, qvMakeRef<qvLine>()), there);
    } else if (place == plain.end()) {
      ASSERT_FALSE(list.Remove(*there));
    } else {
      ASSERT_EQ(list.FindAbove(*there), place + 1 == plain.end() ? nullptr : place[1].get());
      ASSERT_EQ(list.Remove(*there), there);
      plain.erase(place);
    }
    if (step % 50 != 49) continue;
    ASSERT_TRUE(list.All() == plain) << step;
  }
}
