/*
 * Writes texts as PDF417 symbols and lets the command-line program ZXingReader read them back. A
 * symbol goes from the encoder into a one-bit bitmap, is enlarged to a grey image, stored as a PNG
 * in a temporary folder and handed to the reader, whose output must list the bytes of the text.
 * The second test also passes input that has to be refused and checks that the bitmap stays empty.
 * Both need the reader where the shell can find it.
 */
#include "imaging/barcode/pdf417.h"

#include <gmock/gmock.h>

#include "tests/imaging/files/png_file.h"
#include "tests/support/bytes.h"
#include "tests/support/files.h"

namespace {

using Result = qvBarcodePDF417::Result;

std::string Repeated(std::string_view text, int count) {
  std::string all;
  while (count-- > 0)
    all += text;
  return all;
}

// Three pixels a module, rows three modules high, and white around it.
PngImage Enlarged(const vgl_bitmap& symbol) {
  constexpr int scale = 3, border = 4;
  PngImage image;
  image.width = (symbol.width + 2 * border) * scale;
  image.height = (symbol.height * 3 + 2 * border) * scale;
  image.components = 1;
  for (int y = 0; y < image.height; ++y) {
    // Integer division rounds toward zero, so the line just above the symbol, -1, would land in
    // row 0 as -1 / 3. Adding 3 first and taking 1 off afterwards gives 2 / 3 - 1 = -1, which is
    // outside.
    const int row = (y / scale - border + 3) / 3 - 1;
    for (int x = 0; x < image.width; ++x) {
      const int module = x / scale - border;
      const bool inside = row >= 0 && row < symbol.height && module >= 0 && module < symbol.width;
      // The leftmost module is the highest bit of its byte: module 10 is in byte 1 and reaches
      // 0x80 after a shift by 2.
      const bool bar = inside && (symbol.Row(row)[module / 8] << (module % 8) & 0x80);
      image.samples.push_back(bar ? 0 : 255);
    }
  }
  return image;
}

// What another program reads: the content as "48 65 ...", and that it isn't mirrored.
std::string ReadBack(const vgl_bitmap& symbol) {
  const TemporaryFolder folder;
  const auto file = PngFile(Enlarged(symbol));
  WriteFileBytes(folder / "symbol.png", {reinterpret_cast<const char*>(file.data()), file.size()});
  return RunCommand("ZXingReader -norotate -format PDF417 " + ShellQuote(folder / "symbol.png"))
      .output;
}

std::string Hex(std::string_view text) {
  std::string hex;
  // As a plain char, a byte such as E9 could be negative and c >> 4 would index before the digits.
  for (const unsigned char c : text) {
    for (const int digit : {c >> 4, c & 15})
      hex += "0123456789ABCDEF"[digit];
    hex += ' ';
  }
  hex.pop_back();
  return hex;
}

}  // namespace

TEST(Pdf417, AnotherProgramReadsWhatWasWritten) {
  const std::string every_byte = [] {
    std::string all;
    for (int i = 0; i < 256; ++i)
      all += static_cast<char>(i);
    return all;
  }();
  struct Case {
    std::string text;
    std::uint32_t options = 0;
    int columns = 0;
    int rows = 0;
    int error_level = 0;
    int columns_drawn = 0;  // 0 = any
    int rows_drawn = 0;
  };
  const Case cases[] = {
      {"A"},
      {"LETTERS, Letters and lETTERS; (a) [B] {c} 1+2=3 <<>> \"x\"\r\n\tend!?"},
      {"12345678"},
      {"0000000000000"},
      {"Order 123456789012 of 1234567890123, " + Repeated("0123456789", 9) + " end"},
      {"Stra\xDF"
       "e, \xE9t\xE9;;\xE9;;;\xE9\xE9\xE9 a \xE9\xE9\xE9\xE9 plain text again"},
      {"\x80\x81\x82\x83\x84\x85"},
      {every_byte},
      {Repeated("Long texts fill many rows. ", 55)},
      {Repeated("7", 2600), 0, 0, 0, 0, 16, 58},
      {"fixed columns", qvBarcodePDF417::FixedColumns, 4, 0, 0, 4, 4},
      {"fixed rows", qvBarcodePDF417::FixedRows, 0, 8, 0, 2, 8},
      {"a rectangle", qvBarcodePDF417::FixedRectangle, 5, 20, 0, 5, 20},
      {Repeated("too much for it ", 9), qvBarcodePDF417::FixedRectangle, 3, 3, 0, 3, 0},
      {"well protected", qvBarcodePDF417::UseErrorLevel, 0, 0, 6},
      {Repeated("widest ", 200), qvBarcodePDF417::FixedColumns, 30, 0, 0, 30, 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.text.substr(0, 40));
    qvBarcodePDF417 barcode;
    barcode.options = c.options;
    barcode.columns = c.columns;
    barcode.rows = c.rows;
    barcode.error_level = c.error_level;
    vgl_bitmap symbol;
    ASSERT_EQ(barcode.Encode(View(c.text), symbol), Result::Ok);
    // Start pattern, two row indicators and stop pattern take 17 + 17 + 17 + 18 = 69 modules, and
    // a data column takes 17, so 4 columns are 137 wide.
    EXPECT_TRUE(!c.columns_drawn || symbol.width == 17 * c.columns_drawn + 69) << symbol.width;
    EXPECT_TRUE(!c.rows_drawn || symbol.height == c.rows_drawn) << symbol.height;
    const std::string read = ReadBack(symbol);
    EXPECT_THAT(read, testing::HasSubstr("Bytes:      " + Hex(c.text) + "\n"));
    EXPECT_THAT(read, testing::HasSubstr("IsMirrored: false"));
    EXPECT_THAT(read, testing::HasSubstr("Rotation:   0 deg"));
  }
}

TEST(Pdf417, RefusesWhatNoSymbolHolds) {
  const qvBarcodePDF417 barcode;
  vgl_bitmap symbol;
  EXPECT_EQ(barcode.Encode(View(std::string(5421, '1')), symbol), Result::TextTooBig);
  // Six bytes pack into five codewords, so these 1200 need 1000, more than the 928 that a symbol
  // has room for.
  EXPECT_EQ(barcode.Encode(View(std::string(1200, '\x80')), symbol), Result::TextTooBig);
  // The first codeword has to give the number of them, itself included. Refused are an empty list,
  // a count of 3 for two codewords, the value 929 where 928 is the highest, and 927 codewords,
  // which leave no room for the two of error correction that a symbol needs at least.
  for (const std::vector<std::uint16_t>& codewords :
       {std::vector<std::uint16_t>{}, {3, 1}, {2, 929}, std::vector<std::uint16_t>(927, 927)}) {
    EXPECT_EQ(barcode.EncodeCodewords(codewords, symbol), Result::InvalidParameters);
  }
  EXPECT_TRUE(symbol.bits.empty());
  const std::uint16_t codewords[] = {2, 1};  // "AB"
  ASSERT_EQ(barcode.EncodeCodewords(codewords, symbol), Result::Ok);
  EXPECT_THAT(ReadBack(symbol), testing::HasSubstr("Bytes:      41 42\n"));
}
