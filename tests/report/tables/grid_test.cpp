// What only the view and importers ask of tables, and the grid that is found in texts.
#include <gmock/gmock.h>

#include "report/tables/table.h"
#include "report/text/object/text.h"
#include "tests/report/test_document.h"

namespace {

// Gives each test a fresh document, whose page is filled with texts in a fixed-width font. All
// places are in twips from the upper left corner.
class Grid : public testing::Test {
 protected:
  void AddText(const char16_t* words, const qvRect& place) {
    auto text = qvMakeRef<qvText>(document.get());
    text->SetBoundRect(place);
    text->SetAttribute(u"TextFont", u"Courier,8");
    text->SetAttribute(u"Text", words);
    document->AddObject(text, 0);
  }
  // Relies on the new table being the last object of the page; the reference stays good as long as
  // the page keeps that table.
  qvTableGrid& Convert(qvReportDoc::TableScope scope) {
    EXPECT_EQ(document->ConvertToTable(0, scope), S_OK);
    return dynamic_cast<qvTable&>(*document->GetPage(0)->GetObjects().back()).GetGrid();
  }
  // Reads the first row only. A merged cell counts with the width of its own column, not with all
  // that it covers.
  static std::vector<std::int32_t> WidthsOf(const qvTableGrid& grid) {
    std::vector<std::int32_t> widths;
    for (const qvRef<qvReportCell>& cell : grid.GetRows().front()->GetCells())
      widths.push_back(cell->GetWidth());
    return widths;
  }

  qvRef<qvReportDoc> document = MakeTestDocument();
};

TEST_F(Grid, GapsBetweenColumnsAreColumnsAndNoTextIsLost) {
  document->GetPage(0)->SetDisplayedSize({12240, 10000});
  AddText(u"left", {1000, 1000, 3000, 1200});
  AddText(u"right", {4000, 1000, 6000, 1200});
  AddText(u"on top of it", {4040, 1000, 6000, 1200});
  AddText(u"x", {2005, 2000, 2035, 2200});
  const qvTableGrid& grid = Convert(qvReportDoc::TableScope::Page);
  EXPECT_NEAR(grid.GetTable()->GetIntegerRect().left, 1000, 40);
  EXPECT_EQ(document->GetPage(0)->GetObjects().size(), 2);
  // The two texts overlap, so they share a cell, joined by a blank. It is in column 2 because the
  // gap is column 1.
  EXPECT_EQ(AttributeText(*grid.GetCell(0, 2), u"Text"), "right on top of it");
  // The texts before the gap have most of its room.
  EXPECT_THAT(WidthsOf(grid), testing::ElementsAre(2920, 80, 2080));
  // Nothing is left to convert, which is a result of its own and no error.
  EXPECT_EQ(document->ConvertToTable(0, qvReportDoc::TableScope::Page), S_FALSE);
}

// A text below them ends among those that are in line at their right.
TEST_F(Grid, TextsInLineShareTheirColumnWhereverTheyBegin) {
  document->GetPage(0)->SetDisplayedSize({12240, 10000});
  // The width also moves the row down. The numbers begin at 5600, 5300 and 5000, but all end at
  // 6000.
  for (const std::int32_t width : {400, 700, 1000}) {
    AddText(u"name", {1000, 1000 + width, 1900, 1200 + width});
    AddText(u"1.00", {6000 - width, 1000 + width, 6000, 1200 + width});
  }
  // Ends at 5500, beyond the beginning of two of the numbers, and leaves no free gap between the
  // columns.
  AddText(u"total of all names", {1000, 3000, 5500, 3200});
  const qvTableGrid& grid = Convert(qvReportDoc::TableScope::Page);
  for (std::size_t row = 0; row < 3; ++row) {
    EXPECT_EQ(AttributeText(*grid.GetCell(row, 1), u"Text"), "1.00");
    EXPECT_EQ(AttributeText(*grid.GetCell(row, 1), u"HorzAlign"), "3");
  }
}

TEST_F(Grid, OfAReportOnlyTheBandOfItsTableDecidesAboutColumns) {
  for (int row = 0; row < 5; ++row) {
    AddText(u"name", {1000, 2000 + 600 * row, 3000, 2200 + 600 * row});
    AddText(u"1.00", {4000, 2000 + 600 * row, 6000, 2200 + 600 * row});
  }
  // These two stand above the name column with a gap from 1900 to 2200. If they counted, that
  // column would be split; the 3 are names, gap and numbers.
  AddText(u"to", {1600, 500, 1900, 700});
  AddText(u"whom", {2200, 500, 2800, 700});
  EXPECT_EQ(Convert(qvReportDoc::TableScope::Report).GetColumnCount(), 3);

  // Without a band it is a page like any other.
  AddText(u"alone", {1000, 8000, 3000, 8200});
  EXPECT_EQ(AttributeText(*Convert(qvReportDoc::TableScope::Report).GetCell(0, 0), u"Text"),
            "alone");
}

TEST_F(Grid, TheMouseFindsSelectsAndSizesCells) {
  const auto table = qvMakeRef<qvTable>(*document);
  table->SetBoundRect(qvRect{100, 100, 100, 100});
  qvTableGrid& grid = table->GetGrid();
  grid.SetSize(3, 3);  // of 1000 by 200
  // The merged cell covers rows 0 and 1 of columns 1 and 2, from 1100, 100 to 3100, 500.
  grid.MergeCells({{0, 1}, {1, 2}});
  // 1070 is 30 before the edge at 1100, and 690 is 10 before the one at 700. The point 2090, 290
  // is as near to 2100 and 300, but the merge covers those edges. Points beside the table give no
  // cell and still set the hit to Inside.
  const struct {
    qvPoint point;
    const qvReportCell* cell;
    int hit = qvTableGrid::Inside;
  } spots[] = {{{500, 150}, grid.GetCell(0, 0)},
               {{1070, 150}, grid.GetCell(0, 0), qvTableGrid::RightEdge},
               {{500, 690}, grid.GetCell(2, 0), qvTableGrid::BottomEdge},
               {{2090, 290}, grid.GetCell(0, 1)},
               {{50, 150}, nullptr},
               {{500, 750}, nullptr}};
  for (const auto& [point, cell, wanted] : spots) {
    int hit = -1;
    EXPECT_EQ(grid.RowFromPoint(point, &hit), cell);
    EXPECT_EQ(hit, wanted) << point.x;
  }
  // The rectangle crosses the line at 500 between the merged cell and the last row. The bounds
  // then take in column 1 as well, because the merged cell begins there.
  EXPECT_THAT(grid.SelectCellsInRect({2500, 450, 2600, 550}),
              testing::ElementsAre(grid.GetCell(0, 1), grid.GetCell(2, 2)));
  EXPECT_EQ(grid.GetSelectedCellsBounds(), (qvCellRange{{0, 1}, {2, 2}}));

  // Without a shift the table keeps its size. Column 1 takes the 600 that column 0 gives up, and
  // row 1 gets 400 of the 900, which is all that it and row 2 had. So the merged cell still ends
  // at 700.
  grid.SetColumnWidth(0, 400, qvTableGrid::Shift::No);
  grid.SetRowHeight(1, 900, qvTableGrid::Shift::No);
  EXPECT_THAT(WidthsOf(grid), testing::ElementsAre(400, 1600, 1000));
  EXPECT_EQ(grid.GetCell(0, 1)->GetIntegerRect(), (qvRect{500, 100, 3100, 700}));
}

}  // namespace
