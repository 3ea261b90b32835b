// Tables as a host makes and changes them.
#include "tests/managed/host.h"
#include "tests/managed/reopen.h"

namespace {

using enum IqvCommandTool;

// Each test gets a fresh document and usually fills a three by three table through MakeTable. Do
// then runs commands on chosen cells, and Shown turns the whole table into one string, so that a
// single comparison covers texts, row and column counts and merged ranges.
class Tables : public testing::Test {
 protected:
  Tables() { document.InitBlank(); }

  // Three rows of three cells, each of which says where it began: "a1" to "c3".
  void MakeTable() {
    const IqvObject table = document.GetPage(1).CreateObject(qvObjectTypeTable, "t");
    ASSERT_TRUE(table.Attribute("Rows").SetValue(3) && table.Attribute("Columns").SetValue(3));
    // The columns become 2000 wide and the rows 600 high, so Cell(2, 2) covers 3000 to 5000 across
    // and 2600 to 3200 down. The coordinates and sampled points in the tests rest on these
    // numbers.
    ASSERT_TRUE(table.SetCoordinates({1000, 2000, 7000, 3800}));
    Fill();
  }
  void Fill() {
    for (int row = 1; row <= 3; ++row) {
      // The letter gives the column and the digit the row, the reverse of Cell's arguments:
      // Cell(2, 3) gets "c2". Each SetValue is an undo step of its own.
      for (int column = 1; column <= 3; ++column)
        Cell(row, column).Attribute("Text").SetValue(char('a' + column - 1) + std::to_string(row));
    }
  }
  // Cells are looked up by name each time, so after rows or columns come or go the same numbers
  // may give another cell. Past the table's edge the result tests false, which is what ends the
  // loops in Shown.
  IqvObject Cell(int row, int column) const {
    return document.ObjectByName(prefix + "Cells[" + std::to_string(row) + "," +
                                 std::to_string(column) + "]");
  }
  // Commands work on the selection, so what an earlier call selected has to be cleared first. The
  // pairs are row, then column.
  bool Do(IqvCommandTool command, std::initializer_list<std::pair<int, int>> cells) {
    document.SelectAllObjects(false);
    for (const auto& [row, column] : cells)
      Cell(row, column).SetSelected(true);
    return document.DoCommandTool(command);
  }
  // Row by row; "*" for a cell that has the rectangle of one before it.
  std::string Shown() const {
    std::string shown;
    std::vector<IqvRectangle> seen;
    for (int row = 1; Cell(row, 1); ++row, shown += '/') {
      for (int column = 1; const IqvObject cell = Cell(row, column); ++column) {
        // The cells of a merged range all report the rectangle of the whole range, so only the
        // first one met shows its text.
        const bool is_covered = std::ranges::count(seen, cell.Coordinates()) > 0;
        seen.push_back(cell.Coordinates());
        shown += (column > 1 ? "|" : "") +
                 (is_covered ? "*" : cell.Attribute("Text").Value().ToString());
      }
    }
    return shown;
  }
  void Reopen() {
    IqvMemoryStream file;
    ASSERT_TRUE(document.Save(file, IqvFileSaveOption::qvFileSaveAll));
    // Saving leaves the stream at its end, and reading has to start from the beginning.
    file.SetPosition(0);
    ASSERT_TRUE(OpenWithDesign(document, file));
  }

  IqvDocument document;
  // What stands before "Cells[" in a name. Tests change it to point the helpers at another table,
  // or empty it when the document itself is the table.
  std::string prefix = "t.";
};

TEST_F(Tables, EachCommandIsOneStepOfUndoAndKeepsMergedRangesRight) {
  MakeTable();
  // Each step starts from the table the one before it left. Two opposite corners are enough to
  // merge a range, and new lines go in before the chosen cell. The column added inside the merged
  // range widens it to three; removing the range's first row takes the joined text along, and b3
  // appears with its own text.
  const struct {
    IqvCommandTool command;
    std::initializer_list<std::pair<int, int>> cells;
    std::string shown;
  } steps[] = {
      {qvCommandToolMergeCells, {{2, 2}, {3, 3}}, "a1|b1|c1/a2|b2 c2\rb3 c3|*/a3|*|*/"},
      {qvCommandToolInsertRow, {{1, 1}}, "||/a1|b1|c1/a2|b2 c2\rb3 c3|*/a3|*|*/"},
      {qvCommandToolInsertColumn, {{2, 3}}, "|||/a1|b1||c1/a2|b2 c2\rb3 c3|*|*/a3|*|*|*/"},
      {qvCommandToolRemoveRow, {{1, 1}, {3, 1}}, "a1|b1||c1/a3|b3|*|*/"},
      {qvCommandToolRemoveColumn, {{1, 3}}, "a1|b1|c1/a3|b3|*/"},
      {qvCommandToolSplitCells, {{2, 3}}, "a1|b1|c1/a3|b3|c3/"},
  };
  const IqvObject a2 = Cell(2, 1);
  std::vector<std::string> history{Shown()};
  for (const auto& [command, cells, shown] : steps) {
    ASSERT_TRUE(Do(command, cells));
    EXPECT_EQ(history.emplace_back(Shown()), shown);
  }
  // The fourth step removed the row of a2. The handle taken before it goes dead, and comes alive
  // again once that step is undone.
  EXPECT_FALSE(a2.IsAlive());
  // Two rows are left here, and removing all of them is refused, as is merging a single cell.
  // Neither refusal may leave an undo step, or the loop below would be out of step with the
  // history.
  EXPECT_FALSE(Do(qvCommandToolRemoveRow, {{1, 1}, {2, 1}}));
  EXPECT_FALSE(Do(qvCommandToolMergeCells, {{1, 1}}));
  // history[0] is the table before any command, so undoing the step at index 5 must give
  // history[5].
  for (std::size_t step = std::size(steps); step-- > 0;) {
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(Shown(), history[step]);
  }
  EXPECT_EQ(a2.Name(), "Cells[2,1]");
  // One more undo goes back past the commands to the last SetValue of Fill, which empties c3.
  ASSERT_TRUE(document.Undo());
  EXPECT_EQ(Shown(), "a1|b1|c1/a2|b2|c2/a3|b3|/");
  while (document.Redo()) {
  }
  EXPECT_EQ(Shown(), history.back());
}

TEST_F(Tables, FormulasGoOnReadingTheirCellsWhenLinesComeAndGo) {
  MakeTable();
  // One in the table itself, and one in another table of the document.
  const IqvObject table = document.GetPage(1).CreateObject(qvObjectTypeTable, "other");
  table.SetCoordinates({1000, 8000, 9000, 9000});
  const IqvObject sum = Cell(3, 3), copy = document.ObjectByName("other.Cells[1,1]");
  Cell(1, 1).Attribute("Value").SetValue("=100");
  Cell(2, 1).Attribute("Value").SetValue("=20");
  for (const IqvObject& cell : {sum, copy})
    cell.Attribute("Value").SetValue("=\"t.Cells[1,1]\".Result + \"t.Cells[2, 1]\".Result");
  const auto results = [&] {
    return sum.Attribute("Result").Value().ToString() + ' ' +
           copy.Attribute("Result").Value().ToString();
  };
  // The new row pushes the 20 down to row 3 and the new column pushes both numbers to column 2,
  // yet the sum stays 120. The first removal takes the empty row; the second takes the 20 itself,
  // and both formulas turn to an error.
  const struct {
    IqvCommandTool command;
    std::pair<int, int> cell;
    std::string results;
  } steps[] = {{qvCommandToolInsertRow, {2, 1}, "120 120"},
               {qvCommandToolInsertColumn, {1, 1}, "120 120"},
               {qvCommandToolRemoveRow, {2, 1}, "120 120"},
               {qvCommandToolRemoveRow, {2, 1}, "\"!error\" \"!error\""}};
  for (const auto& [command, cell, expected] : steps) {
    ASSERT_TRUE(Do(command, {cell}));
    EXPECT_EQ(results(), expected);
  }
  for (std::size_t i = 0; i < std::size(steps); ++i) {
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(results(), "120 120");
  }
  while (document.Redo()) {
  }
  EXPECT_EQ(results(), "\"!error\" \"!error\"");
}

TEST_F(Tables, SizesOfCellsAndOfTheWholeFollowEachOther) {
  MakeTable();
  const IqvObject table = document.ObjectByName("t");
  EXPECT_EQ(Cell(2, 2).Coordinates(), (IqvRectangle{3000, 2600, 5000, 3200}));
  // A cell's width is that of its whole column. With column 1 and row 1 at zero, Cell(2, 2) moves
  // to the table's corner and the table shrinks by 2000 and 600, but no cell changes its name.
  ASSERT_TRUE(Cell(3, 1).Attribute("Width").SetValue(0));
  ASSERT_TRUE(document.ObjectByName("t.Rows[1]").Attribute("Height").SetValue(0));
  EXPECT_EQ(Cell(2, 2).Coordinates(), (IqvRectangle{1000, 2000, 3000, 2600}));
  EXPECT_EQ(Cell(2, 2).Name(), "Cells[2,2]");
  EXPECT_EQ(table.Coordinates(), (IqvRectangle{1000, 2000, 5000, 3200}));
  ASSERT_TRUE(document.Undo() && document.Undo());

  // On its way it is squeezed to nothing.
  const IqvObject middle = Cell(2, 2);
  // The right edge stays at 7000, so the table is 1 wide for a moment. Widened to 3000, it must
  // still give each column an equal 1000.
  table.Attribute("Left").SetValue(6999);
  table.Attribute("Right").SetValue(9999);
  EXPECT_EQ(middle.Coordinates(), (IqvRectangle{7999, 2600, 8999, 3200}));
  ASSERT_TRUE(document.Undo() && document.Undo());
  EXPECT_EQ(middle.Coordinates(), (IqvRectangle{3000, 2600, 5000, 3200}));
  EXPECT_FALSE(table.Attribute("Rows").SetValue(2'000'000'000));
}

TEST_F(Tables, AreDrawnAndComeBackFromTheirDesignAndAsCopies) {
  constexpr int red = IqvColor(255, 0, 0), blue = IqvColor(0, 0, 255);
  MakeTable();
  ASSERT_TRUE(Do(qvCommandToolMergeCells, {{1, 2}, {1, 3}}));
  Cell(1, 2).Attribute("BackColor").SetValue(red);
  Cell(3, 3).Attribute("TitleText").SetValue("title");
  Cell(3, 1).Attribute("HorzBorders").SetValue(2);
  Cell(3, 1).Attribute("BorderWidth").SetValue(4);
  Cell(3, 1).Attribute("BorderColor").SetValue(blue);
  const std::string shown = Shown();
  const SavedFile file(document);
  EXPECT_THAT(file.Texts(), ElementsAre("a1 b1 c1 a2 b2 c2 a3 b3 c3 title"));
  const Picture picture = file.Show(Reader::Poppler);
  // This point lies in the covered cell (1, 3), so the color has to fill the whole merged range.
  // Blue belongs at the bottom edge of Cell(3, 1), 3800, and not at its top, 3200.
  EXPECT_EQ(picture.ColorAt(6800, 2100), red);
  EXPECT_EQ(picture.ColorAt(2500, 3800), blue);
  EXPECT_NE(picture.ColorAt(2500, 3200), blue);

  Reopen();
  EXPECT_EQ(document.GetPage(1).ObjectCount(), 1);
  EXPECT_EQ(Shown(), shown);
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).Difference(picture), IqvRectangle());
  document.GetPage(1).CreateObjectCopy(document.ObjectByName("t"), "copy");
  // The original is changed and then deleted, to show that the copy has cells of its own.
  Cell(2, 1).Attribute("Text").SetValue("changed");
  EXPECT_THAT(SavedFile(document).Texts().at(0), HasSubstr("changed"));
  ASSERT_TRUE(document.ObjectByName("t").Delete(true));
  prefix = "copy.";
  EXPECT_EQ(Shown(), shown);
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).Difference(picture), IqvRectangle());

  // The table turns with its page.
  ASSERT_TRUE(document.RotatePage(1, static_cast<IqvRotatePageOption>(90)));
  // The turned page is as wide as the upright one was high, at 20 units to a pixel. A point (x, y)
  // moves to (width - y, x).
  const int width = picture.height * 20;
  const Picture turned = SavedFile(document).Show(Reader::Poppler);
  EXPECT_EQ(turned.ColorAt(width - 2100, 6800), red);
  EXPECT_EQ(turned.ColorAt(width - 3800, 2500), blue);
}

TEST_F(Tables, ATableDocumentSharesItsPageAmongItsCells) {
  prefix.clear();
  EXPECT_FALSE(document.InitTable(0, 3));
  document.Attribute("RowHeight").SetValue(400);
  ASSERT_TRUE(document.InitTable(3, 3));
  EXPECT_FALSE(document.Modified());
  const int width = document.PageWidth() / 3;
  EXPECT_EQ(document.Attribute("CellWidth").Value().ToInt(), width);
  // Two rows of 400 lie above row 3, so it starts at 800.
  EXPECT_EQ(Cell(3, 2).Coordinates(), (IqvRectangle{width, 800, 2 * width, 1200}));
  Fill();
  ASSERT_TRUE(Do(qvCommandToolMergeCells, {{1, 1}, {2, 1}}));
  Reopen();
  EXPECT_EQ(Shown(), "a1\ra2|b1|c1/*|b2|c2/a3|b3|c3/");

  ASSERT_TRUE(document.InitTable(100, 1));
  Cell(100, 1).Attribute("Text").SetValue("last");
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("last"));
}

TEST_F(Tables, EditableCellsInviteWhileTheDocumentRuns) {
  constexpr int yellow = IqvColor(255, 255, 0);
  MakeTable();
  Cell(1, 1).Attribute("Value").SetValue("unseen");
  Cell(2, 2).Attribute("Value").SetValue("typed");
  Cell(2, 2).Attribute("Editable").SetValue(true);
  document.Attribute("EditBackColor").SetValue(yellow);
  // Saved before the state and the color change, so the checks at the end still see the running
  // document: "typed" replaces b2 in the editable cell, while "unseen" does not replace a1.
  const SavedFile running(document);
  document.SetReportState(IqvReportState::qvReportStateDesign);
  EXPECT_THAT(document.GetPageText(1), HasSubstr("b2"));
  document.Attribute("EditBackColor").SetValue(-1);
  EXPECT_THAT(running.Texts(), ElementsAre("a1 b1 c1 a2 typed c2 a3 b3 c3"));
  EXPECT_EQ(running.Show(Reader::Poppler).ColorAt(4800, 2700), yellow);
}

TEST_F(Tables, MergingThatPointsAnywhereLeavesCellsAlone) {
  MakeTable();
  const std::string shown = Shown();
  // Values before, beyond and far beyond the table's three lines; none may hide a cell or alter a
  // rectangle, whichever option is set.
  for (const int value : {-1, 7, 2'000'000'000, 0}) {
    for (const char* name : {"xMain", "yMain", "xSpan", "ySpan"})
      Cell(3, 3).Attribute(name).SetValue(value);
    for (const int option : {16, 1}) {
      Cell(3, 3).Attribute("MergeOption").SetValue(option);
      EXPECT_EQ(Shown(), shown);
      EXPECT_THAT(document.GetPageText(1), HasSubstr("c3"));
    }
  }
  // Commands must still work with these values left in the cell.
  EXPECT_TRUE(Do(qvCommandToolRemoveRow, {{3, 3}}));
}

}  // namespace
