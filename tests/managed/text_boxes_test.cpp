// Texts and the boxes that they were given: lines that don't fit, turned texts, tags.
#include "tests/managed/host.h"
#include "tests/managed/reopen.h"

namespace {

// Mixes \r, \n and \r\n, so five lines come out only if each of the three is taken as a line
// break.
constexpr const char* five_lines = "first\rsecond\rthird\nfourth\r\nfifth";
constexpr const char* font = "Helvetica,12,400,0,0,0,0";

TEST(TextBoxes, LinesThatDontFitGoOnBelow) {
  // The page without the object, which each case is compared with; Difference then covers just the
  // ink that the object has added.
  const Picture empty = SavedFile(*std::make_unique<IqvDocument>(MakePages(1))).Show(Reader::Mu);
  for (const IqvObjectType type : {qvObjectTypeText, qvObjectTypeFrame, qvObjectTypePolygon}) {
    for (const bool is_annotation : {false, true}) {
      if (is_annotation && type != qvObjectTypeText) continue;  // there it is a comment
      IqvDocument document = MakePages(1);
      const IqvObject object = document.GetPage(1).CreateObject(type);
      // At 20 units to the point a 12 point line takes about 240, so this box of 500 has room for
      // two of the five lines.
      ASSERT_TRUE(object.SetCoordinates({1000, 3000, 6000, 3500}));
      object.Attribute("TextFont").SetValue(font);
      object.Attribute("Text").SetValue(five_lines);
      object.SetAnnotation(is_annotation);
      const SavedFile file(document);
      if (!is_annotation) {
        EXPECT_THAT(file.Texts(), ElementsAre("Page 1 first second third fourth fifth"));
      }
      const IqvRectangle shown = file.Show(Reader::Mu).Difference(empty);
      // Four lines of 240 end at 3000 + 960 = 3960, so ink below that belongs to the fifth line.
      EXPECT_GT(shown.bottom, 3000 + 4 * 240) << int(type) << is_annotation;

      document.SetPrintFileName(file.Path().parent_path() / "printed.pdf");
      ASSERT_TRUE(document.Print());
      // The printed file has an annotation's words in its page text too, so this holds for both
      // values of is_annotation.
      EXPECT_THAT(ReadPageTexts(document.PrintFileName()),
                  ElementsAre("Page 1 first second third fourth fifth"));
    }
  }
}

TEST(TextBoxes, ACellEndsItsLinesButTheFileHasThem) {
  IqvDocument table;
  ASSERT_TRUE(table.InitTable(2, 1));
  const IqvRectangle cell = table.ObjectByName("Cells[1,1]").Coordinates();
  const Picture empty = SavedFile(table).Show(Reader::Mu);
  table.ObjectByName("Cells[1,1]").Attribute("Text").SetValue(five_lines);
  const SavedFile file(table);
  EXPECT_THAT(file.Texts(), ElementsAre("first second third fourth fifth"));
  // The picture ends with the cell, give or take 40 units (2 points), though the text read above
  // has the lines that are cut off.
  EXPECT_LE(file.Show(Reader::Mu).Difference(empty).bottom, cell.bottom + 40);
}

// A polygon's text has always turned where it stands.
TEST(TextBoxes, ATurnedTextStaysWhereItsAlignmentPutsIt) {
  const auto draw = [](IqvObjectType type) {
    IqvDocument document = MakePages(1);
    const IqvObject object = document.GetPage(1).CreateObject(type);
    object.SetCoordinates({3000, 4000, 9000, 9000});
    object.Attribute("StrokeWidth").SetValue(0);
    object.Attribute("TextFont").SetValue("Helvetica,30,400,0,0,0,0");
    object.Attribute("HorzAlign").SetValue(2);
    object.Attribute("VertAlign").SetValue(2);
    object.Attribute("Text").SetValue("Turned");
    object.Attribute("TextAngle").SetValue(450);
    const Picture saved = SavedFile(document).Show(Reader::Mu);
    IqvDocument reopened = ReopenWithDesign(document);
    // An edit after reopening: the picture stays the same only if angle, alignment and font have
    // come back from the file with the object.
    reopened.GetPage(1).Objects().back().Attribute("TextColor").SetValue(0);
    EXPECT_EQ(SavedFile(reopened).Show(Reader::Mu).Difference(saved), IqvRectangle());
    return saved;
  };
  EXPECT_EQ(draw(qvObjectTypeText).Difference(draw(qvObjectTypePolygon)), IqvRectangle());
}

TEST(TextBoxes, WordsWithoutTagsLookAsTheirObjectSays) {
  IqvDocument document = MakePages(1);
  const IqvObject text =
      AddText(document.GetPage(1), "x", {1000, 3000, 9000, 4000}, "Helvetica,30,400,0,0,0,0");
  text.Attribute("TextColor").SetValue(IqvColor(255, 0, 0));
  const IqvAttribute tagged = text.Attribute("FormattedText");
  // Returns the value in the form in which the attribute gives it back, and checks that this form
  // is stable: set once more, it reads the same.
  const auto formats = [&](const std::string& value) {
    tagged.SetValue(value);
    const std::string before = tagged.Value().ToString();
    tagged.SetValue(before);
    EXPECT_EQ(tagged.Value().ToString(), before);
    return before;
  };
  // Untagged words get the object's own look written out: red has its 255 in the lowest byte,
  // hence 0000ff, and 30 points become 300000.
  EXPECT_EQ(formats("a <b>b</b> c"),
            "<fc:0000ff><fs:300000>a </fs></fc><b><fc:0000ff><fs:300000>b</fs></fc></b>"
            "<fc:0000ff><fs:300000> c</fs></fc>");
  // The tags of "a" win over the object's look and come back with the colour outside, while the
  // escaped bracket remains a character of the text.
  EXPECT_EQ(formats("<fs:120000><fc:000000>a</fc></fs> \\<"),
            "<fc:000000><fs:120000>a</fs></fc><fc:0000ff><fs:300000> \\<</fs></fc>");
}

}  // namespace
