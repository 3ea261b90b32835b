/*
 * Checks the helpers that shrink a picture's data, by fewer colours or by fewer pixels. The tests
 * build bitmaps in memory, give them a size on the page so that a resolution follows, set an
 * attribute or call the quantizer, and look at the size, the palette and the top left pixel. What
 * must survive is the look, the mask and the kind of colour, and a reduction that wouldn't save
 * anything leaves the picture alone.
 */
#include "report/objects/pictures/picture_helpers.h"

#include <gtest/gtest.h>

#include "imaging/color/channels.h"
#include "report/objects/pictures/picture_image.h"

namespace {

// Two inches by one; red at the left, blue at the right, and greener towards the top.
qvRef<qvPicture> MakePhotograph() {
  qvPictureBitmap bitmap;
  bitmap.width = 256;
  bitmap.height = 128;
  bitmap.SetPixelFormat(24);
  Bytes rows;
  // Blue comes first and the rows run upwards. The first byte is the column, as the width is 256,
  // and the last one its opposite, so red falls from left to right. Green reaches 32767 / 400 = 81
  // in the top row. A row has 768 bytes and needs no padding.
  for (int i = 0; i < 256 * 128; ++i)
    rows.insert(rows.end(), {std::uint8_t(i), std::uint8_t(i / 400), std::uint8_t(255 - i)});
  bitmap.rows = std::make_shared<const Bytes>(rows);
  // Pure red occurs only at the left edge of the lowest two rows, where green still is 0. That is
  // enough to give the picture a mask.
  bitmap.SetMaskColor(qvRGB(255, 0, 0));
  const auto picture = qvMakeRef<qvPicture>();
  picture->SetBitmap(bitmap);
  picture->SetBoundRect(qvRectF{0, 0, 2880, 1440});
  return picture;
}

std::uint32_t TopLeftPixel(const qvPicture& picture) {
  const auto rows = picture.GetImage()->OpenRows();
  return static_cast<std::uint32_t>(qvPixelReader(*rows).Read()[0]);
}

TEST(PictureHelpers, SmallerPicturesLookTheSameAndKeepTheirMasks) {
  const auto few = MakePhotograph(), fewer = MakePhotograph(), coarse = MakePhotograph();
  ASSERT_EQ(few->SetAttribute(u"Compression", 1), S_OK);
  ASSERT_TRUE(qvPictureHelperConvert256(*fewer).ReduceWithQuantizer());
  EXPECT_LE(fewer->GetBitmap().palette.size(), 16u);
  ASSERT_EQ(coarse->SetAttribute(u"DownsampleResolution", 25), S_OK);
  // A higher resolution afterwards doesn't bring pixels back: two inches at 25 dots remain 50
  // pixels.
  ASSERT_EQ(coarse->SetAttribute(u"DownsampleResolution", 300), S_OK);
  EXPECT_EQ(coarse->GetBitmap().width, 50);
  EXPECT_EQ(coarse->GetBitmap().height, 25);
  for (const auto& picture : {few, fewer, coarse}) {
    // The distance is measured in squares, hence 70 * 70.
    EXPECT_LT(qvColorDistance(TopLeftPixel(*picture), 0xFF5000), 70 * 70)
        << std::hex << TopLeftPixel(*picture);
    EXPECT_TRUE(picture->GetImage()->OpenMask());
  }
}

TEST(PictureHelpers, ShadesOfGrayGetFewerPixelsToo) {
  const auto image = qvMakeImage(
      80, 40, 8, qvPDFColorSpace::Device(qvPDFColorSpace::Family::DeviceGray).AsValue());
  Bytes halves;
  for (int i = 0; i < 80 * 40; ++i)
    halves.push_back(i % 80 < 40 ? 100 : 200);
  image->GetBody().SetData(std::move(halves));
  const auto picture = qvMakeRef<qvPicture>();
  picture->SetImage(image);
  picture->SetBoundRect(qvRectF{0, 0, 2880, 1440});
  // Two inches at one dot each leave 2 by 1 pixels. The left one covers just the half with 100, so
  // it has to be exactly 0x64.
  ASSERT_EQ(picture->SetAttribute(u"DownsampleResolution", 1), S_OK);
  EXPECT_EQ(picture->GetImage()->GetWidth(), 2);
  EXPECT_EQ(picture->GetImage()->GetHeight(), 1);
  EXPECT_EQ(TopLeftPixel(*picture), 0x646464u);
}

// Two inches by one: noise in colours of that many bits.
qvRef<qvPicture> MakeNoise(int bits) {
  qvPictureBitmap bitmap;
  bitmap.width = 256;
  bitmap.height = 128;
  bitmap.SetPixelFormat(bits);
  // The factor is odd, so all entries differ in their lower 24 bits.
  for (std::uint32_t i = 0; i < 1u << bits; ++i)
    bitmap.palette.push_back(i * 0x9E3779 & 0xFFFFFF);
  Bytes rows(bitmap.Stride() * 128);
  std::ranges::generate(rows,
                        [seed = 1u]() mutable { return (seed = seed * 1103515245 + 12345) >> 24; });
  bitmap.rows = std::make_shared<const Bytes>(std::move(rows));
  const auto picture = qvMakeRef<qvPicture>();
  picture->SetBitmap(std::move(bitmap));
  picture->SetBoundRect(qvRectF{0, 0, 2880, 1440});
  return picture;
}

// The picture has 128 dots per inch and, as noise, barely compresses. At three bytes a pixel, 100
// by 50 pixels take 15000 bytes: less than the 32768 of the 8-bit picture, but more than the 4096
// of the 1-bit one. At 120 dots, 240 by 120 pixels would take 86400, so that picture stays as
// well.
TEST(PictureHelpers, FewerPixelsNeverMakeAPictureLarger) {
  const struct {
    int bits, dots_per_inch, width;
  } cases[] = {{8, 50, 100}, {8, 120, 256}, {1, 50, 256}};
  for (const auto& [bits, dots_per_inch, width] : cases) {
    SCOPED_TRACE(testing::Message() << bits << " bits at " << dots_per_inch);
    const auto picture = MakeNoise(bits);
    const std::uint32_t corner = TopLeftPixel(*picture);
    ASSERT_EQ(picture->SetAttribute(u"DownsampleResolution", dots_per_inch), S_OK);
    EXPECT_EQ(picture->GetImage()->GetWidth(), width);
    if (width == 256) {
      EXPECT_EQ(TopLeftPixel(*picture), corner);
    }
  }
}

TEST(PictureHelpers, InksStayInks) {
  const auto image =
      qvMakeImage(1, 2, 8, qvPDFColorSpace::Device(qvPDFColorSpace::Family::DeviceCMYK).AsValue());
  image->GetBody().SetData(Bytes{255, 0, 0, 0, 0, 0, 255, 9});
  const auto picture = qvMakeRef<qvPicture>();
  picture->SetImage(image);
  const std::uint32_t cyan = TopLeftPixel(*picture);
  // Two colours fit into the palette unchanged, so cyan has to come back exactly. The palette's
  // base keeps four components instead of becoming RGB.
  ASSERT_TRUE(qvPictureHelperConvert256(*picture).ReduceWithQuantizer());
  EXPECT_EQ(picture->GetImage()->GetColorSpace()->GetBase()->GetNumComponents(), 4);
  EXPECT_EQ(TopLeftPixel(*picture), cyan);
}

}  // namespace
