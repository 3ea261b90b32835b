/*
 * Decodes JPEG 2000 files to eight-bit samples, to gray and to colour pictures, encodes pictures
 * and reads them back, and feeds in headers that ask for far too much. A corpus, where there is
 * one, is also decoded by a command-line tool, whose pixels must match exactly. The writer takes
 * its start, its rows and its finish in that order.
 */
#include "imaging/jpeg2000/jpeg2000.h"

#include <gtest/gtest.h>

#include "imaging/jpeg2000/stream_memory.h"
#include "tests/support/files.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes CodedFile(std::string_view name) {
  return ReadFileBytes(TestFile("tests/imaging/data/" + std::string(name)));
}

// The left half red, the right half blue.
vgl_image RedAndBlue(int width, int height) {
  vgl_image image{width, height, {}};
  for (int i = 0; i < width * height; ++i) {
    image.pixels.push_back(i % width < width / 2 ? 0xFF0000 : 0x0000FF);
  }
  return image;
}

}  // namespace

// Each file is 16 x 8 pixels of one value on the left and another on the right.
TEST(Jpeg2000, EveryPrecisionComesOutInEightBits) {
  // Values of fewer bits are stretched to the full range: of four bits, 5 of 15 becomes 5 * 17 =
  // 85.
  const struct {
    const char* file;
    Bytes left, right;
  } cases[] = {
      {"gray1.jp2", {0}, {255}},
      {"gray4.jp2", {5 * 17}, {10 * 17}},
      {"gray16.j2k", {0x12}, {0xFE}},
      {"signed.jp2", {28}, {228}},
      {"ycc420.jp2", {254, 1, 0}, {0, 1, 254}},  // colours at half the size
      // Two tiles, each of more parts than the list of their lengths names. That list stands behind
      // what no reader knows, and whose length would reach over it.
      {"more_parts.j2k", {0x12}, {0xFE}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.file);
    Bytes expected;
    for (int x = 0; x < 16 * 8; ++x) {
      const Bytes& pixel = x % 16 < 8 ? c.left : c.right;
      expected.insert(expected.end(), pixel.begin(), pixel.end());
    }
    Jp2Image image;
    ASSERT_EQ(img_jp2_decode(CodedFile(c.file), image, Limits()), IMG_OK);
    EXPECT_EQ(image.width, 16);
    EXPECT_EQ(image.samples, expected);
  }
}

TEST(Jpeg2000, DecodesAsTheReferenceToolDoes) {
  const auto folder = CorpusFile("jpeg2000");
  if (folder.empty()) GTEST_SKIP() << "no corpus here";
  const TemporaryFolder temporary;
  int compared = 0;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    const std::string name = entry.path().filename();
    if (name.find("-u8") == name.npos || name.find("-rgb") == name.npos) continue;
    SCOPED_TRACE(name);
    const auto output = temporary / "picture.ppm";
    // A picture left from the round before would pass for the output of this one.
    std::filesystem::remove(output);
    RunCommand("opj_decompress -i " + ShellQuote(entry.path()) + " -o " + ShellQuote(output));
    if (!std::filesystem::exists(output)) continue;  // it can't read this one either
    const Bytes expected = ReadFileBytes(output);

    vgl_image image;
    ASSERT_EQ(img_jp2_decode_image(ReadFileBytes(entry.path()), image, Limits()), IMG_OK);
    const std::size_t depth = expected[1] == '7' ? 4 : 3;  // with or without transparency
    // The pixels end the file, so counting back from the end skips a header of any length.
    const std::uint8_t* pixel = expected.data() + expected.size() - image.pixels.size() * depth;
    for (int y = 0; y < image.height; ++y) {
      for (int x = 0; x < image.width; ++x, pixel += depth) {
        ASSERT_EQ(image.Row(y)[x], 0xFF000000u | pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
      }
    }
    ++compared;
  }
  EXPECT_GT(compared, 10);
}

TEST(Jpeg2000, WhatWeWriteComesBack) {
  // At 1 x 1 the left half has no columns, so the single pixel is blue.
  for (const auto& [width, height] : {std::pair{2, 1}, {1, 1}, {300, 200}}) {
    const vgl_image original = RedAndBlue(width, height);
    Bytes file;
    ASSERT_EQ(img_jp2_encode_image(original, file, 100, false), IMG_OK);
    vgl_image image;
    ASSERT_EQ(img_jp2_decode_image(file, image, Limits()), IMG_OK);
    // The decoder sets the top byte to 0xFF, which the original leaves at 0.
    for (std::uint32_t& pixel : image.pixels)
      pixel &= 0xFFFFFF;
    EXPECT_EQ(image.pixels, original.pixels);
    // The image still holds pixels from the first call, and decoding goes only into an empty one.
    EXPECT_EQ(img_jp2_decode_image(file, image, Limits()), IMG_INVALID_IMAGE);
  }
}

TEST(Jpeg2000, RowsAndRates) {
  Bytes noise;
  std::uint32_t random = 1;
  for (int i = 0; i < 200 * 100; ++i) {
    // A fixed start gives the same noise in each run, and noise hardly shrinks when it is coded.
    random = random * 1664525 + 1013904223;
    noise.push_back(static_cast<std::uint8_t>(random >> 24));
  }
  for (const int quality : {10, 5}) {
    vgl_jp2_writer writer;
    Bytes file;
    ASSERT_EQ(writer.img_jp2_enc_start(quality, 200, 100, true), IMG_OK);
    // Finishing before the rows are there fails, but the writer must go on taking rows afterwards.
    EXPECT_EQ(writer.img_jp2_enc_finish(file), IMG_CODING_FAILED);
    for (std::size_t y = 0; y < 100; ++y) {
      ASSERT_EQ(writer.img_jp2_enc_add_row(std::span(noise).subspan(y * 200, 200)), IMG_OK);
    }
    EXPECT_EQ(writer.img_jp2_enc_add_row(noise), IMG_CODING_FAILED);
    ASSERT_EQ(writer.img_jp2_enc_finish(file), IMG_OK);
    GrayImage image;
    ASSERT_EQ(img_jp2_decode_grey(file, image, Limits()), IMG_OK);
    // Quality 10 must lose nothing, at about the size of the 20,000 samples; quality 5 aims at
    // 1,000 bytes, a twentieth.
    EXPECT_EQ(image.samples == noise, quality == 10);
    EXPECT_NEAR(static_cast<double>(file.size()), quality == 5 ? 1000 : 21000, 1500);
  }
}

TEST(Jpeg2000, WhatCantBeDecodedSaysSo) {
  const Bytes gray = CodedFile("gray4.jp2");
  vgl_image image;
  GrayImage gray_image;
  EXPECT_EQ(img_jp2_decode_image(gray, image, Limits()), IMG_CODING_FAILED);
  EXPECT_EQ(img_jp2_decode_grey(CodedFile("ycc420.jp2"), gray_image, Limits()), IMG_CODING_FAILED);
  EXPECT_EQ(img_jp2_decode_grey(Bytes(100, 'x'), gray_image, Limits()), IMG_UNSUPPORTED);
  EXPECT_EQ(img_jp2_decode_grey({}, gray_image, Limits()), IMG_UNSUPPORTED);
  EXPECT_EQ(img_jp2_decode_grey(gray, gray_image, Limits({.single = 500})), IMG_OUT_OF_MEMORY);
  EXPECT_EQ(img_jp2_decode_grey(std::span(gray).first(100), gray_image, Limits()),
            IMG_CODING_FAILED);
  // Its tile claims to be longer than the file.
  EXPECT_EQ(img_jp2_decode_grey(CodedFile("long_tile.jp2"), gray_image, Limits()),
            IMG_CODING_FAILED);
  // 65,535 tiles.
  Bytes tiles = CodedFile("gray16.j2k");
  // From byte 8 on stand the width and height, the offsets, and the width and height of a tile:
  // 65,535 x 1 pixels in tiles of 1 x 1.
  const Bytes size = {0, 0, 0xFF, 0xFF, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 1};
  std::copy(size.begin(), size.end(), tiles.begin() + 8);
  EXPECT_EQ(img_jp2_decode_grey(tiles, gray_image, Limits()), IMG_CODING_FAILED);
  // A million blocks of 4 x 4 samples, or 65,535 layers of many precincts.
  Bytes blocks = CodedFile("gray16.j2k");
  const Bytes side = {0, 0, 0x10, 0};
  // Picture and tile both become 4,096 x 4,096, so there is a single tile.
  for (const int at : {8, 12, 24, 28})
    std::copy(side.begin(), side.end(), blocks.begin() + at);
  EXPECT_LT(img_jp2_stream_memory(blocks), 20e6);
  const Bytes coding = {0xFF, 0x52};
  const auto parameters = std::search(blocks.begin(), blocks.end(), coding.begin(), coding.end());
  ASSERT_NE(parameters, blocks.end());
  // These bytes hold the exponents of a block's width and height, less two: 0 means 4 samples.
  // 4,096 / 4 = 1,024 blocks each way make the million.
  parameters[10] = parameters[11] = 0;
  EXPECT_GT(img_jp2_stream_memory(blocks), 2e9);
  EXPECT_EQ(img_jp2_decode_grey(blocks, gray_image, Limits()), IMG_OUT_OF_MEMORY);
}
