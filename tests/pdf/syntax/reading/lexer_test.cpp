/*
 * Checks the path from bytes to values and back: the lexer cuts text into tokens, the value reader
 * builds values from them, and StreamWrapper writes these out again. Tokens flattens what a lexer
 * yields into one string, for text in memory as well as for a file, so that both ways of reading
 * can be compared. Other tests hold the reader to its limits on nesting and memory, and pictures
 * within content to their true end.
 */
#include "pdf/syntax/reading/lexer.h"

#include <gtest/gtest.h>

#include "core/filters/filters.h"
#include "core/streams/stream.h"
#include "imaging/coding/lzw.h"
#include "pdf/syntax/reading/value_reader.h"
#include "pdf/syntax/stream_wrapper.h"
#include "platform/text.h"
#include "tests/support/files.h"

namespace {

// The tokens as "kind:text", separated by blanks.
std::string Tokens(qvPDFLexer& lexer) {
  std::string all;
  while (lexer.NextToken() != PDFToken::End) {
    all += std::to_string(static_cast<int>(lexer.GetToken())) + ':';
    all += lexer.GetText();
    all += ' ';
  }
  return all;
}

std::string Tokens(std::string_view text) {
  qvPDFLexer lexer(text);
  return Tokens(lexer);
}

TEST(Lexer, CutsTextIntoTokens) {
  const struct {
    std::string_view text;
    std::string_view tokens;
  } cases[] = {
      {"/Type/Page 12 -3.5 .5 true", "1:Type 1:Page 7:12 8:-3.5 8:.5 -1:true "},
      {"<</A[1]>>", "3: 1:A 91:[ 7:1 93:] 4: "},
      {"% only this line\n/A%\n/B", "1:A 1:B "},
      {"/A#20B /A# /C#4", "1:A B 1:A# 1:C#4 "},
      {"(a(b)c\\)) (\\101\\n\\0053\\\r\nx) (a\r\nb)", "2:a(b)c) 2:A\n\0053x 2:a\nb "},
      {"(100\\%\\ )", "2:100%  "},
      {"<48656C 6c6F> <414> <>", "2:Hello 2:A@ 2: "},
      {"1e5 5%x\n\f6", "-1:1e5 7:5 7:6 "},
      {") > 5>", "-1:) -1:> 7:5 -1:> "},
      {"(never closed", "2:never closed "},
      {" \n", ""},
  };
  for (const auto& [text, tokens] : cases)
    EXPECT_EQ(Tokens(text), tokens) << text;
}

// 4294967297 is 2^32 + 1 and would become 1 if it were cut to 32 bits. An integer too long for 64
// bits stops at the largest one, and of two minus signs one counts.
TEST(Lexer, HoldsNumbersWithinTheirLimits) {
  qvPDFLexer lexer(std::string_view("4294967297 3000000000.25 99999999999999999999999 -0.5 --7"));
  lexer.NextToken();
  EXPECT_EQ(lexer.GetInteger(), 4294967297);
  lexer.NextToken();
  EXPECT_EQ(lexer.GetRealValue(), 3000000000.25);
  lexer.NextToken();
  EXPECT_EQ(lexer.GetInteger(), std::numeric_limits<std::int64_t>::max());
  lexer.NextToken();
  EXPECT_EQ(lexer.GetRealValue(), -0.5);
  lexer.NextToken();
  EXPECT_EQ(lexer.GetInteger(), -7);
}

TEST(Lexer, PassesOverPictures) {
  // "EI " stands in the picture too, followed by more of it.
  const std::string text(
      "BI /W 1 ID \x01"
      "eEI \x80\xFF"
      "EEI Q ID x EI");
  // The picture ends at the EI before Q, although no blank stands before it; the earlier EI is
  // followed by bytes that are not text. An ID without BI begins a picture as well.
  EXPECT_EQ(Tokens(text), "-1:BI 1:W 7:1 5:ID 6: -1:Q 5:ID 6: ");
  // Only ID as a word of its own begins a picture, not a longer word or a name.
  EXPECT_EQ(Tokens("/IDs IDx I /ID"), "1:IDs -1:IDx -1:I 1:ID ");
}

// Each picture has "EI" and text within its data, and ends where its filter says.
TEST(Lexer, PicturesEndWithTheirData) {
  const std::string within = "EI Q 1 0 0 1 5 5 cm ";  // 20 bytes
  const auto hex = [](std::string_view text) {
    std::string digits;
    for (const char byte : text)
      AppendHex(digits, static_cast<std::uint8_t>(byte), 2);
    return digits;
  };
  // Stored, and so as readable as before; the sum at the end is the same.
  const Bytes packed = qvFlateEncodeBuffer(ToBytes(within));
  // The length 7 is given because the literal holds a zero byte, at which it would otherwise end.
  const std::string flate = std::string("\x78\x01\x01\x14\0\xEB\xFF", 7) + within +
                            std::string(packed.end() - 4, packed.end());
  const Bytes lzw = qvLZWEncode(ToBytes(within));
  // The first byte is 19, and run-length data then has 19 + 1 = 20 bytes to copy, all of the text.
  const std::string run = "\x13" + within;
  // Without a filter the size follows from the keys: 20 * 1 pixels of one byte, 5 * 1 pixels of
  // four bytes, or 40 bits = 5 bytes in each of 4 rows. All three give the 20 bytes of the text.
  const std::pair<std::string, std::string> cases[] = {
      {"/W 20 /H 1 /BPC 8 /CS /G", within},
      {"/W 5 /H 1 /BPC 8 /CS /Named", within},  // four inks
      {"/Width 40/Height 4/ImageMask true", within},
      {"/W 9/H 9/F/A85", "87cURDZEI bc+ EI 9jqo\nEI abc~>"},
      {"/W 9/H 9/Filter[/ASCII85Decode/Fl]", "87cURDZEI bc+ EI 9jqo~>"},
      {"/W 9/H 9/F/AHx", hex(within) + ">"},
      {"/W 20/H 1/F/Fl", flate},
      {"/W 20/H 1/F/RL", run + "\x80"},
      {"/W 20/H 1/F[/LZW]", std::string(lzw.begin(), lzw.end())},
      // Without a mark of the end, the next picture is another one.
      {"/W 9/H 9/F/A85", "87cURDZbc"}};
  for (const auto& [keys, data] : cases) {
    const std::string picture = "BI " + keys + " ID " + data + "\nEI\n";
    // The second picture has the mark ~> that the last case lacks, so a lexer that searched on for
    // it would swallow both pictures as one.
    const std::string content = picture + "(\xFF\xFF) Tj BI /W 9/H 9/F/A85 ID bc~>EI end";
    qvPDFLexer lexer(content);
    int pictures = 0;
    while (lexer.NextToken() != PDFToken::EndOfImage && lexer.GetToken() != PDFToken::End)
      continue;
    // The lexer stands right behind EI, and only the line break of the picture is left.
    EXPECT_EQ(lexer.GetPos() + 1, std::ssize(picture)) << keys;
    // Begins with the current token instead of reading a new one, so that the first picture is
    // counted too.
    for (; lexer.GetToken() != PDFToken::End; lexer.NextToken())
      pictures += lexer.GetToken() == PDFToken::EndOfImage;
    EXPECT_EQ(pictures, 2) << keys;
  }
}

TEST(Lexer, ReadsThroughTheWindowsOfAStream) {
  // Tokens of all kinds and of odd lengths lie across every border between two windows.
  std::string text;
  // The run of x grows from 0 to 300 and starts over, which keeps shifting where tokens begin.
  for (int i = 0; text.size() < 300'000; ++i) {
    text += "/Name" + std::to_string(i) + " (a \\(long\\) string " + std::string(i % 301, 'x') +
            ") <4142> % comment\n[" + std::to_string(i) + ".25 word]";
  }
  text += "(" + std::string(200'000, 'y') + ") end";
  const TemporaryFolder folder;
  WriteFileBytes(folder / "text", text);
  qvFileStream file;
  ASSERT_EQ(file.OpenFile(folder / "text", StreamAccess::Read), 0);
  qvPDFLexer lexer(file);
  // Compared outside of EXPECT_EQ, so that a failure does not print hundreds of kilobytes.
  EXPECT_TRUE(Tokens(lexer) == Tokens(text));

  // The lexer has reached the end by now and must be able to go back, here to a place within the
  // text.
  ASSERT_TRUE(lexer.SetPos(100'001));
  EXPECT_EQ(lexer.Peek(3000), text.substr(100'001, 3000));
  // These characters stand together only at the very end, so the search has to cross the long
  // string, and it stops behind what it found.
  ASSERT_TRUE(lexer.SkipPast(") end"));
  EXPECT_EQ(lexer.GetPos(), static_cast<std::int64_t>(text.size()));
  EXPECT_FALSE(lexer.SkipPast("e"));
}

TEST(Values, GoBackAsTheyWereRead) {
  const Limits limits({.nesting = 5});
  // One reader serves all cases, so HadProblems must tell of the last value only: sound cases
  // follow damaged ones.
  qvPDFValueReader reader(limits);
  const struct {
    std::string_view text;
    std::string_view written;  // empty: no value
    bool had_problems = false;
  } cases[] = {
      {"<</Kids[5 0 R]/W[[3]0]/N null/B true/E[]/D<<>>>>",
       "<</Kids [5 0 R]/W [[3] 0]/N null/B true/E []/D <<>>>>"},
      {"[1.50 -.25 4. 0.0001 4294967296 -0.5]", "[1.50 -0.25 4. 0.0001 4294967296 -0.5]"},
      {"[/A#23B /F\xC3\xBC#20r (\\)\\\\) <00FF0001>]",
       "[/A#23B /F\xC3\xBC#20r (\\)\\\\) <00FF0001>]"},
      {"<</T(C:\\Data)/F(C:\\Data\\\\\\(1\\))>>", "<</T (C:Data)/F (C:\\\\Data\\\\\\(1\\))>>"},
      {"7 0 R", "7 0 R"},
      {"7 0 obj", "7"},
      {"[0 0 R 4294967297 0 R 9 R]", "[null null 9]", true},
      {"<</A 1/B 3/A 2/B>>", "<</A 2/B 3>>", true},
      {"<</A[1 2/B 3>> 4", "<</A [1 2 /B 3]>>", true},
      {"<</A 1 endobj", "<</A 1>>", true},
      {"<</A 1 ] (x) 5 /B 2>>", "<</A 1/B 2>>", true},
      {"[[[[[1]]]]]", "[[[[[1]]]]]"},
      {"[[[[[[1]]]]]]", ""},
      {"endobj", ""},
      {"", ""},
  };
  for (const auto& [text, written, had_problems] : cases) {
    qvPDFLexer lexer(text);
    qvVariant value;
    StreamWrapper stream;
    if (reader.ReadNext(lexer, value)) stream.WriteValue(value);
    stream.Rewind(StreamAccess::Read);
    EXPECT_EQ(stream.Peek(200), written) << text;
    // Where no value is expected, the left side is false whatever the reader says, so problems are
    // compared only for values that were read.
    EXPECT_EQ(reader.HadProblems() && !written.empty(), had_problems) << text;
  }
}

// The last i, 199'999, gives K0 once more. So there is one key less than entries, the later value
// wins, and the repetition counts as a problem.
TEST(Values, ManyKeysTakeNoQuadraticTime) {
  std::string text = "<<";
  for (int i = 0; i < 200'000; ++i)
    text += "/K" + std::to_string(i % 199'999) + ' ' + std::to_string(i);
  // The lexer looks at the text without owning it, so the string is completed first and outlives
  // the lexer.
  qvPDFLexer lexer(std::string_view(text += ">>"));
  const Limits limits;
  qvPDFValueReader reader(limits);
  qvVariant value;
  ASSERT_TRUE(reader.ReadNext(lexer, value));
  EXPECT_EQ(value.GetDictionary()->GetCount(), 199'999u);
  EXPECT_EQ((*value.GetDictionary())["K0"].ToInteger(), 199'999);
  EXPECT_TRUE(reader.HadProblems());
}

// Two bytes of text can take a hundred of memory.
TEST(Values, TakeNoMoreMemoryThanThereIs) {
  // The texts have 100 to 200 kilobytes and would fit into this mebibyte; it is the 50'000 values
  // made from them that do not.
  const Limits limits({.memory = 1 << 20});
  qvPDFValueReader reader(limits);
  for (const std::string_view item : {"[]", "<<>>", "1 ", "/a", "()"}) {
    std::string text = "[";
    for (int i = 0; i < 50'000; ++i)
      text += item;
    qvPDFLexer lexer(std::string_view(text += "]"));
    qvVariant value;
    EXPECT_FALSE(reader.ReadNext(lexer, value)) << item;
  }
}

// A Double keeps all digits it needs, while a Real is written with the few that give the same
// float again, as in 0.33333334. Twips are twentieths of a point, so -30 becomes -1.5.
TEST(Numbers, AreWrittenWithoutExponents) {
  StreamWrapper stream;
  const double values[] = {0.1, 1e-7, 0.24000000953674316, 123456789, 1e20, -2.5};
  for (const double value : values)
    stream.WriteValue(qvVariant::Double(value)), stream.Write(" ");
  for (const float value : {0.1f, 1.0f / 3})
    stream.WriteValue(qvVariant::Real(value)), stream.Write(" ");
  stream.WriteTwips(-30);
  stream.Rewind(StreamAccess::Read);
  EXPECT_EQ(stream.Peek(200),
            "0.1 0.0000001 0.24000000953674316 123456789 100000000000000000000.0 -2.5 "
            "0.1 0.33333334 -1.5");
}

}  // namespace
