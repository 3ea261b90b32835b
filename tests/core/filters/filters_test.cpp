/*
 * Tests the filters on whole buffers: names and ids, the text forms, Flate, the predictors and
 * chains of two filters. Decoders get fixed examples that also show how many input bytes they use
 * up; encoders are fed in pieces and then checked by decoding. A result without a value means
 * failure, but damaged input can still give the part before the damage. Limits bounds what may
 * come out, and exceeding it fails instead of giving a part.
 */
#include "core/filters/filters.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <numeric>

#include "core/filters/ascii85.h"
#include "core/filters/ascii_hex.h"
#include "core/filters/run_length.h"
#include "tests/core/test_data.h"

using namespace std::string_view_literals;

namespace {

struct TextCollector : ByteSink {
  bool Write(ByteView data) override {
    text += Text(data);
    return true;
  }
  std::string text;
};

// In pieces of one size, so that groups and runs fall across their ends.
std::string Encode(Encoder& encoder, std::string_view data, std::size_t piece) {
  TextCollector out;
  // The minimum keeps remove_prefix within the text when the last piece is short.
  for (; !data.empty(); data.remove_prefix(std::min(piece, data.size()))) {
    encoder.Encode(View(data.substr(0, piece)), out);
  }
  // Finish writes what is still held back. Callers use one encoder several times, so it has to be
  // ready for new data afterwards.
  encoder.Finish(out);
  return out.text;
}

std::string Mixed(std::size_t size) {
  std::string text;
  for (std::size_t i = 0; i < size; ++i) {
    // 300 zeros alternate with 600 bytes in which every seventh varies and the others repeat i /
    // 100. Byte 300 is 3, byte 301 is 301 * 31 = 9331, kept as 115. That gives long runs, short
    // runs and loose bytes.
    text += static_cast<char>(i / 300 % 3 == 0 ? 0 : i % 7 == 0 ? i * 31 : i / 100);
  }
  return text;
}

}  // namespace

TEST(Filters, HaveNamesAndNumbers) {
  // Case doesn't count and short names work too; an unknown or empty name gives -1, an unknown id
  // an empty name.
  EXPECT_EQ(qvFilterIdFromName("flatedecode"), 16);
  EXPECT_EQ(qvFilterIdFromName("CCF"), 64);
  EXPECT_EQ(qvFilterIdFromName(""), -1);
  EXPECT_EQ(qvFilterIdFromName("Crypt"), -1);
  EXPECT_EQ(qvFilterNameFromId(16), "FlateDecode");
  EXPECT_EQ(qvFilterNameFromId(64), "CCITTFaxDecode");
  EXPECT_EQ(qvFilterNameFromId(256), "");
}

TEST(Filters, DecodeTextForms) {
  struct Case {
    std::string_view encoded, decoded;
    std::size_t used;
  };
  for (const Case& c : {
           // Blanks are skipped, and a lone last digit counts as if 0 followed: 6 becomes 0x60.
           // used includes the > but nothing behind it, here 4, blank, 1, tab, 6 and >. A wrong
           // character ends decoding and isn't counted.
           Case{"4 1\t6>rest", "A`", 6},
           Case{"41G", "A", 2},
           Case{"4 1\n4", "A@", 5},
           Case{">", "", 1},
       }) {
    std::size_t used = 0;
    const auto decoded = qvASCIIHexDecodeBuffer(View(c.encoded), &used);
    EXPECT_EQ(Text(decoded.value()), c.decoded) << c.encoded;
    EXPECT_EQ(used, c.used) << c.encoded;
  }
  for (const Case& c : {
           // A short last group of n characters gives n - 1 bytes, so !! is a single zero, while z
           // alone stands for four. Blanks may stand even between ~ and >. In the damaged case a
           // group of five and two more characters come before \x80, hence 4 + 1 letters.
           Case{"9jqo^BlbD-BleB1DJ+*+F(f,q~>rest", "Man is distinguished", 27},
           Case{"z~>", "\0\0\0\0"sv, 3}, Case{"!!~>", "\0"sv, 4},
           Case{"!<", "\1", 2},  // without an end
           Case{"87cU\nRD]j 7BEbo7~\r\n>.", "Hello world", 20},
           Case{"87cURD]\x80j7", "Hello", 7},  // damaged
       }) {
    std::size_t used = 0;
    const auto decoded = qvASCII85DecodeBuffer(View(c.encoded), &used);
    EXPECT_EQ(Text(decoded.value()), c.decoded) << c.encoded;
    EXPECT_EQ(used, c.used) << c.encoded;
  }
  for (const Case& c : {
           // Length byte 2 means three bytes as they are, and 0xFE means 257 - 254 = 3 times D.
           // 0x80 ends the data and counts as used: 4 + 2 + 1 = 7. The literal is split because D
           // would otherwise belong to the hex escape. The last case promises six bytes, and the
           // two that exist are given.
           Case{"\2ABC\xFE"
                "D\x80more",
                "ABCDDD", 7},
           Case{"\2ABC", "ABC", 4},
           Case{"\5AB", "AB", 3},
       }) {
    std::size_t used = 0;
    const auto decoded = qvRunLengthDecodeBuffer(View(c.encoded), Limits(), &used);
    EXPECT_EQ(Text(decoded.value()), c.decoded);
    EXPECT_EQ(used, c.used);
  }
}

TEST(Filters, EncodeTextForms) {
  RunLengthEncoder runs;
  // A run holds at most 128 bytes, written as 257 - 128 = 0x81; the two left over go out as plain
  // bytes behind length byte 1.
  EXPECT_EQ(Encode(runs, std::string(130, 'x'), 1000), "\x81x\1xx\x80");
  // Two equal bytes aren't worth a run and join the plain ones; four are, written as 257 - 4 =
  // 0xFD.
  EXPECT_EQ(Encode(runs, "abbcccc", 1000),
            "\2abb\xFD"
            "c\x80");
  ASCII85Encoder base85;
  EXPECT_EQ(Encode(base85, "\0\0\0\0\1"sv, 2), "z!<~>");
  EXPECT_EQ(Encode(base85, "Man is distinguished", 3), "9jqo^BlbD-BleB1DJ+*+F(f,q~>");
  ASCIIHexEncoder hex;
  // A line takes 250 digits, 125 bytes, so the 126th follows a line break. Nothing comes after it,
  // not even a >.
  EXPECT_EQ(Encode(hex, std::string(126, '\xAF'), 5).substr(246), "AFAF\nAF");

  const std::string data = Mixed(5000);
  // Pieces of 333 bytes split base85 groups of four, and the 300 zeros in Mixed exceed the longest
  // run.
  EXPECT_EQ(Text(*qvRunLengthDecodeBuffer(View(Encode(runs, data, 333)), Limits())), data);
  EXPECT_EQ(Text(*qvASCII85DecodeBuffer(View(Encode(base85, data, 333)))), data);
  EXPECT_EQ(Text(*qvASCIIHexDecodeBuffer(View(Encode(hex, data, 333)))), data);
}

TEST(Flate, ReadsAndWritesWhatZlibDoes) {
  const std::string data = Mixed(3000000);
  const Bytes packed = qvFlateEncodeBuffer(View(data));
  std::string unpacked(data.size(), ' ');
  // uncompress reads the room available from size and writes back the number of bytes it made.
  uLongf size = unpacked.size();
  ASSERT_EQ(
      uncompress(reinterpret_cast<Bytef*>(unpacked.data()), &size, packed.data(), packed.size()),
      Z_OK);
  EXPECT_TRUE(unpacked == data);

  std::string behind_blanks = "\r\n" + Text(packed) + "\nendstream";
  std::size_t used = 0;
  // Blanks before the data are skipped but counted, so used is two more than the packed size; what
  // follows the data isn't counted.
  EXPECT_TRUE(Text(*qvFlateDecodeBuffer(View(behind_blanks), Limits(), &used)) == data);
  EXPECT_EQ(used, packed.size() + 2);
  // Even no data makes a proper stream that decodes to nothing, unlike the empty input refused in
  // the next test.
  EXPECT_EQ(qvFlateDecodeBuffer(qvFlateEncodeBuffer({}), Limits())->size(), 0u);
}

TEST(Flate, GivesWhatCameBeforeTheDamage) {
  const std::string data = Mixed(100000);
  Bytes packed = qvFlateEncodeBuffer(View(data));
  // A zlib stream ends with its checksum, so flipping a bit of the last byte leaves the data
  // itself whole.
  packed.back() ^= 1;  // only the checksum
  EXPECT_TRUE(Text(*qvFlateDecodeBuffer(packed, Limits())) == data);

  const auto cut = qvFlateDecodeBuffer(ByteView(packed).first(packed.size() / 2), Limits());
  EXPECT_GT(cut->size(), 1000u);
  EXPECT_TRUE(data.starts_with(Text(*cut)));

  EXPECT_FALSE(qvFlateDecodeBuffer(View("no compressed data"), Limits()));
  EXPECT_FALSE(qvFlateDecodeBuffer({}, Limits()));
}

TEST(Flate, StopsAtTheLimit) {
  // 20 million zeros pack into a small fraction of that, so the limit must watch the output, not
  // the input.
  const Bytes bomb = qvFlateEncodeBuffer(Bytes(20000000, 0), 9);
  EXPECT_FALSE(qvFlateDecodeBuffer(bomb, Limits({.single = 10000000})));
  EXPECT_TRUE(qvFlateDecodeBuffer(bomb, Limits({.single = 30000000})));
}

TEST(ASCII85, StopsAtTheLimit) {
  const Bytes zeros(1'000'000, 'z');  // four bytes each
  const auto filter = static_cast<std::uint32_t>(FilterId::ASCII85);
  // 1,000,000 characters would become 4,000,000 bytes, twice this limit.
  EXPECT_FALSE(qvFilterDecodeChain(zeros, filter, {}, Limits({.single = 2'000'000})));
  EXPECT_EQ(qvFilterDecodeChain(zeros, filter, {}, Limits())->size(), 4 * zeros.size());
}

TEST(Predictors, UndoEveryPngRow) {
  // Rows of three pixels with the tags Paeth, Sub, Up, Average, Paeth and None; the last row
  // is cut short.
  Bytes data = FromHex(
      "040b30556f6f6f6f6f6f01668bb06f6f6f6f6f6f02111111111111111111030315281b9b9b9b9b9b047d7d7d6f6f"
      "ec7d7d7d00ee13385d82");
  // A row takes a tag and 3 * 3 = 9 bytes. Predictor 12 doesn't fix the method; the tag of each
  // row decides. In the Average row the first byte has nothing to its left, so 03 plus half of the
  // 77 above, 3B, gives 3E.
  const FilterParameters parameters{.Predictor = 12, .Colors = 3, .Columns = 3};
  ASSERT_TRUE(qvFilterUndoPredictor(data, parameters));
  EXPECT_EQ(data, FromHex("0b30557a9fc4e90e33668bb0d5fa1f44698e779cc1e60b30557a9f3e6388add2f71c4166"
                          "bbe0052a4f7499bee3ee13385d82"));
}

TEST(Predictors, UndoTiffDifferencesAtAllDepths) {
  struct Case {
    int bits, colors, columns;
    std::string_view stored, plain;
  };
  for (const Case& c : {
           // Each sample adds the one of the same colour to its left, cut to its own width, and
           // each row starts anew. In the first case FF 02 01 becomes FF, 01, 02. At four bits
           // 1230 becomes 1, 3, 6, 6; at one bit adding is exclusive or, so FF becomes AA.
           Case{8, 1, 3, "010203 FF0201", "010306 FF0102"},
           Case{8, 3, 2, "010203 101010", "010203 111213"},
           Case{16, 1, 3, "00FF 0001 0101", "00FF 0100 0201"},
           Case{16, 2, 2, "0001 0002 FFFF 0100", "0001 0002 0000 0102"},
           Case{4, 1, 4, "1230 F100", "1366 F000"},
           Case{2, 3, 4, "1B4543", "1BA3CE"},
           Case{1, 1, 8, "FF 81", "AA FE"},
       }) {
    Bytes data = FromHex(c.stored);
    const FilterParameters parameters{
        .Predictor = 2, .Colors = c.colors, .BitsPerComponent = c.bits, .Columns = c.columns};
    ASSERT_TRUE(qvFilterUndoPredictor(data, parameters));
    EXPECT_EQ(data, FromHex(c.plain)) << c.bits << " bits, " << c.colors << " colours";
  }
}

TEST(Predictors, TakeNoHarmFromSizes) {
  constexpr int huge = std::numeric_limits<int>::max();
  for (const int predictor : {2, 15}) {
    for (const int bits : {1, 8, 16}) {
      Bytes data(100, 1);
      // With 16 bits a row would have about 2.25 * 10^15 bits, far beyond an int, so sizes need
      // wider arithmetic. The 100 bytes then count as one row cut short.
      EXPECT_TRUE(qvFilterUndoPredictor(
          data,
          {.Predictor = predictor, .Colors = 65535, .BitsPerComponent = bits, .Columns = huge}));
    }
    Bytes data(100, 1);
    // 65535 colours pass, this number doesn't. Zero bits or columns are refused as well, since a
    // row would have no length.
    EXPECT_FALSE(qvFilterUndoPredictor(data, {.Predictor = predictor, .Colors = huge}));
    EXPECT_FALSE(qvFilterUndoPredictor(data, {.Predictor = predictor, .BitsPerComponent = 0}));
    EXPECT_FALSE(qvFilterUndoPredictor(data, {.Predictor = predictor, .Columns = 0}));
  }
}

TEST(FilterSets, DecodeTheFirstNamedFilterFirst) {
  const std::uint32_t base85_then_flate = 2 | 16 << 16;
  // Two rows with the tag Up, made by other tools.
  const std::string_view encoded = "GhQY\"9M/&g@UNSO\"98h5!K[~>";
  // One entry per filter in the order of decoding: base85 needs none, Flate gets rows of a tag and
  // four bytes.
  const FilterParameters parameters[] = {{}, {.Predictor = 12, .Columns = 4}};
  const auto decoded = qvFilterDecodeChain(View(encoded), base85_then_flate, parameters, Limits());
  EXPECT_EQ(Text(decoded.value()), "abcdabce");

  // Swapped, Flate meets the base85 text first and fails.
  EXPECT_FALSE(qvFilterDecodeChain(View(encoded), 16 | 2 << 16, {}, Limits()));
  // "-----A---B", as the format's own description encodes it.
  const Bytes lzw = FromHex("800B6050220C0C8501");
  EXPECT_EQ(Text(*qvFilterDecodeChain(lzw, 128, {}, Limits())), "-----A---B");
  // Pictures stay encoded, what lies around them doesn't.
  EXPECT_EQ(Text(*qvFilterDecodeChain(View("4142>"), 4 | 64 << 16, {}, Limits())), "AB");
  // A set without filters hands the data back as it is.
  EXPECT_EQ(Text(*qvFilterDecodeChain(View("AB"), 0, {}, Limits())), "AB");
}
