/*
 * Checks the conversion of inks to colours at fixed grid points, then compares the byte version
 * with the floating-point one, allowing a difference of one step in 255.
 */
#include "imaging/color/cmyk.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

TEST(CMYK, TheTableHoldsKnownColors) {
  EXPECT_EQ(qvCMYKGridColor(0, 0, 0), 0xFFFFFFu);
  // With red in the lowest byte this is red 2, green 173, blue 237: full cyan.
  EXPECT_EQ(qvCMYKGridColor(10, 0, 0), 0xEDAD02u);
  EXPECT_EQ(qvCMYKGridColor(0, 10, 0), 0x8C02EBu);
  EXPECT_EQ(qvCMYKGridColor(0, 0, 10), 0x00EFFDu);
  EXPECT_EQ(qvCMYKGridColor(10, 10, 10), 0x363536u);
  EXPECT_EQ(qvCMYKGridColor(5, 5, 5), 0x7B828Fu);
}

// Pictures take the quick way, single colours the exact one: nobody may see where they meet.
TEST(CMYK, BytesAndNumbersGiveTheSameColors) {
  for (int i = 0; i < 4000; ++i) {
    // 7, 31 and 101 are odd, so each product passes through all 256 byte values; black takes 0,
    // 51, 102, 153 and 204.
    const std::uint8_t inks[] = {
        static_cast<std::uint8_t>(i * 7), static_cast<std::uint8_t>(i * 31),
        static_cast<std::uint8_t>(i * 101), static_cast<std::uint8_t>(i % 5 * 51)};
    const std::uint32_t color = qvCMYKToCOLORREF(inks[0], inks[1], inks[2], inks[3]);
    const qvRGB exact =
        qvCMYKToRGB(inks[0] / 255.0, inks[1] / 255.0, inks[2] / 255.0, inks[3] / 255.0);
    ASSERT_NEAR(color & 0xFF, exact.red * 255, 1);
    ASSERT_NEAR(color >> 8 & 0xFF, exact.green * 255, 1);
    ASSERT_NEAR(color >> 16, exact.blue * 255, 1);
  }
  EXPECT_EQ(qvCMYKToCOLORREF(10, 20, 30, 255), 0u);
  // Not a number counts as no ink.
  EXPECT_EQ(qvCMYKToRGB(NAN, 0, 0, 0).red, 1);
}

}  // namespace
