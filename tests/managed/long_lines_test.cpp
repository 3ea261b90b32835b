// Lines of a file that somebody makes longer: where they go, and what makes room for them.
#include "tests/managed/sample_page.h"

namespace {

// The place is in points from the lower left corner, at the start of the baseline. The text is put
// into a PDF string unescaped.
std::string Word(int x, int y, const std::string& text) {
  return SampleText(x, y, '(' + text + ") Tj");
}

IqvObject FindText(const IqvDocument& document, const std::string& text) {
  for (const IqvObject& object : document.GetPage(1).Objects()) {
    if (object.Type() == qvObjectTypeText && object.Attribute("Text").Value().ToString() == text)
      return object;
  }
  // An empty object is returned if no text has exactly these words, so a text can't be found by
  // its old words once they were changed.
  return {};
}

}  // namespace

// Each glyph is 6 points wide.
TEST(LongLines, StayInTheirColumnAsTheyStoodThere) {
  // The numbers on the right end at one edge: 156 + 5 * 6 and 162 + 4 * 6 are both 186. A changed
  // number has to keep that edge, so "1007.50" begins at 186 - 42 = 144.
  const std::string table = Word(10, 70, "pens") + Word(60, 70, "3") + Word(156, 70, "12.00") +
                            Word(10, 58, "ink") + Word(60, 58, "4") + Word(162, 58, "7.50");
  // Cases that change "pens" need an "ink" and a "7.50" below it, because the loop looks for both.
  const std::string row_below = Word(10, 50, "ink") + Word(60, 50, "7.50");
  // The edges follow from how the line stood. "title" from 85 to 115 has its middle at 100, so the
  // 84 points of "a longer title" go from 58 to 142. "begin" has nothing to be centred on and
  // grows from 10 to 94. "ab" is centred under its first line at 50, and "abcd" goes from 38 to
  // 62.
  const struct {
    std::string content, text, longer;
    int left, right;  // points
    int lines = 1;
  } cases[] = {
      {Word(85, 80, "title") + Word(10, 50, "text"), "title", "a longer title", 58, 142},
      {Word(58, 80, "a longer title") + Word(10, 50, "text"), "a longer title", "title", 85, 115},
      {Word(10, 80, "begin"), "begin", "a longer begin", 10, 94},
      // In the middle of its heading, which isn't that of the page.
      {Word(20, 80, "long words") + Word(44, 69, "ab") + Word(10, 40, "text that goes on and on"),
       "ab", "abcd", 38, 62},
      // A letter more in justified lines.
      {Word(25, 80, "aaaa bbbb cccc dddd eeeee") + Word(25, 68, "aaaa bbbb cccc ffff eeeee") +
           Word(25, 56, "aaaa bbbb cccc dddd eeeee"),
       "aaaa bbbb cccc ffff eeeee", "aaaa bbbb cccc fffff eeeee", 25, 181},
      {table, "7.50", "1007.50", 144, 186},
      {table, "12.00", "2.00", 162, 186},
      // Its currency is a text of its own, and the border close behind that.
      {Word(126, 70, "218.48") + Word(168, 70, "$") + Word(132, 58, "14.99") + Word(168, 58, "$") +
           "176 50 .5 40 re f",
       "14.99", "1114.99", 120, 162},
      {table, "pens", "pens and ink", 10, 54, 2},
      // Beside the middle of a heading of two lines.
      {Word(10, 70, "pens") + Word(60, 76, "price") + Word(60, 65, "today") + row_below, "pens",
       "pens and ink", 10, 54, 2},
      // A single blank may be as wide as the gap before the next column.
      {Word(10, 70, "pens") + SampleText(34, 70, "20 Tw ( 12 ) Tj 0 Tw ") + row_below, "pens",
       "pens and ink", 10, 54, 2},
      // A cross is larger than the line, and stands a little lower.
      {Word(10, 70, "pens") + SampleText(60, 67, "/F 16 Tf (X) Tj ") + row_below, "pens",
       "pens and ink", 10, 54, 2},
      {table + "54 50 1 30 re f", "pens", "pens and ink", 10, 50, 3},
      {table + Word(10, 30, "1. so"), "1. so", "1. so it goes on and on and on and on", 10, 190, 2},
      {Word(10, 80, "title") + "40 80 130 .5 re f" + Word(176, 80, "12"), "title", "title and more",
       10, 94},
      // Empty lines are texts, too, and give way.
      {Word(10, 60, "a") + Word(40, 60, "b") + Word(10, 49, " ") + Word(10, 38, " ") +
           Word(10, 27, "cc"),
       "a", "a bb cc", 10, 34, 2},
      // Without room below, they run over what stands beside them.
      {Word(10, 20, "a") + Word(40, 20, "b") + Word(10, 9, "cc"), "a", "a bb cc", 10, 52},
  };
  for (const auto& [content, text, longer, left, right, lines] : cases) {
    SCOPED_TRACE(longer);
    IqvDocument document = SamplePage{content}.Open();
    const Picture before = SavedFile(document).Show(Reader::Poppler);
    const IqvObject line = FindText(document, text);
    // The height of the single line has to be taken before the change, as it is the measure for
    // the number of lines afterwards.
    const int height = line.Coordinates().Height();
    ASSERT_TRUE(line.Attribute("Text").SetValue(longer));
    const IqvRectangle now = line.Coordinates();
    EXPECT_NEAR(now.left, left * 20, 25);
    // Edges are compared in units of a twentieth of a point. A single line may be off by 1.25
    // points at the right, a wrapped one by 4.
    EXPECT_NEAR(now.right, right * 20, lines == 1 ? 25 : 80);
    EXPECT_NEAR(now.Height(), height * lines, 40);
    if (text == "pens") {
      // The next row has to begin below the wrapped text, with 1.5 points of overlap allowed, and
      // its number has to stay level with its label.
      EXPECT_GE(FindText(document, "ink").Coordinates().top, now.bottom - 30);
      EXPECT_EQ(FindText(document, "7.50").Coordinates().top,
                FindText(document, "ink").Coordinates().top);
    }
    // One undo has to take back the new words together with all that was moved for them.
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).Difference(before), IqvRectangle());
  }
}

// Some programs draw all borders of a table in one go.
TEST(LongLines, StayInTheirCellHoweverItsBordersAreDrawn) {
  const std::string words =
      Word(10, 70, "pens") + Word(60, 70, "3") + Word(10, 55, "ink") + Word(60, 55, "4");
  const auto show = [&](const std::string& next) {
    // The argument stands between the lines of the table. A blank leaves them all in one path with
    // a single stroke at the end, and " S " strokes each by itself.
    const std::string borders = "8 80 m 90 80 l" + next + "8 65 m 90 65 l" + next +
                                "8 50 m 90 50 l" + next + "8 50 m 8 80 l" + next +
                                "50 50 m 50 80 l" + next + "90 50 m 90 80 l S ";
    IqvDocument document = SamplePage{borders + words}.Open();
    const Picture before = SavedFile(document).Show(Reader::Poppler);
    EXPECT_TRUE(FindText(document, "pens").Attribute("Text").SetValue("pens and ink"));
    // Six digits from 60 on would end at 96, past the border at 90, so this text has to stay
    // within its cell, too.
    EXPECT_TRUE(FindText(document, "4").Attribute("Text").SetValue("400000"));
    // This picture is taken before the changes are undone, and it is the one that is returned for
    // the comparison of both ways to draw.
    const Picture after = SavedFile(document).Show(Reader::Poppler);
    while (document.UndoLevels() > 0)
      EXPECT_TRUE(document.Undo());
    EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).Difference(before), IqvRectangle());
    return after;
  };
  EXPECT_EQ(show(" ").Difference(show(" S ")), IqvRectangle());
}

TEST(LongLines, LeaveTheRowsOfTheirTableWhole) {
  // The same table is made twice, with lines between its cells or with a tinted rectangle behind
  // each. The tints end with "0 g", or the words would be drawn in their grey.
  const std::string rules = "8 50 m 110 50 l 8 35 m 110 35 l 8 35 m 8 82 l 54 35 m 54 82 l S ";
  const std::string tints = "8 50 45 30 re 54 50 45 30 re 8 34 45 15 re 54 34 45 15 re f 0 g ";
  for (const std::string& cells : {rules, ".9 g " + tints}) {
    SCOPED_TRACE(cells);
    IqvDocument document = SamplePage{cells + Word(10, 70, "pens") + Word(57, 70, "of old") +
                                      Word(57, 59, "oak") + Word(10, 41, "ink") + Word(57, 41, "4")}
                               .Open();
    const auto top_of = [&](const std::string& text) {
      return FindText(document, text).Coordinates().top;
    };
    const int second_line = top_of("oak"), next_row = top_of("ink");
    // The attribute is kept because the words change twice, and "pens" would no longer be found
    // after the first time.
    const IqvAttribute label = FindText(document, "pens").Attribute("Text");
    // The label needs two lines before the column at 54. The cell beside it already has two, so
    // the row is high enough and nothing may move.
    ASSERT_TRUE(label.SetValue("pens or ink"));
    EXPECT_EQ(top_of("oak"), second_line);
    EXPECT_EQ(top_of("ink"), next_row);
    // Now a third line is needed, which makes the row higher. "oak" still stays with its first
    // line, and the next row goes down as a whole.
    ASSERT_TRUE(label.SetValue("pens or ink of us"));
    EXPECT_EQ(top_of("oak"), second_line);
    EXPECT_GT(top_of("ink"), next_row + 100);
    EXPECT_EQ(top_of("4"), top_of("ink"));
  }
}

// Without rules, and set so close that letters reach into the next line.
TEST(LongLines, LeaveTheRowsOfRecordsWhole) {
  IqvDocument document =
      SamplePage{Word(10, 80, "pens") + Word(60, 80, "oak") + Word(16, 70, "no. 1") +
                 Word(66, 70, "in store") + Word(10, 55, "ink") + Word(60, 55, "red")}
          .Open();
  const auto top_of = [&](const std::string& text) {
    return FindText(document, text).Coordinates().top;
  };
  const int next_row = top_of("ink");
  // The new words would end at 82, over the "oak" at 60, so they wrap. The second line of the
  // record has to stay level in both columns, and so does the next record.
  ASSERT_TRUE(FindText(document, "pens").Attribute("Text").SetValue("pens and ink"));
  EXPECT_GT(top_of("ink"), next_row + 100);
  EXPECT_EQ(top_of("red"), top_of("ink"));
  EXPECT_EQ(top_of("in store"), top_of("no. 1"));
}

// Its first word could as well stand anywhere, its number couldn't.
TEST(LongLines, StayAboveTheWholeLineAtTheFoot) {
  std::string bytes = SamplePage{Word(10, 66, "a") + Word(40, 66, "b") + Word(10, 48, "cc") +
                                 Word(10, 30, "Guide") + Word(60, 30, "12")}
                          .Bytes();
  // The page becomes 400 points high. The replacement has as many bytes as what it replaces, so
  // the offsets of the objects in the file stay right.
  bytes.replace(bytes.find("200 100]"), 8, "200 400]");
  const IqvDocument document = OpenBytes(bytes);
  const IqvObject line = FindText(document, "a"), below = FindText(document, "cc");
  const IqvRectangle foot = FindText(document, "Guide").Coordinates();
  // The words would end at 52, over the "b" at 40, so a second line is needed. "cc" makes room for
  // it but has to stop above the foot, which mustn't move at all.
  ASSERT_TRUE(line.Attribute("Text").SetValue("a bb cc"));
  EXPECT_GE(below.Coordinates().top, line.Coordinates().bottom - 30);
  EXPECT_LE(below.Coordinates().bottom, foot.top + 30);
  EXPECT_EQ(FindText(document, "Guide").Coordinates(), foot);
}

TEST(LongLines, TakeRoomFromTheDotsBehindThem) {
  const std::string dots(20, '.');
  IqvDocument document =
      SamplePage{Word(10, 80, "title") + Word(46, 80, dots) + Word(176, 80, "12")}.Open();
  const IqvObject title = FindText(document, "title"), leader = FindText(document, dots),
                  number = FindText(document, "12");
  const IqvRectangle place = number.Coordinates(), before = leader.Coordinates();
  // Dots and letters are equally wide. "a longer title" has 9 letters more than "title" and leaves
  // 20 - 9 = 11 dots, and "tit" has 2 fewer and gives 22. The cases follow each other in one
  // document, so the second also shows that dots come back.
  const std::pair<const char*, int> cases[] = {{"a longer title", 11}, {"title", 20}, {"tit", 22}};
  for (const auto& [text, count] : cases) {
    ASSERT_TRUE(title.Attribute("Text").SetValue(text));
    EXPECT_EQ(leader.Attribute("Text").Value().ToString(), std::string(count, '.')) << text;
    // The dots give way at their left and still end where they did, before the page number.
    EXPECT_NEAR(leader.Coordinates().right, before.right, 5);
    EXPECT_EQ(number.Coordinates(), place);
  }
}

TEST(LongLines, AtTheFootOfAPageStayOnThePaper) {
  // The baseline is 5 points above the edge of the paper, so there is no room for another line
  // below. One line has little room at its right, the other goes nearly from edge to edge.
  const std::string beside = Word(10, 5, "all along the foot of it") + Word(176, 5, "33");
  const std::string across = Word(4, 5, "as wide as the paper it is on");
  for (const auto& [content, text] : {std::pair(beside, "33"), std::pair(across, "as wide")}) {
    SCOPED_TRACE(text);
    IqvDocument document = SamplePage{Word(10, 80, "above") + content}.Open();
    // The global function is meant here, not the one above: it is given a part of the words, as
    // "as wide" is just the beginning of its line.
    const IqvObject line = ::FindText(document.GetPage(1), text);
    const IqvAttribute words = line.Attribute("Text");
    ASSERT_TRUE(words.SetValue(words.Value().ToString() + " and two more words"));
    // The paper is 100 points high, 2000 units, and places are counted from its top.
    EXPECT_LE(line.Coordinates().bottom, 2000);
    // The area given to pdftotext is the paper itself, so words that were pushed off it aren't
    // found.
    EXPECT_THAT(SavedFile(document).Ask("pdftotext -x 0 -y 0 -W 200 -H 100 {} -"),
                HasSubstr("words"));
  }
}

// They are in the order in which they are seen, and break in that of reading.
TEST(LongLines, OfHebrewGrowToTheLeftAndBeginWithTheirFirstWord) {
  // The letters a to z of the font stand for Hebrew ones, beginning with the first letter of that
  // alphabet for "a", and the blank stays a blank.
  const std::string unicode =
      "/CIDInit/ProcSet findresource begin begincmap 1 begincodespacerange <00><FF> "
      "endcodespacerange 2 beginbfrange <20><20><0020> <61><7A><05D0> endbfrange endcmap end";
  // The strings hold the glyphs from left to right as they are drawn. The first word to be read,
  // "aa", is therefore the last one in the string.
  IqvDocument document =
      SamplePage{.content = SampleText(120, 80, "/H 10 Tf (bb aa) Tj") +
                            SampleText(132, 60, "/H 10 Tf (cc) Tj"),
                 .objects = {"<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 11 0 R>>",
                             "<</Length " + std::to_string(unicode.size()) + ">>stream\n" +
                                 unicode + "\nendstream"},
                 .fonts = "/H 10 0 R"}
          .Open();
  const IqvObject line = document.GetPage(1).Objects().front();
  const int right = line.Coordinates().right;
  ASSERT_EQ(line.Attribute("Text").Value().ToString(), "בב אא");
  // This still fits on one line. The word is added at the left, so the right edge, where reading
  // begins, has to stay.
  ASSERT_TRUE(line.Attribute("Text").SetValue("גג בב אא"));
  EXPECT_NEAR(line.Coordinates().right, right, 5);
  // These are 35 characters, 210 points, more than the paper is wide. Once the text is wrapped,
  // its value comes in the order of reading, with the word that stood at the right first.
  ASSERT_TRUE(line.Attribute("Text").SetValue("זזזזז ווווו ההההה דדדדד גגגגג בב אא"));
  EXPECT_NEAR(line.Coordinates().right, right, 5);
  EXPECT_EQ(line.Attribute("Text").Value().ToString(), "אא בב גגגגג דדדדד ההההה ווווו זזזזז");
}

TEST(LongLines, MakeRoomAndTakeTheirHighlightsAlong) {
  IqvDocument document =
      SamplePage{.content = Word(85, 80, "title") + Word(6, 60, "below"),
                 .page_keys = "/Annots[10 0 R]",
                 .objects = {"<</Type/Annot/Subtype/Highlight/F 4/Rect[85 78 115 88]"
                             "/QuadPoints[85 88 115 88 85 78 115 78]>>"}}
          .Open();
  // The highlight is looked for anew on each call, as its place changes. The page has to have one,
  // because the result of the search is used without a check.
  const auto mark = [&] {
    const std::vector<IqvObject> objects = document.GetPage(1).Objects();
    return std::ranges::find(objects, qvObjectTypeHighlight, &IqvObject::Type)->Coordinates();
  };
  const int top = FindText(document, "below").Coordinates().top;
  ASSERT_TRUE(FindText(document, "title").Attribute("Text").SetValue("a title"));
  // "a title" is 42 points wide and, centred at 100, begins at 79. The marked word comes 2 letters
  // later, 12 points, so the mark starts at 91 and doesn't spread over the new letter.
  EXPECT_NEAR(mark().left, (79 + 12) * 20, 25);
  // This no longer fits on one line, so the text below has to give way by more than 5 points.
  ASSERT_TRUE(FindText(document, "a title")
                  .Attribute("Text")
                  .SetValue("a title of many words that has no room any more, and goes on"));
  EXPECT_GT(FindText(document, "below").Coordinates().top, top + 100);
}

TEST(LongLines, PushWhatGoesOnWithThem) {
  // The first five objects go on from each other: "one ", a raised letter, "two", the line under
  // it and " three". "far" stands behind a wide gap, and the last text is on another line.
  IqvDocument document = SamplePage{Word(10, 80, "one ") + Word(30, 82, "A") + Word(34, 80, "two") +
                                    "34 78 18 .5 re f" + Word(52, 80, " three") +
                                    Word(170, 80, "far") + Word(90, 74, "next line")}
                             .Open();
  const auto places = [&] {
    std::vector<int> lefts;
    for (const IqvObject& object : document.GetPage(1).Objects())
      lefts.push_back(object.Coordinates().left);
    return lefts;
  };
  const std::vector<int> before = places();
  ASSERT_EQ(before.size(), 7u);
  ASSERT_TRUE(FindText(document, "one ").Attribute("Text").SetValue("one more "));
  const std::vector<int> now = places();
  // "more " has 5 characters, 30 points or 600 units. Objects 1 to 4 move by that, while the
  // changed text keeps its left edge and the last two stay.
  for (std::size_t i = 0; i < now.size(); ++i)
    EXPECT_NEAR(now[i] - before[i], i > 0 && i < 5 ? 600 : 0, 5) << i;
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(places(), before);
}

// One in the midst of a line, that has no room for it alone.
TEST(LongLines, GoOnBelowWithWhatStoodBehindThem) {
  IqvDocument document = SamplePage{Word(10, 80, "one ") + Word(34, 80, "two ") +
                                    Word(58, 80, "three") + Word(10, 66, "below")}
                             .Open();
  const Picture before = SavedFile(document).Show(Reader::Poppler);
  const IqvObject text = FindText(document, "two "), next = FindText(document, "three");
  const int left = FindText(document, "one ").Coordinates().left, top = next.Coordinates().top;
  // These 36 characters from 34 on would end at 250, off the paper. The text has to wrap, and
  // "three" has to follow the end of its last line.
  ASSERT_TRUE(text.Attribute("Text").SetValue("two words or more than that, in all "));
  EXPECT_EQ(FindText(document, "one ").Coordinates().left, left);
  // 180 units are 9 points, so "three" has really gone to a lower line and hasn't just been
  // shifted a little.
  EXPECT_GT(next.Coordinates().top, top + 180);
  EXPECT_GE(FindText(document, "below").Coordinates().top, next.Coordinates().bottom - 30);
  // tr makes one blank of all blanks and line ends, so the order of the words is checked without
  // saying where the lines break.
  EXPECT_THAT(SavedFile(document).Ask("pdftotext -layout {} - | tr -s ' \\n' ' '"),
              HasSubstr("in all three below"));
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).Difference(before), IqvRectangle());
}

// The price has a text with blanks before it, and the row at the foot is a single text.
TEST(LongLines, ThatLeaveThePaperWrapWithWhatGoesOnBehindThem) {
  IqvDocument document =
      SamplePage{Word(100, 80, "one two") + Word(142, 80, "x") + Word(10, 50, "text")}.Open();
  const IqvObject line = FindText(document, "one two"), rest = FindText(document, "x");
  const IqvRectangle before = rest.Coordinates();
  // The new words would end at 238, while the paper ends at 200, or 4000 units. "x" stood close
  // behind the text and has to end up close behind its last word, on the same line.
  ASSERT_TRUE(line.Attribute("Text").SetValue("one two three four five"));
  EXPECT_LE(line.Coordinates().right, 4000);
  EXPECT_NEAR(rest.Coordinates().bottom, line.Coordinates().bottom, 40);
  EXPECT_THAT(SavedFile(document).Ask("pdftotext -layout {} -"), HasSubstr("fivex"));
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(rest.Coordinates(), before);
}

TEST(LongLines, WrapBehindTheNumberOfTheirItem) {
  IqvDocument document =
      SamplePage{Word(10, 80, "1.") + Word(28, 80, "one") + Word(52, 80, "two three four five six")}
          .Open();
  // The item becomes 48 points longer, which would push the end of the rest from 190 to 238. So
  // the rest goes to the next line.
  ASSERT_TRUE(FindText(document, "one").Attribute("Text").SetValue("one and one"));
  const IqvRectangle rest = FindText(document, "two three four five six").Coordinates();
  // That line begins at 28, where the words of the item begin, and not at 10 under its number.
  EXPECT_NEAR(rest.left, 28 * 20, 5);
  EXPECT_GT(rest.bottom, FindText(document, "one and one").Coordinates().bottom + 100);
}

TEST(LongLines, MoveBoxesWithAllTheirSides) {
  IqvDocument document = SamplePage{Word(10, 85, "title") + Word(14, 42, "a") +
                                    "10 40 156 .5 re f 10 49 156 .5 re f 165.5 40 .5 9.5 re f"}
                             .Open();
  // The words are left out, so what remains are three thin rectangles in the order they are drawn:
  // the lower side of the box, the upper one and the right one.
  const auto tops = [&] {
    std::vector<int> all;
    for (const IqvObject& object : document.GetPage(1).Objects())
      if (object.Type() != qvObjectTypeText) all.push_back(object.Coordinates().top);
    return all;
  };
  const std::vector<int> before = tops();
  ASSERT_TRUE(FindText(document, "title")
                  .Attribute("Text")
                  .SetValue("a title of many words that has no room any more, and goes on, and on "
                            "and on until the last line"));
  const std::vector<int> now = tops();
  ASSERT_EQ(now.size(), 3u);
  EXPECT_GT(now[0], before[0] + 50);
  // If one side were left behind, the box would come apart, so all three have to go down by the
  // same distance, within a quarter of a point.
  for (std::size_t side : {1, 2})
    EXPECT_NEAR(now[side] - before[side], now[0] - before[0], 5) << side;
}

TEST(LongLines, AreUnderlinedUpToTheirEnd) {
  // The first line is exactly as wide as its word, 5 * 6 = 30 points. The second is 180 points
  // wide under a word of 24, so it belongs to the cell and not to the word.
  IqvDocument document = SamplePage{Word(10, 80, "title") + "10 78 30 .5 re f " +
                                    Word(10, 60, "cell") + "10 57 180 .5 re f"}
                             .Open();
  std::vector<IqvObject> rules;
  for (const IqvObject& object : document.GetPage(1).Objects())
    if (object.Type() != qvObjectTypeText) rules.push_back(object);
  ASSERT_EQ(rules.size(), 2u);
  const IqvRectangle of_cell = rules[1].Coordinates();
  ASSERT_TRUE(FindText(document, "title").Attribute("Text").SetValue("a longer title"));
  // "a longer title" has 14 letters and ends at 10 + 84 = 94, and the line under it has to end
  // there as well.
  EXPECT_NEAR(rules[0].Coordinates().right, 94 * 20, 25);
  ASSERT_TRUE(FindText(document, "cell").Attribute("Text").SetValue("cells"));
  EXPECT_EQ(rules[1].Coordinates(), of_cell);
}

TEST(LongLines, EndWhereTheirColumnEnds) {
  // The currency has blanks behind it that reach from 102 to 150, right up to the number. They
  // must not count as words in the way when the number grows to the left.
  IqvDocument document =
      SamplePage{Word(96, 80, "$        ") + Word(150, 80, "100.00") + Word(96, 60, "$        ") +
                 Word(150, 60, "300.00") + Word(186, 60, " ") +
                 SampleText(10, 20, "[(1 of 4) -9000 (2.10.2015)] TJ")}
          .Open();
  // In the second line a gap of 90 points lies between the two parts of a single text. The longer
  // date takes its room from that gap, so the right edge holds although the date has more letters.
  for (const auto& [text, longer] :
       {std::pair("300.00", "1.300.00"), std::pair("1 of 4 2.10.2015", "1 of 4 12 October 2026")}) {
    SCOPED_TRACE(longer);
    const IqvObject line = FindText(document, text);
    const IqvRectangle before = line.Coordinates();
    ASSERT_TRUE(line.Attribute("Text").SetValue(longer));
    EXPECT_NEAR(line.Coordinates().right, before.right, 5);
  }
}

// "Number" has to wrap before the colon, and all words of the lines below give way.
TEST(LongLines, MoveWholeLinesBelow) {
  IqvDocument document =
      SamplePage{Word(10, 80, "Number") + Word(56, 80, ": 5") + Word(10, 68, "Global") +
                 Word(52, 68, "number:") + Word(100, 68, "7")}
          .Open();
  // The words would end at 88, over the colon at 56. The parentheses need no escapes here, as this
  // is a value and not the content of a page.
  ASSERT_TRUE(FindText(document, "Number").Attribute("Text").SetValue("Number (here)"));
  const int top = FindText(document, "Global").Coordinates().top;
  EXPECT_GT(top, 500);
  // The words of the lower line are separate texts, so it would be torn apart if only the one
  // under "Number" moved.
  for (const char* const word : {"number:", "7"})
    EXPECT_EQ(FindText(document, word).Coordinates().top, top) << word;
}

TEST(LongLines, OfJoinedParagraphsKeepTheirWordsAndTheirLooks) {
  IqvDocument document =
      SamplePage{.content = Word(10, 80, "aaaa bbbb cccc dddd eeeee") + Word(10, 68, "aaaa bbbb") +
                            SampleText(64, 68, "/B 10 Tf ( cccc ffff) Tj") +
                            Word(124, 68, " eeeee") + Word(10, 56, "aaaa bbbb cccc dddd eeeee"),
                 .objects = {"<</Type/Font/Subtype/Type1/BaseFont/Courier-Bold>>"},
                 .fonts = "/B 10 0 R"}
          .Open();
  // After this the first object holds the words of all three lines, with a bold part in the middle
  // one.
  ASSERT_TRUE(document.OptimizeDocument(2));
  const IqvObject text = document.GetPage(1).Objects().front();
  const int height = text.Coordinates().Height();
  std::string words = text.Attribute("Text").Value().ToString();
  // The new words are one letter longer than the old ones. The line may get wider for that, but
  // the height has to stay, so no word may wrap to a further line.
  words.replace(words.find("cccc ffff"), 9, "other gggg");
  ASSERT_TRUE(text.Attribute("Text").SetValue(words));
  EXPECT_NEAR(text.Coordinates().Height(), height, 2);
  EXPECT_THAT(text.Attribute("FormattedText").Value().ToString(),
              testing::HasSubstr("<b><fs:100000>other gggg</fs></b>"));
}

// The font names all four forms of the letter alike; "abcd" are the last, middle, first and single.
TEST(LongLines, OfArabicKeepTheFormsOfTheirLetters) {
  const std::string unicode =
      "/CIDInit/ProcSet findresource begin begincmap 1 begincodespacerange <00><FF> "
      "endcodespacerange 5 beginbfchar <20><0020> <61><0628> <62><0628> <63><0628> <64><0628> "
      "endbfchar endcmap end";
  // Object 10 is the font and object 11 its map, where four glyphs lead to the same letter. The
  // text alone can't tell which of the glyphs is meant.
  const auto open = [&](const std::string& letters) {
    return SamplePage{.content = SampleText(20, 80, "/H 10 Tf (" + letters + ") Tj"),
                      .objects = {"<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 11 0 R>>",
                                  "<</Length " + std::to_string(unicode.size()) + ">>stream\n" +
                                      unicode + "\nendstream"},
                      .fonts = "/H 10 0 R"}
        .Open();
  };
  IqvDocument document = open("abbc d ac"), wanted = open("ac d abbc");
  const IqvObject line = document.GetPage(1).Objects().front();
  ASSERT_EQ(line.Attribute("Text").Value().ToString(), "بببب ب بب");
  // The words are put in the opposite order. Each letter has to get the glyph for its place in the
  // word, which shows just in the picture, as the text would read the same with wrong glyphs.
  ASSERT_TRUE(line.Attribute("Text").SetValue("بب ب بببب"));
  EXPECT_EQ(
      SavedFile(document).Show(Reader::Poppler).Difference(SavedFile(wanted).Show(Reader::Poppler)),
      IqvRectangle());
}

// Whoever gives a line of the page several ones says where they end.
TEST(LongLines, TakeTheLinesThatAHostGives) {
  IqvDocument document =
      SamplePage{Word(10, 88, "Jane") + Word(10, 77, "8 Elm St") + Word(10, 66, "Oslo")}.Open();
  const IqvObject street = FindText(document, "8 Elm St"), city = FindText(document, "Oslo");
  const int top = city.Coordinates().top;
  // The text was a single line in the file. This has to be set before the new value, which has a
  // line end in it.
  ASSERT_TRUE(street.Attribute("Single line").SetValue(false));
  for (const std::string second : {"behind the mill", "behind the mill at a lake"}) {
    ASSERT_TRUE(street.Attribute("Text").SetValue("8 Elm St\n" + second));
    // The lines are 11 points apart, and one more line moves the city by just that. The second
    // round replaces the first, so the distance must not add up to 22.
    EXPECT_NEAR(city.Coordinates().top - top, 11 * 20, 2);
    EXPECT_EQ(SavedFile(document).Ask("pdftotext -nopgbrk {} -"),
              "Jane\n8 Elm St\n" + second + "\nOslo\n\n");
  }
  // The undo goes back past both texts and the change of "Single line", to the state in which the
  // document was opened.
  while (document.Undo())
    continue;
  EXPECT_EQ(city.Coordinates().top, top);
  EXPECT_EQ(street.Attribute("Text").Value().ToString(), "8 Elm St");
}
