// What exporters share: pictures that are written once, and as files that others read.
#include "dc/export/export_services.h"

#include <gtest/gtest.h>

#include "core/streams/stream.h"
#include "imaging/files/picture_file.h"
#include "pdf/syntax/objects/class_table.h"
#include "pdf/syntax/reading/source.h"
#include "tests/support/picture_rows.h"

namespace {

using enum qvPictureRows::Format;

// The rows are copied into a new object on every call, so two pictures made from the same rows are
// equal in content but never the same object.
qvDrawnImage Make(const TestRows& rows, const TestRows* mask = nullptr) {
  qvDrawnImage image;
  image.rows = std::make_shared<TestRows>(rows);
  if (mask) image.mask = std::make_shared<TestRows>(*mask);
  return image;
}

// As a mask this gives the left half an alpha of 51, or 0x33, and leaves the right half opaque. It
// is smaller than the pictures it is used with and gets stretched over them.
const TestRows half(Gray, 2, 1, [](int x, int) { return x ? 255u : 51u; });
// Four colours in all, few enough for a palette: three reds in the first row and one blue in the
// second.
const TestRows few(BGRA, 3, 2,
                   [](int x, int y) { return y ? 0xFF0000FF : 0xFF000000 | 0x100000u * (x + 1); });
// Each of the 800 pixels has its own colour, more than a palette of 256 can hold. The last one is
// 0x20 + 19 * 5 = 0x7F red and 39 * 5 = 0xC3 blue.
const TestRows many(BGRA, 40, 20, [](int x, int y) { return 0xFF204000u + x * 5 + y * 0x050000; });

// As the engine's reader of picture files sees it: 0xAARRGGBB.
std::uint32_t PixelOf(std::span<const std::uint8_t> file, int x, int y) {
  PictureFile picture;
  // A file that can't be read gives 0, whose alpha is far from that of the expected pixels, so it
  // fails the comparison.
  if (img_read_picture(file, picture, Limits()) != IMG_OK) return 0;
  const std::uint8_t* const row = &picture.samples[picture.Stride() * std::size_t(y)];
  if (picture.colours == PictureColours::Indexed) {
    // Palette indexes are packed from the high end of a byte. With 2 bits, x = 2 starts at bit 4
    // and is moved down by 8 - 2 - 4 = 2.
    const int bit = x * picture.bits;
    return picture
        .palette[row[bit / 8] >> (8 - picture.bits - bit % 8) & ((1 << picture.bits) - 1)];
  }
  const std::uint8_t* const pixel = row + x * picture.Components();
  const std::uint32_t alpha = picture.colours == PictureColours::RGBA ? pixel[3] : 255;
  return alpha << 24 | pixel[0] << 16 | pixel[1] << 8 | pixel[2];
}

bool IsNear(std::uint32_t a, std::uint32_t b, int tolerance) {
  for (int shift = 0; shift < 32; shift += 8) {
    // Channels are compared one by one, alpha included, so that a carry from one can't hide or
    // enlarge a difference in another.
    if (std::abs(int(a >> shift & 255) - int(b >> shift & 255)) > tolerance) return false;
  }
  return true;
}

}  // namespace

TEST(ExportServices, EqualPicturesAreWrittenOnce) {
  qvExportServices services;
  // A null result means that the picture is new and the caller has to write it. The name added
  // next then belongs to the picture that was looked up last, so the two calls go in pairs.
  EXPECT_EQ(services.LookupImageCache(Make(many)), nullptr);
  services.AddImageName("1.png");
  // The mask is part of the comparison: the same rows with a mask are another picture.
  EXPECT_EQ(services.LookupImageCache(Make(many, &half)), nullptr);
  services.AddImageName("2.png");
  EXPECT_EQ(services.LookupImageCache(Make(few)), nullptr);  // and not written
  const std::string* const known = services.LookupImageCache(Make(many));
  ASSERT_TRUE(known);
  EXPECT_EQ(*known, "1.png");
  EXPECT_EQ(*services.LookupImageCache(Make(many, &half)), "2.png");
}

TEST(ExportServices, APictureOfAFileIsKnownWithoutBeingRead) {
  const qvPDFClassTable classes;
  IqvPDFOwner owner(classes);
  qvPDFSource file(std::make_shared<qvBasicStream>(), owner);
  qvExportServices services;
  qvDrawnImage picture = Make(many);
  // The file and the number of the object in it identify the picture, which saves comparing
  // pixels.
  picture.origin = {&file, 7};
  EXPECT_EQ(services.LookupImageCache(picture), nullptr);
  services.AddImageName("1.png");

  picture.rows = std::make_shared<TestRows>(few);  // which tell nothing if nobody looks
  const std::string* const known = services.LookupImageCache(picture);
  ASSERT_TRUE(known);
  EXPECT_EQ(*known, "1.png");
  // Under another number the origin no longer helps, and the content, now that of the small
  // picture, was never stored either.
  picture.origin.number = 8;
  EXPECT_EQ(services.LookupImageCache(picture), nullptr);
}

TEST(ExportServices, EqualResourcesAreFoundUnderTheirName) {
  qvExportServices services;
  const auto make = [](std::string_view bytes) {
    auto resource = std::make_shared<zwExternalDataResource>();
    resource->SetData(Bytes(bytes.begin(), bytes.end()));
    return resource;
  };
  services.AddSharedResource(make("one"), u"rId1");
  services.AddSharedResource(make("two"), u"rId2");
  std::u16string name;
  // A new object with the same bytes is found, so the comparison goes by content and not by
  // address.
  EXPECT_TRUE(services.FindSharedResource(name, *make("two")));
  EXPECT_EQ(name, u"rId2");
  name = u"rId7";
  EXPECT_FALSE(services.FindSharedResource(name, *make("three")));
}

TEST(ExportServices, FilesShowThePicture) {
  // The wrappers give the writers one signature, so that a single table can hold them together
  // with their extra arguments.
  const auto png = [](qvIOBasic& stream, const qvDrawnImage& image) {
    return qvWriteBitmapToPng(stream, image, qvRGB(255, 0, 0));
  };
  const auto jpeg = [](qvIOBasic& stream, const qvDrawnImage& image) {
    return qvWriteBitmap24ToStream(stream, image, 95);
  };
  const auto bmp = [](qvIOBasic& stream, const qvDrawnImage& image) {
    return qvWriteBmpFile(stream, image);
  };
  const auto gif = [](qvIOBasic& stream, const qvDrawnImage& image) {
    return qvWriteBitmapAsGif(stream, image);
  };
  // Eight bits are 1 and the ninth is 0, which also takes the row into a second byte. The expected
  // red at x = 8 shows that a stencil paints where its bits are 0.
  qvDrawnImage stencil = Make({Bits, 9, 1, [](int x, int) { return x != 8; }});
  stencil.stencil = true;
  struct Case {
    const char* name;
    std::function<bool(qvIOBasic&, const qvDrawnImage&)> write;
    qvDrawnImage image;
    int x, y;
    std::uint32_t pixel;  // 0xAARRGGBB
    int tolerance;
  };
  // PNG keeps the mask as alpha 0x33. BMP is blended with white instead: 0x20 becomes 32 * 0.2 +
  // 255 * 0.8 = 210, or 0xD2. JPEG loses detail and GIF has to make do with 256 colours, hence
  // their wider tolerances.
  const Case cases[] = {
      {"png, few colours", png, Make(few), 2, 0, 0xFF300000, 0},
      {"png, many", png, Make(many), 39, 19, 0xFF7F40C3, 0},
      {"png, masked", png, Make(many, &half), 0, 0, 0x33204000, 0},
      {"png, stencil", png, stencil, 8, 0, 0xFFFF0000, 0},
      {"jpeg", jpeg, Make(many), 39, 19, 0xFF7F40C3, 12},
      {"bmp, few colours", bmp, Make(few), 2, 0, 0xFF300000, 0},
      {"bmp, many", bmp, Make(many), 39, 19, 0xFF7F40C3, 0},
      {"bmp, masked", bmp, Make(many, &half), 0, 0, 0xFFD2D9CC, 1},
      {"gif", gif, Make(few), 2, 1, 0xFF0000FF, 0},
      {"gif, many", gif, Make(many), 39, 19, 0xFF7F40C3, 16},
  };
  for (const Case& c : cases) {
    qvBasicStream stream;
    ASSERT_TRUE(c.write(stream, c.image)) << c.name;
    const std::uint32_t pixel = PixelOf(stream.Data(), c.x, c.y);
    EXPECT_TRUE(IsNear(pixel, c.pixel, c.tolerance)) << c.name << ' ' << std::hex << pixel;
  }
}

TEST(ExportServices, TextLinesAreCountedFromZero) {
  EXPECT_EQ(qvGetTextLine(u"a\nbc\n", 1), u"bc");
  EXPECT_EQ(qvGetTextLine(u"a\nbc", 1), u"bc");
  // A line break at the end is followed by an empty line, and numbers past the end give an empty
  // text as well.
  EXPECT_EQ(qvGetTextLine(u"a\nbc\n", 2), u"");
  EXPECT_EQ(qvGetTextLine(u"a", 5), u"");
}
