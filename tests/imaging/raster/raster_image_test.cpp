/*
 * Checks pictures as they are saved, loaded, resampled, searched for marks, reduced to fewer
 * colours and read as text. Several tests start from one small flag of three flat colours, so that
 * a pixel read back at a known place shows a turned, shifted or recoloured picture. Saved files
 * also go through a command-line converter, which shows that another program can read them. The
 * colour tests use pixel lists built by hand, whose counts and means are known beforehand.
 */
#include "imaging/raster/raster_image.h"

#include <gmock/gmock.h>

#include "imaging/color/channels.h"
#include "imaging/color/ink_image.h"
#include "imaging/color/palette.h"
#include "imaging/color/popular_colors.h"
#include "imaging/color/quantizer.h"
#include "imaging/ocr/ocr_engine.h"
#include "imaging/ocr/ocr_options.h"
#include "imaging/raster/builtin_pictures.h"
#include "imaging/raster/resample.h"
#include "platform/canvas/canvas.h"
#include "tests/support/files.h"

namespace {

using testing::ElementsAre;
using Pixels = std::vector<std::uint32_t>;

// Red at the top left, blue at the top right, white below.
CRasterImage MakeFlag() {
  CRasterImage image(33, 32);
  for (int y = 0; y < 32; ++y) {
    // Rows count from the bottom up. The odd width makes BMP rows need padding, 33 * 3 = 99 bytes
    // to 100, which a loader could get wrong.
    for (int x = 0; x < 33; ++x)
      image.SetPixel(x, y, y < 16 ? 0xFFFFFF : x < 16 ? 0xFF0000 : 0x0000FF);
  }
  return image;
}

int LargestDifference(const CRasterImage& a, const CRasterImage& b) {
  int largest = 0;
  // One point in each colour of the flag, away from the borders that lossy coding blurs. Both
  // pictures must be at least 33 x 30.
  for (const auto& [x, y] : {std::pair(2, 2), {2, 29}, {32, 29}}) {
    for (const int shift : {0, 8, 16})
      largest = std::max(largest, std::abs(int(a.GetPixel(x, y) >> shift & 255) -
                                           int(b.GetPixel(x, y) >> shift & 255)));
  }
  return largest;
}

TEST(RasterImage, FilesComeBackAndAreReadByOthers) {
  const TemporaryFolder folder;
  const CRasterImage flag = MakeFlag();
  flag.SaveBmp24(folder / "24.bmp");
  flag.SaveBmp8(folder / "8.bmp", false, false);
  flag.SaveBmp4(folder / "4.png.BMP", true, true);
  flag.SaveJpeg(folder / "a.jpg");
  flag.SaveJpeg2000(folder / "a.jp2", 100, false);
  for (const char* const name : {"24.bmp", "8.bmp", "4.png.BMP", "a.jpg", "a.jp2"}) {
    ASSERT_EQ(
        RunCommand("convert " + ShellQuote(folder / name) + " " + ShellQuote(folder / "b.png"))
            .status,
        0);
    for (const char* const file : {name, "b.png"}) {
      CRasterImage read;
      ASSERT_EQ(read.Load(folder / file), IMG_OK) << name;
      EXPECT_LE(LargestDifference(read, flag), 4) << name << " as " << file;
    }
  }

  CRasterImage read;
  const std::vector<std::uint8_t> file = flag.ExportBmp1().bytes;
  const std::uint32_t palette[] = {1, 2};
  // The info header starts after 14 bytes of file header; its 40 bytes and two palette entries of
  // 4 put the pixels at 62. The palette given here replaces the one in the file.
  read.LoadDib(std::span(file).subspan(14), std::span(file).subspan(62), palette);
  EXPECT_EQ(read.GetPixel(32, 0), 1u);
  EXPECT_EQ(read.GetPixel(32, 31), 2u);
  // The box includes both corners, so this is 2 x 2 pixels: the top row first, each pixel as blue,
  // green, red, and no padding after the 6 bytes.
  EXPECT_THAT(flag.Crop({15, 15, 16, 16}).ExportBits24(true, false).bytes,
              ElementsAre(0, 0, 255, 255, 0, 0, 255, 255, 255, 255, 255, 255));
}

TEST(RasterImage, RefusesWhatItCannotRead) {
  const TemporaryFolder folder;
  CRasterImage image;
  // There is no such file, so the answer can't come from its content.
  EXPECT_EQ(image.Load(folder / "a.tif"), IMG_UNSUPPORTED);
  MakeFlag().SaveBmp24(folder / "whole.bmp");
  for (const char* const name : {"a.bmp", "a.png", "a.jpg", "a.jp2", "a.jb2"}) {
    // 54 bytes of headers and 6 of pixels: a BMP cut short, and the wrong format under the other
    // names.
    WriteFileBytes(folder / name, ReadFileText(folder / "whole.bmp").substr(0, 60));
    EXPECT_THROW(image.Load(folder / name), CVImageException) << name;
  }
  EXPECT_THROW(MakeFlag().SaveJpeg("/dev/full"), CVImageException);
  EXPECT_THROW(image.CreateDibSection(), CVImageException);
}

TEST(RasterImage, ReadsThePagesOfJbig2Files) {
  const auto file = CorpusFile("jbig2/annex-h.jbig2");
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  const CRasterImageArray pages = CRasterImage::LoadJbig2Pages(file);
  ASSERT_EQ(pages.size(), 3u);
  EXPECT_EQ(pages[0].GetImage().pixels, pages[1].GetImage().pixels);
  EXPECT_EQ(pages[2].GetWidth(), 37);
  CRasterImage first;
  EXPECT_EQ(first.Load(file), IMG_OK);
  EXPECT_EQ(first.CountColors(), 2);
}

TEST(RasterImage, ShowsLabColorsAsAnotherDecoderDoes) {
  const auto file = CorpusFile("jpeg2000/kakadu-lossless-lab-u8-prog1-layers1-res6.jp2");
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  const TemporaryFolder folder;
  RunCommand("opj_decompress -i " + ShellQuote(file) + " -o " + ShellQuote(folder / "other.png"));
  CRasterImage ours, other;
  ours.LoadJpeg2000(file);
  other.LoadPng(folder / "other.png");
  EXPECT_LE(LargestDifference(ours, other), 3);
}

TEST(RasterImage, ResamplesWithoutDarkEdges) {
  CRasterImage soft = MakeFlag(), plain = MakeFlag();
  soft.ResampleBicubic(8, 100, true);
  EXPECT_EQ(soft.GetWidth(), 8);
  EXPECT_THAT((Pixels{soft.GetPixel(0, 0), soft.GetPixel(0, 7), soft.GetPixel(7, 7)}),
              ElementsAre(0xFFFFFF, 0xFF0000, 0x0000FF));
  plain.ResampleBilinear(64, 100, true, true);
  // Both sides are doubled, so x = 65 is the last column; outside the picture GetPixel gives
  // 0xFFFFFFFF.
  EXPECT_THAT((Pixels{plain.GetPixel(0, 0), plain.GetPixel(0, 63), plain.GetPixel(65, 63),
                      plain.GetPixel(66, 63)}),
              ElementsAre(0xFFFFFF, 0xFF0000, 0x0000FF, 0xFFFFFFFF));
}

TEST(RasterImage, ChangesPixels) {
  CRasterImage image = MakeFlag();
  // Red and blue have no green, so only the white rows reach 0xF0 in it. The far ends of the
  // result lie one past the last pixel.
  EXPECT_THAT(image.RegionFromColorRange(0x00F000, 0xFFFFFF, true),
              ElementsAre(qvRect{0, 0, 33, 16}));
  image.ToGray();
  // Red weighs 0.299 in the brightness: 0.299 * 255 = 76, or 0x4C.
  EXPECT_EQ(image.GetPixel(0, 31), 0x4C4C4Cu);
  image.Laplacian();
  // Just the dark side of the border lights up; the bright side and the flat area give 0.
  EXPECT_THAT((Pixels{image.GetPixel(5, 15), image.GetPixel(5, 16), image.GetPixel(5, 17)}),
              ElementsAre(0, 0xFFFFFF, 0));

  // 0.2 is a limit for black. 0x80 is 0.502 of full light, so the other inks come to 1 - 0.502 /
  // 0.8 = 0.373.
  const img_inks gray = img_rgb_to_cmyk_pixel(0x808080, 0.2f);
  EXPECT_NEAR(gray.cyan, 0.373, 0.001);
  EXPECT_EQ(img_cmyk_to_rgb_pixel(img_rgb_to_cmyk_pixel(0xFF0000, 1)), 0xFF0000u);

  vgl_image few{5, 1, {0x101010, 0x202020, 0xF0F0F0, 0xC0C0C0, 0x900000}};
  ASSERT_EQ(img_reduce_to_bits(few, 1, true, false), IMG_OK);
  // 0x900000 turns black, since its brightness counts, about 43, and not its red of 144.
  EXPECT_THAT(few.pixels, ElementsAre(0, 0, 0xFFFFFF, 0xFFFFFF, 0));
}

TEST(RasterImage, FindsMarksAndPartsThoseThatTouch) {
  CRasterImage image(120, 40);
  const auto paint = [&](const img_box& box) {
    image.Paste(CRasterImage(vgl_image{40, 40, Pixels(1600, 0xFFFFFF)}), box);
  };
  paint({90, 5, 94, 8});  // the dot of an i
  paint({90, 12, 94, 30});
  paint({40, 5, 59, 30});  // two that a thread joins
  // Columns 60 and 61 close the gap between 59 and 62, as boxes include both ends. The cut leaves
  // the thread with the left mark.
  paint({60, 15, 61, 16});
  paint({62, 5, 81, 30});
  paint({10, 5, 14, 30});
  const img_regions lines = image.FindRegions([](const vgl_image&) { return false; });
  ASSERT_FALSE(lines.empty());
  EXPECT_THAT(lines[0].boxes, ElementsAre(img_box{10, 5, 14, 30}, img_box{40, 5, 61, 30},
                                          img_box{62, 5, 81, 30}, img_box{90, 5, 94, 30}));
  // Underlined within two rows, and not within one.
  EXPECT_TRUE(img_spans_across({9, 5, 15, 30}, {10, 31, 14, 32}, 0, 2));
  EXPECT_FALSE(img_spans_across({9, 5, 15, 30}, {10, 31, 14, 32}, 0, 1));
  EXPECT_FALSE(img_spans_across({9, 5, 12, 30}, {10, 20, 14, 30}, 0, 0));
}

TEST(PopularColors, RanksByCountAndMapsTheRestToTheNearest) {
  // By the upper five bits of each channel there are 257 colours: two here and 254 below with two
  // pixels each, and 0x000018 with one. That one finds no place among 256 and goes to its nearest,
  // 0x000008.
  Pixels pixels = {0x000008, 0xFDFEFC, 0xFFFFFF, 0x00000F};
  for (std::uint32_t i = 0; i < 254; ++i)
    pixels.insert(pixels.end(), 2, 0x800000 | (i & 31) << 3 | (i >> 5) << 11);
  pixels.push_back(0x000018);
  qvPopularColors colors(pixels.size());
  colors.Add(pixels);
  const auto [palette, indices] = colors.Reduce();
  EXPECT_THAT(std::vector(palette.begin(), palette.begin() + 2), ElementsAre(0xFFFFFF, 0x000008));
  EXPECT_EQ(indices.back(), 1);
}

TEST(PopularColors, LosesNeitherAnEndOfAGradientNorASmallMark) {
  // This single red pixel needs an entry of its own: each colour of the gradient is 248 away in
  // red.
  Pixels pixels = {0xF80000};
  for (std::uint32_t green = 0; green < 256; ++green) {
    for (std::uint32_t blue = 0; blue < 256; ++blue)
      pixels.push_back(green << 8 | blue);
  }
  qvPopularColors colors(pixels.size());
  colors.Add(pixels);
  const auto [palette, indices] = colors.Reduce();
  int worst = 0;
  for (std::size_t i = 0; i < pixels.size(); ++i)
    worst = std::max(worst, qvColorDistance(pixels[i], palette[indices[i]]));
  EXPECT_EQ(palette.size(), 256u);
  EXPECT_LT(worst, 30 * 30);
}

TEST(Quantizer, KeepsTheMeanColorWithEachDither) {
  Pixels ramp;  // from red to blue, in the order of leptonica
  // Red stands in the top byte and blue in the second lowest. Red falls from 255 to 7, so its mean
  // is 255 - 4 * 31 = 131.
  for (std::uint32_t i = 0; i < 63 * 16; ++i)
    ramp.push_back((255 - i % 63 * 4) << 24 | (i % 63 * 4) << 8);
  const image_s image{63, 16, 32, nullptr, ramp.data()};
  for (std::uint32_t dither = 0; dither <= 11; ++dither) {
    quant_result result;
    ASSERT_EQ(Color_Quantization(&image, 4, 1, RGB_QUANTIZATION, dither, &result), 0);
    EXPECT_EQ(result.count, 4);
    EXPECT_GT(result.palette[result.indices[0]] >> 16, 200u) << dither;
    int red = 0;
    // Rows of indices are padded to a multiple of four, so 63 pixels take 64 places.
    for (int i = 0; i < 63 * 16; ++i)
      red += int(result.palette[result.indices[i / 63 * 64 + i % 63]] >> 16);
    EXPECT_NEAR(red / (63 * 16), 131, 8) << dither;
    destroy_color_quantization(&result);
  }
  quant_result result;
  EXPECT_EQ(Color_Quantization(&image, 256, 1, 3, 0, &result), -1);
  EXPECT_EQ(Color_Quantization(&image, 2, 0, 3, 0, &result), -2);
  EXPECT_EQ(Color_Quantization(&image, 2, 1, 5, 0, &result), -3);
}

TEST(Quantizer, TakesPalettesAndTurnsRows) {
  std::uint8_t colors[] = {255, 0, 0, 255, 0, 0, 255, 255};
  image_colormap map{colors, 2};
  const std::uint32_t rows[] = {0x00000000, 0x01000000};
  const image_s image{1, 2, 8, &map, rows};
  quant_result result;
  // -1 turns the rows upside down, so the last input row comes out first. The single pixel of a
  // row is in the top byte of its word.
  ASSERT_EQ(Color_Quantization(&image, 2, -1, RGB_QUANTIZATION, 0, &result), 0);
  EXPECT_EQ(result.palette[result.indices[0]], 0x0000FFu);
  EXPECT_EQ(result.palette[result.indices[4]], 0xFF0000u);
  destroy_color_quantization(&result);
}

TEST(OCR, ReadsTheBuiltInDigitsFromAFile) {
  CRasterImage row(vgl_image{10, 38, Pixels(380, 0xFFFFFF)});
  for (const auto make : {img_builtin_picture_2, img_builtin_picture_3, img_builtin_picture_4}) {
    vgl_image digit;
    make(digit);
    row.AppendRight(CRasterImage(digit).Crop({6, 0, 31, 37}));
  }
  const TemporaryFolder folder;
  COCRImage image;
  row.SaveBmp24(image.name = folder / "digits.bmp");
  COCR engine({});
  const qvRect all{0, 0, 1000, 1000};
  ASSERT_TRUE(engine.InitTesseract305("") && engine.SetImage(&image) && engine.Recognize(&all))
      << engine.GetError();
  COCRResults results(engine);
  ASSERT_TRUE(results.Begin());
  EXPECT_EQ(results.GetElement(OCRLevel::Line)->text, u"234");
  EXPECT_TRUE(results.IsEnd());
}

TEST(OCR, OptionsTravelAsBytes) {
  COCROptions options, read;
  options.invisible_text = true;
  // Four different bytes show a wrong byte order or a lost byte.
  options.page = 0x01020304;
  options.image_file = u"ä.bmp";
  VARIANT packed = options.ToVariant();
  ASSERT_EQ(read.FromVariant(packed), S_OK);
  EXPECT_TRUE(read.invisible_text && read.page == options.page &&
              read.image_file == options.image_file);
  // Bytes cut short must be refused, not read in part.
  std::get<SAFEARRAY<std::uint8_t>>(packed.value).resize(28);
  EXPECT_EQ(read.FromVariant(packed), E_FAIL);
}

}  // namespace
