#include "export/flow/excel/sheet_columns.h"

#include <gmock/gmock.h>

#include "export/flow/excel/table_blocks.h"

namespace {

using Columns = std::vector<qvSheetColumns::Column>;
using enum qvSheetColumns::Sharing;

std::vector<int> PlacesOf(const qvSheetColumns& sheet, std::size_t table, std::size_t columns) {
  std::vector<int> places;
  for (std::size_t column = 0; column < columns; ++column)
    places.push_back(sheet.GetRange(table, column).first);
  return places;
}

// The fewer columns a page has, the less it knows where they lie; and a long line lies on all.
TEST(SheetColumns, TablesThatGoOnShareColumnsWhateverTheyLack) {
  qvSheetColumns sheet;
  const Columns letter{{0, 9000, true}}, debits{{0, 1000}, {3000, 4000}, {7000, 8000}},
      all{{0, 1200}, {2500, 4000}, {5000, 6000}, {7300, 8000}}, credits{{0, 900}, {5200, 6000}},
      other{{200, 2300}, {2600, 4800}};
  sheet.AddTable(letter, WithOthers);
  for (const Columns& columns : {debits, all, credits, other})
    sheet.AddTable(columns, WithOthers);
  sheet.AddTable({{0, 100}, {100, 130}, {130, 8000}}, Never);
  sheet.Arrange();
  EXPECT_EQ(sheet.GetRange(0, 0).last, 3);
  EXPECT_THAT(PlacesOf(sheet, 1, 3), testing::ElementsAre(0, 1, 3));
  EXPECT_THAT(PlacesOf(sheet, 2, 4), testing::ElementsAre(0, 1, 2, 3));
  EXPECT_THAT(PlacesOf(sheet, 3, 2), testing::ElementsAre(0, 2));
  EXPECT_THAT(PlacesOf(sheet, 4, 2), testing::ElementsAre(0, 1));
  EXPECT_THAT(sheet.GetGrid(2).widths, testing::ElementsAre(1850, 2650, 2000, 1500));
  EXPECT_THAT(sheet.GetGrid(5).widths, testing::ElementsAre(100, 30, 7870));
}

// Of 200 columns each, which agree in half of them and lie between each other in the rest.
TEST(SheetColumns, NoSheetGetsMoreThanItCanHold) {
  qvSheetColumns sheet;
  for (const int shift : {0, 100}) {
    Columns columns;
    for (int at = 0; at < 200; ++at)
      columns.push_back(
          {at * 200 + (at < 100 ? 0 : shift), at * 200 + (at < 100 ? 0 : shift) + 60});
    sheet.AddTable(columns, WithOthers);
  }
  sheet.Arrange();
  for (const std::size_t table : {0u, 1u})
    EXPECT_EQ(PlacesOf(sheet, table, 200).back(), 199);
}

TEST(TableBlocks, BeginWhereSeveralRowsHaveOtherColumns) {
  std::vector<qvNeededColumns::Text> texts;
  const auto add_rows = [&](std::size_t first, std::size_t end,
                            std::initializer_list<std::pair<std::size_t, std::size_t>> columns) {
    for (std::size_t row = first; row < end; ++row) {
      for (const auto& [column, span] : columns)
        texts.push_back({row, column, 1, span});
    }
  };
  add_rows(0, 4, {{0, 2}, {2, 2}, {5, 1}});
  add_rows(4, 5, {{1, 2}, {3, 3}});  // a row alone is a heading
  add_rows(5, 8, {{0, 2}, {5, 1}});
  add_rows(8, 9, {{1, 4}});
  add_rows(9, 12, {{1, 2}, {3, 1}, {4, 2}});
  EXPECT_THAT(qvFindTableStarts(texts), testing::ElementsAre(0, 9));
}

}  // namespace
