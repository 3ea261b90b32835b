/*
 * Covers a corner of small JPEG files with black and then with white, decodes the files from
 * before and after, and compares one pixel under the cover with one far from it.
 */
#include "imaging/jpeg/jpeg_overwriting.h"

#include <gtest/gtest.h>

#include "imaging/jpeg/jpeg.h"
#include "tests/support/files.h"

namespace {

// Each file is 24 x 16 pixels. The upper right of it is covered.
TEST(JpegOverwriting, ChangesOnlyTheBlocksThatLoseSomething) {
  const JpegCover cover = [](int row, const auto& visit) {
    if (row < 6) visit(17, 24);
  };
  for (const char* const name : {"progressive.jpg", "gray.jpg", "cmyk.jpg", "ycck_inverted.jpg"}) {
    SCOPED_TRACE(name);
    const auto data = ReadFileBytes(TestFile("tests/imaging/data/" + std::string(name)));
    for (const int value : {0, 255}) {
      const auto covered =
          img_jpeg_overwrite(data, cover, static_cast<std::uint8_t>(value), Limits());
      ASSERT_TRUE(covered);
      JpegImage before, after;
      ASSERT_EQ(img_jpeg_decode(data, before, Limits()), IMG_OK);
      ASSERT_EQ(img_jpeg_decode(*covered, after, Limits()), IMG_OK);
      ASSERT_EQ(after.samples.size(), before.samples.size());
      const auto components = static_cast<std::size_t>(before.components);
      for (std::size_t i = 0; i < components; ++i) {
        // Pixel 22 of row 0 lies in the covered columns from 17 on; 12 levels of slack allow for
        // lossy coding.
        EXPECT_NEAR(after.samples[22 * components + i], value, 12) << i;
        // Pixel 2 must be equal to the bit, which coding the whole picture again would hardly
        // give.
        EXPECT_EQ(after.samples[2 * components + i], before.samples[2 * components + i]) << i;
      }
    }
  }
  EXPECT_FALSE(img_jpeg_overwrite(std::vector<std::uint8_t>(99), cover, 0, Limits()));
}

}  // namespace
