/*
 * Exercises cutting, pasting, joining and growing of pictures with small numbered images, then
 * reading and writing through streams in memory and on disk. Numbered gives pixels values that
 * tell their place, and FromTheTop lists them row by row for comparison. The stream tests run one
 * script on both kinds of stream and then stack filters on one.
 */
#include "imaging/image_edit.h"

#include <gtest/gtest.h>

#include "imaging/coding/stream.h"
#include "tests/support/files.h"

namespace {

// Pixel (x, y) is 10 * y + x + 1; nothing is 0.
vgl_image Numbered(int width, int height) {
  vgl_image image{width, height, std::vector<std::uint32_t>(width * height)};
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x)
      image.Row(y)[x] = 10 * y + x + 1;
  }
  return image;
}

std::vector<std::uint32_t> FromTheTop(const vgl_image& image) {
  std::vector<std::uint32_t> pixels;
  for (int y = 0; y < image.height; ++y) {
    pixels.insert(pixels.end(), image.Row(y), image.Row(y) + image.width);
  }
  return pixels;
}
using Pixels = std::vector<std::uint32_t>;

}  // namespace

TEST(ImageEdit, CutsAndPastesWithinThePictures) {
  const vgl_image source = Numbered(3, 3);
  vgl_image part;
  // x, y, width and height: columns 1 to 3 of rows 1 and 2. Column 3 lies outside the source and
  // comes out as 0.
  ASSERT_EQ(img_crop(source, part, {1, 1, 3, 2}), IMG_OK);
  EXPECT_EQ(FromTheTop(part), (Pixels{12, 13, 0, 22, 23, 0}));
  EXPECT_EQ(img_crop(source, part, {0, 0, 1, 1}), IMG_INVALID_IMAGE);  // it has pixels already

  vgl_image target = Numbered(3, 2);
  // The upper row of part falls above the target. The lower one, 22 23 0, lands in row 0 from
  // column 1 on and loses its 0 at the right edge.
  ASSERT_EQ(img_paste_at(target, part, 1, -1), IMG_OK);
  EXPECT_EQ(FromTheTop(target), (Pixels{1, 22, 23, 11, 12, 13}));
  // Here the numbers are two corners, both included, so this is a single pixel: the 1 at the top
  // left becomes 12.
  ASSERT_EQ(img_paste(target, part, {0, 0, 0, 0}), IMG_OK);
  // 13 is left out as transparent. Of the row 12 13 0 the 12 falls off the left, the 13 leaves the
  // 11 alone and the 0 is written.
  ASSERT_EQ(img_paste_at(target, part, -1, 1, 13), IMG_OK);
  EXPECT_EQ(FromTheTop(target), (Pixels{12, 22, 23, 11, 0, 13}));
  // This is 4,000,000,001 pixels wide, more than an int can hold.
  EXPECT_EQ(img_paste(target, part, {-2'000'000'000, 0, 2'000'000'000, 0}), IMG_OK);
}

TEST(ImageEdit, JoinsAndGrows) {
  vgl_image image = Numbered(2, 1);
  ASSERT_EQ(img_append_right(image, Numbered(1, 1)), IMG_OK);
  ASSERT_EQ(img_append_below(image, Numbered(3, 1)), IMG_OK);
  EXPECT_EQ(FromTheTop(image), (Pixels{1, 2, 1, 1, 2, 3}));
  EXPECT_EQ(img_append_right(image, Numbered(1, 1)), IMG_INVALID_ARGUMENT);
  EXPECT_EQ(img_append_below(image, Numbered(1, 1)), IMG_INVALID_ARGUMENT);

  ASSERT_EQ(img_grow_height(image, 3), IMG_OK);
  EXPECT_EQ(FromTheTop(image), (Pixels{0, 0, 0, 1, 2, 1, 1, 2, 3}));
  EXPECT_EQ(img_grow_height(image, 2), IMG_INVALID_ARGUMENT);

  EXPECT_EQ(img_count_diff(image), 3u);
  const vgl_image other = Numbered(3, 3);
  // The other picture lies one row lower, so row 0 has no partner and its three zeros count. Then
  // 1 2 1 against 1 2 3 differs once, and 1 2 3 against 11 12 13 three times.
  EXPECT_EQ(img_count_diff(image, &other, 0, 1), 3u + 1 + 3);  // black ones above, then rows
  EXPECT_EQ(img_alloc(image, 1, 1), IMG_INVALID_IMAGE);
  // An image that has pixels is refused before its size matters, so it must be empty for the next
  // call to fail on size.
  img_free(image);
  EXPECT_EQ(img_alloc(image, 1 << 20, 1 << 20), IMG_OUT_OF_MEMORY);
  EXPECT_EQ(img_fill(image, 1), IMG_INVALID_IMAGE);
}

namespace {

struct Adder : vgl_filter {
  explicit Adder(int amount) : amount(amount) {}
  img_status Read(vgl_stream& stream, std::size_t below, std::span<std::uint8_t> bytes,
                  std::size_t& count) override {
    const img_status status = stream.ReadThrough(below, bytes, count);
    // Doubling before adding makes the order of two filters visible in the result. Only the count
    // bytes that really came are changed.
    for (std::uint8_t& byte : bytes.first(count))
      byte = static_cast<std::uint8_t>(byte * 2 + amount);
    return status;
  }
  int amount;
};

void WriteAndRead(vgl_stream& stream, vgl_stream& again) {
  const std::vector<std::uint8_t> ten = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
  ASSERT_EQ(stream.Open(true), IMG_OK);
  EXPECT_EQ(stream.Write(ten), IMG_OK);
  // The second ten bytes overwrite six and add four, hence a size of 14.
  EXPECT_EQ(stream.Seek(vgl_stream::Origin::Start, 4), IMG_OK);
  EXPECT_EQ(stream.Write(ten), IMG_OK);
  EXPECT_EQ(stream.Size(), 14u);
  EXPECT_EQ(stream.Close(), IMG_OK);

  ASSERT_EQ(again.Open(false), IMG_OK);
  // An offset from the end counts backwards: 14 - 3 = 11, where the second write put 7. Three
  // bytes are left for a read of five, and the read after that gives none without an error.
  EXPECT_EQ(again.Seek(vgl_stream::Origin::End, 3), IMG_OK);
  std::vector<std::uint8_t> bytes(5);
  std::size_t count = 0;
  EXPECT_EQ(again.Read(bytes, count), IMG_OK);
  EXPECT_EQ(count, 3u);
  EXPECT_EQ(bytes[0], 7);
  EXPECT_EQ(again.Read(bytes, count), IMG_OK);
  EXPECT_EQ(count, 0u);
  EXPECT_EQ(again.Seek(vgl_stream::Origin::Start, 14), IMG_OK);
  // The end itself is a valid position, one byte beyond it isn't. A refused seek leaves the
  // position alone, as Tell shows below.
  EXPECT_EQ(again.Seek(vgl_stream::Origin::Start, 15), IMG_SEEK);
  EXPECT_EQ(again.Seek(vgl_stream::Origin::Current, -15), IMG_SEEK);
  EXPECT_EQ(again.Tell(), 14u);
}

}  // namespace

TEST(Stream, MemoryAndFilesBehaveAlike) {
  vgl_memstream memory;
  // The same object is written and read, so its bytes have to outlast Close. The file has one
  // object for each, which share only the path.
  WriteAndRead(memory, memory);
  const TemporaryFolder folder;
  vgl_filestream written(folder / "file"), read(folder / "file");
  WriteAndRead(written, read);
  EXPECT_EQ(vgl_filestream(folder / "missing").Open(false), IMG_OPEN_FILE);
}

TEST(Stream, FiltersSeeTheBytesInOrder) {
  const std::vector<std::uint8_t> data = {10, 20};
  vgl_memstream stream(data);
  stream.PushFilter(std::make_unique<Adder>(1));
  stream.PushFilter(std::make_unique<Adder>(3));  // below the first: it reads before it
  std::vector<std::uint8_t> byte(1);
  std::size_t count = 0;
  EXPECT_EQ(stream.Read(byte, count), IMG_OK);
  EXPECT_EQ(byte[0], (10 * 2 + 3) * 2 + 1);
  // The filter pushed last goes first, so Adder(1) is left to work on the 20 alone.
  EXPECT_NE(stream.PopFilter(), nullptr);
  EXPECT_EQ(stream.Read(byte, count), IMG_OK);
  EXPECT_EQ(byte[0], 20 * 2 + 1);
  EXPECT_NE(stream.PopFilter(), nullptr);
  EXPECT_EQ(stream.PopFilter(), nullptr);
  EXPECT_EQ(stream.Write(byte), IMG_INVALID_ARGUMENT);
}
