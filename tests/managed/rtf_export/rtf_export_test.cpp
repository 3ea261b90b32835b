// Pages as RTF and as plain text, and what a word processor makes of them.
#include <ctime>
#include <sstream>

#include "tests/managed/sample_page.h"

namespace {

using enum IqvRtfExportOption;
using testing::AllOf;
using testing::StartsWith;

// Returns the exported bytes unchanged, with a byte order mark if the option writes one. A failed
// export is noted with its error text, but the test goes on with whatever was written, since a
// function that returns a value cannot use ASSERT.
std::string ExportedAs(IqvDocument& document, IqvRtfExportOption option, bool use_tabs = false) {
  IqvMemoryStream stream;
  EXPECT_TRUE(document.ExportToRTF(stream, option, use_tabs)) << document.ExportErrorText();
  return {stream.Bytes().begin(), stream.Bytes().end()};
}

// Drawn from the bottom up: invisible text, a form, a word in two operators, a row in one.
const SamplePage scattered_words{
    .content = SampleText(6, 20, "3 Tr (scanned) Tj 0 Tr") + "/X Do " +
               SampleText(6, 60, "(wh) Tj") + SampleText(18, 60, "(ole caf\\351) Tj") +
               SampleText(6, 80, "[(Item) -3600 (Count)] TJ") +
               "BT /F 10 Tf 0 1 -1 0 190 10 Tm (upwards) Tj ET",
    .resources = "/XObject<</X 10 0 R>>",
    .objects = {SampleForm(
        SampleText(6, 40, "/Span<</ActualText(in a form)>>BDC (xxxxxxxxx) Tj EMC"))},
    .second_content = SampleText(6, 80, "(second) Tj")};

// The sample draws its lines in the opposite order, so this fails if the export keeps the order of
// drawing. The line that runs upwards comes after the level ones, and the second page follows
// without a separator.
TEST(PlainTextExport, HasAllLinesFromTheTop) {
  IqvDocument document = scattered_words.Open();
  EXPECT_EQ(ExportedAs(document, qvRtfExportOptionText),
            "\xEF\xBB\xBF Item      Count\r\n whole café\r\n in a form\r\n scanned\r\nupwards\r\n"
            " second\r\n");
  // This option writes no byte order mark and gives é as the single byte E9, where the one above
  // gives UTF-8. With tabs asked for, the indent and the wide gap become one tab each; the gap
  // comes from -3600, which moves 3.6 font sizes to the right.
  EXPECT_THAT(ExportedAs(document, IqvRtfExportOption{4}, true),
              StartsWith("\tItem\tCount\r\n\twhole caf\xE9\r\n"));
  EXPECT_FALSE(document.Modified());
}

// Two different words that start three points apart on one baseline are both kept, each on a line
// of its own.
TEST(PlainTextExport, KeepsWhatOverlapsAndJoinsTheLinesOfAParagraph) {
  IqvDocument document =
      SamplePage{SampleText(0, 80, "(first) Tj") + SampleText(0, 60, "(under) Tj") +
                 SampleText(3, 60, "(over) Tj")}
          .Open();
  // The box is 1700 twips or 85 points wide, room for about 14 letters of 10-point Courier at 6
  // points each. The first 23 letters therefore wrap on the page, yet must come out as one line;
  // only the carriage return starts another.
  AddText(document.GetPage(1), "one two three four five\rsix", {0, 1000, 1700, 1990},
          "Courier,10,400,0,0,0,0");
  EXPECT_EQ(ExportedAs(document, qvRtfExportOptionText),
            "\xEF\xBB\xBF"
            "first\r\nunder\r\nover\r\none two three four five\r\nsix\r\n");
}

// Bold by setting each piece again, an outline around a line, a shadow that was drawn before other
// lines, and the words of a scan beside those that the page shows.
TEST(PlainTextExport, WhatIsSetAgainForItsLookComesOnce) {
  // "Fa" is set at 6 and 6.3 and "ke" at 17.7 and 18, so each piece has a copy 0.3 points away.
  // The four pieces must give "Fake", neither "FaFakeke" nor two lines.
  std::string bold;
  for (const auto& [x, piece] :
       {std::pair("6", "(Fa)"), {"6.3", "(Fa)"}, {"17.7", "(ke)"}, {"18", "(ke)"}})
    bold += "BT /F 10 Tf " + std::string(x) + " 80 Td " + piece + " Tj ET ";
  // The grey shadow is drawn first and its word last, with other lines in between, so comparing
  // neighbours in drawing order would not pair them. The outline is one piece while its filling is
  // two. The invisible "nead" differs from the visible "read" by a letter and still has to give
  // way to it.
  IqvDocument document =
      SamplePage{"0.8 g " + SampleText(7, 59, "(Shadow) Tj") + "0 g " + bold +
                 SampleText(6, 40, "1 Tr (outer line) Tj 0 Tr") + SampleText(6, 40, "(outer) Tj") +
                 SampleText(42, 40, "(line) Tj") + SampleText(6, 60, "(Shadow) Tj") +
                 SampleText(6, 20, "(seen and read) Tj") +
                 SampleText(9, 22, "3 Tr (seen and nead) Tj 0 Tr")}
          .Open();
  EXPECT_EQ(ExportedAs(document, qvRtfExportOptionText),
            "\xEF\xBB\xBF Fake\r\n Shadow\r\n outer line\r\n seen and read\r\n");
  // The page text follows the order of drawing instead of the height, so "outer line" comes before
  // "Shadow" here. That place also shows that the later, real word was kept: the shadow itself was
  // drawn before "Fake".
  EXPECT_EQ(document.GetPageText(1), "Fake\nouter line\nShadow\nseen and read\n");

  // One of the words is on the scan alone.
  document =
      SamplePage{SampleText(6, 20, "(for 17) Tj") + SampleText(6, 20, "3 Tr (for 17 pens) Tj")}
          .Open();
  // The visible text is the beginning of the invisible one, so dropping the whole scanned line as
  // a repetition would lose "pens".
  EXPECT_THAT(document.GetPageText(1), HasSubstr("pens"));
}

// Guards against work that grows with the square of the number of parts, as when each new part is
// compared with or inserted before all those found so far.
TEST(PlainTextExport, ALineMayBeDrawnFromTheRightInAnyNumberOfParts) {
  constexpr int parts = 10'000;
  std::string content;
  // The parts run from x = 190 down to 0.019, each a Hebrew alef given by its ActualText. The
  // steps of 0.019 points are smaller than the font size of 0.03, so the parts lie close enough to
  // make one line.
  for (int i = parts; i > 0; --i)
    content += "BT /F .03 Tf " + std::to_string(i * 0.019) +
               " 50 Td /Span<</ActualText<FEFF05D0>>>BDC (x) Tj EMC ET\n";
  IqvDocument document = SamplePage{content}.Open();
  // This clock counts processor time, so waiting while other programs run does not use up the
  // three seconds.
  const std::clock_t start = std::clock();
  const std::string text = ExportedAs(document, qvRtfExportOptionText);
  EXPECT_LT(std::clock() - start, 3 * CLOCKS_PER_SEC);
  // An alef takes two bytes in UTF-8, so 10,000 of them make 20,000; the byte order mark and the
  // line break bring the size above that. The single line break below shows that the parts were
  // joined.
  EXPECT_GT(text.size(), 2 * parts);
  EXPECT_EQ(std::ranges::count(text, '\n'), 1);
}

TEST(PlainTextExport, ARowThatIsReadFromTheRightBeginsThere) {
  IqvDocument document = MakePages(1);
  const IqvPage page = document.GetPage(1);
  AddText(page, "12", {1000, 3000, 2000, 3400});
  // The Hebrew word stands to the right of "12" on the same row. Sorting by the left edge alone
  // would put the number first.
  AddText(page, "שלום", {4000, 3000, 6000, 3400}).Attribute("RightToLeft").SetValue(true);
  const std::string text = ExportedAs(document, qvRtfExportOptionText);
  EXPECT_LT(text.find("שלום"), text.find("12"));

  // A second row, in letters that join. The text must hold the letters as they were entered and in
  // reading order, whatever shapes the font uses to draw them.
  AddText(page, "سلام", {4000, 4000, 6000, 4400}, "DejaVu Sans,12,400,0,0,0,0")
      .Attribute("RightToLeft")
      .SetValue(true);
  EXPECT_THAT(ExportedAs(document, qvRtfExportOptionText), HasSubstr("سلام"));
}

TEST(PlainTextExport, OneActualTextGoesToAllItsLabels) {
  // Cuts off the three bytes of the UTF-8 byte order mark, so that the expectations below show the
  // words alone.
  const auto exported = [](const std::string& operators) {
    IqvDocument document = SamplePage{SampleText(0, 80, operators)}.Open();
    return ExportedAs(document, qvRtfExportOptionText).substr(3);
  };
  // The tab in the ActualText falls where the labels lie 120 points apart. The result has to match
  // the same two labels drawn without any ActualText, so the gap is not counted twice.
  EXPECT_EQ(exported("/Span<</ActualText(Name\\tCity)>>BDC (NAME ) Tj 120 0 Td (CITY) Tj EMC"),
            exported("(Name) Tj 120 0 Td (City) Tj"));
  EXPECT_EQ(exported("/Span<</ActualText(a b)>>BDC (AB) Tj EMC"), "a b\r\n");
  // Here the replacement has a plain blank and no tab, so it stays whole although its two signs
  // lie as far apart as the labels above.
  EXPECT_EQ(exported("/Span<</ActualText(one word)>>BDC (#) Tj 120 0 Td (#) Tj EMC"),
            "one word\r\n");
}

// The blank carries a bullet as its ActualText. In the first round a real bullet, code 225 in
// octal, is drawn almost on top of it and must not add a second one; in the second round the blank
// is the only source of the bullet.
TEST(PlainTextExport, ABulletThatABlankNamesIsThereOnce) {
  const std::string name = "/Span<</ActualText<FEFF2022>>>BDC ( ) Tj EMC ";
  for (const std::string drawn : {"-2 0 Td (\\225) Tj", ""}) {
    IqvDocument document =
        SamplePage{SampleText(0, 80, name + drawn + " 12 0 Td (item) Tj")}.Open();
    EXPECT_EQ(ExportedAs(document, qvRtfExportOptionText), "\xEF\xBB\xBF• item\r\n") << drawn;
  }
  // The counterpart: a blank named "." stands before two drawn dots. These are neighbours and no
  // repetition, so all three must remain.
  IqvDocument row =
      SamplePage{SampleText(0, 80, "(etc) Tj /Span<</ActualText(.)>>BDC ( ) Tj EMC (..) Tj")}
          .Open();
  EXPECT_EQ(ExportedAs(row, qvRtfExportOptionText),
            "\xEF\xBB\xBF"
            "etc...\r\n");
}

// Browsers draw a blank for each place where a word may be parted, and a hyphen of another kind
// where it is.
TEST(RtfExport, WordsHaveNoneOfTheHyphensThatBrowsersDraw) {
  // U+00AD is the soft hyphen. The move by 18 points passes the three letters of "num" at 6 points
  // each, so the rest of the word follows without a gap.
  const std::string soft = "/Span<</ActualText<FEFF00AD>>>BDC ( ) Tj EMC 18 0 Td ";
  IqvDocument document =
      SamplePage{SampleText(6, 80, "(num) Tj " + soft + "(bers and their sum) Tj") +
                 SampleText(6, 69,
                            "(of numbers in num) Tj " +
                                std::string("/Span<</ActualText<FEFF2010>>>BDC (-) Tj EMC")) +
                 SampleText(6, 58, "(bers are here, too) Tj")}
          .Open();
  // The soft hyphen inside the first "numbers" and the U+2010 at the end of the second line both
  // vanish, and the three lines run together as one paragraph.
  EXPECT_THAT(ExportedAs(document, qvRtfExportOptionFullRTF),
              HasSubstr("numbers and their sum of numbers in numbers are here"));
}

// Symbol fonts use private codes that mean nothing in another font, so the export has to translate
// them by font.
TEST(PlainTextExport, SignsBecomeOrdinaryCharacters) {
  // The differences start at code 65, so "A" draws the first glyph named and "B" the second. The
  // fonts are objects 11 and 12 because the form, first in the list, is object 10.
  const auto font = [](const std::string& name, const std::string& glyphs) {
    return "<</Type/Font/Subtype/Type1/BaseFont/" + name +
           "/FirstChar 65/LastChar 66/Widths[900 900]/Encoding<</Differences[65" + glyphs + "]>>>>";
  };
  IqvDocument document =
      SamplePage{.content = "/X Do",
                 .resources = "/XObject<</X 10 0 R>>",
                 .objects = {SampleForm("BT 0 80 Td /S 10 Tf (A) Tj 0 -20 Td /W 10 Tf (AB) Tj ET",
                                        "/Resources<</Font<</S 11 0 R/W 12 0 R>>>>"),
                             font("SymbolMT", "/uniF0B7"), font("Wingdings", "/uniF0FC/uni0099")}}
          .Open();
  EXPECT_EQ(ExportedAs(document, qvRtfExportOptionText), "\xEF\xBB\xBF•\r\n✓•\r\n");
}

// Braces and backslashes from the title, the text and the font name must be escaped; one unescaped
// brace would close a group early and spoil the rest of the file.
TEST(RtfExport, NothingOfADocumentBecomesAControlWord) {
  IqvDocument document = MakePages(1);
  document.Attribute("Title").SetValue("}{\\field x}");
  document.Attribute("Author").SetValue("Zoë");
  AddText(document.GetPage(1), "{\\par}中가", {100, 3000, 5000, 3400});
  // A semicolon ends an entry of the RTF font table, so the one in this name has to become a
  // blank, as in the expected "A\}\\b x;".
  document.Attribute("DefaultFont").SetValue("A}\\b;x,12,400,0,0,0,0");
  for (const auto option : {qvRtfExportOptionAdvancedRTF, qvRtfExportOptionFullRTF}) {
    EXPECT_THAT(ExportedAs(document, option),
                AllOf(HasSubstr(R"({\title \}\{\\field x\}})"), HasSubstr(R"(\author Zo\'eb})"),
                      HasSubstr(R"( A\}\\b x;})"), HasSubstr(R"(\{\\par\})"),
                      HasSubstr(R"(\u20013\'6b)"), HasSubstr(R"(\u-21504\'6b)")));
  }
}

// RTF gives complex scripts such as Thai and Devanagari a size of their own, \afs, in half points,
// so 20 points are 40. With \fs alone, readers would show these letters in their default size.
TEST(RtfExport, LettersWithASizeOfTheirOwnInReadersAreAsLargeAsTheOthers) {
  for (const char* const text : {"สวัสดี", "नमस्ते"}) {
    IqvDocument document = MakePages(1);
    AddText(document.GetPage(1), text, {100, 3000, 5000, 3400}, "Arial,20,400,0,0,0,0");
    for (const auto option : {qvRtfExportOptionAdvancedRTF, qvRtfExportOptionFullRTF})
      EXPECT_THAT(ExportedAs(document, option), HasSubstr("\\afs40\\ltrch \\u")) << text;
  }
}

TEST(RtfExport, WhatIsReadFromTheRightIsAParagraphFromTheRight) {
  IqvDocument document = MakePages(1);
  EXPECT_THAT(ExportedAs(document, qvRtfExportOptionAdvancedRTF), Not(HasSubstr("\\rtlpar")));
  AddText(document.GetPage(1), "שלום", {100, 3000, 5000, 3400});
  EXPECT_THAT(ExportedAs(document, qvRtfExportOptionAdvancedRTF), HasSubstr("\\rtlpar\\ql"));
  // 8235 is U+202B, the mark that begins a right-to-left embedding.
  EXPECT_THAT(ExportedAs(document, qvRtfExportOptionFullRTF), HasSubstr("\\u8235"));

  document = MakePages(1);
  // A Hebrew word within an English line does not turn the paragraph around.
  AddText(document.GetPage(1), "one, שלום, two", {100, 3000, 5000, 3400});
  EXPECT_THAT(ExportedAs(document, qvRtfExportOptionAdvancedRTF), Not(HasSubstr("\\rtlpar")));

  // Joined letters are as wide as they are.
  document = MakePages(1);
  AddText(document.GetPage(1), "في المدن الكبيرة", {100, 3000, 9000, 3400},
          "DejaVu Sans,12,400,0,0,0,0")
      .Attribute("RightToLeft")
      .SetValue(true);
  // \charscalex stretches or narrows letters to fit a width. Measuring the Arabic letters one by
  // one, unjoined, would give a wrong width and so a needless scale.
  EXPECT_THAT(ExportedAs(document, qvRtfExportOptionAdvancedRTF),
              AllOf(HasSubstr("DejaVu Sans"), Not(HasSubstr("\\charscalex"))));
}

TEST(RtfExport, WordsBehindAScanStandOnlyWhereItsPictureDoesNot) {
  IqvDocument document = scattered_words.Open();
  EXPECT_THAT(ExportedAs(document, qvRtfExportOptionFullRTF),
              AllOf(HasSubstr("whole"), Not(HasSubstr("scanned"))));
  // Option 2 writes no shapes, so no picture of the scan shows the word and the invisible text has
  // to stand in for it.
  EXPECT_THAT(ExportedAs(document, IqvRtfExportOption{2}), HasSubstr("scanned"));
}

TEST(RtfExport, WordsUnderAnAreaStandOnlyWhereThatDoesNot) {
  // The white area covers x 0 to 100 and y 50 to 80. "hidden" is drawn before it and "shown" after
  // it at the same spot, so only the order of drawing tells them apart; "beside" at y = 20 lies
  // outside.
  IqvDocument document =
      SamplePage{SampleText(6, 60, "(hidden) Tj") + "1 g 0 50 100 30 re f 0 g " +
                 SampleText(6, 60, "(shown) Tj") + SampleText(6, 20, "(beside) Tj")}
          .Open();
  for (const auto option : {qvRtfExportOptionAdvancedRTF, qvRtfExportOptionFullRTF}) {
    EXPECT_THAT(ExportedAs(document, option),
                AllOf(HasSubstr("shown"), HasSubstr("beside"), Not(HasSubstr("hidden"))));
  }
  EXPECT_THAT(ExportedAs(document, IqvRtfExportOption{2}), HasSubstr("hidden"));
}

// Reads the RTF back with the library's own import and looks for words from level, rotated and
// form text and from both pages. Layout is not compared.
TEST(RtfExport, ComesBackWithItsWords) {
  IqvDocument document = scattered_words.Open();
  for (const auto option : {qvRtfExportOptionAdvancedRTF, qvRtfExportOptionFullRTF}) {
    std::stringstream file(ExportedAs(document, option));
    IqvDocument imported;
    ASSERT_TRUE(imported.Open(file)) << imported.OpenErrorText();
    EXPECT_THAT(ExportedAs(imported, qvRtfExportOptionText),
                AllOf(HasSubstr("Count"), HasSubstr("whole"), HasSubstr("in a form"),
                      HasSubstr("upwards"), HasSubstr("second")));
  }
}

// In 5 points, so that a page has room for some lines.
std::string SmallText(int x, int y, const std::string& text) {
  // The text goes into a PDF string as it is, so it must not hold backslashes or unpaired
  // parentheses.
  return "BT /F 5 Tf " + std::to_string(x) + ' ' + std::to_string(y) + " Td (" + text + ") Tj ET ";
}

TEST(RtfExport, ColumnsOfRunningTextFlowOneAfterTheOther) {
  // The line ends test two kinds of hyphen. "employ-" and "ment" must join, and the head has that
  // word whole; "state-" and "owned" must keep their hyphen, as the word has it in the middle of
  // the second line.
  const std::vector<std::string> left = {"Each of us has an employ-", "ment in a state-owned firm",
                                         "which has been a state-", "owned one for a long time"},
                                 right = {"The second column begins", "beside the first one, and",
                                          "its lines stand at nearly", "the same heights"};
  std::string content = SmallText(20, 92, "A head on employment stands over both columns");
  for (int line = 0; line < 4; ++line) {
    content += SmallText(10, 80 - 6 * line, left[line]);
    // The right lines lie one point lower than the left ones, so the columns cannot be told by
    // equal baselines, nor should near-equal ones be read as rows of a table.
    content += SmallText(105, 79 - 6 * line, right[line]);
  }
  IqvDocument document = SamplePage{content + SmallText(10, 40, "One more line")}.Open();
  for (const auto option : {qvRtfExportOptionFullRTF, qvRtfExportOptionRTFText}) {
    const std::string rtf = ExportedAs(document, option);
    EXPECT_THAT(rtf, HasSubstr("Each of us has an employment in a state-owned firm which has "
                               "been a state-owned one for a long time\\par"));
    const std::size_t second = rtf.find(
        "The second column begins beside the first one, and its "
        "lines stand at nearly the same heights\\par");
    EXPECT_LT(rtf.find("\\cols2"), rtf.find("Each of"));
    // The closing line starts at the left edge of the first column, so it belongs before the break
    // to the second.
    EXPECT_LT(rtf.find("One more line"), rtf.find("\\column"));
    EXPECT_LT(rtf.find("\\column"), second);
    // npos is the largest value of its type, so the comparison above would also hold if the second
    // column were not found at all.
    EXPECT_NE(second, rtf.npos);
  }
  EXPECT_FALSE(document.Modified());
}

// An indented summary, the number of a heading at its left, and wider text below both.
TEST(RtfExport, NoParagraphReachesOutOfItsColumn) {
  std::string content;
  for (int line = 0; line < 3; ++line) {
    content += SmallText(16, 90 - 6 * line, "a summary of all that is");
    content += SmallText(10, 60 - 6 * line, "and this is what the text has");
  }
  for (int line = 0; line < 9; ++line)
    content += SmallText(105, 90 - 6 * line, "the second column has words");
  // The number and its heading are separate pieces on one line. The number lies left of the
  // indented summary, in line with the wider text below.
  content += SmallText(10, 68, "1") + SmallText(18, 68, "Introduction");
  IqvDocument document = SamplePage{content}.Open();
  for (const auto option : {qvRtfExportOptionFullRTF, qvRtfExportOptionRTFText}) {
    const std::string rtf = ExportedAs(document, option);
    EXPECT_THAT(rtf, HasSubstr("\\cols2"));
    // A negative \ri lets a paragraph run past the right edge of its column. Four digits mean at
    // least 1000 twips, or 50 points, which would reach into the neighbour; smaller overhangs are
    // accepted.
    EXPECT_THAT(rtf, Not(testing::ContainsRegex("\\\\ri-[0-9][0-9][0-9][0-9]")));
  }
}

// The cells line up at the same four places in six rows, much as columns of text would. Reading
// them as columns would tear the rows apart, so each row must stay one paragraph with tabs and no
// \cols may appear.
TEST(RtfExport, RowsOfATableStayRows) {
  std::string content;
  for (int row = 0; row < 6; ++row) {
    content += SmallText(10, 80 - 6 * row, std::to_string(row));
    content += SmallText(40, 80 - 6 * row, "4." + std::to_string(row));
    content += SmallText(70, 80 - 6 * row, row % 2 ? "soil test of the year" : "index of all soil");
    content += SmallText(170, 80 - 6 * row, "0.1" + std::to_string(row));
  }
  IqvDocument document = SamplePage{content}.Open();
  for (const auto option : {qvRtfExportOptionFullRTF, qvRtfExportOptionRTFText}) {
    EXPECT_THAT(ExportedAs(document, option),
                AllOf(HasSubstr("4.3\\tab soil test of the year\\tab 0.13\\par"),
                      Not(HasSubstr("\\cols"))));
  }
}

TEST(RtfExport, TabsInATextOfSeveralLinesStayTabs) {
  IqvDocument document;
  document.AddPage(1);
  // The box begins at 1440 and the expected stops lie 720 apart: 1440 + 720 = 2160, then 2880.
  // Carriage returns become \line within one paragraph, and the two tabs in a row both remain.
  AddText(document.GetPage(1), "first\tsecond\rone thing\ttwo\ra\t\tb", {1440, 1440, 7000, 2600},
          "Arial,10,400,0,0,0,0");
  EXPECT_THAT(ExportedAs(document, qvRtfExportOptionFullRTF),
              AllOf(HasSubstr("\\tx2160\\tx2880"),
                    HasSubstr("first\\tab second\\line one thing\\tab two\\line a\\tab \\tab b")));
}

TEST(RtfExport, FailsWithoutLeavingAFile) {
  // Says that it can be written to but adds no way to write, so the export gets past the first
  // check and has to notice the failure later.
  struct FullStream : IqvStream {
    bool CanWrite() const override { return true; }
  } full;
  IqvStream closed;
  TemporaryFolder folder;
  IqvDocument document = MakePages(2);
  for (const auto option : {qvRtfExportOptionAdvancedRTF, qvRtfExportOptionText}) {
    EXPECT_FALSE(document.ExportToRTF(full, option));
    // On Linux this device opens normally and refuses every write as if the disk were full. The
    // next two calls fail for other reasons: a folder that does not exist, and pages 3 to 4 of a
    // document that has two.
    EXPECT_FALSE(document.ExportToRTF("/dev/full", option));
    EXPECT_FALSE(document.ExportToRTF(folder / "missing/out.rtf", option));
    EXPECT_FALSE(document.ExportToRTF(folder / "out.rtf", option, false, 3, 4));
  }
  EXPECT_FALSE(document.ExportToRTF(folder / "out.rtf", IqvRtfExportOption{5}));
  EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
  // A stream that cannot be written to is a wrong argument and throws, unlike the failures above,
  // which return false.
  EXPECT_THAT([&] { document.ExportToRTF(closed); },
              Throws<ArgumentException>("IqvDocument::ExportToRtf: stream cannot be written to."));
}

// ---- In a word processor ----

class RtfInWordProcessor : public testing::Test {
 protected:
  // Writes one file for each option, with its number after the name: "drawn" gives drawn0.rtf,
  // drawn1.rtf and drawn2.rtf. Converted() needs the same numbered name.
  void Export(IqvDocument& document, const std::string& name) {
    for (const int option : {0, 1, 2}) {
      ASSERT_TRUE(document.ExportToRTF(folder / (name + std::to_string(option) + ".rtf"),
                                       IqvRtfExportOption{option}));
    }
  }
  // Converts every RTF file in the folder at once, so call it after the last export and before the
  // first Converted().
  void ConvertAll() { ConvertWithOffice(folder, "*.rtf"); }
  SavedFile Converted(const std::string& name) {
    const std::string bytes = ReadFileText(folder / (name + ".pdf"));
    IqvMemoryStream stream;
    stream.Write({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
    return SavedFile(stream);
  }

  TemporaryFolder folder;
};

// Each colour stands for one way into the file.
const SamplePage drawings{
    .content = "0 1 0 rg 0 70 200 30 re f 0 g " + SampleText(10, 80, "(Over green) Tj") +
               "1 0 0 RG 6 w 10 10 m 40 40 l S "
               "q 50 10 m 90 10 l 50 50 l W n 0 0 1 rg 50 10 40 40 re f Q "
               "q 40 0 0 20 100 40 cm /I Do Q "
               "q 0 30 -20 0 120 5 cm /I Do Q "
               "q 150 10 m 190 10 l 150 50 l W n 40 0 0 40 150 10 cm /I Do Q",
    .resources = "/XObject<</I 10 0 R>>",
    .objects = {MakeStream("FF00FF FF00FF FF00FF FF00FF 00FFFF 00FFFF 00FFFF 00FFFF>",
                           "/Subtype/Image/Width 8/Height 1/BitsPerComponent 8"
                           "/ColorSpace/DeviceRGB/Filter/ASCIIHexDecode")},
    .second_content = "0 1 0 rg 0 70 200 30 re f 0 g " +
                      SampleText(10, 80, "[(Second) -3000 (page)] TJ") +
                      "q 40 0 0 20 150 5 cm /I Do Q 10 10 40 20 re f"};

void ExpectDrawings(const Picture& picture) {
  const Picture wanted = [] {
    IqvDocument document = drawings.Open();
    return SavedFile(document).Show(Reader::Poppler);
  }();
  // Points from the lower left corner, chosen inside and outside each shape. The blue triangle
  // holds what has x + y below 100: (58, 18) is in it, while (84, 44) is in the rectangle but
  // clipped away. The pairs in the pictures fall on the magenta and the cyan half, which also
  // shows whether a picture was turned or mirrored.
  const std::pair<int, int> places[] = {{42, 83},  {25, 25},  {15, 35},  {58, 18},
                                        {84, 44},  {105, 50}, {135, 50}, {110, 10},
                                        {110, 30}, {155, 15}, {178, 14}, {184, 44}};
  for (const auto& [x, y] : places) {
    // Keeps the upper two bits of each channel, so that 192 to 255 count as equal.
    constexpr int roughly = 0xC0C0C0;  // pictures have been through JPEG
    // Twenty units make a point and the page is 100 points high with y going down here, so (42,
    // 83) is read at (840, 340).
    EXPECT_EQ(picture.ColorAt(20 * x, 2000 - 20 * y) & roughly,
              wanted.ColorAt(20 * x, 2000 - 20 * y) & roughly)
        << x << ' ' << y;
  }
}

// Looks at the green byte of each pixel of three, so black text counts and a pure green area does
// not. Without the cast, bytes above 127 could be negative and count as dark.
int CountDarkPixels(const Picture& picture) {
  int count = 0;
  for (std::size_t green = 1; green < picture.pixels.size(); green += 3)
    count += static_cast<std::uint8_t>(picture.pixels[green]) < 160;
  return count;
}

IqvDocument MakeTableAndColumns() {
  IqvDocument document = MakePages(2);
  const std::string words = "alpha beta gamma delta alpha beta gamma delta alpha beta gamma";
  AddText(document.GetPage(1), words + " left", {1000, 6000, 4000, 8000});
  AddText(document.GetPage(1), words + " right", {6000, 6000, 9000, 8000});
  const IqvObject table = document.GetPage(1).CreateObject(qvObjectTypeTable, "Table");
  table.SetCoordinates({2000, 3000, 8000, 4000});
  for (const std::string cell : {"1,1", "1,2", "2,2"})
    document.ObjectByName("Table.Cells[" + cell + "]").Attribute("Text").SetValue("cell" + cell);
  // This cell has a colour and no text, so its fill can be checked without letters in the way.
  document.ObjectByName("Table.Cells[2,1]").Attribute("BackColor").SetValue(IqvColor(0, 255, 0));
  return document;
}

TEST_F(RtfInWordProcessor, ShowsWordsPagesDrawingsAndTables) {
  IqvDocument drawn = drawings.Open(), made = MakeTableAndColumns();
  Export(drawn, "drawn");
  Export(made, "made");
  // The command line program takes the same sample, and its RTF has to be there before
  // ConvertAll() so that it is converted with the others.
  WriteFileBytes(folder / "in.pdf", scattered_words.Bytes());
  for (const char* const target : {"program.rtf", "program.txt"}) {
    ASSERT_EQ(Folvane("export " + ShellQuote(folder / "in.pdf") + ' ' + ShellQuote(folder / target))
                  .status,
              0);
  }
  ConvertAll();

  for (const std::string option : {"0", "1", "2"}) {
    SCOPED_TRACE(option);
    const SavedFile shown = Converted("drawn" + option);
    EXPECT_THAT(shown.Texts(), ElementsAre("Over green", "Second page"));
    // No area hides the text on it.
    const Picture second = shown.Show(Reader::Poppler, 2);
    EXPECT_GT(CountDarkPixels(second), 20);
    if (option != "2") {
      ExpectDrawings(shown.Show(Reader::Poppler));
      // The place is (160, 15) in points, inside the second page's picture, which covers x 150 to
      // 190 and y 5 to 25. White would mean that it was not anchored to this page.
      EXPECT_NE(second.ColorAt(3200, 1700), 0xFFFFFF) << "its picture lies on another page";
    }
    // The cell's text must be in a real RTF table cell, not in loose text placed over lines.
    EXPECT_THAT(ReadFileText(folder / ("made" + option + ".rtf")), HasSubstr("cell2,2\\cell"));
    const SavedFile with_table = Converted("made" + option);
    EXPECT_EQ(with_table.Show(Reader::Poppler).ColorAt(4500, 3750), 0x00FF00);
    EXPECT_THAT(with_table.Texts(),
                ElementsAre(AllOf(HasSubstr("Page 1"), HasSubstr("cell1,2"), HasSubstr("cell2,2"),
                                  HasSubstr("left"), HasSubstr("right")),
                            "Page 2"));
  }
  // Behind text, the first page's lines would lie over the metafiles that cover them.
  EXPECT_THAT(ReadFileText(folder / "drawn0.rtf"), HasSubstr("\\fs2 {\\shp"));
  EXPECT_THAT(ReadFileText(folder / "drawn2.rtf"), Not(HasSubstr("\\shp")));
  EXPECT_THAT(Converted("program").Texts().at(0),
              AllOf(HasSubstr("whole"), HasSubstr("upwards"), Not(HasSubstr("scanned"))));
  // The program's text file keeps the invisible words that its RTF leaves out, as no picture
  // accompanies them there.
  EXPECT_THAT(ReadFileText(folder / "program.txt"), HasSubstr("scanned"));
}

}  // namespace
