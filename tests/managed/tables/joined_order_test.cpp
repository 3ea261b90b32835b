// Joining changes no order of painting that anybody sees, and texts are read as before.
#include "tests/managed/tables/page_texts.h"

namespace {

// Each line has eleven glyphs of 6 points, from 6 to 72, and the baselines are 11 points apart.
// The words differ, so a joined text shows which lines it took and in which order.
const std::string line_1 = At(6, 88, "aaa bbb ccc"), line_2 = At(6, 77, "ddd eee fff"),
                  line_3 = At(6, 66, "ggg hhh iii");
constexpr char joined_lines[] = "aaa bbb ccc ddd eee fff ggg hhh iii";

TEST(JoinedOrder, LeavesAboveEachOtherWhatTouches) {
  const std::string large = "q .8 g BT /F 60 Tf 6 62 Td (X) Tj ET Q ";
  // The white area reaches from 76 to 85, over the second line at 77 but above the glyphs of the
  // third at 66. That line can therefore be painted earlier, together with the others, although
  // the area came before it. The lower area ends at 14, far below the three lines.
  const std::string white = "q 1 g 20 76 30 9 re f Q ", white_below = "q 1 g 6 5 60 9 re f Q ";
  const std::string blue = "q 0 0 1 rg BT /F 10 Tf 6.7 87.3 Td (aaa bbb ccc) Tj ET Q ";
  struct Case {
    const char* name;
    std::string content;
    std::vector<std::string> texts;
  };
  // A joined text has one place in the order of painting, so a line can only pass a figure that it
  // doesn't touch. With the large X before the third line, even the first two stay apart.
  const Case cases[] = {
      {"a watermark below the words", large + line_1 + line_2 + line_3, {"X", joined_lines}},
      {"one above them", line_1 + line_2 + line_3 + large, {joined_lines, "X"}},
      {"one between them",
       line_1 + line_2 + large + line_3,
       {"aaa bbb ccc", "ddd eee fff", "X", "ggg hhh iii"}},
      {"a shadow", blue + line_1, {"aaa bbb ccc", "aaa bbb ccc"}},
      {"words that are whited out in part", line_1 + line_2 + white + line_3, {joined_lines}},
      {"an area that covers the line above and lies below the next one",
       line_1 + line_2 + white + At(6, 77, "ddd") + line_3,
       {"aaa bbb ccc", "ddd eee fff", "ddd", "ggg hhh iii"}},
      {"an area that touches none of them", line_1 + white_below + line_2 + line_3, {joined_lines}},
  };
  for (const auto& [name, content, texts] : cases) {
    SCOPED_TRACE(name);
    IqvDocument document = SamplePage{content}.Open();
    const Picture before = PictureOf(document);
    ASSERT_TRUE(document.OptimizeDocument(2));
    EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
    EXPECT_EQ(PageTextsOf(document.GetPage(1)), texts);
    document.Undo();
    EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
  }
}

TEST(JoinedOrder, IsThatOfReadingWhereWordsAreMarkedLater) {
  const std::string right =
      At(110, 88, "jjj kkk lll") + At(110, 77, "mmm nnn ooo") + At(110, 66, "ppp qqq rrr");
  // The mark covers the second line of the left column, from 6 to 72 and 75 to 85, but is painted
  // after both columns. Both must stay below it and still come before the end.
  const std::string mark = "q /M gs 1 1 0 rg 6 75 66 10 re f Q ";
  IqvDocument document =
      SamplePage{.content = line_1 + line_2 + line_3 + right + mark + At(6, 20, "the end"),
                 .resources = "/ExtGState<</M<</BM/Multiply>>>>"}
          .Open();
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(2));
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
  const std::vector<std::string> texts{joined_lines, "jjj kkk lll mmm nnn ooo ppp qqq rrr",
                                       "the end"};
  EXPECT_EQ(PageTextsOf(document.GetPage(1)), texts);
  IqvDocument reopened;
  ASSERT_TRUE(reopened.Open(SavedFile(document).Path()));
  EXPECT_EQ(PageTextsOf(reopened.GetPage(1)).back(), "the end");
  // No j may stand between ddd and iii: a word of the right column there would mean that the lines
  // were read across.
  EXPECT_THAT(reopened.GetPageText(1), testing::ContainsRegex("ccc\\s+ddd[^j]*iii\\s+jjj"));
}

TEST(JoinedOrder, ParagraphsGoOnWhereDistancesAreRoundedAndBehindSignsForALinesEnd) {
  const std::string half =
      "BT /F 10 Tf 6 88 Td (aaa bbb ccc) Tj 0 -11.5 Td (ddd eee fff) Tj "
      "0 -11 Td (ggg hhh iii) Tj ET ";
  // The sign stands at 72, right behind the eleven glyphs of its line, and the map calls it a line
  // feed. It must neither end the paragraph nor leave a character in the joined text.
  const std::string ends = SampleText(6, 88, "(aaa bbb ccc) Tj ") +
                           SampleText(72, 88, "/E 10 Tf <01> Tj ") + line_2 +
                           SampleText(72, 77, "/E 10 Tf <01> Tj ") + line_3;
  for (const std::string& content : {half, ends}) {
    IqvDocument document = OpenWithNamedCodes(content, "1 beginbfchar <01> <000A>");
    const Picture before = PictureOf(document);
    ASSERT_TRUE(document.OptimizeDocument(2));
    EXPECT_EQ(PageTextsOf(document.GetPage(1)), std::vector<std::string>{joined_lines});
    EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
  }
}

TEST(JoinedOrder, UnderlinesKeepTheirPlaceAndThickness) {
  // The thick rule spans 77.6 to 78.6 and the thin one is .3 wide; they are as long as their
  // words, 30 and 24 points. Two objects remain, so the rules have become part of the texts, which
  // have to draw them where they were.
  IqvDocument document = SamplePage{At(10, 80, "thick") + "10 77.6 30 1 re f " +
                                    At(10, 60, "thin") + ".3 w 10 58.4 m 34 58.4 l S"}
                             .Open();
  const Picture before = PictureOf(document);
  ASSERT_TRUE(document.OptimizeDocument(1));
  EXPECT_EQ(document.GetPage(1).ObjectCount(), 2);
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
}

}  // namespace
