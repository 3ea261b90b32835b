/*
 * Runs the image filters on small pictures built in memory, which they change in place, and checks
 * the status and the pixels left behind.
 */
#include "imaging/image_filter.h"

#include <gtest/gtest.h>

TEST(ImageFilter, FlattensTheBackgroundUnderASpot) {
  vgl_image image{.width = 50, .height = 40, .pixels = {}};
  // The size says 50 by 40 but there are no pixels yet.
  EXPECT_EQ(img_flatten_background(image), IMG_INVALID_IMAGE);
  for (int y = 0; y < 40; ++y) {
    for (int x = 0; x < 50; ++x)
      image.pixels.push_back(std::uint32_t(100 + 2 * x + y / 2) * 0x010101);
  }
  image.Row(20)[25] = 0;
  EXPECT_EQ(img_flatten_background(image), IMG_OK);
  for (int y = 0; y < 40; ++y) {
    for (int x = 0; x < 50; ++x) {
      const int gray = int(image.Row(y)[x] & 0xFF);
      if (x == 25 && y == 20) {
        EXPECT_LT(gray, 10);
      } else {
        EXPECT_NEAR(gray, 128, 5) << x << ' ' << y;
      }
    }
  }

  vgl_image pixel{.width = 1, .height = 1, .pixels = {0xFF204060}};
  EXPECT_EQ(img_flatten_background(pixel), IMG_OK);
  // Each channel rises by 0x60, so 0x20 becomes 0x80, and the top byte is cleared.
  EXPECT_EQ(pixel.pixels[0], 0x80A0C0u);
}

TEST(ImageFilter, PicksTheRedChannel) {
  vgl_image image{.width = 2, .height = 1, .pixels = {0xFF204060, 0x00FFFFFF}};
  vgl_image red = image;
  EXPECT_EQ(img_keep_high_channel(red), IMG_OK);
  EXPECT_EQ(red.pixels, (std::vector<std::uint32_t>{0x200000, 0xFF0000}));
  // Inverts red into all three channels: 0xFF - 0x20 = 0xDF.
  EXPECT_EQ(img_invert_channel_to_gray(image), IMG_OK);
  EXPECT_EQ(image.pixels, (std::vector<std::uint32_t>{0xDFDFDF, 0}));
}
