/*
 * Checks how MulDiv rounds and fails, when strong and weak holders let go of their object, and how
 * a budget of memory and nesting is used up and given back.
 */
#include "platform/base.h"

#include <gtest/gtest.h>

#include <memory>

TEST(MulDiv, RoundsToNearestWithHalvesAwayFromZero) {
  const struct {
    std::int32_t value, numerator, denominator, expected;
  } cases[] = {
      {1, 1, 2, 1},
      {-1, 1, 2, -1},
      {1, -1, -2, 1},
      {7, 1, 3, 2},
      {2'000'000'000, 3, 4, 1'500'000'000},
      {5, 1, 0, -1},
      {2'000'000'000, 2, 1, -1},
  };
  // 2'000'000'000 * 3 needs more than 32 bits between the steps though the quotient fits; a
  // quotient that doesn't fit, 4'000'000'000, gives -1 just as a zero denominator does.
  for (const auto& c : cases) {
    EXPECT_EQ(MulDiv(c.value, c.numerator, c.denominator), c.expected)
        << c.value << " * " << c.numerator << " / " << c.denominator;
  }
}

namespace {
struct Counted {
  explicit Counted(int* deaths) : deaths(deaths) {}
  void AddRef() { ++count; }
  void Release() {
    if (--count == 0) {
      ++*deaths;
      delete this;
    }
  }
  // The maker's own reference. qvMakeRef takes it over without adding one, or the last holder
  // would leave a count of 1 and deaths at 0.
  int count = 1;
  int* deaths;
};
struct Node : qvWeakTarget {};
}  // namespace

TEST(Holders, TheLastReferenceDeletes) {
  int deaths = 0;
  {
    auto first = qvMakeRef<Counted>(&deaths);
    qvRef<Counted> second(first.get());
    first.reset();
    EXPECT_EQ(deaths, 0);
    first = second;
    first = first;
    EXPECT_EQ(second->count, 2);
  }
  EXPECT_EQ(deaths, 1);
}

TEST(Holders, AWeakPointerForgetsItsObject) {
  auto node = std::make_unique<Node>();
  qvWeak<Node> weak(node.get());
  const qvWeak<Node> copy = weak;
  EXPECT_EQ(copy.get(), node.get());
  node.reset();
  EXPECT_FALSE(weak);
  EXPECT_FALSE(copy);
}

TEST(Limits, MemoryAndNestingEnd) {
  Limits limits({.memory = 100, .single = 60, .nesting = 1});
  EXPECT_FALSE(limits.Take(61));
  EXPECT_TRUE(limits.Take(60));
  // 60 of 100 are taken, so 40 are left and 41 is too much.
  EXPECT_FALSE(limits.Allows(41));
  limits.GiveBack(60);
  EXPECT_TRUE(limits.Allows(41));
  Limits::Level outer(limits);
  EXPECT_TRUE(outer);
  EXPECT_FALSE(Limits::Level(limits));
}
