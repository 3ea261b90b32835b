/*
 * Decodes JPEG files made elsewhere and files that the encoder has just written, and compares
 * their pixels with known colours. The encoder hands its bytes to a sink, with which the tests
 * collect a file in memory, refuse data or throw. Coding has a fixed order: options, one AddRow
 * for each row, then Finish, which tells whether the file is whole. The damage tests cut, patch or
 * extend good files.
 */
#include "imaging/jpeg/jpeg.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <stdexcept>

#include "tests/support/files.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

// The sink keeps a reference to the file, so the file must outlive the encoder.
JpegEncoder::Sink Into(Bytes& file) {
  return [&file](std::span<const std::uint8_t> piece) {
    file.insert(file.end(), piece.begin(), piece.end());
    return true;
  };
}

Bytes Encode(const JpegEncoder::Options& options, const Bytes& row) {
  Bytes file;
  JpegEncoder encoder(options, Into(file));
  for (int y = 0; y < options.height; ++y)
    EXPECT_TRUE(encoder.AddRow(row));
  EXPECT_TRUE(encoder.Finish());
  return file;
}

testing::AssertionResult AreNear(std::span<const std::uint8_t> seen, const Bytes& expected) {
  for (std::size_t i = 0; i < expected.size(); ++i) {
    if (std::abs(seen[i] - expected[i]) > 6) {
      return testing::AssertionFailure() << "byte " << i << " is " << int{seen[i]};
    }
  }
  return testing::AssertionSuccess();
}

}  // namespace

// Each file is 24 x 16 pixels, red on the left and blue on the right.
TEST(Jpeg, FilesOfOtherPrograms) {
  const struct {
    const char* file;
    // With 0 the samples of raw_rgb.jpg are taken as they are; with -1 they are read as brightness
    // and two colour differences. Its red of 255, 0, 0 then gives 255 - 1.402 * 128 = 76 for red,
    // while green runs over and is cut to 255.
    int color_transform;
    Bytes left, right;
    bool inverted;
  } cases[] = {
      {"progressive.jpg", -1, {255, 0, 0}, {0, 0, 255}, false},
      {"gray.jpg", -1, {76}, {29}, false},
      {"raw_rgb.jpg", 0, {255, 0, 0}, {0, 0, 255}, false},
      {"raw_rgb.jpg", -1, {76, 255, 28}, {178, 0, 0}, false},
      {"cmyk.jpg", -1, {0, 255, 255, 0}, {255, 255, 0, 0}, false},
      {"ycck_inverted.jpg", -1, {255, 0, 0, 255}, {0, 0, 255, 255}, true},
      {"ycck_inverted.jpg", 0, {255, 0, 0, 255}, {0, 0, 255, 255}, true},  // the file knows
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.file);
    Bytes data = ReadFileBytes(TestFile("tests/imaging/data/" + std::string(c.file)));
    // Two bytes go before the picture and ten zeros behind it. The decoder must skip the first,
    // stop before the zeros, and count only the two in used.
    const std::size_t size = data.size() + 2;
    data.insert(data.begin(), {'\r', '\n'});
    data.resize(size + 10);
    JpegImage image;
    ASSERT_EQ(img_jpeg_decode(data, image, Limits(), c.color_transform), IMG_OK);
    EXPECT_TRUE(image.width == 24 && image.height == 16 && image.complete);
    EXPECT_EQ(image.components, static_cast<int>(c.left.size()));
    EXPECT_EQ(image.inverted, c.inverted);
    EXPECT_EQ(image.used, size);
    ASSERT_EQ(image.samples.size(), 24 * 16 * c.left.size());
    EXPECT_TRUE(AreNear(std::span(image.samples).first(c.left.size()), c.left));
    EXPECT_TRUE(AreNear(std::span(image.samples).last(c.left.size()), c.right));
  }
}

TEST(Jpeg, ComesBackFromOurFile) {
  for (const int components : {1, 3}) {
    Bytes row;
    for (int x = 0; x < 50 * components; ++x)
      row.push_back(static_cast<std::uint8_t>(x));
    // Neither 50 nor 9 is a multiple of 8, so the last row sits in blocks that are mostly padding.
    const Bytes file = Encode({.width = 50,
                               .height = 9,
                               .components = components,
                               .quality = 100,
                               .x_density = 300,
                               .y_density = 150},
                              row);
    JpegImage image;
    ASSERT_EQ(img_jpeg_decode(file, image, Limits()), IMG_OK);
    EXPECT_EQ(image.x_density, 300);
    EXPECT_EQ(image.y_density, 150);
    EXPECT_TRUE(AreNear(std::span(image.samples).last(row.size()), row));
  }
}

TEST(Jpeg, DamagedAndHostileData) {
  const Bytes row(64, 40);
  const Bytes file = Encode({.width = 64, .height = 64, .components = 1}, row);
  JpegImage image;

  const std::span<const std::uint8_t> half(file.data(), file.size() - 20);
  EXPECT_EQ(img_jpeg_decode(half, image, Limits()), IMG_OK);
  EXPECT_FALSE(image.complete);
  EXPECT_TRUE(AreNear(std::span(image.samples).first(64), row));

  EXPECT_EQ(img_jpeg_decode({}, image, Limits()), IMG_END_OF_FILE);
  EXPECT_EQ(img_jpeg_decode(Bytes(100, 'x'), image, Limits()), IMG_END_OF_FILE);
  // 64 x 64 gray samples make 4,096 bytes, just over the limit.
  EXPECT_EQ(img_jpeg_decode(file, image, Limits({.single = 4000})), IMG_OUT_OF_MEMORY);

  // 900 million pixels, in 363 bytes.
  Bytes wide = ReadFileBytes(TestFile("tests/imaging/data/gray.jpg"));
  // The height and width, each 30,000, stand five bytes after the start of the frame marker: two
  // for the marker, two for the length, one for the precision.
  const Bytes frame = {0xFF, 0xC0}, size = {0x75, 0x30, 0x75, 0x30};
  const auto found = std::ranges::search(wide, frame);
  std::ranges::copy(size, found.begin() + 5);
  EXPECT_EQ(img_jpeg_decode(wide, image, Limits()), IMG_END_OF_FILE);

  // One more scan for every few bytes: each would go over the whole picture.
  Bytes progressive = ReadFileBytes(TestFile("tests/imaging/data/progressive.jpg"));
  const Bytes scan = {0xFF, 0xDA, 0, 8, 1, 1, 0, 0, 0, 0x01, 0};
  // The end marker of a JPEG file takes its last two bytes; without it the new scans still belong
  // to the picture.
  progressive.resize(progressive.size() - 2);
  for (int i = 0; i < 200; ++i)
    progressive.insert(progressive.end(), scan.begin(), scan.end());
  EXPECT_EQ(img_jpeg_decode(progressive, image, Limits()), IMG_CODING_FAILED);
}

TEST(Jpeg, TheEncoderReportsWhatFails) {
  const JpegEncoder::Options options = {.width = 8, .height = 2, .components = 1};
  const Bytes row(8);
  Bytes file;
  JpegEncoder too_few(options, Into(file));
  EXPECT_TRUE(too_few.AddRow(row));
  EXPECT_FALSE(too_few.Finish());

  JpegEncoder short_row(options, Into(file));
  EXPECT_FALSE(short_row.AddRow(std::span(row).first(7)));

  JpegEncoder full_disk(options, [](auto) { return false; });
  full_disk.AddRow(row);
  full_disk.AddRow(row);
  EXPECT_FALSE(full_disk.Finish());

  // The exception of the sink must pass through the encoder and come out of Finish, not of AddRow,
  // where nothing expects it.
  JpegEncoder thrower(options, [](auto) -> bool { throw std::runtime_error("full"); });
  thrower.AddRow(row);
  thrower.AddRow(row);
  EXPECT_THROW(thrower.Finish(), std::runtime_error);
}
