/*
 * Sends small made-up pictures through PngEncoder and img_png_decode and compares what comes back,
 * then decodes an interlaced file, one stuffed with large texts and files cut short. Sample sets
 * the properties that have to survive the trip.
 */
#include "imaging/files/png.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <ctime>
#include <string_view>

#include "tests/imaging/files/png_file.h"
#include "tests/support/files.h"

namespace {

using namespace std::string_view_literals;
using Bytes = std::vector<std::uint8_t>;

PngImage Sample(int components, int bits, std::vector<std::uint32_t> palette = {}) {
  PngImage image;
  image.width = 13;
  image.height = 5;
  image.components = components;
  image.bits = bits;
  image.palette = std::move(palette);
  // Two different numbers, so that swapping them would show.
  image.x_density = 300;
  image.y_density = 72;
  for (std::size_t i = 0; i < image.Stride() * 5; ++i) {
    image.samples.push_back(static_cast<std::uint8_t>(i * 37));
  }
  // The last row's unused bits are nobody's.
  if (const int rest = 13 * components * bits % 8) {
    for (std::size_t end = image.Stride(); end <= image.samples.size(); end += image.Stride()) {
      // 13 pixels of 1 bit give rest = 5: 0xFF00 >> 5 ends in 0xF8, which keeps the five used bits
      // and clears three. The samples can then be compared byte for byte.
      image.samples[end - 1] &= 0xFF00 >> rest;
    }
  }
  return image;
}

}  // namespace

TEST(Png, ComesBackFromOurFile) {
  for (const PngImage& sample :
       {Sample(1, 1), Sample(1, 4), Sample(1, 16), Sample(2, 8), Sample(3, 8), Sample(4, 16),
        Sample(1, 1, {0xFF102030, 0x80FFFFFF}), Sample(1, 2, {0xFF000001, 2, 0xFF000003, 4})}) {
    SCOPED_TRACE(testing::Message() << sample.components << " x " << sample.bits);
    Bytes file = PngFile(sample);
    const std::size_t size = file.size();
    // One byte behind the end, which must not count as used.
    file.push_back(1);
    PngImage image;
    ASSERT_EQ(img_png_decode(file, image, Limits()), IMG_OK);
    EXPECT_EQ(image.components, sample.components);
    EXPECT_EQ(image.bits, sample.bits);
    EXPECT_EQ(image.palette, sample.palette);
    EXPECT_EQ(image.x_density, 300);
    EXPECT_EQ(image.y_density, 72);
    EXPECT_EQ(image.samples, sample.samples);
    EXPECT_EQ(image.used, size);
  }
}

TEST(Png, AnInterlacedFileOfAnotherProgram) {
  const Bytes file = ReadFileBytes(TestFile("tests/imaging/data/palette_interlaced.png"));
  PngImage image;
  ASSERT_EQ(img_png_decode(file, image, Limits()), IMG_OK);
  ASSERT_EQ(image.palette.size(), 2u);
  // The file may list its two colours in either order, so the row is one pattern or its
  // complement.
  const Bytes row = image.palette[0] == 0xFFFF0000 ? Bytes{0x00, 0x0F, 0xFF} : Bytes{0xFF, 0xF0, 0};
  for (int y = 0; y < 16; ++y) {
    EXPECT_EQ(Bytes(image.samples.begin() + 3 * y, image.samples.begin() + 3 * y + 3), row);
  }
}

// Each of them unpacks to megabytes.
TEST(Png, PassesOverTexts) {
  uLongf size = 20'000;
  Bytes text(size);
  // Zeros pack very small, yet unpacking all 300 copies would produce 2.37 GB.
  ASSERT_EQ(compress2(text.data(), &size, Bytes(7'900'000).data(), 7'900'000, 9), Z_OK);
  text.resize(size);
  // Chunk type, keyword with its closing zero, then compression method 0. The sv suffix keeps both
  // zeros, where a plain C string would end at the first.
  constexpr std::string_view head = "zTXtkey\0\0"sv;
  text.insert(text.begin(), head.begin(), head.end());
  const auto put = [](Bytes& bytes, std::uint64_t number) {
    for (const int shift : {24, 16, 8, 0})
      bytes.push_back(static_cast<std::uint8_t>(number >> shift));
  };
  Bytes chunks;
  for (int i = 0; i < 300; ++i) {
    // The length leaves out the 4 bytes of the type, but the checksum below covers them.
    put(chunks, text.size() - 4);
    chunks.insert(chunks.end(), text.begin(), text.end());
    put(chunks, crc32_z(0, text.data(), text.size()));
  }
  Bytes file = PngFile(Sample(3, 8));
  // 8 bytes of signature and 25 of header chunk, which has to stay first.
  constexpr std::ptrdiff_t behind_header = 33;
  file.insert(file.begin() + behind_header, chunks.begin(), chunks.end());
  PngImage image;
  const std::clock_t start = std::clock();
  EXPECT_EQ(img_png_decode(file, image, Limits()), IMG_OK);
  EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC / 2);
}

TEST(Png, DamagedAndHostileData) {
  const Bytes file = PngFile(Sample(3, 8));
  PngImage image;
  // The last 12 bytes are the empty end chunk. A shorter piece lacks something of the picture,
  // while a file without just that chunk still decodes.
  for (std::size_t size = 0; size < file.size() - 12; ++size) {
    ASSERT_EQ(img_png_decode(std::span(file).first(size), image, Limits()), IMG_END_OF_FILE);
  }
  EXPECT_EQ(img_png_decode(std::span(file).first(file.size() - 12), image, Limits()), IMG_OK);
  // 5 rows of 13 pixels with 3 bytes each are 195 bytes, more than 100.
  EXPECT_EQ(img_png_decode(file, image, Limits({.single = 100})), IMG_OUT_OF_MEMORY);

  // The callback accepts whatever it gets, so the refusal has to come from the encoder.
  PngEncoder wrong(PngImage(), [](auto) { return true; });
  EXPECT_FALSE(wrong.AddRow(Bytes(5)));
}
