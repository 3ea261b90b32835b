// From drawn strings to runs, lines and paragraphs.
#include "tests/export/docx/docx_file.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// In "/M 10", from the left margin on.
std::string InTextAt(double y, const std::string& operators) {
  // PDF counts y from the bottom of the page, here 792 points high, so a distance from the top is
  // turned round: 100 becomes 692.
  return "BT /M 10 Tf 72 " + std::to_string(792 - y) + " Td " + operators + " ET\n";
}

// Operators within one text object, which begins 100 points below the top.
std::string InText(const std::string& operators) {
  // The closing ET lets a case end the object itself, draw a path and begin another with BT. The
  // font stays set over that, as it belongs to the graphics state.
  return "BT /F 10 Tf 100 692 Td " + operators + " ET\n";
}

// Words that are stretched to the width of 468 points by their blanks.
std::string ShowJustified(double y, const std::string& first, const std::string& last) {
  const std::string middle =
      " and so it goes on for the whole length of a line of the usual width ";
  const std::string line = first + middle + last;
  const double blanks = static_cast<double>(std::ranges::count(line, ' '));
  // A letter of "/M 8" is 4.8 points wide. With "Here" and "exam-" the line has 78 letters, or
  // 374.4 points; the other 93.6 are shared by 17 blanks, about 5.5 for each.
  const double stretch = (468 - 4.8 * static_cast<double>(line.size())) / blanks;
  // Word spacing outlives the text object, so without the 0 it would stretch the lines that
  // follow.
  return std::to_string(stretch) + " Tw " + ShowText(72, y, line, "/M 8") + "0 Tw ";
}

// A line of Hebrew, as long as this text.
std::string ShowHebrew(double x, double y, const std::string& words) {
  // The text is alefs and blanks in UTF-16, while the glyphs on the page are those of the Latin
  // words. So just the length and the blanks of the words matter, and a letter is 6 points wide.
  std::string letters;
  for (const char c : words)
    letters += c == ' ' ? "0020" : "05D0";
  return "/Span <</ActualText <FEFF" + letters + ">>> BDC " + ShowText(x, y, words, "/M 10") +
         "EMC ";
}
std::string ShowFromRight(double y, const std::string& words) {
  // The last glyph ends at 540, the right margin: "and again" has 9 letters and starts at 540 - 54
  // = 486.
  return ShowHebrew(540 - 6 * static_cast<double>(words.size()), y, words);
}

// 78 letters, which fill a line from 72 to 540 points in "/M 10".
const std::string kFullLine =
    "the river went on through the valley and the people who lived there did, in an";

}  // namespace

// The letters of the second line are drawn at half their width.
TEST(DocxParagraphs, ALineThatNeedsItHasAStretchOfItsOwn) {
  // Blanks and i have the widths of Helvetica itself, so the first line needs no scaling, but W
  // has 420 where the face has 944.
  std::string widths;
  for (int code = 32; code < 127; ++code)
    widths += code == 'W' ? "420 " : code == 'i' ? "222 " : "278 ";
  const auto document = MakeSamplePdf(
      {{ShowText(200, 100, "iii iiii iiiii iii iiiiii iii iiii iii", "/N 20") +
            ShowText(200, 124, "WWW WWW WWWW WWW WWW", "/N 20") + ShowProse(300),
        "/Resources<</Font<</F 3 0 R/N 10 0 R>>>>"}},
      "",
      {"<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/Helvetica/FirstChar 32"
       "/LastChar 126/Widths[" +
       widths + "]>>"});
  const std::vector<std::string> shown = DocxFile(*document).ShownPages();
  EXPECT_THAT(shown, ElementsAre(HasSubstr("WWW WWW WWWW WWW WWW\n")));
}

TEST(DocxParagraphs, HaveSignsInTheGapsThatWereLeftForThem) {
  // The first string ends at 96 and -600 leaves 6 points, which the slash at 96 fills. After "y,
  // and" the gap goes from 138 to 156, and the star at 144 has room on both sides, so it gets
  // blanks.
  const DocxFile file(
      {{ShowProse(300) + InTextAt(100, "[(so x) -600 (y, and) -1800 (z)] TJ") +
        ShowText(72 + 24, 100, "/", "/M 10") + ShowText(72 + 24 + 6 + 36 + 6, 100, "*", "/F 10")}});
  EXPECT_THAT(file.Paragraphs(), Contains(HasSubstr("so x/y, and * z")));
}

// The first line ends with a comma.
TEST(DocxParagraphs, OfIdeographsHaveNoBlanks) {
  const auto show = [](double y, int signs, const std::string& last) {
    std::string text;
    for (int i = 1; i < signs; ++i)
      text += "4E00";
    return "/Span <</ActualText <FEFF" + text + last + ">>> BDC " +
           ShowText(72, y, std::string(signs, 'x'), "/M 10") + "EMC ";
  };
  const DocxFile file({{show(100, 78, "FF0C") + show(114, 78, "4E00") + show(128, 20, "3002")}});
  EXPECT_THAT(file.Paragraphs(), ElementsAre(Not(HasSubstr(" "))));
}

// Pieces are put together by where they stand, not by the order in which they are drawn. A gap
// becomes a blank, a tab or nothing by its size and by the gaps around it.
TEST(DocxRuns, PiecesBecomeWords) {
  const struct {
    const char* what;
    // At 10 points, -250 in a TJ array is a gap of 2.5 points and parts two words. The letters of
    // TOWNS stand about as far apart (T is 6.1 wide and the step 8.6), but there the gaps are all
    // alike, so they stay one word. In the row with -.4 Tc, a gap of 1.3 points is enough.
    const char* operators;
    const char* text;
  } cases[] = {
      {"kerning", "[(W) 80 (a) -20 (ter)] TJ", "Water"},
      {"a gap without a blank", "[(two) -250 (words)] TJ", "two words"},
      {"single glyphs", "(i) Tj (t) Tj ( ) Tj (i) Tj (s) Tj", "it is"},
      {"letters close to each other", "-.4 Tc [(ne) -170 (ws is ti) -175 (ght)] TJ",
       "ne ws is ti ght"},
      {"a blank that ends a string", "(two ) Tj /B 10 Tf (faces) Tj", "two faces"},
      {"a face that changes in a word", "(un) Tj /B 10 Tf (even) Tj", "uneven"},
      {"spaced letters", "2 Tc (WIDE TITLE) Tj", "WIDE TITLE"},
      {"spaced letters one by one",
       "(T) Tj 8.6 0 Td (O) Tj 10.3 0 Td (W) Tj 11.9 0 Td (N) Tj 9.7 0 Td (S) Tj", "TOWNS"},
      {"a wide gap", "[(name) -6000 (value)] TJ", "name\tvalue"},
      {"drawn from the right", "30 0 Td (end) Tj -30 0 Td (begin) Tj", "begin end"},
      {"a narrow glyph alone", "/F 5 Tf (i) Tj", "i"},
      {"an accent before its letter", "[(caf\\264) 445 (e)] TJ", "cafe\u0301"},
      {"an actual text", "/Span <</ActualText (real)>> BDC (xxxx) Tj EMC", "real"},
      {"an actual text over two labels",
       "/Span <</ActualText (Name City)>> BDC (NAME ) Tj 120 0 Td (CITY) Tj EMC", "Name\tCity"},
      {"a ligature", "/Span <</ActualText <FEFFFB01>>> BDC (fi) Tj EMC (ne) Tj", "fine"},
      {"read from the right",
       "/Span <</ActualText <FEFF05D1>>> BDC (b) Tj EMC /Span <</ActualText <FEFF05E905D0>>> BDC "
       "(as) Tj EMC",
       "\u05E9\u05D0\u05D1"},
      {"a rule for an underscore", "(int) Tj ET 111.2 692 3 .4 re f BT 114.4 692 Td (t) Tj",
       "int_t"},
      {"invisible text", "(seen) Tj 3 Tr ( unseen) Tj", "seen"},
  };
  std::vector<LetterPage> pages;
  for (const auto& row : cases)
    pages.push_back({InText(row.operators)});
  const std::vector<std::string> texts =
      DocxFile(pages, {{"Configurable:HFAutoDiscoveryPages", "0"}}).Paragraphs();
  // The loop pairs texts with cases by index. Without this check, a lost or split paragraph would
  // shift the rest or lead beyond the end of the cases.
  ASSERT_EQ(texts.size(), std::size(cases));
  for (std::size_t i = 0; i < texts.size(); ++i)
    EXPECT_EQ(texts[i], cases[i].text) << cases[i].what;
}

TEST(DocxRuns, LinesThatAreReadFromTheRightAreWrittenAsTheyWereTyped) {
  // Named by the order of reading: this one stands at the right, so each row draws it last.
  const std::string first = "/Span <</ActualText <FEFF05D005D1>>> BDC (xx) Tj EMC ";
  const std::string last = "/Span <</ActualText <FEFF05D205D305D4>>> BDC (xxx) Tj EMC ";
  const struct {
    const char* what;
    std::string operators;
    // The point of "Cat." is drawn left of its word and must end the sentence. Brackets come as
    // the shapes that are seen or as the codes that were typed, which are mirror images; both must
    // give an opening one before the words inside.
    const char* text;
  } cases[] = {
      {"foreign words and numbers", "(.Cat ) Tj " + last + "( 12% ) Tj " + first,
       "\u05D0\u05D1 12% \u05D2\u05D3\u05D4 Cat."},
      {"brackets as they are seen", "(\\() Tj " + last + "(\\) ) Tj " + first,
       "\u05D0\u05D1 (\u05D2\u05D3\u05D4)"},
      {"brackets as they were typed", "(\\)) Tj " + last + "(\\( ) Tj " + first,
       "\u05D0\u05D1 (\u05D2\u05D3\u05D4)"},
      {"columns", last + "[-6000] TJ " + first, "\u05D0\u05D1\t\u05D2\u05D3\u05D4"},
  };
  for (const auto& row : cases) {
    const DocxFile file({{InText(row.operators)}});
    EXPECT_THAT(file.Paragraphs(), ElementsAre(row.text)) << row.what;
    EXPECT_THAT(file.Body(), AllOf(HasSubstr("<w:bidi/>"), HasSubstr("<w:rtl/>"))) << row.what;
  }
}

// "Lists" in letters of half the width that they have in the face which a reader takes.
TEST(DocxRuns, ArabicOfNarrowFacesFitsAndHasRoom) {
  const DocxFile file(
      {{InText("/Span <</ActualText <FEFF064206480627062606450020>>> BDC (iiiii ) Tj "
               "EMC")}},
      {{"Special:UseOnlyAbsolutePositioning", "t"}});
  // In twentieths of a point, 244: five letters i of .222 em at 11 points, a little above what is
  // drawn at 10. The division comes last, as 222 / 1000 is 0 in whole numbers.
  const int width = 5 * 11 * 20 * 222 / 1000;
  EXPECT_THAT(file.Attributes("w:w", "w:val"),
              ElementsAre(testing::Truly([](auto& percent) { return std::stoi(percent) < 70; })));
  EXPECT_GE(std::stoi(file.Attributes("w:framePr", "w:w").at(0)), 2 * width);
}

// In letters of five sixths of an em. Readers' faces have a whole one, and room beside a digit.
TEST(DocxRuns, KoreanOfNarrowFacesFits) {
  // An m of Helvetica is .833 em, so three of them for three syllables give 83 percent. With the
  // digit, 2.22 em are drawn, and 74 percent stands for about 3 em in the reader's face.
  for (const auto& [text, glyphs, percent] :
       {std::tuple("D55CAD6DC5B4", "mmm", 83), {"C81C0031D638", "m1m", 74}}) {
    const DocxFile file({{InText("/Span <</ActualText <FEFF" + std::string(text) + ">>> BDC (" +
                                 glyphs + ") Tj EMC")}});
    const auto scales = file.Attributes("w:w", "w:val");
    ASSERT_EQ(scales.size(), 1u) << text;
    EXPECT_NEAR(std::stoi(scales[0]), percent, 2) << text;
  }
}

TEST(DocxRuns, InvisibleTextIsKeptWhenAskedFor) {
  // Render mode 3 draws nothing. Without the setting such text is dropped, as the row "invisible
  // text" in PiecesBecomeWords shows.
  const DocxFile file({{InText("3 Tr (recognised) Tj")}},
                      {{"Special:OCRFromPDFRenderingMode", "3"}});
  EXPECT_THAT(file.Paragraphs(), ElementsAre("recognised"));
}

TEST(DocxRuns, WhatIsDrawnTwiceIsBoldAndOtherTextOverItStays) {
  // A shift of .3 points is a common way to imitate bold, so the copies become one text with a
  // bold style.
  const DocxFile twice({{ShowText(100, 100, "Heading") + ShowText(100.3, 100, "Heading")}});
  EXPECT_THAT(twice.Paragraphs(), ElementsAre("Heading"));
  EXPECT_THAT(twice.Part("word/styles.xml"), HasSubstr("<w:b/>"));
  // All of it again, and cut in other places.
  const DocxFile again({{ShowText(100, 100, "Heading ") + ShowText(100, 300, "Others") +
                         ShowText(100, 100, "Heading on")}});
  // The later string has all of the earlier one and more, so it alone remains, although other text
  // was drawn between the two.
  EXPECT_THAT(again.Paragraphs(), testing::UnorderedElementsAre("Heading on", "Others"));

  // Different words one point lower are no copy, though they nearly cover the first, so both have
  // to stay.
  const std::string body =
      DocxFile({{ShowText(100, 100, "first words") + ShowText(100, 101, "second words")}}).Body();
  EXPECT_THAT(body, HasSubstr("first words"));
  EXPECT_THAT(body, HasSubstr("second words"));
}

TEST(DocxRuns, SpacedLettersThatAreDrawnTwiceTakeNoLonger) {
  // The letters stand in 30 rows of 5, each 6 points from the next. From i = 150 on, the places
  // repeat: i = 0 and i = 150 both give (50, 50).
  std::string letters;
  for (int i = 0; i < 2 * 150; ++i)
    letters += ShowText(50 + i % 5 * 6, 50 + i / 5 % 30 * 6, "a", "/F 5");
  EXPECT_THAT(DocxFile({{letters}}).Paragraphs(), Contains(HasSubstr("a a a a a")));
}

TEST(DocxRuns, ScriptsOfBrowsersAreLittleSmaller) {
  // The signs have 6.67 points beside text of 8, five sixths of it, and stand 2.7 above and 1.6
  // below its baseline. Such a small difference in size has to be enough together with the shift.
  const std::string note = ShowText(72, 297.3, "1", "/F 6.67") +
                           ShowText(78, 300, "Not in July and August, when H", "/F 8") +
                           ShowText(189, 301.6, "2", "/F 6.67") +
                           ShowText(193, 300, "O is dear", "/F 8");
  const DocxFile file({{ShowProse(100) + note}});
  EXPECT_THAT(file.Attributes("w:vertAlign", "w:val"), ElementsAre("superscript", "subscript"));
}

// Not all readers know the private codes of signs.
TEST(DocxRuns, SignsWithinATextAreOrdinaryCharacters) {
  // Both fonts give A, B and C the same private codes, but a code means what its font has there:
  // F0B7 is a bullet in Symbol, F0A7 a small square in Wingdings. So it can't be translated
  // without the name of the font.
  const auto font = [](const std::string& name) {
    return "<</Type/Font/Subtype/Type1/BaseFont/" + name +
           "/FirstChar 65/LastChar 67/Widths[500 500 500]"
           "/Encoding<</Differences[65/uniF0B7/uniF0B4/uniF0A7]>>>>";
  };
  const std::string resources = "/Resources<</Font<</M 6 0 R/S 10 0 R/W 11 0 R>>>>";
  const std::string content =
      InTextAt(200, "(press ) Tj /S 10 Tf (AB) Tj /W 10 Tf (C) Tj /M 10 Tf ( here) Tj");
  const DocxFile file(
      *MakeSamplePdf({{content, resources}}, {}, {font("Symbol"), font("Wingdings")}));
  EXPECT_THAT(file.Paragraphs(), ElementsAre("press •×▪ here"));
  EXPECT_THAT(file.Attributes("w:rFonts", "w:ascii", "word/styles.xml"),
              Contains("Times New Roman"));
}

TEST(DocxRuns, SmallRaisedAndLoweredSignsAreScripts) {
  const DocxFile file(
      {{InText("(x) Tj /F 7 Tf 4 Ts (2) Tj /F 10 Tf 0 Ts ( in H) Tj "
               "/F 7 Tf -2 Ts (2) Tj /F 10 Tf 0 Ts (O) Tj")}});
  EXPECT_THAT(file.Paragraphs(), ElementsAre("x2 in H2O"));
  EXPECT_THAT(file.Attributes("w:vertAlign", "w:val"), ElementsAre("superscript", "subscript"));
  // w:sz counts half points, so 14 would be the drawn 7 points. Readers make a script smaller by
  // themselves, and a small size on top would shrink it twice.
  EXPECT_THAT(file.Attributes("w:sz", "w:val", "word/styles.xml"), Not(Contains("14")));

  // The mark of a footnote that is drawn after its line, over a gap between two words.
  const DocxFile late(
      {{ShowText(72, 200, "land and water  and more", "/M 10") +
        ShowText(72, 214, "in the next line", "/M 10") + ShowText(157, 196, "7", "/M 6")}});
  // The first 14 letters end at 156 and two blanks follow up to 168. The mark at 157 stands in
  // them, so it joins the word before and one blank is left.
  EXPECT_THAT(late.Paragraphs(), ElementsAre("land and water7 and more in the next line"));
  EXPECT_THAT(late.Attributes("w:vertAlign", "w:val"), ElementsAre("superscript"));

  // High ones reach into the line above, and the room for a low one is no blank.
  const DocxFile high({{ShowText(72, 188, kFullLine, "/M 10") +
                        InTextAt(200, "[(the old pier,) -750 ( CO) -480 (, and more)] TJ") +
                        ShowText(151, 195.6, "7", "/M 7") + ShowText(175.7, 202, "2", "/M 7")}});
  // The gap behind "CO" runs from 175.5 to 180.3. The low 2 fills it from 175.7 to 179.9, so
  // nothing is left for a blank.
  EXPECT_THAT(high.Paragraphs(), ElementsAre(HasSubstr("the old pier,7 CO2, and more")));
}

TEST(DocxRuns, NumbersStandUnderTheirHeadings) {
  // Gaps that are hardly wider than blanks, drawn as one string and one by one.
  for (const std::string row :
       {"[(Total) -3000 (1,000) -600 (2,000) -600 (3,000)] TJ",
        "(Total) Tj 60 0 Td (1,000) Tj 31 0 Td (2,000) Tj 31 0 Td (3,000) Tj"}) {
    // A number such as 1,000 is 25 points wide, so steps of 31 leave 6 points, the same as -600 at
    // this size. That is about two blanks, but between these numbers it has to be a tab.
    EXPECT_THAT(DocxFile({{InText(row)}}).Paragraphs(), ElementsAre("Total\t1,000\t2,000\t3,000"));
  }
}

// A value that grows must not leave its column.
TEST(DocxRuns, NumbersThatKeepToTheRightEndAtATabStop) {
  // Blanks pad each row to 16 letters. So the numbers end at 126 and 168 in all rows but begin at
  // different places, which shows that their right edges belong together.
  const std::string rows = ShowText(72, 120, "1,111,111 22,222", "/M 10") +
                           ShowText(72, 132, "  111,111  2,222", "/M 10") +
                           ShowText(72, 144, "   11,111  3,222", "/M 10");
  const DocxFile file({{rows}});
  EXPECT_THAT(file.Paragraphs(),
              ElementsAre("\t1,111,111\t22,222\n\t111,111\t2,222\n\t11,111\t3,222"));
  EXPECT_THAT(file.Attributes("w:tab", "w:val"), ElementsAre("end", "end"));
}

TEST(DocxRuns, ALongLabelLeavesItsValueInTheColumn) {
  // The gaps are such that all values begin 36 points from the left: "Date " is 23.9 wide and gets
  // 12.1, "Client " is 28.3 and gets 7.7. That last gap is small, but the column calls for a tab.
  const std::vector<std::string> lines =
      DocxFile({{InText("[(Date ) -1210 (May)] TJ 0 -14 Td [(Due ) -1488 (June)] TJ 0 -14 Td "
                        "[(Client ) -766 (4711)] TJ")}})
          .Paragraphs();
  EXPECT_THAT(lines, Contains(HasSubstr("Client\t4711")));
}

TEST(DocxRuns, SingleGlyphsKeepTheirColour) {
  const DocxFile file({{InText("(a) Tj (b) Tj 1 0 0 rg (c) Tj (d) Tj")}});
  EXPECT_THAT(file.Body(), HasSubstr(">ab<"));
  EXPECT_THAT(file.Part("word/styles.xml"), HasSubstr("FF0000"));
}

TEST(DocxRuns, AreAsWideAsTheyWereDrawn) {
  EXPECT_THAT(DocxFile({{ShowProse(100)}}).Attributes("w:w", "w:val"), IsEmpty());
  const auto scales = DocxFile({{"70 Tz " + ShowProse(100)}}).Attributes("w:w", "w:val");
  ASSERT_EQ(scales.size(), 1u);
  EXPECT_NEAR(std::stoi(scales[0]), 70, 1);
}

TEST(DocxParagraphs, EndWhereThePageShowsIt) {
  const std::string full =
      "the river went on through the valley and the people who lived there went on with it";
  // The rows set true ends of paragraphs against things that resemble them, and count tells how
  // many paragraphs have to come out.
  const struct {
    const char* what;
    // Some rows explain each other. "Then " with full.substr(5) is as long as full, and where the
    // line above is full the text goes on; after "with their boats" the word "Then" had room, so
    // that line was ended on purpose. A rule at 686, 106 points from the top, parts the lines at
    // 100 and 118, but an underline 2 points below its words parts nothing.
    std::string content;
    std::size_t count;
  } cases[] = {
      {"prose", ShowProse(100, 6), 1},
      {"space between", ShowProse(100) + ShowProse(166), 2},
      {"a short last line", ShowProse(100) + ShowText(72, 156, "Then " + full), 2},
      {"a sentence that ends with its line",
       ShowText(72, 100, full + ".") + ShowText(72, 114, "Then " + full.substr(5)), 1},
      {"a heading", ShowText(72, 100, "Heading", "/B 16") + ShowProse(118), 2},
      {"a little space after a short line", ShowProse(100) + ShowProse(159), 2},
      {"double spacing from the top margin on",
       ShowText(72, 68, full) + ShowText(72, 94, full) + ShowText(72, 120, full), 1},
      {"a running head", ShowText(72, 100, "Rivers") + ShowText(72, 124, full), 2},
      {"a running head that is spread over its line",
       ShowText(72, 60, "Harbour Board") + ShowText(260, 60, "Minutes") +
           ShowText(485, 60, "Draft copy") + ShowText(72, 84, full) + ShowText(72, 102, full) +
           ShowText(72, 120, full),
       2},
      {"another colour at the start of a line",
       ShowText(72, 100, full) + "0 0 1 rg " + ShowText(72, 114, "linked words"), 1},
      {"an underline with gaps for letters that reach below it",
       ShowText(72, 100, full) + ShowText(72, 114, "grouped words went on") +
           "q 0 0 612 792 re 74 670 4 8 re W* n 72 676 40 .8 re f Q\n",
       1},
      {"a line that had room for the next word",
       ShowText(72, 100, full) + ShowText(72, 114, "with their boats") +
           ShowText(72, 128, "Then " + full.substr(5)),
       2},
      {"wide lines with a sentence that ends with its line",
       ShowText(72, 100, full) + ShowText(72, 122, full + ".") +
           ShowText(72, 144, "Then " + full.substr(5)),
       1},
      {"a smaller name from program code at the start of a line",
       ShowText(72, 100, full) + ShowText(72, 114, "get_name", "/M 10") +
           ShowText(123, 114, "goes on with it"),
       1},
      {"notes with their numbers",
       ShowText(72, 100, "1 " + full) + ShowText(72, 114, "2 " + full.substr(0, 70)), 2},
      {"the root of a formula",
       ShowText(72, 100, full) + ShowText(72, 114, "by which it is found with") +
           ShowText(196, 108, "v", "/M 11") + ShowText(204, 114, "two of them beside it"),
       1},
      {"a line that ended a little early",
       ShowText(72, 100, full) + ShowText(72, 114, full.substr(0, 68)) +
           ShowText(72, 128, "it " + full.substr(3)) + ShowText(72, 142, full),
       1},
      {"a rule between", ShowText(72, 100, full) + "72 686 468 .5 re f " + ShowText(72, 118, full),
       2},
  };
  for (const auto& row : cases) {
    const DocxFile file({{row.content}});
    EXPECT_EQ(file.Paragraphs().size(), row.count) << row.what;
    // All of it has to be running text: nothing is put in a frame, and no line keeps a break of
    // its own.
    EXPECT_THAT(file.Body(), Not(HasSubstr("w:framePr"))) << row.what;
    EXPECT_THAT(file.Body(), Not(HasSubstr("<w:br"))) << row.what;
  }
}

TEST(DocxParagraphs, HaveThePitchAndIndentOfTheirLines) {
  const DocxFile file({{ShowText(90, 100,
                                 "the river went on through the valley and the people who "
                                 "lived beside it went on with their") +
                        ShowProse(114)}});
  // The first line begins at 90 and the others at 72. These 18 points are 360 twentieths, and the
  // pitch of 14 points is 280.
  EXPECT_THAT(file.Attributes("w:ind", "w:firstLine"), ElementsAre("360"));
  EXPECT_THAT(file.Attributes("w:spacing", "w:line"), Contains("280"));
}

TEST(DocxParagraphs, JustifiedOnesLoseTheHyphensThatOnlyEndALine) {
  // Two hyphens go, those of "example" and "containing", and three stay. Of these, "long-term"
  // also stands whole in the last line, which shows that its hyphen is part of the word.
  const DocxFile file({{ShowJustified(100, "Here", "exam-") + ShowJustified(110, "ple", "well-") +
                        ShowJustified(120, "known", "contain-") +
                        ShowJustified(130, "ing", "self-") + ShowJustified(140, "made", "long-") +
                        ShowText(72, 150, "term words in a long-term plan.", "/M 8")}});
  EXPECT_THAT(file.Attributes("w:jc", "w:val"), ElementsAre("both"));
  EXPECT_THAT(file.Paragraphs(),
              ElementsAre(testing::AllOf(HasSubstr(" example "), HasSubstr(" well-known "),
                                         HasSubstr(" containing "), HasSubstr(" self-made "),
                                         HasSubstr(" long-term words"))));
}

// Above 103 percent, readers that narrow blanks have no room for the next word, either. Above 105,
// the last one of a line has none.
TEST(DocxParagraphs, JustifiedOnesKeepTheirLinesAlsoWhereBlanksAreNarrowed) {
  // A line has 92 letters, or 441.6 points, and 26.4 more to share among 19 blanks. The next word
  // and its blank need 33.6, which a reader can gain by narrowing the blanks a little; then the
  // words would move up.
  std::string content;
  for (int line = 0; line < 6; ++line)
    content += ShowJustified(100 + 10 * line, "people", "beside the valley");
  const DocxFile file({{content + ShowText(72, 160, "people went home.", "/M 8")}});
  EXPECT_THAT(file.Attributes("w:w", "w:val"), ElementsAre(testing::AnyOf("104", "105")));
  EXPECT_EQ(CountOf(file.ShownPages().at(0), "beside the valley\n"), 6);
}

TEST(DocxParagraphs, LinesThatEndWithinAWordGoOnWithoutABlank) {
  // The slash ends its line in the middle of "12/13". The dash has a blank before it, so it stands
  // between words and gets one behind it too.
  const DocxFile file({{ShowText(72, 100, kFullLine + " see pages 12/") +
                        ShowText(72, 114, "13 of " + kFullLine + " it -") +
                        ShowText(72, 128, "as it were, on their way.")}});
  EXPECT_THAT(file.Paragraphs(),
              ElementsAre(AllOf(HasSubstr("pages 12/13 of"), HasSubstr("it - as it were"))));
}

TEST(DocxParagraphs, OfFewLinesAreJustifiedWhereThePageIs) {
  // Each paragraph has one full line, too few to tell by itself; three that all end at the margin
  // show it for the page.
  std::string justified;
  for (const int y : {100, 130, 160})
    justified += ShowJustified(y, "Here", "and") + ShowText(72, y + 10, "on to its end.", "/M 8");
  EXPECT_THAT(DocxFile({{justified}}).Attributes("w:jc", "w:val"),
              ElementsAre("both", "both", "both"));

  // The first two lines end at one place by chance.
  std::string ragged;
  int y = 90;
  // Length 0 leaves a line empty and so parts the paragraphs. The first two lines both end at 534;
  // in the later paragraphs the ends are 570 and 546, then 570 and 552, which speaks against
  // justified text.
  for (const int length : {70, 70, 30, 0, 76, 72, 30, 0, 76, 73, 30}) {
    y += 10;
    const std::string line = "across " + kFullLine.substr(0, length);
    if (length > 0)
      ragged += ShowText(72, y, length == 70 && y == 100 ? "A" + line.substr(1) : line, "/M 10");
  }
  EXPECT_THAT(DocxFile({{ragged}}).Attributes("w:jc", "w:val"), testing::Each(std::string("left")));
}

TEST(DocxParagraphs, RaggedOnesLoseHyphensOnlyInWordsThatStandElsewhereWithoutThem) {
  // The word "example" occurs in the second line, so the last hyphen can go. "examples" is found
  // nowhere, so "exam-ples" stays as it is, since the hyphen might belong to it.
  const DocxFile file({{ShowText(72, 100,
                                 "the valley of the river and the people who went through the "
                                 "valley with all their exam-") +
                        ShowText(72, 114,
                                 "ples of work, and one example of their own, which they had "
                                 "carried with them as exam-") +
                        ShowText(72, 128, "ple.")}});
  EXPECT_THAT(file.Paragraphs(),
              ElementsAre(AllOf(HasSubstr("exam-ples of"), HasSubstr("them as example."))));
}

TEST(DocxParagraphs, ANoteInTheMarginStaysOutOfTheProseBesideIt) {
  // The note shares its baselines with the first three lines of the prose and begins at 372, so
  // reading straight across would mix the two.
  const DocxFile file(
      {{ShowText(72, 100, "the river went on through the valley and the people who") +
        ShowText(72, 114, "lived beside it went on with their work until the rain") +
        ShowText(72, 128, "fell on all of them and they went home to their houses") +
        ShowText(72, 142, "in the evening.") + ShowText(372, 100, "Some of them had") +
        ShowText(372, 114, "been there before") + ShowText(372, 128, "it had a name")}});
  EXPECT_THAT(file.Paragraphs(),
              AllOf(Contains(HasSubstr("people who lived beside it went")),
                    Contains("Some of them had\nbeen there before\nit had a name")));
  EXPECT_EQ(CountOf(file.Body(), "<w:framePr"), 1);
}

TEST(DocxParagraphs, SentencesWithALineEachStayApart) {
  const std::vector<std::string> sentences = {"The way may not be obvious at first.",
                                              "Now is better than never.",
                                              "Some things are good ideas, it seems.", "Page 1"};
  std::string content = ShowText(500, 300, sentences[3]);
  for (int i = 0; i < 3; ++i)
    content += ShowText(72, 100 + 14 * i, sentences[i]);
  // Three lines with a pitch of 14 points look like a paragraph, but each is a whole sentence. The
  // page number was drawn first and must come last, as it stands lowest.
  EXPECT_EQ(DocxFile({{content}}).Paragraphs(), sentences);
}

TEST(DocxParagraphs, WideGapsOfAJustifiedLineAreBlanks) {
  // 40 letters take 192 points and six blanks 46 more each, 276: together the usual 468. A gap is
  // then 50.8 points wide, much like one between columns, but the lines around it are justified as
  // well.
  const std::string loose =
      "46 Tw " + ShowText(72, 110, "wide gaps stand between these words here", "/M 8") + "0 Tw ";
  const DocxFile file(
      {{ShowJustified(100, "Here", "and") + loose + ShowJustified(120, "again", "until") +
        ShowText(72, 130, "it ends.", "/M 8")}});
  EXPECT_THAT(file.Paragraphs(),
              ElementsAre(HasSubstr("and wide gaps stand between these words here again")));
}

TEST(DocxParagraphs, ABackgroundDoesNotPartAnIndentedLineFromTheRest) {
  // The fill covers the whole page of 612 by 792 points, so none of its edges lies between two
  // lines. 0 g brings back black for the text.
  const DocxFile file({{"1 1 .8 rg 0 0 612 792 re f 0 g " +
                        ShowText(90, 100,
                                 "the river went on through the valley and the people who lived "
                                 "beside it went on with their") +
                        ShowProse(114)}});
  EXPECT_EQ(file.Paragraphs().size(), 1u);
}

// Some readers paint frames white, or in the colour that they are given.
TEST(DocxParagraphs, FramesStandOnOneColourAndOtherTextInABoxWithoutAny) {
  // It lies from 90 to 120 points below the top, behind the text at 110. The shares .8, .9 and .8
  // of 255 are CC, E6 and CC in the fill that is expected.
  const std::string tint = ".8 .9 .8 rg 72 672 100 30 re f 0 g ";
  const std::string corners =
      "80 660 m 272 660 l 280 668 l 280 704 l 272 712 l 80 712 l 72 704 l 72 668 l h ";
  const struct {
    const char* what;
    // Painted before the text, so it lies under it. The white of 20 points ends at 94 while the
    // text starts at 80, so in that row the text stands on two colours.
    std::string below;
    // An empty string asks for a frame without a fill, as on white paper. Null asks for a text
    // box, where a frame in one colour would change what is seen around the words.
    const char* fill;  // of the frame; null = no frame
  } cases[] = {
      {"paper", "", ""},
      {"a tint", tint, "CCE6CC"},
      {"a tint with an outline", tint + "73 673 98 28 re S ", "CCE6CC"},
      {"a tint with cut corners", "1 1 .8 rg " + corners + "f 0 g ", "FFFFCC"},
      {"white over a tint", tint + "1 g 74 674 96 26 re f 0 g ", ""},
      {"white over a part of it", tint + "1 g 74 674 20 26 re f 0 g ", nullptr},
      {"a square beside the text", "118 675 12 12 re S ", nullptr},
      {"a rule through it", tint + "60 685 200 .5 re f ", nullptr},
      {"a transparent tint", "/Half gs " + tint, nullptr},
      {"a picture", "q 300 0 0 300 50 500 cm BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID 40> EI Q ",
       nullptr},
  };
  for (const auto& row : cases) {
    const DocxFile file(
        *MakeSamplePdf({{row.below + ShowText(80, 110, "Total")}}, "/ExtGState<</Half<</ca .5>>>>"),
        {{"Special:UseOnlyAbsolutePositioning", "t"}});
    // Each row gets either a frame or a text box, not both: the comparison counts as 1 or 0.
    EXPECT_EQ(CountOf(file.Body(), "<w:framePr"), row.fill != nullptr) << row.what;
    EXPECT_EQ(CountOf(file.Body(), "<v:textbox"), row.fill == nullptr) << row.what;
    const auto fills = file.Attributes("w:shd", "w:fill");
    EXPECT_EQ(fills.empty() ? "" : fills[0], row.fill ? row.fill : "") << row.what;
  }
}

TEST(DocxParagraphs, CellsOfSmallTablesKeepTheirPlaces) {
  const auto row = [](double y, const std::string& name, const std::string& amount,
                      const std::string& time) {
    return ShowText(72, y, name) + ShowText(136, y, amount) + ShowText(180, y, time);
  };
  const std::string rows = row(200, "Wheat", "300 ml", "35 min") +
                           row(216, "Brown rice", "500 ml", "40 min") +
                           row(232, "Millet", "450 ml", "20 min");
  EXPECT_THAT(
      DocxFile({{ShowProse(100) + rows}}).Paragraphs(),
      Contains("Wheat\t300 ml\t35 min\nBrown rice\t500 ml\t40 min\nMillet\t450 ml\t20 min"));
  // Rules part them where there is no room for a gap.
  const std::string ruled = "101 586 m 101 602 l S 136 586 m 136 602 l S ";
  // The rules at 101 and 136 go from 190 to 206 below the top, past the words at 202. The next
  // cell begins 3 points behind each, so the rule and not the gap has to part the words, and each
  // becomes a paragraph.
  EXPECT_THAT(DocxFile({{ShowProse(100) + ruled + ShowText(72, 202, "Rice") +
                         ShowText(104, 202, "30 ml") + ShowText(139, 202, "left")}})
                  .Paragraphs(),
              AllOf(Contains("Rice"), Contains("30 ml"), Contains("left")));
}

TEST(DocxParagraphs, TextThatStandsUpsideDownIsReadFromItsFirstLine) {
  // The matrix turns the text by 180 degrees around (500, 300). It runs to the left, and -14 moves
  // the second line up the page, so the first line is the lower one.
  const std::string text =
      "BT /F 11 Tf -1 0 0 -1 500 300 Tm (The answers are one river, two) Tj "
      "0 -14 Td (candles and the shadow of a man.) Tj ET";
  EXPECT_THAT(DocxFile({{ShowProse(100) + text}}).Paragraphs(),
              Contains("The answers are one river, two candles and the shadow of a man."));
}

TEST(DocxParagraphs, LinesThatTheWriterEndedStayLines) {
  // Each line had room for the first word of the next, so it was ended on purpose and the break is
  // kept.
  const std::string address = ShowProse(100) + ShowText(72, 200, "Anna Example and partners") +
                              ShowText(72, 214, "Long Street 12") +
                              ShowText(72, 228, "Springfield");
  EXPECT_THAT(DocxFile({{address}}).Paragraphs(),
              Contains("Anna Example and partners\nLong Street 12\nSpringfield"));
  const std::string item = ShowText(72, 200, "1.") + ShowText(90, 200, "Last meeting of the year") +
                           ShowText(90, 214, "Approved");
  EXPECT_THAT(DocxFile({{ShowProse(100) + item}}).Paragraphs(),
              Contains("Last meeting of the year\nApproved"));
  EXPECT_THAT(DocxFile({{address}}, {{"Special:UseLineBreaks", "f"}}).Paragraphs(),
              Contains("Anna Example and partners Long Street 12 Springfield"));
  const std::string words =
      ShowText(72, 200, "first words") + ShowText(72, 214, "next") + ShowText(72, 228, "last one");
  EXPECT_THAT(DocxFile({{ShowProse(100) + words}}).Paragraphs(),
              Contains("first words\nnext\nlast one"));
  // Three lines of one length may be so by chance.
  const std::string names = ShowText(72, 200, "Stick Dance", "/M 10") +
                            ShowText(72, 214, "Slow Dances", "/M 10") +
                            ShowText(72, 228, "In One Spot", "/M 10");
  // Each name has 11 letters, or 66 points, so the lines end at one place as if they were
  // justified and full.
  EXPECT_THAT(DocxFile({{ShowProse(100) + names}}).Paragraphs(),
              Contains("Stick Dance\nSlow Dances\nIn One Spot"));
  // The longest line is no fuller than the others.
  const std::string longest_first = ShowText(72, 200, "Mrs. Alexandra Hamilton-Smith") +
                                    ShowText(72, 214, "12 High Street, First Floor") +
                                    ShowText(72, 228, "Newcastle upon Tyne");
  EXPECT_THAT(DocxFile({{ShowProse(100) + longest_first}}).Paragraphs(),
              Contains("Mrs. Alexandra Hamilton-Smith\n12 High Street, First Floor\n"
                       "Newcastle upon Tyne"));
}

TEST(DocxParagraphs, VerseKeepsItsLines) {
  // The later lines begin with small letters, as a sentence that goes on would, and the first two
  // are nearly even. Still, all of them must keep their ends.
  const std::string verse = ShowText(72, 200, "Slow moves the river past the mill") +
                            ShowText(72, 214, "and slower still the evening light;") +
                            ShowText(72, 228, "the heron stands upon the sill");
  EXPECT_THAT(DocxFile({{ShowProse(100) + verse}}).Paragraphs(),
              Contains("Slow moves the river past the mill\nand slower still the evening light;\n"
                       "the heron stands upon the sill"));
  // Each line looks full, but sentences have twice the room here.
  const std::string full = ShowText(72, 200, "A lantern on the other side", "/M 10") +
                           ShowText(72, 214, "goes up, and then goes out.", "/M 10") +
                           ShowText(72, 228, "Who calls across so slow a tide", "/M 10") +
                           ShowText(72, 242, "must learn the way to shout.", "/M 10");
  // The lines are 162 to 186 points long, with prose above and below that is far wider. Measured
  // by that width, none of them is full.
  EXPECT_THAT(DocxFile({{ShowProse(100) + full + ShowProse(275)}}).Paragraphs(),
              Contains("A lantern on the other side\ngoes up, and then goes out.\n"
                       "Who calls across so slow a tide\nmust learn the way to shout."));
}

TEST(DocxParagraphs, TheDateOfALetterKeepsToTheRight) {
  // The date has 12 letters and starts at 468, so it ends at 540 like the full lines. The pitch is
  // 12 points throughout, so the date must be parted from them by where it stands.
  const DocxFile file({{ShowText(468, 100, "5 March 2026", "/M 10") +
                        ShowText(72, 112, "Dear " + kFullLine.substr(5), "/M 10") +
                        ShowText(72, 124, kFullLine, "/M 10")}});
  EXPECT_THAT(file.Paragraphs(), ElementsAre("5 March 2026", testing::StartsWith("Dear")));
  EXPECT_EQ(file.Attributes("w:jc", "w:val")[0], "right");
  EXPECT_EQ(file.Attributes("w:ind", "w:left")[0], "0") << "there is room for a longer one";
}

TEST(DocxParagraphs, LinesFromTheRightEndAtTheLeft) {
  // Text that is read from the right ends a paragraph with a gap at the left. "the end of it"
  // leaves one, so the line at 124 begins a new paragraph.
  const DocxFile file({{ShowFromRight(100, kFullLine) + ShowFromRight(112, "the end of it") +
                        ShowFromRight(124, kFullLine) + ShowFromRight(136, kFullLine) +
                        ShowFromRight(148, "and again")}});
  const std::vector<std::string> paragraphs = file.Paragraphs();
  EXPECT_EQ(paragraphs.size(), 2u);
  EXPECT_THAT(paragraphs, testing::Each(Not(HasSubstr("\n"))));
}

// Some writers of Hebrew leave their lines at the left, where they end below each other.
TEST(DocxParagraphs, LinesFromTheRightMayKeepToTheLeft) {
  // All these lines start at x = 72, so their left ends agree, and the right ones, where reading
  // begins, don't.
  std::string letter = ShowHebrew(72, 86, "hello") + ShowHebrew(72, 110, kFullLine.substr(4)) +
                       ShowHebrew(72, 122, kFullLine) + ShowHebrew(72, 134, "the end of it");
  for (const int width : {20, 30}) {
    const int y = 140 + width;
    letter += ShowHebrew(72, y, kFullLine.substr(0, width)) +
              ShowText(84 + 6 * width, y, std::to_string(width / 10 - 1) + ".", "/M 10");
  }
  const DocxFile file({{letter}});
  EXPECT_EQ(file.Paragraphs().size(), 4u);
  // In a paragraph that is read from the right, "left" names the side where lines begin and
  // "right" the one where they end, so this is the left side of the page.
  EXPECT_THAT(file.Attributes("w:jc", "w:val"), testing::Each(std::string("right")));
  const std::vector<std::string> indents = file.Attributes("w:ind", "w:left");
  EXPECT_EQ(indents[2], indents[3]) << "of the two items";
}

// Some programs end a line a little early, by what they rounded.
TEST(DocxParagraphs, LinesFromTheRightKeepToItAlsoWhenOneIsABitOff) {
  const DocxFile file(
      {{ShowFromRight(100, kFullLine.substr(4)) + ShowFromRight(112, kFullLine.substr(4)) +
        ShowFromRight(124, kFullLine) + "q 1 0 0 1 -4 0 cm " + ShowFromRight(136, kFullLine) +
        "Q " + ShowFromRight(148, "and again")}});
  EXPECT_EQ(file.Attributes("w:jc", "w:val")[0], "left") << "where the lines begin";
}

TEST(DocxParagraphs, ItemsFromTheRightHangBehindTheirNumbersAlsoWhenALineIsABitOff) {
  std::string list;
  // The numbers take 528 to 540 and the texts begin at 510. The second line of an item is .6
  // points off, too little to make it a paragraph or give it another indent.
  for (const int y : {100, 124})
    list += ShowText(528, y, y == 100 ? "1." : "2.", "/M 10") +
            ShowHebrew(510 - 6 * 70, y, kFullLine.substr(0, 70)) +
            ShowHebrew(510.6 - 6 * 9, y + 12, "and again");
  const DocxFile file({{list}});
  EXPECT_EQ(file.Paragraphs().size(), 2u);
  EXPECT_EQ(file.Attributes("w:ind", "w:hanging"), file.Attributes("w:ind", "w:left"))
      << "the number begins at the text's edge, not beyond it";
}

TEST(DocxParagraphs, HangBehindTheirNumbers) {
  const std::string clause = kFullLine + " way or other";
  // Near its number, the text is one string with it.
  for (const int x : {108, 95}) {
    const DocxFile file(
        {{ShowText(72, 100, "1.1") + ShowText(x, 100, clause) + ShowText(x, 114, "and so on")}});
    EXPECT_THAT(file.Paragraphs(), ElementsAre("1.1\t" + clause + " and so on"));
    // In twentieths of a point, text at 108 hangs by 36 * 20 = 720 and text at 95 by 460.
    EXPECT_THAT(file.Attributes("w:ind", "w:hanging"), ElementsAre(std::to_string(20 * (x - 72))));
  }
  const DocxFile longer(
      {{ShowText(72, 100, "1.1") + ShowText(100, 100, clause) + ShowText(100, 114, clause) +
        ShowText(100, 128, clause) + ShowText(100, 142, "and so on")}});
  EXPECT_THAT(longer.Paragraphs(), ElementsAre(testing::StartsWith("1.1\t")));
}

TEST(DocxParagraphs, ALineBehindALabelHasRoomToGoOnThere) {
  const DocxFile file({{ShowText(72, 100, "2019") + ShowText(180, 100, "Gardener at the old mill") +
                        ShowText(180, 114, "Looked after the roses.") + ShowProse(160)}});
  EXPECT_EQ(file.Attributes("w:ind", "w:hanging").front(), "2160");
}

TEST(DocxParagraphs, EachLabelKeepsItsTextBelowItself) {
  std::string page;
  double y = 100;
  for (const std::string label : {"Date:", "Place:", "Present:", "Absent:"}) {
    // The value of "Present:" has 64 letters and ends at 534, so "evening" had no room there and
    // goes on below. The values are 78 points behind the labels, hence the 1560.
    page += ShowText(72, y, label, "/M 10") +
            ShowText(150, y, label == "Present:" ? kFullLine.substr(0, 64) : "value", "/M 10");
    if (label == "Present:") page += ShowText(150, y += 12, "evening", "/M 10");
    y += 12;
  }
  const DocxFile file({{page}});
  EXPECT_THAT(file.Paragraphs(),
              ElementsAre("Date:\tvalue", "Place:\tvalue",
                          "Present:\t" + kFullLine.substr(0, 64) + " evening", "Absent:\tvalue"));
  EXPECT_THAT(file.Attributes("w:ind", "w:hanging"), testing::Each(std::string("1560")));
}

TEST(DocxParagraphs, SentencesGoOnBehindAHangingLabel) {
  // The sentence ends at 526, and "Responsible" would need 66 points more. So the line was full,
  // and the text goes on although a sentence ends there.
  const DocxFile file(
      {{ShowText(72, 100, "2019", "/M 8") +
        ShowText(172, 100, "Head of the department of paintings in the museum of Leeds.", "/M 10") +
        ShowText(172, 112, "Responsible for six", "/M 10")}});
  EXPECT_THAT(file.Paragraphs(), ElementsAre(testing::EndsWith("Leeds. Responsible for six")));
}

TEST(DocxParagraphs, ProseBelowRowsIsNoneOfThem) {
  std::string page;
  for (int row = 0; row < 3; ++row)
    page += ShowText(72, 100 + 12 * row, "Soup of the day", "/M 10") +
            ShowText(516, 100 + 12 * row, "6.50", "/M 10");
  // The prose follows at the pitch of the rows, 12 points, and has their edges, 72 and 540. What
  // tells it from a row is that it has no wide gap.
  const DocxFile file({{page + ShowText(72, 136, "All " + kFullLine.substr(4), "/M 10") +
                        ShowText(72, 148, "hour", "/M 10")}});
  EXPECT_THAT(file.Paragraphs(),
              ElementsAre(HasSubstr("\t6.50\n"), "All " + kFullLine.substr(4) + " hour"));
}

TEST(DocxParagraphs, CellsMayStandCloseToEachOther) {
  std::string page;
  double y = 100;
  for (const std::string label : {"Yours:", "Our long reference:", "Phone:", "Date:"}) {
    // "Our long reference:" has 19 letters and ends at 186, 6 points before its value. That is the
    // width of one blank, but the other rows have their values at 192 too, so it must be a tab.
    page += ShowText(72, y, label, "/M 10") + ShowText(192, y, "value", "/M 10");
    y += 12;
  }
  EXPECT_THAT(DocxFile({{page}}).Paragraphs(), Contains(HasSubstr("Our long reference:\tvalue")));
}

TEST(DocxParagraphs, DatesAndInitialsAreNoLabels) {
  // These look like labels of list items: "1." before April, the initials A., B. and C. below each
  // other at 126, and a dash at the start of a line. None may become a numbered item.
  const DocxFile file(
      {{ShowText(72, 100, kFullLine, "/M 10") +
        ShowText(72, 112, "1. April and all of them were content", "/M 10") +
        ShowText(72, 160, "Present: A. Potter", "/M 10") + ShowText(126, 172, "B. Smith", "/M 10") +
        ShowText(126, 184, "C. Weaver", "/M 10") + ShowText(266, 220, "- Interval -", "/M 10")}});
  EXPECT_THAT(file.Attributes("w:numId", "w:val"), testing::IsEmpty());
}

TEST(DocxParagraphs, ADashMayBeginALineOfASentence) {
  // The first line ends at the margin in the middle of a sentence, so the dash goes on with it and
  // starts no item.
  const DocxFile file({{ShowText(72, 100, kFullLine, "/M 10") +
                        ShowText(72, 112, "- and all of them were content", "/M 10")}});
  EXPECT_THAT(file.Paragraphs(), testing::SizeIs(1));
}

TEST(DocxParagraphs, AQuotationKeepsToItsMargins) {
  // 60 letters from 108 on end at 468. By the page's margin of 540, even "(everybody" had room, up
  // to 534. But the quotation has a margin of its own, and by that its first line is full.
  const std::string line = "a day outside teaches what no book can and all of the people";
  for (const std::string rest : {"come back with tired legs", "(everybody here) come back"}) {
    const DocxFile file({{ShowText(72, 80, kFullLine, "/M 10") + ShowText(108, 110, line, "/M 10") +
                          ShowText(108, 122, rest, "/M 10")}});
    EXPECT_THAT(file.Paragraphs(), Contains(line + " " + rest));
  }
}

TEST(DocxParagraphs, LongCellsGoOnInTheirColumn) {
  const DocxFile file({{ShowProse(100) + ShowText(72, 200, "1") +
                        ShowText(108, 200, "Garden gate,") + ShowText(300, 200, "240.00") +
                        ShowText(108, 214, "painted in green") + ShowText(108, 228, "and oiled")}});
  EXPECT_THAT(file.Paragraphs(),
              Contains("1\tGarden gate,\t240.00\n\tpainted in green\n\tand oiled"));
}

TEST(DocxParagraphs, ProseInAFrameCanBeWrittenOn) {
  const DocxFile file({{ShowProse(100)}}, {{"Special:UseOnlyAbsolutePositioning", "t"}});
  // Even at a fixed place, the prose has no breaks, so words that are added can push the others
  // on.
  EXPECT_THAT(file.Paragraphs(), ElementsAre(Not(HasSubstr("\n"))));
}

TEST(DocxParagraphs, ALineThatALongWordEndedHasNoBreak) {
  const std::string line = "a line of words that goes on and on until it has come far to its end";
  // The first line ends at 456 and shows how wide the column is. The next one ends at 398.4, and
  // the long word with its blank would take it to 504. So the line ended for want of room, not on
  // purpose.
  const DocxFile file(
      {{ShowText(72, 100, line + " and further", "/M 8") + ShowText(72, 150, line, "/M 8") +
        ShowText(72, 160, "incomprehensibilities follow", "/M 8")}});
  EXPECT_THAT(file.Paragraphs(), Contains(line + " incomprehensibilities follow"));
}

TEST(DocxParagraphs, CentredAndRightAlignedLines) {
  std::string centred, right;
  int y = 100;
  for (const std::string line :
       {"the longest of all the lines", "a shorter one", "one of middle size"}) {
    // 28 letters are 168 points wide. Centred they start at 222, as 306 is the middle of the page;
    // the other set ends at 500, short of the margin at 540.
    const double width = 6.0 * static_cast<double>(line.size());
    centred += ShowText(306 - width / 2, y, line, "/M 10");
    right += ShowText(500 - width, y, line, "/M 10");
    y += 12;
  }
  EXPECT_THAT(DocxFile({{centred}}).Attributes("w:jc", "w:val"), ElementsAre("center"));
  EXPECT_THAT(DocxFile({{right}}).Attributes("w:jc", "w:val"), ElementsAre("right"));
  const std::string title =
      ShowText(246, 100, "a title in two lines", "/M 10") + ShowText(294, 112, "ends", "/M 10");
  EXPECT_THAT(DocxFile({{title}}).Attributes("w:jc", "w:val"), ElementsAre("center"));
}

// Its face may rise further than its capitals, and it may be a word of its own.
TEST(DocxParagraphs, ALargeInitialDropsIntoItsText) {
  const struct {
    const char* font;
    double gap;
    int lines;
  } cases[] = {{"/F 46", 2, 3}, {"/T 57", 2, 3}, {"/T 57", 8, 3}, {"/T 36", 2, 2}};
  for (const auto& row : cases) {
    // The size follows the three characters "/F " or "/T ". An A is .722 em wide in Times and .667
    // in Helvetica, so "/F 46" gives 30.7 points.
    const double width = std::stod(row.font + 3) * (row.font[1] == 'T' ? 0.722 : 0.667);
    // The initial stands on the baseline of the last line that it reaches down to: with three
    // lines, 100 + 27.6.
    std::string content = ShowText(72, 100 + 13.8 * (row.lines - 1), "A", row.font);
    for (int i = 0; i < row.lines; ++i)
      content += ShowText(
          72 + width + row.gap, 100 + 13.8 * i,
          "river went on through the valley and the people who lived beside it went", "/T 12");
    const DocxFile file({{content + ShowText(72, 100 + 13.8 * row.lines,
                                             "on with their work until the evening came, as they "
                                             "had done for as long as anybody",
                                             "/T 12")}});
    EXPECT_THAT(file.Attributes("w:framePr", "w:lines"), ElementsAre(std::to_string(row.lines)))
        << row.font << " " << row.gap;
    EXPECT_THAT(file.Paragraphs(), ElementsAre("A", testing::StartsWith("river went on")));
  }
}

TEST(DocxParagraphs, TurnedTextStandsInABox) {
  const DocxFile file(
      {{"BT /F 10 Tf 0 1 -1 0 40 300 Tm (up) Tj (wards) Tj "
        "0 -1 1 0 570 600 Tm (downwards) Tj .7 .7 -.7 .7 300 100 Tm (slanted) Tj ET"}});
  // Text that runs down comes first here, though the one that runs up was drawn before it. The
  // slanted text has no such box.
  EXPECT_THAT(file.Attributes("v:textbox", "style"),
              ElementsAre("layout-flow:vertical", HasSubstr("bottom-to-top")));
  EXPECT_THAT(file.Body(), HasSubstr(">upwards<"));
  EXPECT_THAT(file.Body(), HasSubstr(">slanted<"));
  EXPECT_EQ(CountOf(file.Body(), "<w:framePr"), 1);
}

TEST(DocxParagraphs, TheLastLineMayBeStretchedLikeTheOthers) {
  std::string content;
  int y = 100;
  // The wider spacing stretches the last line as well, which would otherwise stop short. Text that
  // is merely justified would leave it so, hence the other alignment.
  for (const std::string spacing : {"0.5", "0.5", "0.5", "3.47"})
    content += spacing + " Tw " +
               ShowText(72, y += 14,
                        spacing == "0.5" ? "the river went on through the valley and "
                                           "the people who lived beside it all went on"
                                         : "with the work that they had to do until "
                                           "the evening came and it was dark.");
  EXPECT_THAT(DocxFile({{content}}).Attributes("w:jc", "w:val"), ElementsAre("distribute"));
  EXPECT_THAT(DocxFile({{ShowProse(100, 5)}}).Attributes("w:jc", "w:val"),
              Not(Contains("distribute")));
}
