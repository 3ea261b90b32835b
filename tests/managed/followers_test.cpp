// What belongs to an object goes with it when that is renamed, moved or deleted.
#include "tests/managed/sample_page.h"

namespace {

std::string ValueOf(const IqvObject& object, const char* name) {
  return object.Attribute(name).Value().ToString();
}

TEST(Followers, FormulasAndLinksFollowANewNameAndItsUndo) {
  IqvDocument document = MakePages(2);
  const IqvObject table = document.GetPage(2).CreateObject(qvObjectTypeTable, "inv");
  // Builds the name from the table's present one at each call, so it finds the cells before and
  // after the renaming.
  const auto cell = [&](const char* place) {
    return document.ObjectByName(table.Name() + ".Cells[" + place + "]");
  };
  cell("1,1").Attribute("Value").SetValue("=20");
  // The formula names the table in its text, so renaming must rewrite it. Its result is 20 + 1.
  cell("2,1").Attribute("Value").SetValue("=\"inv.Cells[1,1]\".Result + 1");
  const IqvObject link = AddText(document.GetPage(1), "there", {100, 3000, 3000, 3500});
  link.Attribute("HyperLink").SetValue("#inv");
  const IqvBookmark bookmark = document.RootBookmark().InsertChild(0, "Invoice", "inv");
  for (const bool is_renamed : {true, false}) {
    // The first pass renames, the second takes it back with a single undo, which must also restore
    // formula, link and bookmark. The casts give both branches the same type.
    is_renamed ? void(table.Attribute("Name").SetValue("bill")) : void(document.Undo());
    EXPECT_EQ(ValueOf(cell("2,1"), "Result"), "21") << table.Name();
    EXPECT_EQ(ValueOf(link, "HyperLink"), '#' + table.Name());
    EXPECT_EQ(bookmark.BookmarkObject(), table.Name());
  }
}

// Two lines under one link, and one under another.
IqvDocument OpenLinked() {
  return SamplePage{.content = SampleText(10, 60, "(above) Tj") + SampleText(10, 40, "(below) Tj") +
                               SampleText(100, 60, "(alone) Tj"),
                    .page_keys = "/Annots[10 0 R 11 0 R]",
                    .objects = {"<</Type/Annot/Subtype/Link/Rect[8 36 60 70]/A<</S/URI/URI(http://"
                                "two.lines)>>>>",
                                "<</Type/Annot/Subtype/Link/Rect[98 56 140 70]/A<</S/URI/URI(http:"
                                "//one.line)>>>>"}}
      .Open();
}

std::string LinksOf(IqvDocument& document) {
  return SavedFile(document).Ask(
      "qpdf --json {} | jq -cr '.qpdf[1][].value | select(.\"/Subtype\"? == \"/Link\") | "
      "[.\"/A\".\"/URI\"[9:], (.\"/Rect\"[] | round)]' | sort");
}

TEST(Followers, ALinkOfTheFileGoesWithWhatItLiesOn) {
  IqvDocument document = OpenLinked();
  const std::string before = LinksOf(document);
  const auto find = [&](const char* word) { return FindText(document.GetPage(1), word); };
  const IqvObject alone = find("alone");
  const IqvRectangle at = alone.Coordinates();
  // Coordinates are in twips, 20 to a point, and grow downwards, while those of the file grow
  // upwards. 800 twips are 40 points, so the link's bottom goes from 56 to 16 and its top from 70
  // to 30.
  alone.SetCoordinates({at.left, at.top + 800, at.right, at.bottom + 800});
  EXPECT_THAT(LinksOf(document), HasSubstr("[\"one.line\",98,16,140,30]"));
  document.Undo();
  EXPECT_EQ(LinksOf(document), before);
  alone.Delete();
  EXPECT_THAT(LinksOf(document), Not(HasSubstr("one.line")));
  document.Undo();
  EXPECT_EQ(LinksOf(document), before);
}

TEST(Followers, ALinkOverTwoLinesEndsForEachOfThem) {
  IqvDocument document = OpenLinked();
  const auto link = [&](const char* word) {
    return FindText(document.GetPage(1), word).Attribute("HyperLink");
  };
  ASSERT_EQ(link("above").Value(), "http://two.lines");
  // One annotation of the file covers both lines. Clearing it for the first must not take it from
  // the second, so it may leave the file only when the second is cleared too.
  ASSERT_TRUE(link("above").SetValue(""));
  EXPECT_EQ(link("above").Value(), "");
  EXPECT_EQ(link("below").Value(), "http://two.lines");
  EXPECT_THAT(LinksOf(document), HasSubstr("two.lines"));
  ASSERT_TRUE(link("below").SetValue(""));
  EXPECT_THAT(LinksOf(document), Not(HasSubstr("two.lines")));
  // Each clearing was a step of its own, so it takes two to bring the link back for both lines.
  document.Undo();
  document.Undo();
  EXPECT_EQ(link("above").Value(), "http://two.lines");
}

}  // namespace
