// Tables under the mouse.
#include "tests/managed/view/shown_document.h"

namespace {

// Four rows and three columns; a cell's name has the row first, then the column.
IqvDocument MakeSheet() {
  IqvDocument document;
  document.InitTable(4, 3);
  return document;
}

Spot MiddleOf(const IqvObject& cell) {
  const IqvRectangle rect = cell.Coordinates();
  return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

TEST(Cells, OfATableDocumentAreSelectedAndSized) {
  ShownDocument shown(MakeSheet(), 900, 600);
  IqvDocument& document = shown.document;
  // Looks the cell up at each call, so its coordinates are those after the latest change.
  const auto cell = [&](const char* place) {
    return document.ObjectByName(std::string("Cells") + place);
  };
  shown.Design();
  // The drag touches two opposite corners of a block. The other two, [3,1] and [2,2], must be
  // selected with them, and the neighbours outside must not.
  shown.Drag(MiddleOf(cell("[2,1]")), MiddleOf(cell("[3,2]")));
  EXPECT_TRUE(cell("[3,1]").Selected() && cell("[2,2]").Selected());
  EXPECT_FALSE(cell("[1,1]").Selected() || cell("[2,3]").Selected());
  const IqvRectangle corner = cell("[3,2]").Coordinates();
  const int y = MiddleOf(cell("[3,2]")).y;
  // The frame runs around the block: black at its right edge, but not at the inner edge between
  // its two columns.
  EXPECT_EQ(shown.ColorAt(shown.At({corner.right, y})), 0);
  EXPECT_NE(shown.ColorAt(shown.At({corner.left, y})), 0);
  EXPECT_TRUE(shown.Do(qvCommandToolMergeCells));
  EXPECT_EQ(shown.CountStalePixels(), 0);
  // Splits the merged cell again, since the steps below need [3,2] on its own.
  document.Undo();

  const IqvRectangle first = cell("[1,1]").Coordinates();
  // Ten units, half a point, inside the cell: near enough to take hold of its edge.
  const Spot edge{first.right - 10, MiddleOf(cell("[1,1]")).y};
  shown.Mouse(MouseKind::Move, shown.At(edge));
  EXPECT_EQ(shown.cursor, IqvCursor::SizeAcross);
  shown.Drag(edge, {edge.x - 500, edge.y});
  EXPECT_EQ(cell("[4,1]").Coordinates().right, first.right - 500);
  // Without shift the neighbour gives way: the first column loses 500, the second gains them, and
  // its right edge stays.
  EXPECT_EQ(cell("[3,2]").Coordinates().right, corner.right);
  const Spot bottom{200, first.bottom - 10};
  // With shift the rows below are pushed instead, so the third row starts 400 further down.
  shown.Drag(bottom, {200, bottom.y + 400}, {.shift = true});
  EXPECT_EQ(cell("[3,2]").Coordinates().top, corner.top + 400);
  document.Undo();
  document.Attribute("SizeableRows").SetValue(false);
  shown.Drag(bottom, {200, bottom.y + 400});
  EXPECT_EQ(cell("[1,1]").Coordinates().bottom, first.bottom);
}

TEST(Cells, AreTypedIntoByReadersOnlyWhereTheyAreEditable) {
  ShownDocument shown(MakeSheet(), 900, 600);
  const IqvObject label = shown.document.ObjectByName("Cells[1,1]");
  const IqvObject input = shown.document.ObjectByName("Cells[1,2]");
  input.Attribute("Editable").SetValue(true);
  shown.Design();
  shown.DoubleClick(MiddleOf(label));
  shown.SendText("Price");
  shown.Do(qvCommandToolRunDocument);
  for (const IqvObject& cell : {input, label}) {
    // The label comes last, so its "12" must not end up in the input that was clicked before
    // either; that would read "Price 1212".
    shown.Click(MiddleOf(cell));
    shown.SendText("12");
  }
  EXPECT_THAT(SavedFile(shown.document).Texts(), ElementsAre("Price 12"));
}

TEST(Cells, AreFilledOneAfterTheOther) {
  ShownDocument shown(MakeSheet(), 900, 600);
  for (const char* const name : {"Cells[1,2]", "Cells[3,1]"})
    shown.document.ObjectByName(name).Attribute("Editable").SetValue(true);
  for (const char* const typed : {"first", "second", " of two"}) {
    // Goes on to the next cell before typing. The text that starts with a space goes back, and is
    // added behind "first".
    shown.Press(IqvKey::Tab, {.shift = *typed == ' '});
    shown.SendText(typed);
  }
  EXPECT_THAT(SavedFile(shown.document).Texts(), ElementsAre("first of two second"));
}

TEST(Cells, OfATableOnAPageAreFilledInTurnWithItsFields) {
  IqvDocument document;
  document.InitBlank();
  const IqvObject table = document.GetPage(1).CreateObject(qvObjectTypeTable, "table");
  table.SetCoordinates({1000, 1000, 7000, 3000});
  const IqvObject field = document.GetPage(1).CreateObject(qvObjectTypeField, "field");
  field.SetCoordinates({1000, 5000, 4000, 5400});
  const IqvObject first = document.ObjectByName("table.Cells[1,1]");
  const IqvObject last = document.ObjectByName("table.Cells[2,2]");
  for (const IqvObject& cell : {first, last})
    cell.Attribute("Editable").SetValue(true);
  // The handles taken above are still used after the document has moved into the view.
  ShownDocument shown(std::move(document), 900, 600);
  shown.Click(MiddleOf(first));
  for (const char* const typed : {"12", "34", "56", "78"}) {
    shown.SendText(typed);
    // Tab leads from [1,1] to [2,2] and on to the field. After "56" shift leads back, so "78"
    // joins "34" in [2,2].
    shown.Press(IqvKey::Tab, {.shift = *typed == '5'});
  }
  EXPECT_EQ(first.Attribute("Value").Value().ToString(), "12");
  EXPECT_EQ(last.Attribute("Value").Value().ToString(), "3478");
  EXPECT_EQ(field.Attribute("Value").Value().ToString(), "56");
}

TEST(Cells, HaveGridLinesAndBandsOnlyInTheView) {
  ShownDocument shown(MakeSheet(), 900, 600);
  const IqvObject cell = shown.document.ObjectByName("Cells[2,1]");
  // Nine units right of the cell's edge, where the grid line is drawn.
  const Pixel edge = shown.At({cell.Coordinates().right + 9, MiddleOf(cell).y});
  EXPECT_EQ(shown.ColorAt(edge), IqvColor(240, 240, 240));
  shown.Do(qvCommandToolViewGrids);
  EXPECT_EQ(shown.ColorAt(edge), IqvColor(255, 255, 255));
  shown.document.ObjectByName("Rows[2]").Attribute("RowType").SetValue(1);
  EXPECT_EQ(shown.ColorAt({shown.ruler_depth + 1, shown.At({0, cell.Coordinates().top}).y}), 0);

  cell.Attribute("BackColor").SetValue(0xFF);
  AddBox(shown.document.CurrentPage(), {0, 0, 4000, 4000}, 0xFF00);
  std::vector<std::uint32_t> pixels(200 * 200);
  shown.document.DrawAllRows({{pixels, 200}});
  // One pixel stands for 20 units, so y / 20 is the row in the buffer. The cell's red is 0xFF as
  // an attribute but 0xFFFF0000 as a pixel, and it must show although the green box covers the
  // same place.
  EXPECT_EQ(pixels[MiddleOf(cell).y / 20 * 200 + 10], 0xFFFF0000);
}

TEST(Cells, OfATableOnAPageAreReachedWhileItIsOpen) {
  ShownDocument shown(MakePages(1));
  shown.Design();
  shown.Do(qvCommandToolTable);
  shown.Drag({3000, 3000}, {9000, 6000});
  shown.Do(qvCommandToolSelect);
  const IqvObject table = shown.document.CurrentPage().Objects().back();
  const IqvObject cell = shown.document.ObjectByName(table.Name() + ".Cells[1,1]");
  // A table that was just drawn is still open, so a click reaches its cell. After a click
  // elsewhere the same click takes the whole table, until a double click opens it again.
  shown.Click(MiddleOf(cell));
  EXPECT_TRUE(cell.Selected());
  shown.Click({500, 500});
  shown.Click(MiddleOf(cell));
  EXPECT_TRUE(table.Selected() && !cell.Selected());
  shown.DoubleClick(MiddleOf(cell));
  shown.Click(MiddleOf(cell));
  EXPECT_TRUE(!table.Selected() && cell.Selected());
  EXPECT_EQ(shown.CountStalePixels(), 0);
}

TEST(Cells, AreFormattedTogether) {
  ShownDocument sheet(MakeSheet(), 900, 600);
  ShownDocument page(MakePages(1));
  const IqvObject table = page.document.CurrentPage().CreateObject(qvObjectTypeTable, "t");
  table.SetCoordinates({3000, 3000, 9000, 6000});
  for (ShownDocument* const shown : {&sheet, &page}) {
    IqvDocument& document = shown->document;
    const std::string cells = shown == &page ? "t.Cells" : "Cells";
    const IqvObject first = document.ObjectByName(cells + "[1,1]");
    const IqvObject second = document.ObjectByName(cells + "[1,2]");
    const auto color = [](const IqvObject& cell) {
      return cell.Attribute("BackColor").Value().ToInt();
    };
    // Nothing is selected yet, so there is nothing to set.
    EXPECT_FALSE(document.SetAttributeForMultipleSelection("BackColor", 0xFF));
    shown->Design();
    // On a page the table has to be opened first, or the drag would move it instead of selecting
    // cells.
    if (shown == &page) shown->DoubleClick(MiddleOf(first));
    shown->Drag(MiddleOf(first), MiddleOf(second));
    const int levels = document.UndoLevels();
    EXPECT_TRUE(document.SetAttributeForMultipleSelection("BackColor", 0xFF));
    EXPECT_TRUE(color(first) == 0xFF && color(second) == 0xFF);
    // Both cells change in one step, so a single undo brings back both.
    EXPECT_EQ(document.UndoLevels(), levels + 1);
    document.Undo();
    EXPECT_TRUE(color(first) == IqvNoColor && color(second) == IqvNoColor);
    EXPECT_FALSE(document.SetAttributeForMultipleSelection("Colour", 0xFF));
  }
}

}  // namespace
