// Switches that change how letters look.
#include <sstream>

#include "tests/managed/sample_page.h"

namespace {

TEST(TextLooks, FromTheRightArabicIsJoinedAndNumbersKeepTheirOrder) {
  // Draws the text in one direction and returns its pixels. On the way it checks that Text still
  // reads as it was set, so the joined forms and the changed order exist in the drawing alone.
  const auto show = [](const std::string& text, bool is_from_right) {
    IqvDocument document = MakePages(1);
    const IqvObject object =
        AddText(document.GetPage(1), text, {1000, 3000, 9000, 4500}, "DejaVu Sans,40,400,0,0,0,0");
    EXPECT_TRUE(object.Attribute("RightToLeft").SetValue(is_from_right));
    // The same alignment for both directions, so that pixels differ by letters and their order and
    // not by the side where the line stands.
    EXPECT_TRUE(object.Attribute("HorzAlign").SetValue(3));
    const Picture picture = SavedFile(document).Show(Reader::Mu);
    EXPECT_EQ(object.Attribute("Text").Value().ToString(), text);
    return picture.pixels;
  };
  // "salam 12", and the forms of its letters from the left.
  const std::string typed = "\u0633\u0644\u0627\u0645 12";
  // Seen from the left the number comes first with its digits in order, then meem standing alone,
  // lam and alef as one ligature, and seen in its initial form. Drawn unchanged, these characters
  // must give the same pixels as the typed word from the right.
  EXPECT_TRUE(show(typed, true) == show("12 \uFEE1\uFEFC\uFEB3", false));
  EXPECT_FALSE(show(typed, true) == show(typed, false));
}

TEST(TextLooks, OtherReadersFindTheLettersThatWereTyped) {
  // The Arabic samples have lam followed by alef, two letters that one ligature can draw, and both
  // must be found again. Hebrew has the direction without the joining.
  for (const std::string text : {"السلام عليكم", "الأول لا إله", "שלום עולם"}) {
    IqvDocument document = MakePages(1);
    const IqvObject object = AddText(document.GetPage(1), text, {1000, 3000, 11000, 4500});
    EXPECT_TRUE(object.Attribute("RightToLeft").SetValue(true));
    const SavedFile file(document);
    EXPECT_THAT(file.Ask("pdftotext {} -"), HasSubstr(text));
    IqvDocument saved;
    ASSERT_TRUE(saved.Open(file.Path()));
    EXPECT_THAT(saved.GetPageText(1), HasSubstr(text));
  }
}

TEST(TextLooks, AMixedLineFromTheRightIsReadAsItWasTyped) {
  const std::string first = "Price السلام 45 EUR", second = "السلام عليكم 45 EUR now";
  IqvDocument document = MakePages(1);
  for (const std::string& line : {first, second}) {
    // Puts the lines at 3000 and 5000, each 1500 high, which leaves a gap between 4500 and 5000
    // for the edge of the redaction below.
    const int top = line == first ? 3000 : 5000;
    AddText(document.GetPage(1), line, {1000, top, 11000, top + 1500})
        .Attribute("RightToLeft")
        .SetValue(true);
  }
  for (int round = 0; round < 3; ++round) {
    EXPECT_THAT(document.GetPageText(1), AllOf(HasSubstr(first), HasSubstr(second)));
    const IqvObject moved = document.GetPage(1).Objects().front();
    // The left side goes from 1000 over 1001 to 1002, so from the second round on a text that was
    // read from a file is changed and written again.
    EXPECT_TRUE(moved.SetCoordinates({1000 + round, 3000, 11000, 4500}));
    std::stringstream file;
    ASSERT_TRUE(document.Save(file));
    ASSERT_TRUE(document.Open(file));
  }
  // Nothing goes on saying what is gone.
  const auto says = [](const SavedFile& file) {
    // Counts the lines with the key, not its occurrences; qpdf unpacks the streams first, as grep
    // couldn't find it in compressed ones.
    return file.Ask("qpdf --qdf --object-streams=disable {} - | grep -ac '/ActualText'");
  };
  EXPECT_EQ(says(SavedFile(document)), "2\n");
  // Reaches down to 4800: the first line (3000 to 4500) is covered, the second one starts at 5000
  // and keeps its entry.
  ASSERT_TRUE(document.Redact(0, 2500, 12000, 4800));
  EXPECT_EQ(says(SavedFile(document)), "1\n");
  for (const IqvObject& object : document.GetPage(1).Objects())
    ASSERT_TRUE(object.Delete());
  EXPECT_EQ(says(SavedFile(document)), "0\n");
}

TEST(TextLooks, AMixedLineKeepsItsOrderWhenItIsJoinedEditedAndExported) {
  const std::string last_line = "לפה היום Price שלום 45 EUR";
  // The text is far wider than its box of 5000 units, so it is broken into several lines;
  // last_line stands at its end.
  IqvDocument document = MakePages(1);
  AddText(document.GetPage(1),
          "ברוכים הבאים אל Berlin עכשיו 45 EUR now שלום עליכם וגם Price שלום 45 EUR וכל האנשים 12 "
          "USD for me שלום עליכם וגם כל האנשים שבאו " +
              last_line,
          {1000, 3000, 6000, 6000}, "Times New Roman,10,400,0,0,0,0")
      .Attribute("RightToLeft")
      .SetValue(true);
  const auto reopen = [&] {
    std::stringstream file;
    ASSERT_TRUE(document.Save(file));
    ASSERT_TRUE(document.Open(file));
  };
  reopen();
  // Joins the pieces that were read from the file, so the order of the words has to be found again
  // across both directions.
  ASSERT_TRUE(document.OptimizeDocument(2));
  reopen();
  EXPECT_THAT(document.GetPageText(1), HasSubstr(last_line));

  const TemporaryFolder folder;
  ASSERT_TRUE(document.ExportToRTF(folder / "a.txt", IqvRtfExportOption::qvRtfExportOptionText));
  EXPECT_THAT(ReadFileText(folder / "a.txt"), HasSubstr(last_line));
  ASSERT_TRUE(document.ExportToDOCX(folder / "a.docx"));
  // Without the tags the runs of the document stand next to each other, so the line is found even
  // if it was split into several.
  EXPECT_THAT(RunCommand("unzip -p " + ShellQuote(folder / "a.docx") +
                         " word/document.xml | sed 's/<[^>]*>//g'")
                  .output,
              HasSubstr(last_line));

  const IqvAttribute text = document.GetPage(1).Objects().back().Attribute("Text");
  ASSERT_THAT(text.Value().ToString(), HasSubstr(last_line));
  ASSERT_TRUE(text.SetValue("היום Price שלום 46 EUR"));
  reopen();
  EXPECT_THAT(document.GetPageText(1), HasSubstr("היום Price שלום 46 EUR"));
}

TEST(TextLooks, ALetterThatAFontHasOnlyInALigatureIsShownByThat) {
  // Code a draws the two letters "Th", b an "e" and c an "n", as the ToUnicode map says; the page
  // with "abc" therefore reads "Then". The extra objects are numbered from 10.
  const auto open = [](const std::string& codes) {
    return SamplePage{
        .content = SampleText(10, 50, "/L 10 Tf (" + codes + ") Tj"),
        .objects = {"<</Type/Font/Subtype/Type3/FontBBox[0 0 9 9]/FontMatrix[.1 0 0 .1 0 0]"
                    "/FirstChar 97/LastChar 99/Widths[9 5 5]/Encoding<</Differences[97/a/b/c]>>"
                    "/CharProcs<</a 11 0 R/b 12 0 R/c 13 0 R>>/ToUnicode 14 0 R>>",
                    MakeStream("9 0 d0 0 0 8 8 re f"), MakeStream("5 0 d0 0 0 4 4 re f"),
                    MakeStream("5 0 d0 0 0 4 6 re f"),
                    MakeStream("3 beginbfchar <61> <00540068> <62> <0065> <63> <006E> endbfchar")},
        .fonts = "/L 10 0 R"}
        .Open();
  };
  IqvDocument document = open("abc");
  // The font has no single T or h, so the new text can be written only as the codes b, a, b, c, b:
  // e, Th, e, n, e. That is what the expected page below draws directly.
  ASSERT_TRUE(FindText(document.GetPage(1), "Then").Attribute("Text").SetValue("eThene"));
  const SavedFile file(document);
  EXPECT_THAT(file.Texts(), testing::ElementsAre("eThene"));
  IqvDocument expected = open("babcb");
  EXPECT_EQ(file.Show(Reader::Mu).Difference(SavedFile(expected).Show(Reader::Mu)), IqvRectangle());
}

TEST(TextLooks, GreyEdgesCanBeSwitchedOff) {
  IqvDocument document = MakePages(1);
  const TemporaryFolder folder;
  for (const int hint : {0, 1, 2, 4}) {
    ASSERT_TRUE(document.Attribute("TextAntiAliasing").SetValue(hint));
    std::ostringstream png;
    ASSERT_TRUE(document.DrawPage(1, png));
    WriteFileBytes(folder / "page.png", png.str());
    const int colors =
        std::stoi(RunCommand("identify -format %k " + ShellQuote(folder / "page.png")).output);
    // Two colours mean letters without grey edges. Comparing the two conditions checks both ways:
    // hints 1 and 2 must give just two colours, 0 and 4 must give more or fewer.
    EXPECT_EQ(colors == 2, hint == 1 || hint == 2) << hint;
  }
}

}  // namespace
