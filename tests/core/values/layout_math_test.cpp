/*
 * Checks small pieces of integer and point arithmetic against results worked out by hand, and the
 * writing of a bit pattern into a range of flags.
 */
#include "core/values/layout_math.h"

#include <gtest/gtest.h>

#include "core/values/bit_sets.h"

namespace {

TEST(LayoutMath, TolerancesAndMinimumWidths) {
  // The differences are 5, 4 and -5, and 2 percent of 200 is 4: a difference just as large as the
  // tolerance still counts as equal.
  EXPECT_EQ(qvCompareWithTolerance(105, 100, 200, 2), 1);
  EXPECT_EQ(qvCompareWithTolerance(104, 100, 200, 2), 0);
  EXPECT_EQ(qvCompareWithTolerance(95, 100, 200, 2), -1);
  EXPECT_EQ(qvEnsureMinimumPixelWidth(5, 96), 37);
  EXPECT_EQ(qvEnsureMinimumPixelWidth(8, 96), 8);
  EXPECT_EQ(qvOverlapOnAxis({0, 0, 10, 10}, {5, 50, 20, 60}, Axis::Horizontal),
            (qvRect{5, 90, 10, 100}));
  EXPECT_FALSE(qvOverlapOnAxis({0, 0, 10, 10}, {5, 50, 20, 60}, Axis::Vertical));
}

TEST(LayoutMath, PointsOnCurvesAndAroundCentres) {
  const auto points = qvBezierPoints({0, 0}, {0, 8}, {8, 8}, {8, 0}, 3);
  // Three points stand at the start, the half and the end; the half is (0 + 3*0 + 3*8 + 8) / 8 = 4
  // across and (0 + 3*8 + 3*8 + 0) / 8 = 6 down.
  EXPECT_EQ(points, (std::vector<qvPointF>{{0, 0}, {4, 6}, {8, 0}}));
  std::vector<qvPointF> corners = {{0, 0}, {9, 0}, {0, 9}, {9, 9}};
  EXPECT_TRUE(qvSortPointsByAngle(corners, 4));
  EXPECT_EQ(corners, (std::vector<qvPointF>{{0, 0}, {9, 0}, {9, 9}, {0, 9}}));
  EXPECT_FALSE(qvSortPointsByAngle(corners, 3));
  EXPECT_EQ(qvRotatePoint({1, 2}, 100, 50, 895), (qvPoint{2, 1}));
  // The coordinates change places and count from the far sides: 50 - 2 = 48 and 100 - 1 = 99.
  EXPECT_EQ(qvRotatePoint({1, 2}, 100, 50, -900), (qvPoint{48, 99}));
}

TEST(BitSets, RangesTakeThePattern) {
  std::uint8_t flags = 0b1000'0001;
  // Bits 1 and 3 are set and bit 2 is cleared; bits 0 and 7 lie outside the range and stay.
  qvSetBitRange(1, 3, flags, 0b101);
  EXPECT_EQ(flags, 0b1000'1011);
  // A bit that is left over goes into the last flag; where more are, they leave it alone.
  flags = 0;
  qvSetBitRange(0, 0, flags, 0b10);
  EXPECT_EQ(flags, 1);
  qvSetBitRange(0, 0, flags, 0b100);
  EXPECT_EQ(flags, 1);
}

}  // namespace
