/*
 * Decodes stored fax files, encodes the same page and compares the bytes, then feeds short
 * hand-written bit strings to the decoder to see where it stops and what it returns. Page builds
 * the very picture that the stored files hold, so changing it breaks the tests that read them.
 * Bits lets the damage cases be written as readable digits.
 */
#include "imaging/fax/fax.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>
#include <string_view>

#include "tests/support/files.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes Bits(std::string_view digits) {
  BitWriter writer;
  for (const char digit : digits) {
    if (digit != ' ') writer.Put(digit == '1', 1);
  }
  writer.PadToByte();
  return writer.Bytes();
}

// 1 = white. Rows of runs in every length that has a code of its own, in both colours, and
// some that continue the row above.
constexpr int page_width = 2605;
Bytes Page() {
  std::vector<int> lengths;
  for (int length = 1; length < 64; ++length)
    lengths.push_back(length);
  for (int length = 64; length <= 2560; length += 64)
    lengths.push_back(length);
  // 2605 pixels need 326 bytes, which leaves 3 spare bits. They stay 1 because each row begins all
  // white and only pixels inside the width are flipped.
  const std::size_t stride = (page_width + 7) / 8;
  Bytes page;
  const auto add_row = [&](std::size_t first, bool black) {
    Bytes row(stride, 0xFF);
    int x = 0;
    // The list of lengths wraps round: a row that starts with the last entry, 2560, goes on with
    // 1, 2, 3 up to 9 and so reaches exactly 2605.
    for (std::size_t i = first; x < page_width; ++i, black = !black) {
      const int end = std::min(x + lengths[i % lengths.size()], page_width);
      for (; x < end; ++x) {
        if (black) row[static_cast<std::size_t>(x) / 8] ^= 0x80 >> x % 8;
      }
    }
    page.insert(page.end(), row.begin(), row.end());
  };
  // The starts are 0, 21, 42 and then every entry from 63 on. So each length of 64 or more begins
  // a row of its own, where the edge of the page can't cut it short.
  for (std::size_t first = 0; first < lengths.size(); first += first < 63 ? 21 : 1) {
    // The second row is the first with its colours swapped, and the third repeats the second. A
    // row that begins black needs a white run of length 0 in front.
    for (const bool black : {false, true, true})
      add_row(first, black);
  }
  return page;
}

}  // namespace

TEST(Fax, ReadsWhatAnotherProgramWrote) {
  const struct {
    const char* file;
    FaxParameters parameters;
  } cases[] = {
      {"g4", {.K = -1}},
      {"g4_align", {.K = -1, .EncodedByteAlign = true}},
      {"g3", {.K = 0}},
      {"g3_eol_align", {.K = 0, .EndOfLine = true, .EncodedByteAlign = true}},
      {"g3_align", {.K = 0, .EncodedByteAlign = true}},
      {"g32", {.K = 4}},
      {"g32_eol", {.K = 4, .EndOfLine = true}},
  };
  const Bytes page = Page();
  for (auto c : cases) {
    SCOPED_TRACE(c.file);
    const Bytes data = ReadFileBytes(TestFile("tests/imaging/data/fax_" + std::string(c.file)));
    c.parameters.Columns = page_width;
    const auto rows = qvCCITTFaxDecode(data, c.parameters, Limits());
    ASSERT_TRUE(rows);
    EXPECT_TRUE(rows->bits == page) << rows->rows;
    // The end codes and the padding have to be used up too, not only the rows.
    EXPECT_EQ(rows->used, data.size());
  }
}

TEST(Fax, EncodesAsOthersDo) {
  const Bytes page = Page();
  const std::size_t stride = (page_width + 7) / 8;
  for (const bool black_is_1 : {false, true}) {
    Bytes data;
    FaxEncoder encoder(
        page_width,
        [&](std::span<const std::uint8_t> piece) {
          data.insert(data.end(), piece.begin(), piece.end());
          return true;
        },
        black_is_1);
    for (std::size_t begin = 0; begin < page.size(); begin += stride) {
      Bytes row(page.begin() + begin, page.begin() + begin + stride);
      // Turning every bit round, the spare ones too, gives the same picture under black_is_1, so
      // the same file must come out.
      if (black_is_1) std::ranges::transform(row, row.begin(), std::bit_not<std::uint8_t>());
      ASSERT_TRUE(encoder.AddRow(row));
    }
    EXPECT_TRUE(encoder.Finish());
    EXPECT_TRUE(data == ReadFileBytes(TestFile("tests/imaging/data/fax_g4")));
  }
}

// Rows are 16 pixels wide. In Group 4 each 1 says "as above" of a change.
TEST(Fax, EndsAndDamage) {
  // Eleven zeros and a 1. Two of these in a row end Group 4 data, six end Group 3 data.
  const std::string_view eol = "000000000001 ";
  const std::string black = "00110101 0000010111 ";  // a black row in Group 3
  const std::string white = "101010 ";
  const std::string e(eol);
  // In the first case 001 announces two runs, white 0 and black 16, which fill a row. The 11 after
  // them repeats its two changes, at 0 and at the end of the row, so a second black row follows.
  const struct {
    const char* what;
    std::string data;
    FaxParameters parameters;
    const char* rows;  // w white, b black, m black up to the middle
    // Rows counted up to where decoding stops. Damaged rows that the parameters allow are among
    // them; the white ones that fill up to Rows are not.
    int decoded;
    // Bytes used, a begun one counted whole: the first case has 23 bits of rows and 24 of end
    // codes, 47 in all, hence 6.
    std::size_t used;
  } cases[] = {
      {"the end-of-block code ends",
       "001 00110101 0000010111 11" + e + e + "1111 1111",
       {.K = -1, .Rows = 4},
       "bbww",
       2,
       6},
      {"rows without an end-of-block code leave the rest alone",
       "11 000000 00000000 1",
       {.K = -1, .Rows = 2},
       "ww",
       2,
       1},
      {"an end-of-block code behind the last row is used up",
       "11" + e + e,
       {.K = -1, .Rows = 2},
       "ww",
       2,
       4},
      {"as many as there are", "111" + e + e, {.K = -1}, "www", 3, 4},
      {"a bad mode loses the rest",
       "001 00110101 0000010111 11 0000001 111",
       {.K = -1, .Rows = 4},
       "bbww",
       2,
       3},
      {"data that ends inside a row", black + white + "00110", {.K = 0, .Rows = 4}, "bwww", 2, 4},
      {"six end-of-line codes end",
       e + black + e + e + e + e + e + e + black,
       {.K = 0, .Rows = 3},
       "bww",
       1,
       13},
      {"a row without its end-of-line code ends when no damage is allowed",
       e + black + black + e + black,
       {.K = 0, .EndOfLine = true, .Rows = 3},
       "bww",
       1,
       4},
      {"otherwise it is white, and the next one is good",
       e + black + black + e + black,
       {.K = 0, .EndOfLine = true, .Rows = 3, .DamagedRowsBeforeError = 1},
       "bwb",
       3,
       10},
      {"nobody has to say that there are ends of lines",
       e + black + e + "000000001 1" + e + black,
       {.K = 0, .Rows = 3, .DamagedRowsBeforeError = 1},
       "bwb",
       3,
       11},
      {"a damaged run keeps what came before it",
       e + "00110101 000101 000000001 1" + e + black,
       {.K = 0, .EndOfLine = true, .Rows = 2, .DamagedRowsBeforeError = 1},
       "mb",
       2,
       9},
      {"more rows than expected, for those who want them",
       "1111" + e + e,
       {.K = -1, .Rows = 2, .read_beyond_rows = true},
       "wwww",
       4,
       4},
      {"a group 3 row says how it is coded",
       e + "1" + black + e + "0 11" + e + "1" + white,
       {.K = 2, .EndOfLine = true},
       "bbw",
       3,
       9},
  };
  for (auto c : cases) {
    SCOPED_TRACE(c.what);
    c.parameters.Columns = 16;
    c.parameters.BlackIs1 = true;
    const auto rows = qvCCITTFaxDecode(Bits(c.data), c.parameters, Limits());
    ASSERT_TRUE(rows);
    std::string seen;
    // 16 columns make two bytes a row. With BlackIs1 a black row is 0xFFFF, and 0xFF00 has its
    // first eight pixels black.
    for (std::size_t i = 0; i < rows->bits.size(); i += 2) {
      const int row = rows->bits[i] << 8 | rows->bits[i + 1];
      seen += row == 0 ? 'w' : row == 0xFFFF ? 'b' : row == 0xFF00 ? 'm' : '?';
    }
    EXPECT_EQ(seen, c.rows);
    EXPECT_EQ(rows->rows, c.decoded);
    EXPECT_EQ(rows->used, c.used);
  }
}

TEST(Fax, GoesThroughZerosWithoutAnEndOnce) {
  const Bytes zeros(4 << 20);
  const std::clock_t start = std::clock();
  // No 1 ever comes, so a search for an end-of-line code runs through all 4 MiB. Starting it anew
  // from each bit, or for each damaged row allowed, would cost far more than one pass.
  const auto rows = qvCCITTFaxDecode(
      zeros, {.K = 0, .EndOfLine = true, .Rows = 2, .DamagedRowsBeforeError = 2}, Limits());
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
  ASSERT_TRUE(rows);
  EXPECT_EQ(rows->rows, 0);
  EXPECT_EQ(rows->used, zeros.size());
}

TEST(Fax, BitsMayComeLeastSignificantFirst) {
  Bytes data = ReadFileBytes(TestFile("tests/imaging/data/fax_g4"));
  for (std::uint8_t& byte : data) {
    std::uint8_t reversed = 0;
    // Bit 0 changes places with bit 7, bit 1 with bit 6 and so on: 0x01 becomes 0x80.
    for (int bit = 0; bit < 8; ++bit)
      reversed |= (byte >> bit & 1) << (7 - bit);
    byte = reversed;
  }
  const auto rows =
      qvCCITTFaxDecode(data, {.K = -1, .Columns = page_width, .lsb_first = true}, Limits());
  ASSERT_TRUE(rows);
  EXPECT_TRUE(rows->bits == Page());
}

TEST(Fax, SizesAreLimited) {
  const Limits limits({.single = 1 << 20});
  const Bytes data = Bits("1111");
  // The first product is 4 * 10^18 pixels, too many for 32 bits. The second needs 1.25 * 10^9
  // bytes against a limit of 1,048,576. The others have a zero or negative side.
  for (const auto& [columns, rows] :
       {std::pair{2'000'000'000, 2'000'000'000}, {100'000, 100'000}, {0, 1}, {-8, 1}, {8, -1}}) {
    EXPECT_FALSE(qvCCITTFaxDecode(data, {.K = -1, .Columns = columns, .Rows = rows}, limits));
  }
  // A row costs one bit here; what comes out is limited too.
  const Bytes ones(10'000, 0xFF);
  // 80,000 bits are 80,000 rows of 125 bytes each: 10,000,000 bytes where 1,048,576 are allowed.
  EXPECT_FALSE(qvCCITTFaxDecode(ones, {.K = -1, .Columns = 1000}, limits));
}
