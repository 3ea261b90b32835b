#include "export/flow/excel/sheet_columns.h"

#include <gmock/gmock.h>

#include "export/flow/excel/table_blocks.h"

namespace {

using Texts = std::vector<qvSheetColumns::Text>;
using Edges = std::vector<std::pair<int, int>>;

// Rows of numbers that are in line.
Texts MakeRows(const Edges& columns, std::size_t rows = 3) {
  Texts texts;
  for (std::size_t row = 0; row < rows; ++row) {
    for (std::size_t line = 0; line < columns.size(); ++line)
      texts.push_back({row, columns[line].first, columns[line].second, line});
  }
  return texts;
}

std::vector<int> PlacesOf(const qvSheetColumns& sheet, std::size_t table, std::size_t columns) {
  std::vector<int> places;
  for (std::size_t column = 0; column < columns; ++column)
    places.push_back(sheet.GetRange(table, column).first);
  return places;
}

// The fewer columns a page has, the less it knows where they lie; and a long line lies on all.
TEST(SheetColumns, TablesThatGoOnShareColumnsWhateverTheyLack) {
  qvSheetColumns sheet;
  sheet.AddTable({{0, 0, 9000}});
  for (const Edges& columns : {Edges{{0, 1000}, {3000, 4000}, {7000, 8000}},
                               {{0, 1200}, {2500, 4000}, {5000, 6000}, {7300, 8000}},
                               {{0, 900}, {5200, 6000}},
                               {{200, 2300}, {2600, 4800}}})
    sheet.AddTable(MakeRows(columns));
  sheet.Arrange();
  EXPECT_EQ(sheet.GetRange(0, 0).last, 3);
  EXPECT_THAT(PlacesOf(sheet, 1, 3), testing::ElementsAre(0, 1, 3));
  EXPECT_THAT(PlacesOf(sheet, 2, 4), testing::ElementsAre(0, 1, 2, 3));
  EXPECT_THAT(PlacesOf(sheet, 3, 2), testing::ElementsAre(0, 2));
  EXPECT_THAT(PlacesOf(sheet, 4, 2), testing::ElementsAre(0, 1));
  EXPECT_EQ(sheet.GetGrid(2).widths.size(), 4u);
}

TEST(SheetColumns, MirroredMarginsMoveNoColumn) {
  qvSheetColumns sheet;
  for (const int margin : {1500, 900, 1500}) {
    sheet.AddTable(MakeRows(
        {{margin, margin + 800}, {margin + 2000, margin + 2500}, {margin + 4000, margin + 4700}}));
  }
  sheet.Arrange();
  for (const std::size_t table : {1u, 2u})
    EXPECT_EQ(PlacesOf(sheet, table, 3), PlacesOf(sheet, 0, 3)) << table;
}

// Of 200 columns each, which agree in half of them and lie between each other in the rest.
TEST(SheetColumns, NoSheetGetsMoreThanItCanHold) {
  qvSheetColumns sheet;
  for (const int shift : {0, 100}) {
    Edges columns;
    for (int at = 0; at < 200; ++at) {
      const int left = at * 200 + (at < 100 ? 0 : shift);
      columns.emplace_back(left, left + 60);
    }
    sheet.AddTable(MakeRows(columns));
  }
  sheet.Arrange();
  for (const std::size_t table : {0u, 1u})
    EXPECT_EQ(PlacesOf(sheet, table, 200).back(), 199);
}

// Two lines lie above two columns each, and a third one beside its own.
TEST(SheetColumns, HeadsStandAboveTheirNumbersInOrder) {
  qvSheetColumns sheet;
  Texts texts{{0, 1000, 1500, 10, true}, {0, 2100, 2500, 11, true}, {0, 3000, 3600, 12, true}};
  for (qvSheetColumns::Text text : MakeRows({{0, 600}, {1300, 1400}, {1900, 2000}, {3100, 3200}})) {
    ++text.row;
    texts.push_back(text);
  }
  sheet.AddTable(texts);
  sheet.Arrange();
  EXPECT_THAT(PlacesOf(sheet, 0, 7), testing::ElementsAre(1, 2, 3, 0, 1, 2, 3));
}

// None touches its numbers, and one stands nearer to others.
TEST(SheetColumns, HeadsMayStandFarFromTheirNumbersWhenEachColumnHasOne) {
  qvSheetColumns sheet;
  Texts texts{{0, 0, 300, 10, true}, {0, 2400, 2900, 11, true}, {0, 4200, 4300, 12, true}};
  for (qvSheetColumns::Text text : MakeRows({{0, 900}, {3300, 3700}, {5100, 5500}})) {
    ++text.row;
    texts.push_back(text);
  }
  sheet.AddTable(texts);
  sheet.Arrange();
  EXPECT_THAT(PlacesOf(sheet, 0, 6), testing::ElementsAre(0, 1, 2, 0, 1, 2));
}

// The head lies above two columns, and a line of numbers has made the first. The other one is that
// of a number alone, or of a line as well.
TEST(SheetColumns, HeadsOfASingleRowStandAboveItsNumbers) {
  struct Case {
    qvSheetColumns::Text head;
    qvSheetColumns::Text number;
  };
  for (const auto& [head, number] : {Case{{0, 3200, 4700, 5, true}, {1, 4200, 4700, 6}},
                                     Case{{0, 2950, 6700, 5, true}, {1, 5500, 6100, 2}}}) {
    qvSheetColumns sheet;
    Texts texts{{0, 0, 900, 7, true}, head, {1, 0, 900, 0}, number};
    for (qvSheetColumns::Text text : MakeRows({{0, 900}, {3000, 3600}, {5500, 6100}})) {
      text.row += 2;
      texts.push_back(text);
    }
    sheet.AddTable(texts);
    sheet.Arrange();
    EXPECT_EQ(sheet.GetRange(0, 1).first, sheet.GetRange(0, 3).first) << head.left;
  }
}

// A note like "(1)" has a column of its own, and the head begins where it does.
TEST(SheetColumns, HeadsStayWithTheirNumbersAboveANote) {
  qvSheetColumns sheet;
  Texts texts{
      {0, 0, 900, 5, true}, {0, 2650, 4100, 6, true}, {1, 0, 900, 7, true}, {1, 2655, 2800, 8}};
  for (qvSheetColumns::Text text : MakeRows({{0, 900}, {3000, 4000}, {5500, 6100}})) {
    text.row += 2;
    texts.push_back(text);
  }
  sheet.AddTable(texts);
  sheet.Arrange();
  EXPECT_EQ(sheet.GetRange(0, 1).first, sheet.GetRange(0, 5).first);
}

TEST(SheetColumns, TheNameOfAnAxisStandsBesideItsNumbers) {
  qvSheetColumns sheet;
  Texts texts{
      {0, 7000, 8100, 5, true}, {0, 8150, 8600, 6}, {1, 8000, 8600, 7}, {1, 9500, 9900, 8, true}};
  for (qvSheetColumns::Text text : MakeRows({{0, 900}, {3000, 3600}, {5500, 6100}})) {
    text.row += 2;
    texts.push_back(text);
  }
  sheet.AddTable(texts);
  sheet.Arrange();
  EXPECT_LT(sheet.GetRange(0, 0).first, sheet.GetRange(0, 1).first);
  EXPECT_EQ(sheet.GetRange(0, 1).first, sheet.GetRange(0, 2).first);
}

// One line alone, and as many as there are of numbers. They stand on the next page, where nothing
// is above them.
TEST(SheetColumns, WordsOnSeveralColumnsBeginWithTheFirst) {
  for (const std::size_t rows : {1u, 3u}) {
    qvSheetColumns sheet;
    sheet.AddTable(MakeRows({{0, 600}, {700, 1000}, {1100, 2400}, {2600, 3000}}));
    Texts words = MakeRows({{0, 600}, {700, 2400}}, rows);
    for (qvSheetColumns::Text& text : words)
      text.is_word = true;
    sheet.AddTable(words);
    sheet.Arrange();
    EXPECT_THAT(PlacesOf(sheet, 1, 2), testing::ElementsAre(0, 1)) << rows;
  }
}

// The sign of a fee is a text of its own, so its row needs a column more than that of the price.
TEST(SheetColumns, NoAmountFollowsOneThatStandsAside) {
  using Row = Texts;
  for (const Row& fee : {Row{{4, 3050, 3200, 3, true}, {4, 3250, 3600, 4}},
                         Row{{4, 3000, 3350, 3}, {4, 3400, 3550, 4, true}}}) {
    qvSheetColumns sheet;
    Texts texts = MakeRows({{0, 900}, {3000, 3600}});
    texts.insert(texts.end(), {{3, 0, 900, 0}, {3, 3000, 3600, 2}, {4, 0, 900, 0}});
    texts.insert(texts.end(), fee.begin(), fee.end());
    sheet.AddTable(texts);
    sheet.Arrange();
    EXPECT_EQ(sheet.GetRange(0, 7).first, sheet.GetRange(0, 1).first) << fee[0].left;
  }
}

// Narrower texts have made its column, and the one before reaches into the paragraph.
TEST(SheetColumns, LinesOfAParagraphStandBelowEachOther) {
  const Texts cells{{2, 0, 1100, 0}, {2, 1200, 4600, 1, true}, {2, 4700, 5500, 2}};
  for (const std::size_t first_line : {0u, 3u}) {
    Texts texts{{first_line, 1210, 1900, 3, true}, {first_line + 1, 1200, 1800, 3, true}};
    texts.insert(first_line == 0 ? texts.end() : texts.begin(), cells.begin(), cells.end());
    const std::size_t line = first_line == 0 ? 0 : cells.size();
    for (qvSheetColumns::Text text : MakeRows({{0, 1600}, {1650, 3000}, {3050, 4600}})) {
      text.row += 5;
      text.line += 4;
      texts.push_back(text);
    }
    qvSheetColumns sheet;
    sheet.AddTable(texts);
    sheet.Arrange();
    EXPECT_EQ(sheet.GetRange(0, line).first, 1) << first_line;
    EXPECT_EQ(sheet.GetRange(0, line + 1).first, 1) << first_line;
  }
}

// The lines of one stand lower than those of the other, so each has its row for itself.
TEST(SheetColumns, LinesOfParagraphsSideBySideStandBelowEachOther) {
  Texts texts{{0, 0, 1100, 3, true}, {0, 1255, 1310, 4, true}};
  for (std::size_t row = 1; row < 7; row += 2) {
    texts.push_back({row, 1290, 4500, 4, true});
    texts.push_back({row + 1, 0, 1100, 3, true});
  }
  for (qvSheetColumns::Text text : MakeRows({{0, 600}, {1250, 1310}, {1500, 2800}, {3000, 4600}})) {
    text.row += 7;
    text.line += 5;
    texts.push_back(text);
  }
  qvSheetColumns sheet;
  sheet.AddTable(texts);
  sheet.Arrange();
  for (std::size_t at = 2; at < 8; ++at)
    EXPECT_EQ(sheet.GetRange(0, at).first, sheet.GetRange(0, at % 2 == 0 ? 1 : 0).first) << at;
}

// Votes and percent have one head, and enough lines of them to be a table.
TEST(SheetColumns, HeadsFindTheNumbersBelowThemInTheNextTableOfThePage) {
  qvSheetColumns sheet;
  Texts heads = MakeRows({{0, 1210}, {1300, 2510}});
  for (qvSheetColumns::Text& text : heads)
    text.is_word = true;
  sheet.AddTable(heads);
  sheet.AddTable(MakeRows({{300, 600}, {800, 1200}, {1600, 1900}, {2100, 2500}}), true);
  sheet.Arrange();
  EXPECT_THAT(PlacesOf(sheet, 0, 2), testing::ElementsAre(0, 2));
}

// It begins beside the second column and ends above the third one.
TEST(SheetColumns, ALineAmongNumbersMovesNone) {
  qvSheetColumns sheet;
  Texts texts{{0, 1580, 1680, 10, true},
              {0, 2660, 2780, 11, true},
              {0, 3780, 3940, 12, true},
              {0, 4580, 5140, 13, true}};
  for (std::size_t row = 1; row < 13; row += 4) {
    texts.push_back({row, 2880, 3820, 14, true});
    texts.push_back({row, 7200, 9400, 4, true});
    for (qvSheetColumns::Text text :
         MakeRows({{1496, 1770}, {2666, 2850}, {3804, 3988}, {4912, 5188}, {7200, 8800}})) {
      text.row += row + 1;
      text.is_word = text.line == 4;
      texts.push_back(text);
    }
  }
  sheet.AddTable(texts);
  sheet.Arrange();
  const std::vector<int> heads = PlacesOf(sheet, 0, 4);
  for (std::size_t text = 4; text < texts.size(); ++text) {
    const std::size_t line = texts[text].line;
    if (line >= heads.size()) continue;
    EXPECT_EQ(sheet.GetRange(0, text).first, heads[line]) << text;
  }
}

TEST(TableBlocks, BeginWhereSeveralRowsHaveOtherColumns) {
  Texts texts;
  const auto add_rows = [&](std::size_t first, std::size_t end, const Edges& columns) {
    for (std::size_t row = first; row < end; ++row) {
      for (const auto& [left, right] : columns)
        texts.push_back({row, left, right});
    }
  };
  add_rows(0, 4, {{0, 190}, {200, 390}, {500, 600}});
  add_rows(4, 5, {{100, 290}, {300, 590}});  // a row alone is a heading
  add_rows(5, 8, {{0, 190}, {500, 600}});
  add_rows(8, 9, {{100, 490}});
  add_rows(9, 12, {{100, 290}, {300, 390}, {400, 590}});
  EXPECT_THAT(qvFindTableStarts(texts), testing::ElementsAre(0, 9));
}

}  // namespace
