/*
 * Composes, searches, compares and converts one-bit bitmaps and checks the results pixel by pixel
 * or against small drawn pictures. Composing is measured against Combine, a model for a single
 * pixel, at positions across and beyond the target's edges. The random pictures come from fixed
 * seeds, so a failure can be repeated.
 */
#include "imaging/bitmap.h"

#include <gtest/gtest.h>

#include <string_view>

#include "tests/imaging/bitmap_picture.h"

namespace {

int Combine(img_operator combine, int target, int source) {
  switch (combine) {
    case img_operator::OR:
      return target | source;
    case img_operator::AND:
      return target & source;
    case img_operator::XOR:
      return target ^ source;
    case img_operator::XNOR:
      return 1 - (target ^ source);
    case img_operator::REPLACE:
      return source;
  }
  return 0;
}

}  // namespace

TEST(Bitmap, ComposesAnywhereAndClips) {
  for (const int width : {1, 7, 8, 21, 40}) {
    const vgl_bitmap source = RandomBitmap(width, 5, 1);
    for (const img_operator combine : {img_operator::OR, img_operator::AND, img_operator::XOR,
                                       img_operator::XNOR, img_operator::REPLACE}) {
      for (int x = -width - 1; x <= 31; ++x) {
        // The remainder keeps the sign of x, so y runs from -6 to 6 and the source is clipped at
        // the top and bottom too.
        const int y = x % 7;
        const vgl_bitmap before = RandomBitmap(30, 9, 2);
        vgl_bitmap target = before;
        img_compose(target, source, x, y, combine);
        for (int row = 0; row < target.height; ++row) {
          for (int column = 0; column < target.width; ++column) {
            const bool inside = column >= x && column < x + width && row >= y && row < y + 5;
            const int old = bmp_pixel(before, column, row);
            const int expected =
                inside ? Combine(combine, old, bmp_pixel(source, column - x, row - y)) : old;
            ASSERT_EQ(bmp_pixel(target, column, row), expected)
                << width << " wide, operator " << int(combine) << ", at " << x << ", " << y;
          }
          // The target is 30 wide, so its fourth byte holds columns 24 to 29 and two spare bits,
          // which must stay 0.
          ASSERT_EQ(target.Row(row)[3] & 3, 0) << "bits beyond the width";
        }
      }
    }
  }
}

TEST(Bitmap, FindsConnectedAreas) {
  const vgl_bitmap bitmap = Picture({
      "#.#.....##",
      "#.#....#..",
      "###.##....",
      "......#...",
      "#....#..##",
  });
  // Boxes are left, top, right and bottom, the last two inclusive. Pixels that touch at a corner
  // belong together, as in the second box.
  const std::vector<img_box> expected = {
      {0, 0, 2, 2}, {7, 0, 9, 1}, {4, 2, 6, 4}, {0, 4, 0, 4}, {8, 4, 9, 4}};
  EXPECT_EQ(img_find_components(bitmap), expected);
}

TEST(Bitmap, CountsDifferences) {
  const vgl_bitmap a = Picture({"##..", "#..#"});
  const vgl_bitmap b = Picture({"#.", "##"});
  EXPECT_EQ(img_count_diff(a, a, 0, 0), 0u);
  EXPECT_EQ(img_count_diff(a, b, 0, 0), 3u);  // two inside the other one, one outside
  // Here b's top left pixel covers a's black one at 3, 1 and agrees with it. The three other black
  // pixels of a count, while those of b that lie outside a don't.
  EXPECT_EQ(img_count_diff(a, b, 3, 1), 3u);
}

TEST(Bitmap, ComesFromAndGoesToPixels) {
  const vgl_bitmap bitmap = PrintedBitmap(21, 9, 3);
  vgl_image image = bmp_to_image(bitmap);
  EXPECT_EQ(image.Row(0)[0], bmp_pixel(bitmap, 0, 0) ? 0u : 0x00FFFFFFu);
  EXPECT_EQ(bmp_from_image(image), bitmap);
  // One dark colour is enough to make a pixel black.
  image.Row(0)[0] = 0xFFFF8FFF;
  image.Row(0)[1] = 0x00909090;
  const vgl_bitmap colours = bmp_from_image(image, 0x90);
  EXPECT_EQ(bmp_pixel(colours, 0, 0), 1);
  EXPECT_EQ(bmp_pixel(colours, 1, 0), 0);
}
