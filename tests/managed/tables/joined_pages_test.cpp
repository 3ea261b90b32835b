// Joining keeps all that a page shows, and each page is joined for itself.
#include "tests/managed/reopen.h"
#include "tests/managed/tables/page_texts.h"

namespace {

// Sums how far the colour channels are from white, so that strokes in slightly other places give
// nearly the same number. The cast keeps a white byte from counting as -1 where char is signed.
double InkOf(const Picture& picture) {
  double ink = 0;
  for (const char channel : picture.pixels)
    ink += 255 - static_cast<unsigned char>(channel);
  return ink;
}

const std::string prose =
    At(6, 88, "Dear NAME and") + At(6, 77, "all of yours,") + At(6, 66, "hello");
constexpr char joined_prose[] = "Dear NAME and all of yours, hello";

TEST(JoinedPage, LosesNoFigureThatShows) {
  std::string curve = "1 w 10 50 m ", hatch = ".4 w ", area;
  for (int i = 0; i < 60; ++i) {
    // Neighbouring pieces of the curve begin .6 apart, and the strips of the area lie .5 above
    // each other without a gap. Sixty such pieces look like one figure, but none may be taken for
    // a copy of its neighbour.
    const std::string x = std::to_string(10 + i * .6), next = std::to_string(10.6 + i * .6);
    curve += x + " 50 m " + next + " 50.3 l S ";
    hatch += std::to_string(60 + i * .8) + " 40 m " + std::to_string(64 + i * .8) + " 60 l S ";
    area += "120 " + std::to_string(30 + i * .5) + " 40 .5 re f ";
  }
  // The width .3 is still set when this is repeated, so the second rule at 5 is thinner than the
  // first. The other two figures come back as exact copies and are kept too, which makes six.
  const std::string twice = "5 5 m 190 5 l S .3 w 5 9 m 190 9 l S 5 12 180 .4 re f ";
  // The number counts the figures that stay. A rectangle from 9.8 to 40.2 and 9.8 to 30.2 holds
  // the whole first one, from 10 to 40 and 10 to 30, so one is left of three. One from 10.3 to
  // 39.3 leaves an edge of the first in sight, so both stay.
  const std::pair<std::string, int> cases[] = {
      {curve, 60},
      {hatch, 60},
      {area, 60},
      {twice + twice, 6},
      // The first is covered, and so is the second; but a smaller one covers nothing.
      {"10 10 30 20 re f 10 10 30 20 re f 9.8 9.8 30.4 20.4 re f", 1},
      {"10 10 30 20 re f 10.3 10.3 29 19 re f", 2},
  };
  for (const auto& [content, count] : cases) {
    SCOPED_TRACE(content.substr(0, 60));
    IqvDocument document = SamplePage{prose + content}.Open();
    const Picture before = PictureOf(document);
    ASSERT_TRUE(document.OptimizeDocument(2));
    EXPECT_EQ(document.GetPage(1).ObjectCount(), count + 1);
    EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
  }
}

TEST(JoinedPage, KeepsSignsWhoseCodesAreBlanks) {
  // Code 32 is a glyph of this Type 3 font just like 33, and both paint a box of 4 by 6 points.
  // Were it dropped as a blank, boxes would vanish from the picture.
  IqvDocument document =
      SamplePage{.content = At(6, 80, "angle") + SampleText(40, 80, "/S 10 Tf ( ) Tj") +
                            At(50, 80, "is") + SampleText(6, 60, "/S 10 Tf (!  !) Tj"),
                 .objects = {"<</Type/Font/Subtype/Type3/FontBBox[0 0 500 600]"
                             "/FontMatrix[.001 0 0 .001 0 0]/FirstChar 32/LastChar 33"
                             "/Widths[500 500]/CharProcs<</a32 11 0 R/a33 11 0 R>>"
                             "/Encoding<</Differences[32/a32/a33]>>/Resources<<>>>>",
                             MakeStream("500 0 d0 50 0 400 600 re f")},
                 .fonts = "/S 10 0 R"}
          .Open();
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
}

// As word processors make letters bold that have no bold face.
TEST(JoinedPage, KeepsWordsBoldThatWerePaintedSeveralTimes) {
  std::string content;
  for (const auto& [x, y] :
       {std::pair("10", "50"), {"10.5", "50"}, {"10", "50.5"}, {"10.5", "50.5"}})
    content += std::string("BT /F 20 Tf ") + x + ' ' + y + " Td (bold words) Tj ET ";
  IqvDocument document = SamplePage{content}.Open();
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_EQ(PageTextsOf(document.GetPage(1)), std::vector<std::string>{"bold words"});
  // One copy is left of four that stood at the corners of a square of half a point. It needs an
  // outline to come within 15 percent of their ink.
  EXPECT_NEAR(InkOf(PictureOf(document)) / InkOf(before), 1, .15);

  // The outline that makes them bold has their colour.
  const IqvObject text = document.GetPage(1).Objects()[0];
  ASSERT_TRUE(text.Attribute("TextColor").SetValue(IqvColor(255, 0, 0)));
  EXPECT_EQ(text.Attribute("StrokeColor").Value().ToInt(), IqvColor(255, 0, 0));
}

TEST(JoinedPage, OutlinesNoWordsThatWerePaintedTwiceOnOneSpot) {
  IqvDocument document = SamplePage{At(6, 80, "twice") + At(6, 80, "twice")}.Open();
  ASSERT_TRUE(document.OptimizeDocument(2));
  ASSERT_EQ(document.GetPage(1).ObjectCount(), 1);
  // Mode 0 fills the glyphs without an outline. Copies on one spot make nothing wider, so there is
  // no boldness to imitate.
  EXPECT_EQ(document.GetPage(1).Objects()[0].Attribute("TextRenderingMode").Value().ToInt(), 0);
}

TEST(JoinedPage, TakesNoRuleForItsOwnThatATextWouldDrawElsewhere) {
  // The rules are as long as the word, 24 points, but the first lies 5.4 below the baseline, the
  // second 5 above it, and the third is 2.4 thick. As a style of the text they would get another
  // place or thickness, so they stay figures.
  for (const char* rule : {"10 74.6 24 .5 re f", "10 85 24 .5 re f", "10 77 24 2.4 re f"}) {
    IqvDocument document = SamplePage{At(10, 80, "word") + rule}.Open();
    const Picture before = PictureOf(document);
    ASSERT_TRUE(document.OptimizeDocument(1));
    EXPECT_EQ(document.GetPage(1).ObjectCount(), 2) << rule;
    EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle()) << rule;
  }
}

// Each shows the next one ten times: ten million words.
TEST(JoinedPage, OpensNoFormsThatNobodyCouldHold) {
  SamplePage page{.content = "/X Do", .resources = "/XObject<</X 10 0 R>>"};
  // Objects 10 to 15 call the next one ten times under the same name /X, which their own resources
  // lead to objects 11 to 16. The last of these holds the word.
  for (int next = 11; next < 17; ++next) {
    std::string calls;
    for (int i = 0; i < 10; ++i)
      calls += "/X Do ";
    page.objects.push_back(
        SampleForm(calls, "/Resources<</XObject<</X " + std::to_string(next) + " 0 R>>>>"));
  }
  page.objects.push_back(SampleForm(At(6, 80, "word")));
  IqvDocument document = page.Open();
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_EQ(document.GetPage(1).ObjectCount(), 1);
}

// It would be painted once more for each time that it was opened.
TEST(JoinedPage, OpensNoFormThatShowsItself) {
  IqvDocument document =
      SamplePage{
          .content = "/X Do",
          .resources = "/XObject<</X 10 0 R>>",
          .objects = {SampleForm(At(6, 80, "two") + At(30, 80, "words") + "1 0 0 1 1 0 cm /X Do",
                                 "/Resources<</XObject<</X 10 0 R>>>>")}}
          .Open();
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
}

// What a leader stands for began at a blank.
TEST(JoinedPage, SaysLeadersAsTheirMarksDo) {
  // The dots are drawn as four glyphs from 60 to 84, where "f." follows. The painted string has
  // two points, but the text has to say the four of /ActualText.
  IqvDocument document = SamplePage{At(6, 80, "pay") + "/Span<</ActualText(. . . . )>>BDC" +
                                    SampleText(60, 80, "( . .) Tj") + "EMC" + At(84, 80, "f.")}
                             .Open();
  ASSERT_TRUE(document.OptimizeDocument(1));
  EXPECT_THAT(PageTextsOf(document.GetPage(1)), testing::Contains(HasSubstr(". . . .")));
}

TEST(JoinedPage, GivesItsTextsToADuplicate) {
  IqvDocument document = SamplePage{prose + "10 10 30 20 re f"}.Open();
  ASSERT_TRUE(document.OptimizeDocument(2) && document.DuplicatePage(1) &&
              document.DuplicatePage(2));
  for (int number = 1; number <= 3; ++number) {
    // When its turn comes, page 2 follows a change to page 1, and page 3 follows two changes. It
    // must still hold the joined prose, so a change to one page may not reach its duplicates.
    const IqvPage page = document.GetPage(number);
    ASSERT_EQ(PageTextsOf(page), std::vector<std::string>{joined_prose}) << number;
    ASSERT_TRUE(FindText(page, joined_prose)
                    .Attribute("Text")
                    .SetValue("Dear " + std::to_string(number) + " and all of yours, hello"));
  }
  EXPECT_TRUE(document.OptimizeDocument(2));
  EXPECT_THAT(SavedFile(document).Texts(),
              ElementsAre("Dear 1 and all of yours, hello", "Dear 2 and all of yours, hello",
                          "Dear 3 and all of yours, hello"));
  // The joining just before found nothing to do and left no step, so this takes back the new words
  // of page 3.
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(PageTextsOf(document.GetPage(3)), std::vector<std::string>{joined_prose});
}

TEST(JoinedPage, IsJoinedWheneverItCame) {
  const std::vector<std::string> joined{joined_prose};
  const auto level_of = [](const IqvDocument& document) {
    return document.Attribute("OptimizationLevel").Value().ToInt();
  };
  IqvDocument document = SamplePage{prose}.Open(), other = SamplePage{prose}.Open();
  ASSERT_TRUE(document.OptimizeDocument(2));
  const IqvObject first = document.GetPage(1).Objects()[0];
  ASSERT_TRUE(document.Append(other));
  document.AddPage(2);
  // Pages that are not joined yet bring the level of the whole document back to 0.
  EXPECT_EQ(level_of(document), 0);
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_EQ(level_of(document), 2);
  EXPECT_EQ(PageTextsOf(document.GetPage(2)), joined);
  // Page 1 was joined before. The same handle shows that the second joining didn't build it anew.
  EXPECT_EQ(document.GetPage(1).Objects(), std::vector{first});

  // Somebody writes on a page that was joined while it was empty.
  const IqvPage drawn = document.GetPage(3);
  // The first text ends at 1360 twips and the second begins at 1500, a gap of 7 points that reads
  // as one blank.
  AddText(drawn, "one", {1000, 1000, 1360, 1300}, "Courier,10");
  AddText(drawn, "two", {1500, 1000, 1860, 1300}, "Courier,10");
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_EQ(PageTextsOf(drawn), std::vector<std::string>{"one two"});
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(PageTextsOf(drawn), (std::vector<std::string>{"one", "two"}));
  const IqvDocument stamp = SamplePage{At(6, 20, "stamp")}.Open();
  ASSERT_TRUE(document.Redo() && document.Merge(stamp) && document.OptimizeDocument(2));
  EXPECT_THAT(PageTextsOf(document.GetPage(1)),
              testing::UnorderedElementsAre(joined_prose, "stamp"));
}

}  // namespace
