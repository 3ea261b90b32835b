// Texts of a file that get another font, style or size: their columns and signs, and what gives
// way.
#include "tests/managed/sample_page.h"
#include "tests/managed/view/shown_document.h"

namespace {

std::string Line(int x, int y, const std::string& text) {
  return SampleText(x, y, '(' + text + ") Tj");
}

class Looks : public ShownDocument {
 public:
  explicit Looks(const SamplePage& page) : ShownDocument(page.Open()) { Design(); }

  IqvObject Find(const std::string& words) const { return ::FindText(document.GetPage(1), words); }
  void Select(const std::string& words) {
    document.SelectAllObjects(false);
    Find(words).SetSelected(true);
  }
  bool ChooseFont(IqvFontChoice& choice) override {
    choice.points *= scale;
    return true;
  }
  void Enlarge(const std::string& words, double by) {
    scale = by;
    Select(words);
    EXPECT_TRUE(Do(qvCommandToolFont));
  }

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
  for (const int way : {0, 1, 2, 3}) {
    SCOPED_TRACE(way);
    Looks looks(page);
    ASSERT_TRUE(looks.document.OptimizeDocument(2));
    const IqvObject paragraph = looks.Find("one two"), below = looks.Find("below");
    const IqvRectangle former = Box(paragraph);
    const int top = Box(below).top;
    const std::string font = "Courier,13,400,0,0,0,0";
    if (way == 0) looks.Enlarge("one two", 1.3);
    if (way == 1) ASSERT_TRUE(paragraph.Attribute("TextFont").SetValue(font));
    paragraph.SetSelected(true);
    if (way > 1)
      ASSERT_TRUE(looks.document.SetAttributeForMultipleSelection("TextFont", font, way == 2));
    EXPECT_GT(Box(paragraph).Height(), former.Height() + 200);
    EXPECT_GE(Box(below).top, Box(paragraph).bottom - 20);
    if (way == 3) continue;
    ASSERT_TRUE(looks.document.Undo());
    EXPECT_EQ(Box(paragraph), former);
    EXPECT_EQ(Box(below).top, top);
    ASSERT_TRUE(looks.document.Redo());
    EXPECT_GE(Box(below).top, Box(paragraph).bottom - 20);
  }
}

TEST(ChangedLooks, LeaveTheColumnsOfARowWhereTheyAre) {
  Looks looks({"BT /F 10 Tf 10 80 Td [(pens) -4000 (ink)] TJ ET"});
  const auto find_ink = [&] {
    const std::string words =
        SavedFile(looks.document).Ask("pdftotext -bbox {} - | grep '>ink<' | cut -d'\"' -f2");
    return std::stod(words);
  };
  const double before = find_ink();
  for (const IqvCommandTool command : {qvCommandToolBold, qvCommandToolBold, qvCommandToolItalic}) {
    looks.Select("pens");
    ASSERT_TRUE(looks.Do(command));
    EXPECT_NEAR(find_ink(), before, 0.3);
  }
  looks.Enlarge("pens", 1.5);
  EXPECT_NEAR(find_ink(), before, 0.3);
}

// The font calls its sign a blank, and the other one a private letter.
TEST(ChangedLooks, LeaveSignsThatTheNewFontLacks) {
  const SamplePage page{
      .content = SampleText(10, 50, "/S 10 Tf (ab) Tj"),
      .objects = {"<</Type/Font/Subtype/Type3/FontBBox[0 0 9 9]/FontMatrix[.1 0 0 .1 0 0]"
                  "/FirstChar 97/LastChar 98/Widths[9 9]/Encoding<</Differences[97/a/b]>>"
                  "/CharProcs<</a 11 0 R/b 12 0 R>>/ToUnicode 13 0 R>>",
                  MakeStream("9 0 d0 0 0 8 8 re f"), MakeStream("9 0 d0 0 0 4 8 re f"),
                  MakeStream("2 beginbfchar <61> <0020> <62> <E123> endbfchar")},
      .fonts = "/S 10 0 R"};
  Looks looks(page);
  const Picture before = SavedFile(looks.document).Show(Reader::Mu);
  looks.document.SelectAllObjects(true);
  looks.Do(qvCommandToolBold);
  EXPECT_EQ(SavedFile(looks.document).Show(Reader::Mu).Difference(before), IqvRectangle());
}

// Each glyph is 6 points wide, and larger ones 9.
TEST(ChangedLooks, OfALineAreTreatedLikeMoreWords) {
  const struct {
    std::string content, text;
    int left, right;  // of the text, points
    std::string other;
    int other_left, other_top;  // by how much that moves at least, points
  } cases[] = {
      {Line(85, 80, "title") + Line(10, 50, "text"), "title", 77, 122, "text", 0, 0},
      // What goes on with it moves along, or wraps.
      {Line(10, 80, "head") + Line(40, 80, "ing"), "head", 10, 46, "ing", 12, 0},
      {Line(10, 80, "a long heading") + Line(100, 80, "of two texts") + Line(10, 60, "next"),
       "a long heading", 10, 136, "next", 0, 8},
      // Larger letters reach into the line above.
      {Line(10, 80, "above") + Line(10, 70, "text") + Line(10, 60, "below"), "text", 10, 46,
       "below", 0, 3},
      // Files make words bold by showing them twice.
      {Line(10, 80, "twice") + Line(10, 80, "twice") + Line(10, 50, "text"), "twice", 10, 55,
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
    for (const IqvObject& object : looks.document.GetPage(1).Objects()) {
      if (object.Attribute("Text").Value().ToString() == text) {
        EXPECT_EQ(Box(object).right, now.right);
      }
    }
    ASSERT_TRUE(looks.document.Undo());
    EXPECT_EQ(Box(looks.Find(other)), before);
  }
}
