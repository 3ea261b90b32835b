/*
 * Runs small tables through qvDoubtfulNumbers and compares which texts end up as numbers. A helper
 * fills a workbook cell by cell, hands over each text with its reading, and settles the doubts
 * only after the last table, so a later table can still change the outcome of an earlier one. The
 * tests vary what surrounds a text such as "2,172" or "(8)" and expect it to become a number or
 * stay text.
 */
#include "export/flow/excel/doubtful_numbers.h"

#include <gtest/gtest.h>

#include "platform/text.h"

namespace {

using Table = std::vector<std::vector<std::u16string>>;

// Those of the texts that become numbers; "|" parts them.
std::string FindNumbers(const std::vector<Table>& tables, char16_t separator = u'.',
                        bool has_sheet_for_each = false) {
  using Cell = qvWorkbook::Cell;
  qvWorkbook book;
  book.sheets.emplace_back();
  qvDoubtfulNumbers doubtful(separator);
  std::vector<std::pair<std::size_t, std::u16string>> texts;  // with their sheets
  std::uint16_t row = 0;
  for (const Table& table : tables) {
    if (has_sheet_for_each && &table != &tables.front()) book.sheets.emplace_back();
    doubtful.StartTable(book);
    for (const auto& cells : table) {
      for (std::uint16_t column = 0; column < cells.size(); ++column) {
        const qvWorkbook::Text text{cells[column], {{}}};
        Cell& cell = book.sheets.back().cells.emplace_back(Cell{row, column});
        const auto number = qvReadCellNumber(text.characters, separator);
        const auto doubt = doubtful.Read(text, {}, number);
        if (number) {
          cell.kind = number->has_decimals ? Cell::Kind::Number : Cell::Kind::SmallInteger;
          cell.value = number->value;
        } else if (!text.characters.empty()) {
          book.SetText(cell, text, {});
        }
        if (doubt) doubtful.Add(book, *doubt);
        texts.emplace_back(book.sheets.size() - 1, text.characters);
      }
      ++row;
    }
  }
  doubtful.Settle(book);
  std::string numbers;
  std::vector<std::size_t> next(book.sheets.size());
  for (const auto& [sheet, text] : texts) {
    // Cells were appended in the order of texts, one for each, so a counter per sheet finds the
    // cell of a text. The comparison needs the kinds of numbers to come after Text in the
    // enumeration.
    if (book.sheets[sheet].cells[next[sheet]++].kind > Cell::Kind::Text)
      numbers += (numbers.empty() ? "" : "|") + std::string(text.begin(), text.end());
  }
  return numbers;
}

}  // namespace

TEST(DoubtfulNumbers, TheWholeDocumentTellsTheSeparatorOfDecimals) {
  const Table thousands{{u"North", u"2,172"}, {u"South", u"1,285"}, {u"West", u"3,916"}};
  const Table decimal_commas{{u"Share", u"12,5"}, {u"Rest", u"7,25"}};
  for (const bool has_sheet_for_each : {false, true}) {
    const auto find = [=](const std::vector<Table>& tables) {
      return FindNumbers(tables, u'.', has_sheet_for_each);
    };
    EXPECT_EQ(find({{{u"See pages", u"12,13"}}, thousands}), "2,172|1,285|3,916");
    // The two decimal commas make "2,172" ambiguous, so all the thousands stay text; the points of
    // 1.5 and 2.5 below bring them back.
    EXPECT_EQ(find({thousands, decimal_commas}), "");
    EXPECT_EQ(find({thousands, decimal_commas, {{u"1.5", u"2.5"}}}), "2,172|1,285|3,916|1.5|2.5");
  }
  // The places of a matrix are no decimals.
  EXPECT_EQ(FindNumbers({{{u"(1,1)", u"Sales"}, {u"(2,1)", u"Rent"}}, thousands}),
            "2,172|1,285|3,916");
  EXPECT_EQ(FindNumbers({{{u"(1.1)", u"Sales"}, {u"North", u"2.172"}}}, u','), "2.172");
  // With a point, too, a thousand isn't one; and sections have no vote.
  EXPECT_EQ(FindNumbers({{{u"2.172"}, {u"12,5"}}}), "");
  // As a section 2.10 comes right after 2.9, so neither keeps 2.172 from being read as a thousand.
  EXPECT_EQ(FindNumbers({{{u"2.9", u"Sales"}, {u"2.10", u"Shares"}, {u"North", u"2.172"}}}, u','),
            "2.172");
}

TEST(DoubtfulNumbers, SectionsCountOnAndQuantitiesStandBesideAmounts) {
  EXPECT_EQ(FindNumbers({{{u"1.5", u"Hours", u"80.00"}}}), "1.5|80.00");
  EXPECT_EQ(FindNumbers({{{u"1.5", u"Results"}}}), "");
  EXPECT_EQ(FindNumbers({{{u"1.5", u"Hours", u"8"}, {u"2.5", u"Days", u"9"}}}), "1.5|8|2.5|9");
  // Of a bill, and of a list of contents, on the next page as well.
  EXPECT_EQ(FindNumbers({{{u"1.9", u"2", u"Chairs"}, {u"1.10", u"3", u"Tables"}}}), "2|3");
  // The sections go on from 2.1 to 3.1 across the tables, so 3.1 stays text though it is alone in
  // its own.
  EXPECT_EQ(
      FindNumbers({{{u"1.1", u"Aims", u"5"}, {u"1.2", u"Ways", u"7"}, {u"2.1", u"Costs", u"8"}},
                   {{u"3.1", u"Results", u"9"}}}),
      "5|7|8|9");
}

TEST(DoubtfulNumbers, NotesHaveNoNumbersInTheirColumn) {
  // The "(8)" below 57 counts as a number; the one in the second table has no such neighbour in
  // its column and stays text.
  EXPECT_EQ(FindNumbers({{{u"Income", u"57"}, {u"Loss", u"(8)"}}, {{u"Loss", u"(8)"}}}), "57|(8)");
  EXPECT_EQ(FindNumbers({{{u"(1)", u"(2)"}, {u"7", u"8"}}}), "7|8");
}
