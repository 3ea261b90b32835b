#include "colorspace/shadings/pattern.h"

#include <gtest/gtest.h>

// Readers insist on the list, be it empty.
TEST(Pattern, ACopyHasItsListOfResources) {
  const auto pattern = qvMakeRef<qvPDFPattern>();
  ASSERT_TRUE(pattern->ReadText("<</PatternType 1/Resources<<>>>>"));
  const auto copy = qvMakeRef<qvPDFPattern>();
  ASSERT_TRUE(copy->CopyFrom(*pattern));
  EXPECT_TRUE(copy->GetResources().HasValue());
}
