/*
 * Checks how an array grows, fills and frees its memory, and that it copes with arguments taken
 * from its own elements and with elements that can't be copied.
 */
#include "core/values/array.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

namespace {

TEST(Array, GrowsByHalfOrByItsStep) {
  qvArray<int, int> numbers;
  std::vector<std::size_t> capacities;
  for (int i = 0; i < 14; ++i) {
    numbers.Add(i);
    if (capacities.empty() || capacities.back() != numbers.GetCapacity()) {
      capacities.push_back(numbers.GetCapacity());
    }
  }
  // Half of the capacity is added, but at least one: 1 to 2, then 9 + 4 = 13 and 13 + 6 = 19.
  EXPECT_EQ(capacities, (std::vector<std::size_t>{1, 2, 3, 4, 6, 9, 13, 19}));
  EXPECT_TRUE(numbers.SetCount(20, 100));
  EXPECT_EQ(numbers.GetCapacity(), 119u);
  EXPECT_EQ(numbers[19], 0);
  EXPECT_TRUE(numbers.SetCount(0));
  EXPECT_EQ(numbers.GetCapacity(), 0u);
}

TEST(Array, TakesItsOwnElementsAndRefusesMissingOnes) {
  qvArray<std::string> texts{"a long text that needs a block of its own"};
  for (int i = 0; i < 5; ++i)
    texts.Add(texts[0]);
  // The text comes out of the array being changed, so it has to survive the move to a larger
  // block. Six texts become ten here; index 12 then makes 13.
  texts.InsertAt(0, texts[5], 4);
  texts.SetAtGrow(12, texts[0]);
  EXPECT_EQ(texts.GetCount(), 13u);
  EXPECT_EQ(texts[12], texts[9]);
  EXPECT_EQ(texts[11], "");
  EXPECT_THROW(texts[13], qvResultException);
  EXPECT_THROW(texts.RemoveAt(12, 2), qvResultException);
  texts.RemoveAt(1, 12);
  EXPECT_EQ(texts.GetCount(), 1u);

  qvArray<std::unique_ptr<int>> owners;
  for (int i = 0; i < 3; ++i)
    owners.Add(std::make_unique<int>(i));
  EXPECT_EQ(*owners[2], 2);
}

}  // namespace
