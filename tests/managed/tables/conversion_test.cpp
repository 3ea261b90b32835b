// Tables that a page shows, and what users do to them.
#include "tests/managed/reopen.h"
#include "tests/managed/tables/page_texts.h"

namespace {

using enum IqvCommandTool;

class FoundTable : public testing::Test {
 protected:
  // Two rows on a ground, with rules around them, and a sentence below that is no part of it.
  FoundTable() {
    // The rules at 84, 72 and 60 make rows 12 points high, or 240 in the units of coordinates. The
    // words start at 14 and 100, and the gap between them becomes a column too, so "12" is found
    // in column 3.
    document =
        SamplePage{
            "1 1 0 rg 10 72 150 12 re f 0 g 1 w 10 84 m 160 84 l S "
            "10 72 m 160 72 l S 10 60 m 160 60 l S " +
            At(14, 75, "pens") + At(100, 75, "12") + At(14, 63, "ink") + At(100, 63, "7") +
            At(14, 45, "Please pay.")}
            .Open();
    document.SetReportState(IqvReportState::qvReportStateDesign);
    // Taken before the conversion, as the picture that later tests compare with.
    before = Show();
    document.SelectAllObjects(true);
    // The sentence is drawn last, so it is the last object; left unselected, it stays a text
    // outside the table.
    document.GetPage(1).Objects().back().SetSelected(false);
    // EXPECT and not ASSERT, which would need to return from a constructor.
    EXPECT_TRUE(document.DoCommandTool(qvCommandToolConvToTable));
    // The conversion puts the new table at the end of the page's objects.
    table = document.GetPage(1).Objects().back().Name();
  }
  // Goes through a saved file and another reader, so it shows what the file holds and not only
  // what the document believes.
  Picture Show() { return SavedFile(document).Show(Reader::Poppler); }
  // Rows and columns count from 1. The name is looked up at each call, so a cell is found where it
  // is after rows or columns have moved.
  IqvObject Cell(int row, int column) const {
    return document.ObjectByName(table + ".Cells[" + std::to_string(row) + "," +
                                 std::to_string(column) + "]");
  }
  std::string TextOf(int row, int column) const {
    return Cell(row, column).Attribute("Text").Value().ToString();
  }
  // The table has taken in the other words, so the first plain text left on the page is the
  // sentence. 0 means that it is gone.
  int TopOfSentence() const {
    for (const IqvObject& object : document.GetPage(1).Objects()) {
      if (object.Type() == IqvObjectType::qvObjectTypeText) return object.Coordinates().top;
    }
    return 0;
  }
  // Replaces the selection before running the command, so nothing selected earlier takes part.
  // Returns false if the command is refused, which one test counts on.
  bool Do(IqvCommandTool command, std::initializer_list<std::pair<int, int>> cells) {
    document.SelectAllObjects(false);
    for (const auto& [row, column] : cells)
      Cell(row, column).SetSelected(true);
    return document.DoCommandTool(command);
  }

  IqvDocument document;
  Picture before;
  std::string table;
};

TEST_F(FoundTable, LooksLikeThePage) {
  // An empty rectangle means that not one dot differs.
  EXPECT_EQ(Show().Difference(before), IqvRectangle());
  IqvDocument again = ReopenWithDesign(document);
  // Locking a cell in the reopened document is a change that must not show.
  ASSERT_TRUE(again.ObjectByName(table + ".Cells[1,1]").Attribute("Locked").SetValue(true));
  EXPECT_EQ(SavedFile(again).Show(Reader::Poppler).Difference(before), IqvRectangle());
}

TEST_F(FoundTable, GrowsWithItsTextsAndPushesWhatStandsBelow) {
  const int top = TopOfSentence(), right = Cell(2, 1).Coordinates().right;
  // Too long for the column: the width stays and the text breaks, so the cell grows from about 240
  // to at least 400 and pushes the sentence down.
  ASSERT_TRUE(Cell(2, 1).Attribute("Text").SetValue("ink that dries fast"));
  EXPECT_EQ(Cell(2, 1).Coordinates().right, right);
  EXPECT_GE(Cell(2, 1).Coordinates().bottom - Cell(2, 1).Coordinates().top, 400);
  EXPECT_GE(TopOfSentence(), top + 100);
  EXPECT_THAT(SavedFile(document).Texts().at(0),
              AllOf(HasSubstr("ink that"), HasSubstr("fast"), HasSubstr("Please pay.")));
  // A single undo takes back the text together with the push that followed from it.
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(TopOfSentence(), top);
  EXPECT_EQ(Show().Difference(before), IqvRectangle());
}

TEST_F(FoundTable, NewRowsAndColumnsLookLikeTheirNeighbours) {
  const int top = TopOfSentence(), width = document.ObjectByName(table).Coordinates().right;
  ASSERT_TRUE(Do(qvCommandToolInsertRow, {{2, 1}}));
  for (const char* name : {"Font", "HorzBorders", "BorderWidth", "VertAlign"})
    EXPECT_EQ(Cell(2, 1).Attribute(name).Value().ToString(),
              Cell(1, 1).Attribute(name).Value().ToString());
  EXPECT_EQ(Cell(2, 1).Attribute("HorzBorders").Value().ToInt(), 1);
  // One more row of 12 points, 12 * 20 = 240.
  EXPECT_EQ(TopOfSentence(), top + 240);
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(Show().Difference(before), IqvRectangle());
  ASSERT_TRUE(Do(qvCommandToolInsertColumn, {{1, 1}}));
  // The page is 200 points wide, so the table may grow to 4000 but not past the edge.
  EXPECT_LE(document.ObjectByName(table).Coordinates().right, 200 * 20);
  EXPECT_GE(document.ObjectByName(table).Coordinates().right, width);
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(Show().Difference(before), IqvRectangle());
}

TEST_F(FoundTable, TakesNoMoreRoomThanThePageHas) {
  Picture shown = before;
  int rows = 0;
  // Stops at the first refusal; shown then holds the picture after the last row that fitted, and
  // the refused command must not have altered it. Reaching 9 would mean that no limit was kept.
  for (; rows < 9 && Do(qvCommandToolInsertRow, {{2, 1}}); ++rows)
    shown = Show();
  EXPECT_GT(rows, 1);
  EXPECT_LT(rows, 9);
  EXPECT_EQ(Show().Difference(shown), IqvRectangle());
  // Even in a full table a long text has to fit: the table may not run over the sentence, and no
  // word may be lost or broken in the long number.
  ASSERT_TRUE(Cell(1, 3).Attribute("Text").SetValue("1200000000000 of them in one box for all"));
  constexpr int rounding = 2;
  EXPECT_LE(document.ObjectByName(table).Coordinates().bottom, TopOfSentence() + rounding);
  EXPECT_THAT(SavedFile(document).Texts().at(0),
              AllOf(HasSubstr("1200000000000"), HasSubstr("all"), HasSubstr("Please pay.")));
}

TEST_F(FoundTable, MergedCellsKeepAllWordsAndGetTheirOwnBack) {
  // Naming the two outer cells takes in the one between them.
  ASSERT_TRUE(Do(qvCommandToolMergeCells, {{1, 1}, {1, 3}}));
  EXPECT_EQ(TextOf(1, 1), "pens 12");
  // Splitting returns the words to the columns they came from instead of leaving them together in
  // the first cell.
  ASSERT_TRUE(Do(qvCommandToolSplitCells, {{1, 1}}));
  EXPECT_EQ(TextOf(1, 1) + '|' + TextOf(1, 3), "pens|12");
  ASSERT_TRUE(document.Undo() && document.Undo());
  EXPECT_EQ(Show().Difference(before), IqvRectangle());
}

TEST_F(FoundTable, WordsOfSeveralColumnsStayWithoutTheFirst) {
  ASSERT_TRUE(Do(qvCommandToolMergeCells, {{1, 1}, {1, 2}}));
  // The merged cell reaches into the removed column and the next, so it survives with its words.
  // "ink" stood in that column alone and goes with it. The numbers move from column 3 to column 2.
  ASSERT_TRUE(Do(qvCommandToolRemoveColumn, {{2, 1}}));
  EXPECT_EQ(TextOf(1, 1) + '|' + TextOf(2, 1), "pens|");
  EXPECT_EQ(TextOf(1, 2) + '|' + TextOf(2, 2), "12|7");
}

TEST(FoundParagraph, GoesOnBreakingWhereItDoes) {
  IqvDocument document = SamplePage{At(10, 80, "Pens and ink for all") +
                                    At(10, 68, "of our new printers,") + At(10, 56, "and paper.")}
                             .Open();
  document.SetReportState(IqvReportState::qvReportStateDesign);
  // Joins the three lines into one text first; the size check below makes sure of that, since
  // separate lines would prove nothing about where a paragraph breaks.
  ASSERT_TRUE(document.OptimizeDocument(2, 1));
  ASSERT_EQ(document.GetPage(1).Objects().size(), 1U);
  const Picture before = PictureOf(document);
  document.SelectAllObjects(true);
  ASSERT_TRUE(document.DoCommandTool(qvCommandToolConvToTable));
  EXPECT_EQ(PictureOf(document).Difference(before), IqvRectangle());
}

TEST(FoundValue, StaysCutOffUntilSomebodyWritesInIt) {
  // The clip ends at 70, so the long words are cut off just before the "12" at 72. The table has
  // to keep the cut, or the words would run into the number.
  IqvDocument document = SamplePage{"q 10 70 60 20 re W n" + At(10, 80, "Some long words") + " Q " +
                                    At(72, 80, "12") + At(10, 40, "Ink") + At(72, 40, "7")}
                             .Open();
  const Picture before = SavedFile(document).Show(Reader::Poppler);
  document.SetReportState(IqvReportState::qvReportStateDesign);
  document.SelectAllObjects(true);
  ASSERT_TRUE(document.DoCommandTool(qvCommandToolConvToTable));
  IqvDocument again = ReopenWithDesign(document);
  const std::string cell = again.GetPage(1).Objects().back().Name() + ".Cells[1,1]";
  ASSERT_TRUE(again.ObjectByName(cell).Attribute("Locked").SetValue(true));
  for (IqvDocument* const shown : {&document, &again})
    EXPECT_EQ(SavedFile(*shown).Show(Reader::Poppler).Difference(before), IqvRectangle());
  // Reads the place anew at each call, as it changes with the text.
  const auto height = [&] {
    const IqvRectangle place = document.ObjectByName(cell).Coordinates();
    return place.bottom - place.top;
  };
  const int former = height();
  ASSERT_TRUE(document.ObjectByName(cell).Attribute("Text").SetValue("Some other words"));
  EXPECT_GE(height(), former + 100);  // they break before the next value
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).Difference(before), IqvRectangle());
}

// A large letter beside several rows, letters with an outline, and words under white.
TEST(FoundWords, LookAsTheyDid) {
  // The order of drawing matters: "former" lies under a white box and "new" on top of it. If the
  // conversion changed that order, the hidden word would come up or the new one would vanish. "2
  // Tr" fills and outlines the letters of "bold", and "0 Tr" ends that.
  IqvDocument document =
      SamplePage{"BT /F 36 Tf 10 62 Td (R) Tj ET " + At(40, 80, "beside") + At(130, 80, "1") +
                 At(40, 68, "it") + At(130, 68, "2") + "2 Tr 0.4 w " + At(10, 44, "bold") +
                 "0 Tr " + At(130, 44, "3") + At(10, 20, "former") + "1 g 5 15 80 15 re f 0 g " +
                 At(12, 20, "new") + At(130, 20, "4")}
          .Open();
  const Picture before = SavedFile(document).Show(Reader::Poppler);
  document.SetReportState(IqvReportState::qvReportStateDesign);
  document.SelectAllObjects(true);
  ASSERT_TRUE(document.DoCommandTool(qvCommandToolConvToTable));
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).Difference(before), IqvRectangle());
}

TEST_F(FoundTable, ASumKnowsWhatIsDesignedNow) {
  const IqvObject sum = Cell(1, 2);
  // The cells are named inside the formula, and their texts are added as numbers: 12 + 7 is 19,
  // not "127". After the second cell becomes 30 the result is 42, still in the design state and
  // with no step between to work it out again.
  sum.Attribute("Value").SetValue("=\"" + table + ".Cells[1,3]\".Text + \"" + table +
                                  ".Cells[2,3]\".Text");
  EXPECT_EQ(sum.Attribute("Result").Value().ToString(), "19");
  Cell(2, 3).Attribute("Text").SetValue("30");
  EXPECT_EQ(sum.Attribute("Result").Value().ToString(), "42");
}

}  // namespace
