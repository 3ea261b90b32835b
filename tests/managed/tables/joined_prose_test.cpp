// Which lines are prose that goes on, however far its words and lines are apart, and what stays
// where it is when that gets longer.
#include "tests/managed/links.h"
#include "tests/managed/reopen.h"
#include "tests/managed/tables/page_texts.h"

namespace {

// Set in a bold face, in the midst of a text.
std::string InBold(const std::string& words) {
  return "/B 10 Tf (" + words + ") Tj /F 10 Tf ";
}

// /B is Courier-Bold, whose glyphs are as wide as those of Courier, so bold words don't change
// where a line ends.
IqvDocument OpenWithBold(const std::string& content) {
  return SamplePage{.content = content,
                    .objects = {"<</Type/Font/Subtype/Type1/BaseFont/Courier-Bold>>"},
                    .fonts = "/B 10 0 R"}
      .Open();
}

TEST(JoinedProse, GoesOnInLooseAndWidelySpacedLinesButListsDoNot) {
  // The full lines are 84 points wide, fourteen glyphs of 6. In the loose line nine glyphs take
  // 54, three widened blanks add 18 and the bold "ii" 12, which is 84 again. In the last case "jjj
  // kkk" takes 42, and the next word with its blank 54. It would not have fitted, yet the
  // paragraph ends there.
  const struct {
    const char* name;
    std::string content;
    std::vector<std::string> texts;
  } cases[] = {
      {"a loose line that ends in another face",
       At(6, 88, "aa bb cc dd ee") +
           SampleText(6, 77, "6 Tw (ff gg hh ) Tj" + InBold("ii") + "0 Tw ") +
           At(6, 66, "jjjjj kk ll mm") + At(6, 55, "nn"),
       {"aa bb cc dd ee ff gg hh ii jjjjj kk ll mm nn"}},
      {"lines at a distance of 1.8",
       At(6, 88, "aa bb cc dd ee") + At(6, 70, "fff g h i jjjj") + At(6, 52, "kkk lll mmm nn") +
           At(6, 34, "end"),
       {"aa bb cc dd ee fff g h i jjjj kkk lll mmm nn end"}},
      {"a poem at that distance",
       At(6, 88, "Aa bb cc dd ee ff gg") + At(6, 70, "Hh i jj k") + At(6, 52, "Ll mm nn oo pp q") +
           At(6, 34, "Rr ss"),
       {"Aa bb cc dd ee ff gg", "Hh i jj k", "Ll mm nn oo pp q", "Rr ss"}},
      {"a shorter line between justified ones",
       At(6, 88, "aa bb cc dd ee") + SampleText(6, 77, "2 Tw (ff ggg hhh ii) Tj 0 Tw ") +
           At(6, 66, "jjj kkk") + At(6, 55, "llllllll mm oo") + At(6, 44, "end"),
       {"aa bb cc dd ee ff ggg hhh ii jjj kkk", "llllllll mm oo", "end"}},
  };
  for (const auto& [name, content, texts] : cases) {
    SCOPED_TRACE(name);
    IqvDocument document = OpenWithBold(content);
    const Picture before = PictureOf(document);
    ASSERT_TRUE(document.OptimizeDocument(2));
    EXPECT_EQ(PageTextsOf(document.GetPage(1)), texts);
    EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
  }
}

// All of these fit the lines of a paragraph; correcting one would move the words of the others.
TEST(JoinedProse, IsNoAddressListOrForm) {
  const auto lines = [](int x, const std::vector<std::string>& texts, int top = 88) {
    // The height goes down by 11 after each text. As it is a parameter, the next call begins at 88
    // again.
    std::string content;
    for (const std::string& text : texts)
      content += At(x, std::exchange(top, top - 11), text);
    return content;
  };
  const std::vector<std::string> address{"Jan de Vries jr", "van Goghstraat 12", "1071 AB Delft"},
      menu{"Bread with butter", "Soup with basil", "Salmon with rice"},
      values{"by post to the desk", "within ten days", "open since May"};
  const auto form = [&](const std::string& a, const std::string& b, const std::string& c) {
    return lines(6, {a, b, c}) + lines(66, values);
  };
  const struct {
    const char* name;
    std::string content;
    std::vector<std::string> stay;
  } cases[] = {
      {"an address", lines(6, address), address},
      {"a list", lines(6, menu), menu},
      {"labels with a colon", form("sent:", "paid:", "now:"), values},
      {"labels without", form("Sent", "Paid", "Now"), values},
      {"amounts", lines(6, values) + lines(150, {"1.50", "2.75", "9.00"}), values},
  };
  for (const auto& [name, content, stay] : cases) {
    SCOPED_TRACE(name);
    IqvDocument document = SamplePage{content}.Open();
    ASSERT_TRUE(document.OptimizeDocument(2));
    // What becomes of the labels and amounts is left open; the lines named in the case have to
    // stay texts of their own.
    EXPECT_THAT(PageTextsOf(document.GetPage(1)), testing::IsSupersetOf(stay));
  }
}

// Their first words are names and numbers, but the lines are as full as the others there.
TEST(JoinedProse, FillsTheColumnThatOtherProseShows) {
  // These are 53 glyphs of 3 points at size 5, so the column goes from 6 to 165.
  const std::string full = "aa bb cc dd ee ff gg hh ii jj kk ll mm nn oo pp qq rr";
  const std::string wide =
      SampleText(6, 88, "/F 5 Tf (" + full + ") Tj 0 -6 Td (" + full + ") Tj 0 -6 Td (aa bb) Tj ");
  const auto below = [](int x, const std::string& a, const std::string& b) {
    return SampleText(x, 50, "/F 5 Tf (" + a + ") Tj 0 -6 Td (" + b + ") Tj ");
  };
  const std::string line = "It was sent from here to the city of Hamburg on May";
  // With " 3" the first line has 53 glyphs too and fills the column. Cut to 35 it takes 105 points
  // and ends much too early. Cut to 44 it takes 132: from 19 to 151 it leaves margins of 13 and 14
  // points, as a centred quotation does; from 12 to 144 they are 6 and 21.
  const struct {
    int left;
    std::string first;
    bool is_prose;
  } cases[] = {{6, line + " 3", true},
               {6, line.substr(0, 35), false},
               // A quotation has a narrower column in the middle of that.
               {19, line.substr(0, 44), true},
               {12, line.substr(0, 44), false}};
  for (const auto& [left, first, is_prose] : cases) {
    SCOPED_TRACE(left);
    IqvDocument document = SamplePage{wide + below(left, first, "1999 to Mr Example")}.Open();
    ASSERT_TRUE(document.OptimizeDocument(2));
    EXPECT_THAT(PageTextsOf(document.GetPage(1)),
                testing::Contains(is_prose ? first + " 1999 to Mr Example" : first));
  }
}

// Its letters stand for ideographs, and the point for a full stop.
std::string InIdeographs(int x, int y, const std::string& text) {
  return SampleText(x, y, "/E 10 Tf (" + text + ") Tj ");
}

// The glyph for "a" is read as U+4E00, that for "b" as U+4E01 and so on. Thus the rules for such a
// script can be tested without a font that has its signs.
IqvDocument OpenWithIdeographs(const std::string& content) {
  return OpenWithNamedCodes(
      content,
      "1 beginbfchar <2e> <3002> endbfchar 1 beginbfrange <61> <7a> <4e00> endbfrange "
      "1 beginbfchar <20> <0020>");
}

TEST(JoinedProse, OfIdeographsHasNoBlanksAndBreaksBetweenAnyTwo) {
  for (const int distance : {11, 18}) {
    IqvDocument document =
        OpenWithIdeographs(InIdeographs(6, 88, "abcdefghijklmnopqrst") +
                           InIdeographs(6, 88 - distance, "uvwxyzabcdefghijklmn") +
                           InIdeographs(6, 88 - 2 * distance, "opqrstuvwxyzabcdefgh") +
                           InIdeographs(6, 88 - 3 * distance, "ijk."));
    const Picture before = PictureOf(document);
    ASSERT_TRUE(document.OptimizeDocument(2));
    ASSERT_EQ(PageTextsOf(document.GetPage(1)).size(), 1u);
    EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
    const IqvObject text = document.GetPage(1).Objects()[0];
    const std::string words = text.Attribute("Text").Value().ToString();
    // Lines in letters get a blank where they are joined; these must get none.
    EXPECT_EQ(words.find(' '), words.npos);
    // An ideograph takes three bytes in UTF-8, so this drops the first 17 of 64 signs. The 47 that
    // stay fill two lines of 20 and 7 places of a third.
    ASSERT_TRUE(text.Attribute("Text").SetValue(words.substr(3 * 17)));
    // The last line has gone up: its full stop ends the third one.
    EXPECT_THAT(SavedFile(document).Ask("pdftotext -raw -nopgbrk {} - | grep -c ."), "3\n");
  }
}

TEST(JoinedProse, LongerLinesOfIdeographsStayInTheirColumn) {
  IqvDocument document = OpenWithIdeographs(
      InIdeographs(6, 88, "abcdefghijklmn") + InIdeographs(6, 77, "opqrst.") +
      InIdeographs(106, 88, "uvwxyzabcdefgh") + InIdeographs(106, 77, "ijklmnopqrstuv"));
  const IqvObject line = document.GetPage(1).Objects()[1];
  const std::string words = line.Attribute("Text").Value().ToString();
  // Three times its seven signs take 126 points, from 6 to 132, and would run into the column at
  // 106. The line has to break before that, though nothing was joined here.
  ASSERT_TRUE(line.Attribute("Text").SetValue(words + words + words));
  EXPECT_LT(line.Coordinates().right, 106 * 20);
  EXPECT_GT(line.Coordinates().Height(), 2 * 200);
}

// Marks for folding, drawings and pictures behind the words do; what stands below goes on.
TEST(JoinedProse, LeavesWhatBelongsToThePaperWhenItGetsLonger) {
  const std::string prose =
      At(60, 88, "aa bb cc dd ee") + At(60, 77, "fff g h i jjjj") + At(60, 66, "kk");
  // The figure is painted before the words and is thus the first object. The picture spans 57 to
  // 147, around the words from 60 to 144, but must not grow with them as a frame would.
  const struct {
    const char* name;
    std::string figure;
  } cases[] = {{"a mark for folding", "0 45 m 12 45 l S "},
               {"a large letter as an outline", "q .9 g 40 30 m 100 30 l 90 90 l f Q "},
               {"a picture as wide as the words",
                "q 90 0 0 50 57 49 cm BI /W 1 /H 1 /CS /G /BPC 8 ID \xEE EI Q "}};
  for (const auto& [name, figure] : cases) {
    SCOPED_TRACE(name);
    IqvDocument document = SamplePage{figure + prose + At(60, 50, "below")}.Open();
    ASSERT_TRUE(document.OptimizeDocument(2));
    const IqvPage page = document.GetPage(1);
    const IqvRectangle place = page.Objects()[0].Coordinates();
    const IqvObject below = FindText(page, "below");
    const int top = below.Coordinates().top;
    // The third line would be "kk lll mm nnnnn" with 15 glyphs, but the column holds 14. So a
    // fourth one opens, and what stands below goes down by 11 points, or 220 twips.
    ASSERT_TRUE(FindText(page, "aa")
                    .Attribute("Text")
                    .SetValue("aa bb cc dd ee fff g h i jjjj kk lll mm nnnnn"));
    EXPECT_NEAR(below.Coordinates().top - top, 220, 2);
    EXPECT_EQ(page.Objects()[0].Coordinates(), place);
  }
}

TEST(JoinedProse, GivesLinksBackAsTheyWereBeforeItsWordsChanged) {
  IqvDocument document =
      SamplePage{
          .content = At(6, 88, "aa bb cc dd ee") + At(6, 77, "fff g h i jjjj") + At(6, 66, "end"),
          .page_keys = "/Annots[<</Subtype/Link/Rect[24 86 36 97]/A<</S/URI/URI(a:b)>>>>]"}
          .Open();
  const std::string links = LinksOf(SavedFile(document));
  // The link lies on "bb", from 24 to 36 points. Two more letters push that word to the right, and
  // the link has to follow.
  ASSERT_TRUE(FindText(document.GetPage(1), "aa").Attribute("Text").SetValue("aaaa bb cc dd ee"));
  EXPECT_NE(LinksOf(SavedFile(document)), links);
  ASSERT_TRUE(document.OptimizeDocument(2));
  // The first step takes back the joining, the second the change of words.
  ASSERT_TRUE(document.Undo() && document.Undo());
  EXPECT_EQ(LinksOf(SavedFile(document)), links);
}

}  // namespace
