// Streams that others made, compared with the pictures that they are of.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "imaging/bitmap.h"
#include "imaging/jbig2/jbig2.h"
#include "tests/support/files.h"

namespace {

std::uint32_t Read32(const std::vector<std::uint8_t>& file, std::size_t at) {
  // Little-endian. The top byte is widened before its shift because a byte of 0x80 or more, moved
  // up by 24, does not fit a signed int.
  return file[at] | file[at + 1] << 8 | file[at + 2] << 16 | std::uint32_t{file[at + 3]} << 24;
}

// One bit a pixel, the first colour black.
vgl_bitmap ReadBmp(const std::filesystem::path& path) {
  const std::vector<std::uint8_t> file = ReadFileBytes(path);
  const std::uint32_t data = Read32(file, 10);
  vgl_bitmap bitmap = bmp_alloc(int(Read32(file, 18)), int(Read32(file, 22)));
  const bool zero_is_black = (Read32(file, 54) & 0xFFFFFF) == 0;
  // BMP rows are padded to four bytes: 50 bytes of pixels take (50 + 3) & ~3 = 52 in the file.
  const std::size_t stride = (bitmap.Stride() + 3) & ~std::size_t{3};
  for (int y = 0; y < bitmap.height; ++y) {
    // The file holds the bottom row first, so row 0 is read from the end.
    std::copy_n(file.begin() + std::ptrdiff_t(data + stride * std::size_t(bitmap.height - 1 - y)),
                bitmap.Stride(), bitmap.Row(y));
  }
  vgl_bitmap white = bmp_alloc(bitmap.width, bitmap.height);
  // A set bit is black in the bitmap. If the file has 0 for black, XNOR with the white page
  // inverts it: 0 XNOR 0 = 1.
  img_compose(white, bitmap, 0, 0, zero_is_black ? img_operator::XNOR : img_operator::REPLACE);
  return white;
}

}  // namespace

TEST(Jbig2Corpus, EveryStreamGivesItsPicture) {
  const std::filesystem::path folder = CorpusFile("jbig2");
  if (folder.empty()) GTEST_SKIP() << "no corpus here";
  const vgl_bitmap expected = ReadBmp(folder / "bitmap.bmp");
  int streams = 0;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    const std::string name = entry.path().filename().string();
    if (entry.path().extension() != ".jbig2" || name == "annex-h.jbig2") continue;
    SCOPED_TRACE(name);
    vgl_jbig2_decoder decoder;
    EXPECT_TRUE(decoder.img_jbig2_dec_feed(ReadFileBytes(entry.path()))) << decoder.Status();
    const vgl_bitmap page = decoder.img_jbig2_dec_get_page(1);
    // Sizes are asserted first, so that the pixel count compares like with like.
    ASSERT_EQ(page.width, expected.width);
    ASSERT_EQ(page.height, expected.height);
    EXPECT_EQ(img_count_diff(page, expected, 0, 0), 0u);
    ++streams;
  }
  // Keeps the test from passing on a folder with hardly any streams.
  EXPECT_GT(streams, 50);
}
