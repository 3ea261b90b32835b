// Whole JBIG2 streams.
#include "imaging/jbig2/jbig2.h"

#include <gtest/gtest.h>

#include "imaging/jbig2/halftone.h"
#include "imaging/jbig2/segment.h"
#include "imaging/jbig2/symbols.h"
#include "tests/imaging/bitmap_picture.h"
#include "tests/support/files.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

// Takes an even number of digits, with A to F in capitals: "4A" gives 4 << 4 | 10 = 0x4A. An odd
// count would read past the end.
Bytes FromHex(std::string_view digits) {
  const auto value = [](char digit) { return digit <= '9' ? digit - '0' : digit - 'A' + 10; };
  Bytes bytes;
  for (std::size_t i = 0; i < digits.size(); i += 2) {
    bytes.push_back(std::uint8_t(value(digits[i]) << 4 | value(digits[i + 1])));
  }
  return bytes;
}

// Feeds the whole stream at once and takes page 1. A failed feed is reported but does not stop the
// test, so the caller still gets to compare whatever was decoded.
vgl_bitmap DecodePage(const Bytes& data) {
  vgl_jbig2_decoder decoder;
  EXPECT_TRUE(decoder.img_jbig2_dec_feed(data)) << decoder.Status();
  return decoder.img_jbig2_dec_get_page(1);
}

// Puts everything on page 1. Segments that do not name a number share 9, which will do as long as
// no other segment refers to them.
void AddSegment(Bytes& stream, Jbig2SegmentType type, const Bytes& data, std::uint32_t number = 9) {
  img_jbig2_write_segment({.number = number, .type = type, .page = 1}, data, stream);
}

// Gives the 19 bytes of a page information segment: width, height, two resolutions left at 0, a
// byte of flags and 16 bits about stripes. A height of 0xFFFFFFFF means that it is not known yet.
Bytes PageInformation(std::uint32_t width, std::uint32_t height, int flags = 0) {
  BitWriter bits;
  bits.Put(width, 32);
  bits.Put(height, 32);
  bits.Put(0, 32);
  bits.Put(0, 32);
  bits.Put(std::uint32_t(flags), 8);
  bits.Put(0, 16);
  return bits.Bytes();
}

// The data of a generic region segment with this picture.
Bytes GenericRegion(const vgl_bitmap& picture, std::uint32_t x, std::uint32_t y,
                    img_operator combine = img_operator::OR) {
  // The encoder puts out a page segment, 11 bytes of header and 19 of data, and then the region
  // segment. Cutting off 30 + 11 bytes leaves the data of the region alone.
  constexpr std::size_t kPageSegment = 30;
  constexpr std::size_t kHeader = 11;
  const Bytes stream = img_jbig2_encode(picture, Jbig2Coding::Arithmetic);
  Bytes data(stream.begin() + kPageSegment + kHeader, stream.end());
  BitWriter information;
  // The width is that of whole bytes, as the encoder codes it: a picture 100 wide has a region of
  // 13 * 8 = 104. A caller whose width is no multiple of 8 gets white columns at the right.
  img_jbig2_write_region_information({.width = std::uint32_t(picture.Stride() * 8),
                                      .height = std::uint32_t(picture.height),
                                      .x = x,
                                      .y = y,
                                      .combine = combine},
                                     information);
  // Writes the new place and operator over the region information at the front. The coded pixels
  // behind it do not depend on them and stay as they are.
  std::copy(information.Bytes().begin(), information.Bytes().end(), data.begin());
  return data;
}

// Rows of three letters; every fourth one lacks a pixel.
vgl_bitmap TypedPage() {
  const vgl_bitmap letters[] = {PrintedBitmap(14, 17, 21), PrintedBitmap(15, 17, 22),
                                PrintedBitmap(14, 19, 23)};
  vgl_bitmap page = bmp_alloc(600, 950);
  for (int i = 0; i < 300; ++i) {
    // A copy, so that a pixel changed here does not show up in later letters of the same shape.
    vgl_bitmap letter = letters[i % 3];
    bmp_fill(letter, letter.height - 3, true);  // holds it together
    // Flips one of the pixels 1 to 5 in the last row but one, which the fill above has made black.
    // For i = 8 the shift is 8 % 5 = 3, so 0x08 is cleared, which is pixel 4.
    if (i % 4 == 0) letter.Row(letter.height - 2)[0] ^= std::uint8_t(0x40 >> i % 5);
    img_compose(page, letter, 10 + i % 20 * 28, 10 + i / 20 * 32, img_operator::OR);
  }
  return page;
}

// Dots that come in five sizes, dark on the whole.
vgl_bitmap DottedPage() {
  constexpr int kOrder[3][3] = {{0, 5, 2}, {7, 4, 8}, {3, 6, 1}};
  vgl_bitmap page = bmp_alloc(450, 450);
  for (int y = 0; y < page.height; ++y) {
    for (int x = 0; x < page.width; ++x) {
      // Gives 5 to 9 black pixels of the 9 in a cell. The cell at x = 3, y = 0 has 7 % 11 * 5 / 11
      // = 3, so gray is 8 and just the pixel with order 8 stays white.
      const int gray = 5 + (x / 3 * 7 + y / 3 * 13) % 11 * 5 / 11;
      if (kOrder[y % 3][x % 3] < gray) page.Row(y)[x / 8] |= std::uint8_t(0x80 >> x % 8);
    }
  }
  return page;
}

// The standard's worked example (Annex H): three pages with every kind of segment.
Bytes WorkedExample() {
  return FromHex(
      "974A42320D0A1A0A0100000003000000000001000000001800010000000100000001E9CBF40026AF04BFF078"
      "2FE0004000000001300001000000130000004000000038000000000000000001000000000002000101000000"
      "1C00010000000200000002E5CDF80079E0841081F08210861079F00080000000030742000201000000310000"
      "0025000000080000000400000001000C0900100000000501100000000000000000000000000000000C400708"
      "7041D0000000042700010000002C000000360000002C000000040000000B000126A071CEA7FFFFFFFFFFFFFF"
      "FFFFFFFFFFFFFFFFFFFFFFFFF8F0000000051001010000002D0104040000000F20D184611845F2F97C8F11C3"
      "9E45F2F97D42850AAA84622FEEEC446222352A0A83B9DCEE7780000000061720050100000057000000200000"
      "0024000000100000000F00010000000800000009000000000000000004000000AAAAAAAA8008008036D5556B"
      "5AD40040042EE952D2D2D28AA54A00200223E09524B4928A4A925492D24A292A494004004000000007310001"
      "0000000000000008300002000000130000004000000038000000000000000001000000000009000102000000"
      "1B080002FF00000002000000024FE78C200E1DC7CF0111C4B26FFFAC0000000A07400009020000001F000000"
      "25000000080000000400000001000C08000000058D6E5A124085FFAC0000000B270002000000230000003600"
      "00002C000000040000000B000803FFFDFF02FEFEFE04EEED87FBCB2BFFAC0000000C1001020000001C060404"
      "0000000F90716B6D99A7AA497DF2E5481FDC68BC6E40BBFFAC0000000D17200C020000003E00000020000000"
      "24000000100000000F0002000000080000000900000000000000000400000087CB821E66A414EB3C4A15FACC"
      "D6F3B16F4CEDBFA7BFFFAC0000000E310002000000000000000F300003000000130000002500000008000000"
      "00000000000100000000001000010000000016080002FF00000001000000014FE78D681B142F3FFFAC000000"
      "110021100300000020080202FFFFFFFFFF00000003000000024FE9D7D590C3B526A7FB6D14983FFFAC000000"
      "12072011030000002500000025000000080000000000000000008C1200000004A95C8BF4C37D966A28E5768F"
      "FFAC00000013310003000000000000001433000000000000");
}

}  // namespace

// The second page shows the same as the first, which is
// coded with Huffman codes and MMR; the third is the text of both.
TEST(Jbig2, DecodesTheWorkedExampleOfTheStandard) {
  vgl_jbig2_decoder decoder;
  // Asserted, since the pages below mean nothing if the stream was not read to its end.
  ASSERT_TRUE(decoder.img_jbig2_dec_feed(WorkedExample()));
  ASSERT_EQ(decoder.img_jbig2_dec_page_count(), 3);
  const vgl_bitmap first = decoder.img_jbig2_dec_get_page(1);
  const vgl_bitmap second = decoder.img_jbig2_dec_get_page(2);
  const vgl_bitmap third = decoder.img_jbig2_dec_get_page(3);
  EXPECT_EQ(first, second);
  EXPECT_EQ(bmp_count_black(first), 1027u);
  // The text page is 37 by 8 and matches the part of the first page that begins at column 4, row
  // 1.
  EXPECT_EQ(third, bmp_crop(first, 4, 1, 37, 8));
  EXPECT_EQ(third, Picture({
                       ".####....####...####....####....####.",
                       "#....#.......#..#...#.......#..#....#",
                       "#........#####..#...#...#####..#.....",
                       "#.......#....#..#...#..#....#..#.....",
                       "#....#..#....#..####...#....#..#....#",
                       ".####....#####..#.......#####...####.",
                       "................#....................",
                       "................#....................",
                   }));
}

TEST(Jbig2, WritesWhatItReads) {
  for (const Jbig2Coding coding : {Jbig2Coding::Arithmetic, Jbig2Coding::MMR}) {
    // The sizes run from a single pixel to widths that do not end on a byte, where the coded
    // region is wider than the page and the decoder has to clip it.
    for (const auto& [width, height] : {std::pair{1, 1}, {100, 50}, {503, 501}}) {
      const vgl_bitmap page = PrintedBitmap(width, height, 11);
      EXPECT_EQ(DecodePage(img_jbig2_encode(page, coding)), page) << width << ' ' << int(coding);
      // Coding by symbols must be exact too, whatever shapes the picture falls into.
      EXPECT_EQ(DecodePage(img_jbig2_encode_symbols(page, coding)), page) << width;
    }
  }
}

// Letters that come again cost little, also when a scanner has frayed them.
TEST(Jbig2, StoresShapesOnce) {
  const vgl_bitmap page = TypedPage();
  for (const Jbig2Coding coding : {Jbig2Coding::Arithmetic, Jbig2Coding::MMR}) {
    const Bytes symbols = img_jbig2_encode_symbols(page, coding);
    // The frayed letters have to come back with their own missing pixels, not as the whole letter
    // that they resemble.
    EXPECT_EQ(DecodePage(symbols), page);
    // At least a tenth smaller than the same page coded as one region; otherwise the dictionary
    // would not be worth its bytes.
    EXPECT_LT(symbols.size(), img_jbig2_encode(page, coding).size() * 9 / 10);
  }
}

TEST(Jbig2, LosesOnlyWhatItMayLose) {
  vgl_bitmap page = TypedPage();
  // Covers rows 520 to 920, below the last line of letters, so it touches none of them.
  vgl_bitmap block = bmp_alloc(450, 401);  // too large for a symbol
  bmp_fill(block, 0, true);
  img_compose(page, block, 10, 520, img_operator::OR);
  const vgl_bitmap speck = Picture({"##", "##"});
  img_compose(page, speck, 580, 900, img_operator::OR);
  for (const Jbig2Coding coding : {Jbig2Coding::Arithmetic, Jbig2Coding::MMR}) {
    const Bytes lossy = img_jbig2_encode_lossy(page, coding);
    // Must beat the exact symbol coding, or giving up pixels has gained nothing.
    EXPECT_LT(lossy.size(), img_jbig2_encode_symbols(page, coding).size());
    const vgl_bitmap decoded = DecodePage(lossy);
    // A frayed letter is shown as the first one of its kind: two pixels of difference at most.
    const vgl_bitmap letters = bmp_crop(page, 0, 0, 600, 500);
    EXPECT_LT(img_count_diff(bmp_crop(decoded, 0, 0, 600, 500), letters, 0, 0), 2u * 300);
    // Some pixels must really differ; without this the limit above would also hold for an encoder
    // that loses nothing.
    EXPECT_NE(bmp_crop(decoded, 0, 0, 600, 500), letters);
    // What is too large to be a symbol has to come through unchanged.
    EXPECT_EQ(bmp_crop(decoded, 10, 520, 450, 401), block);
    // The speck of 2 by 2 pixels is dropped as dirt. The crop begins at column 570, clear of the
    // block, which ends at column 459.
    EXPECT_EQ(bmp_count_black(bmp_crop(decoded, 570, 890, 30, 30)), 0u);
  }
}

// A picture in dark dots can be smaller as a halftone.
TEST(Jbig2, FindsHalftones) {
  const vgl_bitmap page = DottedPage();
  const Bytes halftone = img_jbig2_encode_lossy(page, Jbig2Coding::Arithmetic);
  EXPECT_LT(halftone.size(), img_jbig2_encode(page, Jbig2Coding::Arithmetic).size() * 3 / 4);
  // The lossy encoder is used, yet nothing may be lost here: the dots of this page are ones that
  // the halftone can show exactly.
  EXPECT_EQ(DecodePage(halftone), page);
}

TEST(Jbig2, HalftonesLeaveOnlyLightCells) {
  vgl_bitmap page = DottedPage();
  // Puts print among the dots, which the patterns cannot be expected to match, so that something
  // has to stay behind.
  img_compose(page, PrintedBitmap(100, 100, 24), 30, 30, img_operator::REPLACE);
  // Left, top, right and bottom, the last two included. The boxes share no column, and the dots to
  // the right of column 210 that lie above row 100 or below row 300 belong to neither.
  const img_box areas[] = {{0, 0, 210, 449}, {211, 100, 449, 300}};
  for (const bool MMR : {false, true}) {
    // A copy, because writing the halftone region takes out of it what the halftone shows. The
    // page itself is needed again for the comparison.
    vgl_bitmap rest = page;
    Bytes stream;
    AddSegment(stream, Jbig2SegmentType::PageInformation, PageInformation(450, 450));
    // Has number 1 since the halftone region names it in its refs, and goes into the stream before
    // that region.
    AddSegment(stream, Jbig2SegmentType::PatternDictionary, img_jbig2_write_pattern_dict(MMR), 1);
    img_jbig2_write_segment(
        {.number = 2, .type = Jbig2SegmentType::ImmediateHalftoneRegion, .refs = {1}, .page = 1},
        img_jbig2_write_halftone_region(rest, areas, MMR), stream);
    vgl_bitmap decoded = DecodePage(stream);
    // More than a third of the black must have gone into the halftone.
    EXPECT_LT(bmp_count_black(rest), bmp_count_black(page) * 2 / 3);
    // Halftone and rest must add up to the page under XOR. A pixel that the halftone sets wrongly
    // is therefore still set in the rest, which turns it back.
    img_compose(decoded, rest, 0, 0, img_operator::XOR);
    EXPECT_EQ(decoded, page);
  }
}

TEST(Jbig2, WritesOnlyWhatAPageNeeds) {
  vgl_bitmap page = bmp_alloc(100, 50);
  // A page without black is nothing but its page information segment of 30 bytes; no region
  // follows.
  EXPECT_EQ(img_jbig2_encode(page, Jbig2Coding::Arithmetic),
            FromHex("00000000300001000000130000006400000032000027100000271000"
                    "0000"));
  // Sets the single pixel at column 5 * 8 + 3 = 43 of row 3.
  page.Row(3)[5] = 0x10;
  const Bytes arithmetic = img_jbig2_encode(page, Jbig2Coding::Arithmetic);
  // The first seven bytes of the region's header, which starts right behind the 30 bytes of the
  // page segment. The length of the data fills the other four.
  EXPECT_EQ(Bytes(arithmetic.begin() + 30, arithmetic.begin() + 37), FromHex("00000001270001"));
  // The region is 0x68 = 104 wide, the 100 columns rounded up to whole bytes, and 0x32 = 50 high.
  EXPECT_EQ(Bytes(arithmetic.begin() + 41, arithmetic.begin() + 61),
            FromHex("000000680000003200000000000000000002"
                    "03FF"));
  // Byte 40 is the lowest of the four length bytes, so this comparison holds as long as the data
  // stay below 256 bytes.
  EXPECT_EQ(arithmetic[40], arithmetic.size() - 41);
  EXPECT_EQ(Bytes(arithmetic.end() - 2, arithmetic.end()), FromHex("FFAC"));
  // Byte 58 is 41 + 17, the flags right behind the region information; their lowest bit stands for
  // MMR.
  EXPECT_EQ(img_jbig2_encode(page, Jbig2Coding::MMR)[58], 1);
}

TEST(Jbig2, OtherProgramsReadWhatItWrites) {
  if (RunCommand("jbig2dec --version").status != 0) GTEST_SKIP() << "no jbig2dec here";
  const vgl_bitmap page = TypedPage();
  const TemporaryFolder folder;
  for (const Bytes& stream :
       {img_jbig2_encode(page, Jbig2Coding::Arithmetic), img_jbig2_encode(page, Jbig2Coding::MMR),
        img_jbig2_encode_symbols(page, Jbig2Coding::Arithmetic),
        img_jbig2_encode_symbols(page, Jbig2Coding::MMR),
        img_jbig2_encode_lossy(page, Jbig2Coding::Arithmetic)}) {
    // Compared with our own decoding rather than with the page, since the last stream is lossy.
    const vgl_bitmap expected = DecodePage(stream);
    WriteFileBytes(folder / "page", {reinterpret_cast<const char*>(stream.data()), stream.size()});
    // The option -e tells jbig2dec that the stream has no file header, which the encoder does not
    // write.
    const CommandResult result = RunCommand("jbig2dec -e -t pbm -o " + ShellQuote(folder / "pbm") +
                                            " " + ShellQuote(folder / "page"));
    ASSERT_EQ(result.status, 0) << result.output;
    const Bytes pbm = ReadFileBytes(folder / "pbm");
    // Makes sure that there are enough bytes to step back from the end in the next comparison.
    ASSERT_GT(pbm.size(), expected.bits.size());
    // A raw PBM has a short text header and then rows packed like those of the bitmap, with 1 for
    // black, so its tail can be compared byte by byte.
    EXPECT_EQ(Bytes(pbm.end() - std::ptrdiff_t(expected.bits.size()), pbm.end()), expected.bits);
  }
}

TEST(Jbig2, TakesRowsAsWritersHaveThem) {
  const vgl_bitmap expected = Picture({"#..#......", ".........#"});
  // 0x3F has 00 for the last two pixels and six set bits behind them, which the writer has to
  // ignore.
  const Bytes bits[2] = {{0b10010000, 0x3F}, {0, 0x40}};  // with rubbish behind the last pixel
  for (const int depth : {1, 8, 24, 32}) {
    for (const bool top_down : {false, true}) {
      for (const bool black_is_1 : {false, true}) {
        vgl_jbig2_writer writer({.width = 10,
                                 .height = 2,
                                 .top_down = top_down,
                                 .bits_per_pixel = depth,
                                 .black_is_1 = black_is_1});
        for (int i = 0; i < 3; ++i) {  // one too many
          // Bottom up, the rows come as 1, 0 and then -1. The & 1 below turns -1 into 1 and 2 into
          // 0, so the extra row has real data that would show if it were stored.
          const int y = top_down ? i : 1 - i;
          Bytes row = bits[y & 1];
          if (depth > 1) {
            // Rows here have no padding: ten pixels of 24 bits take 30 bytes. The first byte of a
            // black pixel is 7 and not 255, so that anything but 0 has to count as set.
            row.assign(std::size_t(10 * depth / 8), 0);
            for (int x = 0; x < 10; ++x)
              row[std::size_t(x * depth / 8)] = 7 * bmp_pixel(expected, x, y & 1);
          }
          if (!black_is_1) {
            // Turns the colours round. With whole bytes 7 becomes 0 and 0 becomes 1, so white is
            // again a small value and not 255.
            for (std::uint8_t& byte : row)
              byte = depth == 1 ? ~byte : byte == 0;
          }
          writer.img_jbig2_enc_add_row(row);
        }
        EXPECT_EQ(DecodePage(writer.img_jbig2_enc_encode()), expected) << depth << top_down;
      }
    }
  }
}

TEST(Jbig2, ClipsRegionsToThePage) {
  // On a page of 30 by 50, at column 10 and row 20, the first 20 columns and 30 rows of this
  // picture are inside; the rest hangs over the edge.
  const vgl_bitmap picture = PrintedBitmap(40, 40, 13);
  Bytes stream;
  AddSegment(stream, Jbig2SegmentType::PageInformation, PageInformation(30, 50, 4));  // black
  AddSegment(stream, Jbig2SegmentType::ImmediateGenericRegion,
             GenericRegion(picture, 10, 20, img_operator::XOR));
  vgl_bitmap expected = bmp_alloc(30, 50);
  bmp_fill(expected, 0, true);
  img_compose(expected, picture, 10, 20, img_operator::XOR);
  EXPECT_EQ(DecodePage(stream), expected);
}

TEST(Jbig2, PagesOfUnknownHeightEndWithTheirLastStripe) {
  const vgl_bitmap picture = PrintedBitmap(32, 20, 14);
  Bytes stream;
  AddSegment(stream, Jbig2SegmentType::PageInformation, PageInformation(32, 0xFFFFFFFF));
  AddSegment(stream, Jbig2SegmentType::ImmediateGenericRegion, GenericRegion(picture, 0, 0));
  // The four bytes are the number of the last row of the stripe. Row 19 ends it exactly where the
  // first picture ends.
  AddSegment(stream, Jbig2SegmentType::EndOfStripe, {0, 0, 0, 19});
  AddSegment(stream, Jbig2SegmentType::ImmediateGenericRegion, GenericRegion(picture, 0, 20));
  AddSegment(stream, Jbig2SegmentType::EndOfStripe, {0, 0, 0, 29});  // cuts the region
  AddSegment(stream, Jbig2SegmentType::ImmediateGenericRegion, GenericRegion(picture, 0, 35));
  AddSegment(stream, Jbig2SegmentType::EndOfStripe, {0, 0, 0, 59});
  // The last stripe ends with row 59, so the page has 60 rows.
  vgl_bitmap expected = bmp_alloc(32, 60);
  img_compose(expected, picture, 0, 0, img_operator::OR);
  // The second picture would reach row 39, but the stripe ends with row 29, so 10 of its rows
  // remain. The rows cut off must stay white when the page grows later.
  img_compose(expected, bmp_crop(picture, 0, 0, 32, 10), 0, 20, img_operator::OR);
  img_compose(expected, picture, 0, 35, img_operator::OR);
  EXPECT_EQ(DecodePage(stream), expected);
}

// One bad segment costs only what it holds.
TEST(Jbig2, GoesOnBehindDamage) {
  const vgl_bitmap picture = PrintedBitmap(64, 30, 15);
  Bytes stream;
  AddSegment(stream, Jbig2SegmentType::PageInformation, PageInformation(64, 60));
  // Neither this dictionary nor the text region after it holds valid data. The decoder has to step
  // over both by the lengths in their headers.
  AddSegment(stream, Jbig2SegmentType::SymbolDictionary, {0, 0, 1, 2, 3, 4, 5});
  AddSegment(stream, Jbig2SegmentType::ImmediateTextRegion, Bytes(30, 0x55));
  AddSegment(stream, Jbig2SegmentType::ImmediateGenericRegion, GenericRegion(picture, 0, 30));
  // A stray byte at the end, too short to be a segment.
  stream.push_back('\n');
  vgl_jbig2_decoder decoder;
  EXPECT_FALSE(decoder.img_jbig2_dec_feed(stream));
  // The error stays on record although a later segment was decoded well.
  EXPECT_NE(decoder.Status(), IMG_OK);
  EXPECT_EQ(bmp_crop(decoder.img_jbig2_dec_get_page(1), 0, 30, 64, 30), picture);
  // Fetching a page hands it over, so a second call finds it empty. Code that needs the page twice
  // has to keep its own copy.
  EXPECT_TRUE(decoder.img_jbig2_dec_get_page(1).bits.empty());
}

TEST(Jbig2, ShowsWhatATruncatedRegionHolds) {
  const vgl_bitmap page = PrintedBitmap(800, 800, 16);
  for (const Jbig2Coding coding : {Jbig2Coding::Arithmetic, Jbig2Coding::MMR}) {
    Bytes stream = img_jbig2_encode(page, coding);
    // The header of the region still promises the full length, so the decoder meets the end of the
    // stream inside the coded pixels.
    stream.resize(stream.size() / 2);
    vgl_jbig2_decoder decoder;
    EXPECT_FALSE(decoder.img_jbig2_dec_feed(stream));
    EXPECT_EQ(decoder.Status(), IMG_END_OF_STREAM);
    const vgl_bitmap half = decoder.img_jbig2_dec_get_page(1);
    // Half the bytes need not be half the rows, so 300 of 800 are asked for and not 400.
    EXPECT_EQ(bmp_crop(half, 0, 0, 800, 300), bmp_crop(page, 0, 0, 800, 300));
  }
}

// Sizes of 4 billion in every place that has one.
TEST(Jbig2, KeepsItsLimits) {
  const Limits limits({.memory = 16 << 20, .single = 8 << 20});
  const Bytes huge(60, 0xFF);
  for (const int type : {0, 4, 6, 16, 20, 22, 36, 38, 40, 42, 48, 50, 53}) {
    for (const std::uint8_t flags : {0x00, 0x01, 0x02, 0x03}) {
      // Bytes 0 and 1 are the front of data without region information; 17 and 18 come right
      // behind the 17 bytes of it. Small flags there lead into different ways of decoding, with
      // every other size still at its largest.
      for (const std::size_t flags_at : {0u, 1u, 17u, 18u}) {
        Bytes stream;
        AddSegment(stream, Jbig2SegmentType::PageInformation, PageInformation(64, 0xFFFFFFFF));
        Bytes data = huge;
        data[flags_at] = flags;
        AddSegment(stream, static_cast<Jbig2SegmentType>(type), data);
        vgl_jbig2_decoder decoder(limits);
        // The result does not matter here, just that the feed returns and that the page keeps to
        // the limit.
        decoder.img_jbig2_dec_feed(stream);
        EXPECT_LE(decoder.img_jbig2_dec_get_page(1).bits.size(), limits.Get().single);
      }
    }
  }
}

// A few bytes each, of which the decoder keeps thousands.
TEST(Jbig2, CountsTheTablesAndContextsThatItKeeps) {
  const Limits limits({.memory = 8 << 20, .single = 8 << 20});
  const Bytes keeps_contexts = FromHex("020000000000000000000000000000000000000000");
  Bytes table = FromHex("000000000000013498");  // 79,000 lines
  // The zeros give each line one bit for its code length and one for its range: 79,000 * 2 bits
  // are 19,750 bytes, which fit behind the 9 bytes of header.
  table.resize(20'000);
  for (const auto& [type, data] : {std::pair(Jbig2SegmentType::SymbolDictionary, keeps_contexts),
                                   std::pair(Jbig2SegmentType::Tables, table)}) {
    Bytes few, many;
    for (std::uint32_t number = 0; number < 200; ++number)
      AddSegment(number < 3 ? few : many, type, data, number);
    vgl_jbig2_decoder decoder(limits);
    decoder.img_jbig2_dec_feed(few);
    // Other errors may occur, but three segments must fit. This shows that the failure below comes
    // from the sum and not from one segment being too large.
    EXPECT_NE(decoder.Status(), IMG_OUT_OF_MEMORY);
    vgl_jbig2_decoder other(limits);
    other.img_jbig2_dec_feed(many);
    EXPECT_EQ(other.Status(), IMG_OUT_OF_MEMORY);
  }
}

// 4 billion symbols and those of another dictionary: their numbers need 33 bits.
TEST(Jbig2, RefusesMoreSymbolsThanNumbers) {
  const auto dot = std::make_shared<vgl_bitmap>(Picture({"#"}));
  // Two symbols are enough: 2 + 4,294,967,295 is 4,294,967,297, which would wrap round to 1 if it
  // were added up in 32 bits.
  const Jbig2NewSymbol symbols[] = {{dot}, {dot}};
  Bytes stream;
  AddSegment(stream, Jbig2SegmentType::SymbolDictionary, jb2_symdict_encode({}, symbols, false), 1);
  img_jbig2_write_segment(
      {.number = 2, .type = Jbig2SegmentType::SymbolDictionary, .refs = {1}, .page = 1},
      FromHex("0003FFFFFFFF00000001FFFFFFFF020000000000"), stream);
  vgl_jbig2_decoder decoder;
  EXPECT_FALSE(decoder.img_jbig2_dec_feed(stream));
  EXPECT_EQ(decoder.Status(), IMG_OUT_OF_MEMORY);
}

TEST(Jbig2, SurvivesDamage) {
  const Bytes file = WorkedExample();
  // Cuts the file after every byte, starting with no bytes at all. Whether the feed succeeds is
  // left open; it has to return and must not make up pages.
  for (std::size_t size = 0; size < file.size(); ++size) {
    vgl_jbig2_decoder decoder;
    decoder.img_jbig2_dec_feed(std::span(file).first(size));
    EXPECT_LE(decoder.img_jbig2_dec_page_count(), 3);
  }
  // Found by fuzzing: MMR data that run out, and a table whose ranges are too long.
  for (const char* found :
       {"974A42320D0A1A0A010000000180000000300001000000130000018F0000019000000000000000000100000000"
        "0001270001000001580000018F0000019000000000000000000001FFFFFFFFFF",
        "974A7675F542320D0A1A0AFFFFFFFFFF10FFFFFFFFFFFFFFFFFFF80000084FFFFFB5ED7B56A1850C28FFFF927D"
        "1B05"}) {
    vgl_jbig2_decoder decoder;
    EXPECT_FALSE(decoder.img_jbig2_dec_feed(FromHex(found)));
  }
}
