// Texts of a file that get another font, style or size: their columns and signs, and what gives
// way.
#include "tests/managed/sample_page.h"
#include "tests/managed/view/shown_document.h"

namespace {

// The text goes between the parentheses of a PDF string as it is, so it must not hold a lone
// parenthesis or a backslash.
std::string Line(int x, int y, const std::string& text) {
  return SampleText(x, y, '(' + text + ") Tj");
}

// Opens the page, calls Design() at once and answers the font dialog itself. Enlarge stores the
// factor, selects the words and runs the font command, relying on it to ask ChooseFont for the new
// size.
class Looks : public ShownDocument {
 public:
  explicit Looks(const SamplePage& page) : ShownDocument(page.Open()) { Design(); }

  IqvObject Find(const std::string& words) const { return ::FindText(document.GetPage(1), words); }
  // Clears the selection first, so that the next command works on these words and not also on
  // those of an earlier step.
  void Select(const std::string& words) {
    document.SelectAllObjects(false);
    Find(words).SetSelected(true);
  }
  // Multiplies the size that the dialog starts with, so that factors build on each other: 1.3 and
  // then 1.1 turn 10 points into 14.3.
  bool ChooseFont(IqvFontChoice& choice) override {
    choice.points *= scale;
    return true;
  }
  void Enlarge(const std::string& words, double by) {
    scale = by;
    Select(words);
    EXPECT_TRUE(Do(qvCommandToolFont));
  }

  // Stays as the last Enlarge left it; with 1, the dialog confirms the size it was given.
  double scale = 1;
};

IqvRectangle Box(const IqvObject& object) {
  return object.Coordinates();
}

}  // namespace

// By whichever way: the dialog, a host's attribute of one object, and that of the selection.
TEST(ChangedLooks, OfAParagraphMoveWhatStandsBelow) {
  const SamplePage page{Line(10, 85, "one two three four five six") +
                        Line(10, 74, "seven eight nine ten eleven") + Line(10, 63, "and so on") +
                        Line(10, 40, "below")};
  // Ways 2 and 3 differ in the last argument alone, which is true for 2. Undo and Redo are tried
  // for all but 3.
  for (const int way : {0, 1, 2, 3}) {
    SCOPED_TRACE(way);
    Looks looks(page);
    ASSERT_TRUE(looks.document.OptimizeDocument(2));
    const IqvObject paragraph = looks.Find("one two"), below = looks.Find("below");
    const IqvRectangle former = Box(paragraph);
    const int top = Box(below).top;
    // The letters have 10 points, so 13 is what the factor 1.3 of the dialog gives, and the same
    // checks fit all four ways.
    const std::string font = "Courier,13,400,0,0,0,0";
    if (way == 0) looks.Enlarge("one two", 1.3);
    if (way == 1) {
      ASSERT_TRUE(paragraph.Attribute("TextFont").SetValue(font));
    }
    paragraph.SetSelected(true);
    if (way > 1) {
      ASSERT_TRUE(looks.document.SetAttributeForMultipleSelection("TextFont", font, way == 2));
    }
    // Coordinates count in twentieths of a point. The first line has 27 letters and blanks of 6
    // points, 162 in all; at 1.3 times the size it would need about 211, more than the 200 points
    // of the paper. So it has to wrap, and the paragraph must grow by more than 10 points.
    EXPECT_GT(Box(paragraph).Height(), former.Height() + 200);
    // Vertical positions grow downwards: the lower text starts beneath the paragraph, with an
    // overlap of one point at most.
    EXPECT_GE(Box(below).top, Box(paragraph).bottom - 20);
    if (way == 3) continue;
    // A single step takes back both the font and the shift of the text below.
    ASSERT_TRUE(looks.document.Undo());
    EXPECT_EQ(Box(paragraph), former);
    EXPECT_EQ(Box(below).top, top);
    ASSERT_TRUE(looks.document.Redo());
    EXPECT_GE(Box(below).top, Box(paragraph).bottom - 20);
  }
}

TEST(ChangedLooks, OfAParagraphSetItCloserOnAFullPage) {
  Looks looks({Line(10, 85, "one two three four five six") +
               Line(10, 74, "seven eight nine ten eleven") + Line(10, 63, "and so on") +
               Line(10, 42, "below") + Line(10, 22, "last")});
  ASSERT_TRUE(looks.document.OptimizeDocument(2));
  const IqvObject paragraph = looks.Find("one two"), below = looks.Find("below");
  const IqvRectangle former = Box(paragraph), former_below = Box(below);
  // The last text stands 22 points above the lower edge, which leaves little room for pushing
  // things down. The three texts must keep their order all the same, overlapping by a point at
  // most.
  looks.Enlarge("one two", 1.4);
  EXPECT_GT(Box(paragraph).Height(), former.Height() + 200);
  EXPECT_EQ(Box(paragraph).left, former.left);
  EXPECT_GE(Box(below).top, Box(paragraph).bottom - 20);
  EXPECT_GE(Box(looks.Find("last")).top, Box(below).bottom - 20);
  looks.Enlarge("one two", 1 / 1.4);
  EXPECT_NEAR(Box(paragraph).Height(), former.Height(), 20);
  // Each Enlarge is a step of its own, hence two. Undoing restores the exact boxes, whereas
  // scaling back by 1 / 1.4 is only held to within a point.
  ASSERT_TRUE(looks.document.Undo());
  ASSERT_TRUE(looks.document.Undo());
  EXPECT_EQ(Box(paragraph), former);
  EXPECT_EQ(Box(below), former_below);
}

TEST(ChangedLooks, LeaveTheColumnsOfARowWhereTheyAre) {
  // The number in the array moves by thousandths of the font size: 4000 at 10 points are 40. So
  // "ink" starts at 10 + 24 + 40 = 74.
  Looks looks({"BT /F 10 Tf 10 80 Td [(pens) -4000 (ink)] TJ ET"});
  const auto find_ink = [&] {
    // The second field between quotes is xMin, the left edge of the word. Should the word not be
    // found, stod throws and the test fails.
    const std::string words =
        SavedFile(looks.document).Ask("pdftotext -bbox {} - | grep '>ink<' | cut -d'\"' -f2");
    return std::stod(words);
  };
  const double before = find_ink();
  // Bold comes twice, to switch it on and off again; the column has to hold after each step.
  for (const IqvCommandTool command : {qvCommandToolBold, qvCommandToolBold, qvCommandToolItalic}) {
    looks.Select("pens");
    ASSERT_TRUE(looks.Do(command));
    EXPECT_NEAR(find_ink(), before, 0.3);
  }
  // "pens" grows from 24 to 36 points and still ends at 46, well before the column at 74.
  looks.Enlarge("pens", 1.5);
  EXPECT_NEAR(find_ink(), before, 0.3);
}

// In a row that is one text, and alone in a cell.
TEST(ChangedLooks, OfANumberLeaveItsEndWhereItWas) {
  for (const std::string content :
       {"BT /F 10 Tf 10 80 Td [(pens) -3000 (12.50) -3000 (ink)] TJ ET",
        "20 60 m 20 95 l S 90 60 m 90 95 l S BT /F 10 Tf 50 80 Td (12.50 ) Tj ET"}) {
    SCOPED_TRACE(content);
    Looks looks({content});
    // The sixth field between quotes is xMax, the right edge. In the row, the number ends at 10 +
    // 24 + 30 + 30 = 94, so larger digits have to spread to the left.
    const auto find_end = [&] {
      return std::stod(
          SavedFile(looks.document).Ask("pdftotext -bbox {} - | grep '12.50' | cut -d'\"' -f6"));
    };
    const double before = find_end();
    for (const double scale : {1.3, 1.1}) {
      // The row is found by its first word, as it is one text; in the cell, the number is all
      // there is.
      looks.Enlarge(content.find("pens") == std::string::npos ? "12.50" : "pens", scale);
      EXPECT_NEAR(find_end(), before, 2.5);
    }
  }
}

// In another face, letters give way a little, and have their old places when they have their old
// face again.
TEST(ChangedLooks, KeepALineInItsCell) {
  // The cell reaches from 10 to 158. Within the line, 80 pulls letters together by 0.8 points and
  // -60 sets them apart by 0.6, and these small shifts have to come back, too.
  const SamplePage page{
      .content =
          "10 70 m 10 95 l S 158 70 m 158 95 l S "
          "BT /H 10 Tf 12 80 Td [(Na) 80 (mes as sho) -60 (wn on your return)] TJ ET",
      .objects = {"<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>"},
      .fonts = "/H 10 0 R"};
  Looks looks(page);
  const Picture before = SavedFile(looks.document).Show(Reader::Mu);
  looks.Select("Names");
  ASSERT_TRUE(looks.Do(qvCommandToolBold));
  const IqvRectangle bold = Box(looks.Find("Names"));
  EXPECT_LE(bold.right, 158 * 20);
  // Less than 18 points high means that the line has not been wrapped to fit.
  EXPECT_LT(bold.Height(), 18 * 20);
  ASSERT_TRUE(looks.Do(qvCommandToolBold));
  EXPECT_EQ(SavedFile(looks.document).Show(Reader::Mu).Difference(before), IqvRectangle());
}

// Some files do so in one text, to make it bold.
TEST(ChangedLooks, LeaveWordsThatLieOnEachOther) {
  // The first word is 30 points wide and 2980 goes back by 29.8, so the second one lies 0.2 beside
  // it. Set one after the other, they would take about 60 points instead of 30.2.
  Looks looks({"BT /F 10 Tf 10 80 Td [(twice) 2980 (twice)] TJ ET"});
  looks.Select("twice");
  ASSERT_TRUE(looks.Do(qvCommandToolBold));
  EXPECT_LT(Box(looks.Find("twice")).Width(), 32 * 20);
}

// What goes on with them, in smaller letters, has been pushed away by one of the two.
TEST(ChangedLooks, OfWordsWithAShadowStayAlike) {
  // The words take 48 points from 10 on, so "etc" starts right at their end, at 58. Enlarged, they
  // end at 82; if both copies pushed it by 24, it would land at 106.
  const std::string words = Line(10, 80, "one more");
  Looks looks({words + words + SampleText(58, 80, "/F 8 Tf (etc) Tj")});
  looks.Enlarge("one more", 1.5);
  const std::vector<IqvObject> objects = looks.document.GetPage(1).Objects();
  ASSERT_EQ(objects.size(), 3U);
  EXPECT_EQ(Box(objects[0]), Box(objects[1]));
  EXPECT_NEAR(Box(objects[2]).left, Box(objects[0]).right, 25);
}

// The font calls a ligature by its last letter, a sign a blank, and the other one a private letter.
TEST(ChangedLooks, LeaveSignsThatTheNewFontLacks) {
  // Glyphs c and d are both read as "i", but c is 4 points wide and d is 9. Replacing d, a or b by
  // what they are read as would change the picture.
  const SamplePage page{
      .content = SampleText(10, 50, "/S 10 Tf (dab) Tj"),
      .objects = {"<</Type/Font/Subtype/Type3/FontBBox[0 0 9 9]/FontMatrix[.1 0 0 .1 0 0]"
                  "/FirstChar 97/LastChar 100/Widths[9 9 4 9]/Encoding<</Differences[97/a/b/c/d]>>"
                  "/CharProcs<</a 11 0 R/b 12 0 R/c 12 0 R/d 14 0 R>>/ToUnicode 13 0 R>>",
                  MakeStream("9 0 d0 0 0 8 8 re f"), MakeStream("9 0 d0 0 0 4 8 re f"),
                  MakeStream(
                      "4 beginbfchar <61> <0020> <62> <E123> <63> <0069> <64> <0069> endbfchar"),
                  MakeStream("9 0 d0 2 2 4 4 re f")},
      .fonts = "/S 10 0 R"};
  Looks looks(page);
  const Picture before = SavedFile(looks.document).Show(Reader::Mu);
  looks.document.SelectAllObjects(true);
  // The result of the command isn't checked, as only the picture counts.
  looks.Do(qvCommandToolBold);
  EXPECT_EQ(SavedFile(looks.document).Show(Reader::Mu).Difference(before), IqvRectangle());
}

// Its unit is a pixel or whatever its maker chose.
TEST(ChangedLooks, OfABitmapFontAreAsLargeAsItsLetters) {
  // The advance is size times unit times width: .1 * 1 * 60 makes 6 points, and 6 * .01 * 150
  // makes 9. The size alone says nothing about the letters.
  for (const auto& [size, unit, advance] : {std::tuple(".1", "1", "60"), {"6", ".01", "150"}}) {
    SCOPED_TRACE(size);
    const std::string matrix = std::string(unit) + " 0 0 " + unit;
    Looks looks({.content = SampleText(10, 50, std::string("/S ") + size + " Tf (mmmm) Tj"),
                 .objects = {"<</Type/Font/Subtype/Type3/FontBBox[0 0 60 60]/FontMatrix[" + matrix +
                                 " 0 0]/FirstChar 109/LastChar 109/Widths[" + advance +
                                 "]/Encoding<</Differences[109/m]>>/CharProcs<</m 11 0 R>>>>",
                             MakeStream("60 0 d0 0 0 50 50 re f")},
                 .fonts = "/S 10 0 R"});
    const int width = Box(looks.Find("mmmm")).Width();
    looks.Select("mmmm");
    ASSERT_TRUE(looks.Do(qvCommandToolBold));
    EXPECT_NEAR(Box(looks.Find("mmmm")).Width(), width, width / 4);
    ASSERT_TRUE(looks.Find("mmmm").Attribute("TextFont").SetValue("Courier,10"));
    EXPECT_NEAR(Box(looks.Find("mmmm")).Width(), 4 * 120, 10);  // in points, as it says
  }
}

// Each glyph is 6 points wide, and larger ones 9.
TEST(ChangedLooks, OfALineAreTreatedLikeMoreWords) {
  // An enlarged glyph takes 9 points, so "head" reaches from 10 to 46. "title" is centred on the
  // paper and its 45 points spread to both sides, from 77.5 to 122.5. "of tw" ends at 130, where
  // "o texts" starts, so both are one word and go to the next line together, from 100 back to 10.
  const struct {
    std::string content, text;
    int left, right;  // of the text, points
    std::string other;
    int other_left, other_top;  // by how much that moves at least, points
  } cases[] = {
      {Line(85, 80, "title") + Line(10, 50, "text"), "title", 77, 122, "text", 0, 0},
      // What goes on with it moves along, or wraps.
      {Line(10, 80, "head") + Line(40, 80, "ing"), "head", 10, 46, "ing", 9, 0},
      {Line(10, 80, "a long heading") + Line(100, 80, "of two texts") + Line(10, 60, "next"),
       "a long heading", 10, 136, "next", 0, 8},
      // But not within a word.
      {Line(10, 80, "a long heading") + Line(100, 80, "of tw") + Line(130, 80, "o texts"),
       "a long heading", 10, 136, "of tw", -90, 8},
      // Larger letters reach into the line above.
      {Line(10, 80, "above") + Line(10, 70, "text") + Line(10, 60, "below"), "text", 10, 46,
       "below", 0, 3},
      // What goes on with them goes down, too, and the border above stays there.
      {Line(10, 80, "above") + Line(10, 70, "a text") + Line(50, 70, "that goes on"), "a text", 10,
       64, "that goes on", 17, 3},
      {"5 79 150 .5 re f" + Line(10, 70, "text") + Line(10, 58, "below"), "text", 10, 46, "below",
       0, 2},
      // Files make words bold by showing them twice.
      {Line(10, 80, "twice") + Line(10, 80, "twice ") + Line(10, 50, "text"), "twice", 10, 55,
       "text", 0, 0},
  };
  for (const auto& [content, text, left, right, other, other_left, other_top] : cases) {
    SCOPED_TRACE(text);
    Looks looks({content});
    const IqvRectangle before = Box(looks.Find(other));
    looks.Enlarge(text, 1.5);
    const IqvRectangle now = Box(looks.Find(text)), moved = Box(looks.Find(other));
    EXPECT_NEAR(now.left, left * 20, 25);
    EXPECT_NEAR(now.right, right * 20, 25);
    EXPECT_NEAR(moved.left - before.left, other_left * 20, 25);
    EXPECT_GE(moved.top - before.top, other_top * 20);
    // Words that are shown twice must have grown together, although only one of them was selected.
    for (const IqvObject& object : looks.document.GetPage(1).Objects()) {
      if (object.Attribute("Text").Value().ToString().starts_with(text)) {
        EXPECT_EQ(Box(object).Height(), now.Height());
      }
    }
    ASSERT_TRUE(looks.document.Undo());
    EXPECT_EQ(Box(looks.Find(other)), before);
  }
}
