// Workbooks as other programs read them.
#include <sstream>

#include "tests/managed/sample_page.h"

namespace {

using enum IqvExcelExportOption;

// Exports documents to an .xls workbook and checks what another program finds in it. A test draws
// a page from PDF operators or fills a table, and puts it into the shared document. Read then
// exports it to the one workbook of the fixture, runs a Python script on that file and gives back
// a line for each cell: sheet, row and column from zero, then the value, and a number format where
// it is a number. Each export writes to the same path, so a test that compares an earlier result
// has to read the file first. GoogleTest makes a new fixture, with a new folder, for each test.
class Excel : public testing::Test {
 protected:
  using Lines = std::vector<std::string>;

  // Rows and columns count from one here, but from zero in the lines of Read: a text set at
  // CellAt(65'536, 1) comes back as "0 65535 0".
  IqvObject CellAt(int row, int column) const {
    return document.ObjectByName("Cells[" + std::to_string(row) + "," + std::to_string(column) +
                                 "]");
  }
  // One below the other.
  void MakeColumn(const Lines& texts) {
    // A failed ASSERT leaves this helper but not the test that called it, which goes on with the
    // table as it is. ASSERT also needs a function that returns void, which is why Read, with its
    // result, uses EXPECT.
    ASSERT_TRUE(document.InitTable(static_cast<int>(texts.size()), 1));
    // The row is raised before it is used, so the first text goes into row 1.
    for (int row = 0; const std::string& text : texts)
      CellAt(++row, 1).Attribute("Text").SetValue(text);
  }
  // The extra argument goes to the script unquoted, after the file. With "look" the lines also
  // tell of fonts, colours, borders, alignment, widths and merged areas. Failures on the way are
  // reported but don't stop the function, so the caller may get few lines or none; tests that
  // index the result check its size first where a wrong index would do harm, or use at().
  Lines Read(IqvExcelExportOption options = {}, const std::string& more = {}) {
    EXPECT_TRUE(document.ExportToExcel(file, options)) << document.ExportErrorText();
    const CommandResult result =
        RunCommand("/usr/bin/python3 -X utf8 tests/managed/tables/read_workbook.py " +
                   ShellQuote(file) + ' ' + more);
    // When the script fails, its output is shown as the message, and is still split into lines
    // below.
    EXPECT_EQ(result.status, 0) << result.output;
    Lines lines;
    std::istringstream output(result.output);
    for (std::string line; std::getline(output, line);)
      lines.push_back(line);
    return lines;
  }

  IqvDocument document;
  TemporaryFolder folder;
  // Built from the folder, so it has to be declared after it: members are initialized in the order
  // of their declaration.
  const std::filesystem::path file = folder / "book.xls";
};

// A row in one operator, its gaps made in each of the ways; and a page that is all in a form.
const SamplePage two_tables{
    .content = SampleText(10, 80, "[(Item) -3600 (Count) -3000 (Price)] TJ") +
               SampleText(10, 68, "(Red pens    007      1.50) Tj") +
               SampleText(10, 56, "30 Tw (Paper 12 1,234.50) Tj 0 Tw") + "10 77 170 0.5 re f",
    .resources = "/XObject<</X 10 0 R>>",
    .objects = {SampleForm(SampleText(10, 80, "(Net) Tj") + SampleText(100, 80, "(-5) Tj"))},
    .second_content = "/X Do"};

TEST_F(Excel, LooseWordsBecomeCellsAndTheDocumentStaysAsItIs) {
  document = two_tables.Open();
  // Kept from before the first export, to compare with at the end: an export may change neither
  // the objects nor the undo levels nor the modified state, even when it fails.
  const std::vector<IqvObject> objects = document.GetPage(1).Objects();
  // With a sheet for each page, the form on the second page starts again at row 0 of sheet 1.
  // "007" is stored as 7 with the format 000, and "1,234.50" as 1234.5 with #,##0.00, so the
  // numbers can be added up and still look as on the page.
  EXPECT_THAT(Read(qvExcelExportOptionMultipleSheets),
              ElementsAre("0 0 0 'Item'", "0 0 1 'Count'", "0 0 2 'Price'", "0 1 0 'Red pens'",
                          "0 1 1 7 000", "0 1 2 1.5 0.00", "0 2 0 'Paper'", "0 2 1 12 General",
                          "0 2 2 1234.5 #,##0.00", "1 0 0 'Net'", "1 0 1 -5 General"));
  // Without the option both pages share sheet 0. The first page fills rows 0 to 2, so the only row
  // of the second one is row 3.
  EXPECT_THAT(Read().back(), "0 3 1 -5 General");
  EXPECT_THAT(Read({}, "look").at(3), HasSubstr(" top "));
  EXPECT_FALSE(document.ExportToExcel(folder / "missing/book.xls"));
  EXPECT_FALSE(document.Modified());
  EXPECT_EQ(document.UndoLevels(), 0);
  EXPECT_EQ(document.GetPage(1).Objects(), objects);

  WriteFileBytes(folder / "in.pdf", two_tables.Bytes());
  // The exports above have left a workbook at this path. If the command failed and the test went
  // on, the old file would be converted and the check below could pass for the wrong reason.
  ASSERT_EQ(Folvane("export " + ShellQuote(folder / "in.pdf") + ' ' + ShellQuote(file)).status, 0);
  // The CSV holds the cells as they are shown, which proves the number formats: the value 7 has to
  // appear as 007 again, and 1.5 as 1.50.
  ConvertWithOffice(folder, "book.xls",
                    "csv:Text - txt - csv (StarCalc):59,34,76,1,,1033,false,false,true");
  EXPECT_THAT(ReadFileText(folder / "book.csv"),
              AllOf(HasSubstr("Red pens;007;1.50"), HasSubstr("Paper;12;1,234.50")));
}

// In line at its right.
std::string Amount(int right, int y, const std::string& text) {
  // Puts the end of the text at the given place, at six units a letter: "2,289.95" has eight, so
  // with its right at 120 it starts at 72. A backslash would count as a letter, too, so texts with
  // escapes belong in Word.
  return SampleText(right - 6 * static_cast<int>(text.size()), y, '(' + text + ") Tj");
}

std::string Word(int x, int y, const std::string& text) {
  // The text is put between the parentheses of a PDF string as it is. Pairs of parentheses may
  // stand in it, as in "(1)", and a backslash begins an escape.
  return SampleText(x, y, '(' + text + ") Tj");
}

// The title ends among the amounts, and the page number begins among them.
TEST_F(Excel, ATableHasOneSetOfColumnsOnAllPages) {
  // The amounts that end at 120 start at 72 or later, and the title runs from 10 to 112, over
  // them. The page number starts at 154, inside the last column, whose amounts run from 142 to
  // 190. Neither may shift a column or make a new one.
  const std::string first = Word(10, 68, "Rent") + Amount(120, 68, "2,289.95") +
                            Amount(190, 68, "9,000.00") + Word(10, 56, "Shop") +
                            Amount(120, 56, "5.5") + Amount(190, 56, "8,994.50");
  // The first row has no amount in the middle. Its last one has to stay in column 2, as on the
  // first page, and not move up into the gap.
  const std::string second = Word(10, 80, "Sale") + Amount(190, 80, "9,994.50") +
                             Word(10, 68, "Fee") + Amount(120, 68, "12") + Amount(190, 68, "7.25");
  document = SamplePage{.content = Word(10, 90, "Northern Bank, 12") + first + Word(154, 10, "p 1"),
                        .second_content = second}
                 .Open();
  // The page number goes into column 2, where it stands. For the second page column and value are
  // checked, but not the number of the row.
  EXPECT_THAT(
      Read(),
      ElementsAre("0 0 0 'Northern Bank, 12'", "0 1 0 'Rent'", "0 1 1 2289.95 #,##0.00",
                  "0 1 2 9000 #,##0.00", "0 2 0 'Shop'", "0 2 1 5.5 0.0", "0 2 2 8994.5 #,##0.00",
                  "0 3 2 'p 1'", HasSubstr(" 0 'Sale'"), HasSubstr(" 2 9994.5 "),
                  HasSubstr(" 0 'Fee'"), HasSubstr(" 1 12 "), HasSubstr(" 2 7.25 ")));
}

TEST_F(Excel, TablesBelowEachOtherHaveColumnsOfTheirOwn) {
  std::string list, other;
  for (const int y : {88, 76, 64})
    list += Word(10, y, "abcdefgh") + Amount(190, y, "1");
  // The five short words start at 10, 40, 70, 100 and 130, so the first two stand below the one
  // word "abcdefgh", which runs from 10 to 58. With one set of columns for both tables, the
  // amounts of the upper one would be pushed to the right.
  for (const int y : {40, 28, 16}) {
    for (const int x : {10, 40, 70, 100, 130})
      other += Word(x, y, "x");
  }
  document = SamplePage{.content = list, .second_content = list + other}.Open();
  const Lines lines = Read();
  // Three rows each of two cells on the first page, two in the upper table of the second page and
  // five in the lower one, 27 in all.
  ASSERT_EQ(lines.size(), 3u * (2 + 2 + 5));
  for (std::size_t number = 0; number < lines.size(); ++number) {
    const std::size_t column = number < 12 ? number % 2 : (number - 12) % 5;
    EXPECT_THAT(lines[number], testing::MatchesRegex("0 [0-9]+ " + std::to_string(column) + " .*"));
  }
}

TEST_F(Excel, RuledColumnsAreAsManyAndAsWideAsOnThePage) {
  std::string content = "0.5 w ";
  // The columns between these rules are 60, 30 and 90 units wide, and their widths in the sheet,
  // 10, 5 and 16, are in about the same proportion.
  for (const int x : {10, 70, 100, 190})
    content += std::to_string(x) + " 50 m " + std::to_string(x) + " 92 l S ";
  for (const int y : {50, 64, 78, 92})
    content += "10 " + std::to_string(y) + " m 190 " + std::to_string(y) + " l S ";
  content += Word(28, 82, "Item") + Word(73, 82, "No") + Word(130, 82, "Text") +
             Word(12, 68, "pen") + Amount(98, 68, "1") + Word(102, 68, "a  b") +
             Word(12, 54, "inkpot") + Amount(98, 54, "225") + Word(102, 54, "long words");
  document = SamplePage{content}.Open();
  // The alignment comes from the place between the rules. "Item" runs from 28 to 52 in a column
  // from 10 to 70, with 18 units free on either side, and is centred. The "1" ends at 98, just
  // before the rule at 100, and stands at the right. The two blanks in "a  b" become one.
  EXPECT_THAT(
      Read({}, "look"),
      ElementsAre(AllOf(HasSubstr("0 0 0 'Item'"), HasSubstr(" left top align 2 width 10")),
                  AllOf(HasSubstr("0 0 1 'No'"), HasSubstr(" left top "), HasSubstr("width 5")),
                  AllOf(HasSubstr("0 0 2 'Text'"), HasSubstr("align 2 width 16")),
                  HasSubstr("0 1 0 'pen'"), AllOf(HasSubstr("0 1 1 1 "), HasSubstr("align 3")),
                  HasSubstr("0 1 2 'a b'"), HasSubstr("0 2 0 'inkpot'"), HasSubstr("0 2 1 225 "),
                  HasSubstr("0 2 2 'long words'")));
}

// The first word ends before the lines above it begin, but has no column of its own in the sheet.
TEST_F(Excel, ARuleBehindAWordLeavesItInItsCell) {
  document = SamplePage{"1 w 5 70 m 195 70 l S" + Word(45, 90, "To Joe Doe") +
                        Word(150, 90, "2022") + Word(25, 78, "From Ann Doe") + Word(5, 60, "Some")}
                 .Open();
  // The word below the rule stays in column 0 of a row of its own, and the rule becomes its upper
  // border. "2022" stands far enough from the first text to be a number in a cell of its own.
  EXPECT_THAT(Read({}, "look"), ElementsAre(HasSubstr("'To Joe Doe'"), HasSubstr("0 0 1 2022 "),
                                            HasSubstr("'From Ann Doe'"),
                                            AllOf(HasSubstr("0 2 0 'Some'"), HasSubstr(" top "))));
}

// The gaps are no wider than a blank.
TEST_F(Excel, CloseColumnsAreFoundByWhatIsInLine) {
  const std::string numbers[] = {"8", "9", "10", "11"}, names[] = {"Nail", "Saw", "Pipe", "Pen"},
                    prices[] = {"47.41", "29.60", "16.75", "72.71"};
  std::string content;
  Lines cells;
  for (int row = 0; row < 4; ++row) {
    // The numbers end at 22 and the names start at 25; "1.50" ends at 100 and the prices start at
    // 103. Gaps of 3 units are half a letter wide, so width alone can't part the columns, but the
    // edges in line from row to row can.
    const int y = 80 - 12 * row;
    content += Amount(22, y, numbers[row]) + Word(25, y, names[row]) + Amount(100, y, "1.50") +
               Amount(133, y, prices[row]);
    cells.insert(cells.end(), {numbers[row] + " General", '\'' + names[row] + '\'', "1.5 0.00"});
    // The script prints a value without the zeros at its end, so they are cut off here: "29.60"
    // becomes "29.6", while the format still asks for two places.
    cells.push_back(prices[row].substr(0, prices[row].find_last_not_of('0') + 1) + " 0.00");
  }
  document = SamplePage{content}.Open();
  const Lines lines = Read();
  ASSERT_EQ(lines.size(), cells.size());
  // Each row gives four cells, so the remainder is the column: cell 5 is 'Saw', in column 1 of the
  // second row.
  for (std::size_t at = 0; at < cells.size(); ++at)
    EXPECT_THAT(lines[at], testing::EndsWith(" " + std::to_string(at % 4) + " " + cells[at]));
}

// Those of the same width stand in line, each with its blank.
TEST_F(Excel, ACurrencySignStaysAtItsAmount) {
  std::string content;
  Lines cells;
  for (int y = 90; const std::string amount : {"399.25", "4.24", "189.75", "144.99"}) {
    y -= 12;
    // The sign and its blank take up the two letters before the amount. "399.25" starts at 97 with
    // its sign at 85, but "4.24" starts at 109 with its sign at 97. So the signs stand in line
    // with one another only where the amounts are equally long, which must not make a column of
    // them.
    content += Word(10, y, "Item") + Amount(133, y, amount) +
               SampleText(133 - 6 * (static_cast<int>(amount.size()) + 2), y, "(\\200 ) Tj");
    // Two cells for each row: the sign has none of its own, and the amount is a number in column
    // 1.
    cells.insert(cells.end(), {"'Item'", " 1 " + amount});
  }
  document = SamplePage{content}.Open();
  const Lines lines = Read();
  ASSERT_EQ(lines.size(), cells.size());
  for (std::size_t at = 0; at < cells.size(); ++at)
    EXPECT_THAT(lines[at], HasSubstr(cells[at]));
}

TEST_F(Excel, AmountsInParenthesesAreNegativeButNotesStay) {
  MakeColumn({"57", "(8)"});
  // The format has a second part for negative values, so that -8 is shown as (8) again.
  EXPECT_THAT(Read(), ElementsAre("0 0 0 57 General", "0 1 0 -8 0;\"(\"0\")\""));
  // Here no plain number stands in the column, so the parentheses may be those of notes, and the
  // texts stay.
  MakeColumn({"(1)", "(2)", "Notes"});
  EXPECT_THAT(Read(), ElementsAre("0 0 0 '(1)'", "0 1 0 '(2)'", "0 2 0 'Notes'"));
  document =
      SamplePage{Word(10, 80, "(1)") + Word(80, 80, "(2)") + Word(10, 60, "7") + Word(80, 60, "8")}
          .Open();
  // Each column holds a plain number as well, but here the parentheses stand above it, like a mark
  // at the head, and are not read as a minus.
  EXPECT_THAT(Read(),
              ElementsAre("0 0 0 '(1)'", "0 0 1 '(2)'", "0 1 0 7 General", "0 1 1 8 General"));
}

TEST_F(Excel, AValueThatThePageCutsOffLeavesItsNeighbourAlone) {
  // The first text would run from 10 to 100, over the "12" at 72, but the clipping path ends it at
  // 70. Its cell gets the whole text all the same, and the number keeps a cell of its own. Each
  // window is enclosed in q and Q, as it would cut off the following texts otherwise.
  document = SamplePage{"q 10 70 60 20 re W n" + Word(10, 80, "Some long words") + " Q " +
                        Word(72, 80, "12") + "q 10 50 60 20 re W n" + Word(10, 60, "Ink") + " Q " +
                        Word(72, 60, "7")}
                 .Open();
  EXPECT_THAT(Read(), ElementsAre("0 0 0 'Some long words'", "0 0 1 12 General", "0 1 0 'Ink'",
                                  "0 1 1 7 General"));
}

TEST_F(Excel, WordsFarApartStayInOneLine) {
  // A justified line, and a leader of single dots.
  const std::string wide = SampleText(10, 78, "[(Far) -2400 (apart) -2400 (but) -2400 (even)] TJ");
  // Between the other full lines the four words are one sentence, although each gap is 2.4 times
  // the font size. The dots are 18 units apart, and belong to the label before them; the amount at
  // 150 does not.
  document = SamplePage{Word(10, 90, "words that do fill a column") + wide +
                        Word(10, 66, "sometimes we go on below it") + Word(10, 40, "Tax") +
                        Word(46, 40, ".") + Word(64, 40, ".") + Word(82, 40, ".") +
                        Word(100, 40, ".") + Word(150, 40, "7")}
                 .Open();
  EXPECT_THAT(Read(), testing::IsSupersetOf({HasSubstr(" 0 'Far apart but even'"),
                                             HasSubstr(" 0 'Tax . . . .'"), HasSubstr(" 7 ")}));
}

TEST_F(Excel, NumbersOfSectionsAreTextAndThoseOfPricesAreNot) {
  // Each row has a word behind its number, so that there is a table with two columns. The rows go
  // down by 12 units from 80.
  const auto page = [](const Lines& rows) {
    std::string content;
    for (int y = 80; const std::string& number : rows) {
      content += Word(10, y, number) + Word(60, y, "Words");
      y -= 12;
    }
    return SamplePage{content}.Open();
  };
  // 7.10 comes after 7.9 when sections are counted. As a number it would be 7.1 and lose its zero,
  // so the whole column stays text.
  document = page({"7.9", "7.10"});
  EXPECT_THAT(Read(), testing::IsSupersetOf({"0 0 0 '7.9'", "0 1 0 '7.10'"}));
  // The same "7.10" above "3.50" is a price, and so is one that stands alone behind a label, as
  // below.
  document = page({"7.10", "3.50"});
  EXPECT_THAT(Read(), testing::IsSupersetOf({"0 0 0 7.1 0.00", "0 1 0 3.5 0.00"}));
  document = SamplePage{Word(10, 80, "Total") + Word(80, 80, "7.10")}.Open();
  EXPECT_THAT(Read(), ElementsAre("0 0 0 'Total'", "0 0 1 7.1 0.00"));
}

// The title ends between the left of the cells and that of the total.
// Many fonts call their hyphen a soft one, which nobody would see in a cell.
TEST_F(Excel, AmountsWithADecimalCommaKeepTheirMinusAndTheirThousandths) {
  for (const bool has_comma : {true, false}) {
    const std::string credit = has_comma ? "-5,15" : "-5.15";
    std::string content = Word(10, 80, "Price") + Word(10, 68, "Credit") + Amount(190, 80, "6,393");
    content += Amount(190, 68, credit);
    // The credit was added last, so the last "/F " is the one that sets its font. Only this text
    // changes to the font in which code 45, the hyphen, is drawn by a glyph named sfthyphen.
    content.replace(content.rfind("/F "), 3, "/X ");
    document = SamplePage{.content = content,
                          .fonts =
                              "/X<</Type/Font/Subtype/Type1/BaseFont/Courier"
                              "/Encoding<</Differences[45/sfthyphen]>>>>"}
                   .Open();
    // What the comma in "6,393" means is decided by the other amount. Next to "-5,15" it may be a
    // decimal comma, so both stay as texts. Next to "-5.15" it parts the thousands, and the value
    // is 6393. In either case the minus has to come back as a plain one.
    const std::string price = has_comma ? "'6,393'" : "6393 #,##0";
    const std::string returned = has_comma ? "'-5,15'" : "-5.15 0.00";
    EXPECT_THAT(Read(), ElementsAre("0 0 0 'Price'", "0 0 1 " + price, "0 1 0 'Credit'",
                                    "0 1 1 " + returned));
  }
}

TEST_F(Excel, ATotalBelowRulesStandsInTheColumnOfItsAmounts) {
  std::string content =
      "0.5 w " + Word(75, 90, "Invoice 7") + Word(12, 24, "sum") + Amount(188, 24, "12");
  // The upright rules end at 36, above the last row at 24, so nothing but the place of its words
  // can put "sum" and "12" into the columns of the rows above.
  for (const int x : {10, 70, 190})
    content += std::to_string(x) + " 36 m " + std::to_string(x) + " 78 l S ";
  for (const int y : {68, 54, 40})
    content += Word(12, y, "pen") + Amount(188, y, "4");
  document = SamplePage{content}.Open();
  document.SelectAllObjects(true);
  // Here the page is made into a table before the export, so the columns are those of the
  // conversion. The title starts at 75, right of the rule at 70, and goes into column 1.
  ASSERT_TRUE(document.DoCommandTool(IqvCommandTool::qvCommandToolConvToTable));
  EXPECT_THAT(Read(),
              ElementsAre(HasSubstr(" 1 'Invoice 7'"), HasSubstr(" 0 'pen'"), HasSubstr(" 1 4 "),
                          HasSubstr(" 0 'pen'"), HasSubstr(" 1 4 "), HasSubstr(" 0 'pen'"),
                          HasSubstr(" 1 4 "), HasSubstr(" 0 'sum'"), HasSubstr(" 1 12 ")));
}

TEST_F(Excel, WhatAPageSaysBehindAnEqualsSignIsNoFormula) {
  document = SamplePage{Word(10, 80, "=1+1") + Word(80, 80, "=> next")}.Open();
  // A text from a page stays a text even where it reads like a formula: "=1+1" must not become 2.
  // That differs from a cell whose _Value is set to a formula, which is exported with its result.
  EXPECT_THAT(Read(), ElementsAre("0 0 0 '=1+1'", "0 0 1 '=> next'"));
  document.SelectAllObjects(true);
  ASSERT_TRUE(document.DoCommandTool(IqvCommandTool::qvCommandToolConvToTable));
  // Conversion to a table must not turn the text into a formula either. The second text then
  // stands in column 2, with nothing in column 1.
  EXPECT_THAT(Read(), ElementsAre("0 0 0 '=1+1'", "0 0 2 '=> next'"));
  // The document itself is saved with the same words.
  EXPECT_THAT(SavedFile(document).Texts().at(0), HasSubstr("=1+1 => next"));
}

TEST_F(Excel, ARulePartsNumbersAndAFootnoteIsNoDigit) {
  // "100" ends at 28 and "200" starts at 34, so the rule at 31 runs through the blank in the one
  // text and parts it in two cells. The footnote follows the 35 at once, but smaller and raised.
  document = SamplePage{SampleText(10, 80, "(100 200) Tj") + "31 70 m 31 95 l S" +
                        SampleText(10, 60, "(35) Tj /F 6 Tf 4 Ts (1) Tj")}
                 .Open();
  // Read as a digit, the footnote would make 351 of 35. The two are kept apart by a blank, and the
  // cell is a text.
  EXPECT_THAT(Read(), ElementsAre(HasSubstr(" 100 General"), HasSubstr(" 200 General"),
                                  HasSubstr("'35 1'")));
  // A narrow blank is a text of its own.
  document = SamplePage{SampleText(10, 80, "(The) Tj") + SampleText(28, 80, "( ) Tj") +
                        SampleText(29, 80, "(Guild) Tj")}
                 .Open();
  // The second word starts one unit behind the first, with the blank drawn between them as a text
  // of its own. It still counts as a blank, and only one is written.
  EXPECT_THAT(Read(), ElementsAre("0 0 0 'The Guild'"));
}

TEST_F(Excel, ARowInOneTextGoesIntoTheColumnsAroundIt) {
  std::string rows = SampleText(10, 80, "(100 200 300) Tj");
  // The three numbers of the single text run from 10, 34 and 58, each 18 units wide. The digits
  // below start at 16, 40 and 64, in the middle of them, so the text can be divided among three
  // columns.
  for (const int y : {68, 56, 44})
    rows += SampleText(16, y, "(1) Tj") + SampleText(40, y, "(2) Tj") + SampleText(64, y, "(3) Tj");
  document = SamplePage{rows}.Open();
  const Lines lines = Read();
  // Four rows of three cells; the text in one piece must have given three as well.
  ASSERT_EQ(lines.size(), 12u);
  EXPECT_EQ(lines[0], "0 0 0 100 General");
  EXPECT_THAT(lines[1], HasSubstr(" 200 General"));

  // Replaces the first row: what follows the first "ET" is the rest of the rows, without the text
  // of numbers. The new text is larger and has gaps in it, too, but is a title and must not be
  // divided.
  document =
      SamplePage{"BT /F 14 Tf 10 80 Td (ab cd ef) Tj ET" + rows.substr(rows.find("ET") + 2)}.Open();
  EXPECT_EQ(Read().front(), "0 0 0 'ab cd ef'") << "a title";
}

// However they are drawn, no more than a blank is between them.
TEST_F(Excel, TwoNumbersAreOneOnlyWhereTheRowsAroundThemDontPartThem) {
  // The rows above and below have a number that ends at 60 and another that ends at 100. These
  // show that "162 100.00" is two numbers, though a blank might also part the thousands of one.
  const std::string votes = Amount(60, 80, "57") + Amount(100, 80, "35.19") + Amount(60, 56, "99") +
                            Amount(100, 56, "60.37");
  // The same row drawn as two texts, as one text, and in pieces down to single digits. All three
  // have to give the same cells.
  for (const std::string& row :
       {Amount(60, 68, "162") + Amount(100, 68, "100.00"), SampleText(42, 68, "(162 100.00) Tj"),
        SampleText(42, 68, "(1) Tj (6) Tj (2) Tj ( ) Tj (100) Tj (.) Tj (00) Tj")}) {
    document = SamplePage{votes + row}.Open();
    EXPECT_THAT(Read(),
                ElementsAre(HasSubstr(" 0 57 "), HasSubstr(" 1 35.19 "), HasSubstr(" 0 162 "),
                            HasSubstr(" 1 100 "), HasSubstr(" 0 99 "), HasSubstr(" 1 60.37 ")));
  }
  document = SamplePage{Amount(100, 80, "1 234.50") + Amount(100, 68, "234.50") +
                        Amount(100, 56, "12 345.00")}
                 .Open();
  // Here no row has a second number at the left, so the blank parts thousands: "1 234.50" is
  // 1234.5 and "12 345.00" is 12345.
  EXPECT_THAT(Read(),
              ElementsAre(HasSubstr(" 0 1234.5 "), HasSubstr(" 0 234.5 "), HasSubstr(" 0 12345 ")));
  // Dots that lead to a number begin none.
  document = SamplePage{Word(10, 80, "0.99 ......1,360") + Amount(106, 68, "1,210") +
                        Word(10, 68, "0.95") + Amount(106, 56, "1,100") + Word(10, 56, "0.90")}
                 .Open();
  EXPECT_THAT(Read(), Contains(HasSubstr("0 0 0 '0.99 ......1,360'")));
  document = SamplePage{Word(10, 80, "1269 \\(19.9%\\)") + Word(10, 68, "4 100.00%")}.Open();
  // A share in parentheses stays with its number as a text, but "4 100.00%" is divided. A
  // percentage is stored as a fraction, so 100% is 1 with the format 0.00%.
  EXPECT_THAT(Read(), ElementsAre(HasSubstr(" 0 '1269 (19.9%)'"), HasSubstr(" 0 4 "),
                                  HasSubstr(" 1 1 0.00%")));
}

// Its head reaches over the first amounts of the other table.
TEST_F(Excel, ATaxAboveATableStandsBelowItsHead) {
  // "Sum of tax" runs from 80 to 140, and the first amounts of the table below from 78 to 90, so
  // the head overlaps a column to which it doesn't belong.
  std::string content = Word(10, 86, "Rate") + Amount(140, 86, "Sum of tax") + Word(10, 74, "21%") +
                        Amount(140, 74, "56");
  for (const int y : {62, 50, 38})
    content += Word(10, y, "pens") + Amount(90, y, "12") + Amount(190, y, "34");
  document = SamplePage{content}.Open();
  // The tax ends at 140, between the amounts that end at 90 and at 190. It gets column 2 for
  // itself and its head, and the last amounts move to column 3.
  EXPECT_THAT(Read(),
              testing::IsSupersetOf({HasSubstr("0 0 2 'Sum of tax'"), HasSubstr("0 1 2 56 "),
                                     HasSubstr("0 2 1 12 "), HasSubstr("0 2 3 34 ")}));
}

// The first line ends above the zeros.
TEST_F(Excel, ATitleAboveTwoColumnsOfNumbersJoinsNone) {
  // Tz narrows the letters of the title to 80 percent and is set back to 100 after it, as it would
  // stay in force for the lines that follow.
  std::string content = SampleText(5, 90, "80 Tz (A title of 20 signs) Tj 100 Tz") +
                        Word(5, 78, "-----------------------------") + Word(50, 66, "M") +
                        Word(99, 66, "P");
  for (const int y : {54, 42, 30})
    content += Word(102, y, "0") + Word(151, y, "262");
  document = SamplePage{content}.Open();
  // Used twice: the columns have to be the same for the loose words and for the table made of
  // them.
  const auto has_both = testing::IsSupersetOf({HasSubstr(" 1 0 0"), HasSubstr(" 2 262 General")});
  EXPECT_THAT(Read(), has_both);
  document.SelectAllObjects(true);
  ASSERT_TRUE(document.DoCommandTool(IqvCommandTool::qvCommandToolConvToTable));
  EXPECT_THAT(Read(), has_both);
}

// A list that begins above the page, a text outside of its window, and a label that is drawn letter
// by letter up to the next cell.
TEST_F(Excel, WhatThePageDoesNotShowIsInNoCell) {
  std::string label;
  // Each letter gets an operator of its own, so no text on the page holds the whole label.
  for (const char letter : std::string("Some long words"))
    label += std::string("(") + letter + ") Tj ";
  // The window reaches from 10 to 70 and from 50 to 95. "below" is drawn at height 20 while the
  // window is in force, so it can't be seen. The label begins inside and runs on to 100, past the
  // edge, and is still expected whole. "Ink" and "7" come after the Q and aren't cut off.
  document = SamplePage{Word(10, 104, "above") + "q 10 50 60 45 re W n" + Word(10, 20, "below") +
                        SampleText(10, 80, label) + " Q 0.5 w 70 40 m 70 95 l S" +
                        Word(72, 80, "12") + Word(10, 60, "Ink") + Word(72, 60, "7")}
                 .Open();
  EXPECT_THAT(Read(), ElementsAre("0 0 0 'Some long words'", "0 0 1 12 General", "0 1 0 'Ink'",
                                  "0 1 1 7 General"));
  // Of a long line, two letters are little, but they can be read.
  document = SamplePage{"q 10 50 12 45 re W n" + Word(10, 80, std::string(150, 'a')) + " Q " +
                        Word(100, 80, "7")}
                 .Open();
  // The text has 150 letters of 6 units, but the window is 12 units wide and shows two of them.
  // The whole text goes into the cell; for a long one the script prints its length first.
  EXPECT_THAT(Read(), ElementsAre(HasSubstr("0 0 0 150 'aaa"), "0 0 1 7 General"));
}

std::string Turned(const std::string& direction, int x, int y, const std::string& text) {
  // The direction is the first four numbers of the text matrix, and x and y are the last two, the
  // point where the text starts.
  return "BT /F 8 Tf " + direction + ' ' + std::to_string(x) + ' ' + std::to_string(y) + " Tm (" +
         text + ") Tj ET ";
}
// The first two numbers are the way in which the letters follow one another: "0 1" is straight up,
// "0 -1" straight down, and ".8 .6" slopes up to the right at full length, as .64 and .36 make 1.
constexpr char up[] = "0 1 -1 0", down[] = "0 -1 1 0", aslant[] = ".8 .6 -.6 .8";

TEST_F(Excel, NoWordIsMissingHoweverItIsTurned) {
  const std::string list = Word(10, 70, "Item") + Word(80, 70, "Price") + Word(10, 58, "pens") +
                           Word(80, 58, "7") + Word(10, 46, "ink") + Word(80, 46, "8");
  // All four pages below have to give these cells, so the rows and columns follow the reading
  // direction and not the page.
  const Lines cells{"0 0 0 'Item'",    "0 0 1 'Price'", "0 1 0 'pens'",
                    "0 1 1 7 General", "0 2 0 'ink'",   "0 2 1 8 General"};
  std::string upwards, downwards;
  int line = 0;
  for (const auto& [name, price] : {std::pair("Item", "Price"), {"pens", "7"}, {"ink", "8"}}) {
    // For letters that go up, the next line is to the right of the last and the price is higher on
    // the page. For letters that go down both are reversed: lines go to the left, and prices stand
    // lower.
    upwards += Turned(up, 50 + 12 * line, 10, name) + Turned(up, 50 + 12 * line, 60, price);
    downwards += Turned(down, 150 - 12 * line, 90, name) + Turned(down, 150 - 12 * line, 40, price);
    ++line;
  }
  for (const SamplePage& page :
       {SamplePage{list}, SamplePage{.content = list, .page_keys = "/Rotate 90"},
        SamplePage{upwards}, SamplePage{downwards}}) {
    document = page.Open();
    EXPECT_EQ(Read(), cells) << page.content;
  }

  // A table on its side, with wide gaps, on a page whose letters are mostly level.
  std::string mixed;
  for (const int y : {90, 78, 66, 54})
    mixed += Word(70, y, "Most letters are level");
  // The four level lines fill rows 0 to 3, and the turned table follows as rows 4 and 5, with its
  // own two columns.
  mixed += Turned(up, 20, 10, "Item") + Turned(up, 20, 75, "Price") + Turned(up, 40, 10, "pens") +
           Turned(up, 40, 75, "7");
  document = SamplePage{mixed}.Open();
  EXPECT_THAT(Read(), testing::IsSupersetOf(
                          {"0 4 0 'Item'", "0 4 1 'Price'", "0 5 0 'pens'", "0 5 1 7 General"}));

  // The heads of a table, one of two lines; a stamp across it, and one at the margin.
  const std::string heads = Turned(up, 88, 72, "Joe") + Turned(up, 97, 72, "Doe") +
                            Turned(up, 130, 72, "Ann") + Turned(aslant, 40, 10, "DRAFT") +
                            Turned(up, 8, 10, "7-2026");
  std::string votes;
  for (const int y : {60, 48, 36})
    votes += Word(20, y, "town") + Amount(96, y, std::to_string(y)) + Amount(132, y, "5");
  document = SamplePage{votes + heads}.Open();
  const Lines lines = Read();
  // Two heads, three rows of three cells, and the two stamps. The stamps must be there, but their
  // place is left open.
  ASSERT_EQ(lines.size(), 13u);
  EXPECT_THAT(lines[0], HasSubstr(" 1 'Joe\\nDoe'"));
  EXPECT_THAT(lines[1], HasSubstr(" 2 'Ann'"));
  EXPECT_THAT(lines[3], HasSubstr(" 1 60 "));
  EXPECT_THAT(lines, testing::IsSupersetOf({HasSubstr("'DRAFT'"), HasSubstr("'7-2026'")}));
}

TEST_F(Excel, TurnedHeadsStandAboveTheirColumnsHoweverFewRowsFollow) {
  // The last head is read downwards from 90. "All" ends high above the row, while "Ward of all"
  // reaches down about as far as the other heads, which start at 40. Its column must not depend on
  // that.
  for (const bool is_long : {false, true}) {
    const std::string heads = Turned(up, 78, 40, "Ward of") + Turned(up, 87, 40, "the lake") +
                              Turned(up, 118, 40, "Ward of") + Turned(up, 127, 40, "the hill") +
                              Turned(down, 153, 90, is_long ? "Ward of all" : "All");
    document = SamplePage{Word(10, 28, "town") + Amount(88, 28, "5") + Amount(128, 28, "7") +
                          Amount(160, 28, "12") + heads}
                   .Open();
    EXPECT_THAT(
        Read(),
        ElementsAre(HasSubstr(" 1 'Ward of\\nthe lake'"), HasSubstr(" 2 'Ward of\\nthe hill'"),
                    HasSubstr(is_long ? " 3 'Ward of all'" : " 3 'All'"), HasSubstr(" 0 'town'"),
                    HasSubstr(" 1 5 "), HasSubstr(" 2 7 "), HasSubstr(" 3 12 ")));
  }
}

// The column in the middle has no value.
TEST_F(Excel, RulesPartTurnedHeadsAndWhatStandsCloseInARow) {
  // "R" ends at 18 and "town" starts at 23, less than a blank apart, so it is the rule at 20 that
  // parts them.
  std::string table = Word(12, 28, "R") + Word(23, 28, "town") + Amount(88, 28, "5") +
                      Amount(128, 28, "7") + Turned(up, 83, 40, "Wood") +
                      Turned(up, 103, 40, "Lake") + Turned(up, 123, 40, "Hill");
  // Six rules make five columns. "Lake" stands between 90 and 110, where the row below has
  // nothing, so the 7 has to go into column 4 and not into column 3.
  for (const int x : {8, 20, 70, 90, 110, 130})
    table += std::to_string(x) + " 20 m " + std::to_string(x) + " 90 l S ";
  document = SamplePage{table}.Open();
  EXPECT_THAT(Read(), ElementsAre("0 0 2 'Wood'", "0 0 3 'Lake'", "0 0 4 'Hill'", "0 1 0 'R'",
                                  "0 1 1 'town'", "0 1 2 5 General", "0 1 4 7 General"));
}

// The blanks of letters that nearly touch are narrow, too.
TEST_F(Excel, WordsOfCloseLettersStayWords) {
  // The negative Tc pulls all letters together, and the gap between the words is just 0.17 of the
  // font size, far less than a usual blank. It has to count as one all the same.
  document = SamplePage{SampleText(10, 80, "-0.4 Tc [(Close) -170 (letters)] TJ 0 Tc")}.Open();
  EXPECT_EQ(Read(), Lines{"0 0 0 'Close letters'"});
}

TEST_F(Excel, AnInitialMixesNoLines) {
  // The large letter stands on the line at 62 and reaches up beside the one at 74. Grouping by
  // height alone could join these two lines, or draw in the one at 50.
  document = SamplePage{"BT /F 40 Tf 10 62 Td (R) Tj ET" + Word(42, 74, "beside") +
                        Word(42, 62, "an") + Word(56, 62, "open") + Word(82, 62, "view") +
                        Word(10, 50, "Sip") + Word(31, 50, "green") + Word(64, 50, "tea")}
                 .Open();
  EXPECT_THAT(Read(),
              AllOf(Contains(HasSubstr("an open view'")), Contains(HasSubstr("'Sip green tea'"))));
}

TEST_F(Excel, ValuesStayAtTheirLabels) {
  // In a frame whose other lines are single texts.
  document = SamplePage{"5 40 190 55 re S" + Word(10, 85, "Heading") + Word(10, 73, "No.") +
                        Word(40, 73, "47") + Word(80, 73, "Of") + Word(120, 73, "GE20") +
                        Word(10, 61, "A sentence that closes all.")}
                 .Open();
  // Four texts in a row between lines of one text each: the long lines must not make the row one
  // sentence.
  EXPECT_THAT(Read(), ElementsAre("0 0 0 'Heading'", "0 1 0 'No.'", "0 1 1 47 General",
                                  "0 1 2 'Of'", "0 1 3 'GE20'", HasSubstr("0 2 0 'A sentence")));
  // In a frame with mostly single texts, some way behind their labels.
  document =
      SamplePage{"5 20 190 75 re S" + Word(10, 85, "Heading") + Word(10, 73, "Name:") +
                 Word(55, 73, "Joe") + Word(10, 61, "Town:") + Word(55, 61, "Ulm") +
                 Word(10, 49, "A sentence") + Word(10, 37, "Some more") + Word(10, 25, "End")}
          .Open();
  // "Name:" ends at 40 and "Joe" starts at 55, a gap of two and a half letters, which two rows
  // have in common.
  EXPECT_THAT(Read(), testing::IsSupersetOf(
                          {"0 1 0 'Name:'", "0 1 1 'Joe'", "0 2 0 'Town:'", "0 2 1 'Ulm'"}));
  // A large bullet reaches into the next line.
  document =
      SamplePage{"BT /F 16 Tf 10 60 Td (*) Tj ET" + Word(24, 61, "One:") + Word(80, 61, "first") +
                 Word(80, 52, "more") + "BT /F 16 Tf 10 42 Td (*) Tj ET" + Word(24, 43, "Two:") +
                 Word(80, 43, "second")}
          .Open();
  const Lines lines = Read();
  ASSERT_EQ(lines.size(), 5u);
  // The bullet may stand before the label in the same cell, so only the end of the text is
  // checked. "more" has row 1 for itself, which puts the second bullet into row 2 and not into the
  // line above.
  EXPECT_THAT(lines[0], AllOf(HasSubstr("0 0 0 "), HasSubstr("One:")));
  EXPECT_THAT(lines[1], HasSubstr("0 0 1 'first'"));
  EXPECT_THAT(lines[3], AllOf(HasSubstr("0 2 0 "), HasSubstr("Two:")));
  EXPECT_THAT(lines[4], HasSubstr("0 2 1 'second'"));
}

TEST_F(Excel, WordsThatAreReadFromTheRightStandAsTheyAreRead) {
  std::string font = "<</Type/Font/Subtype/Type1/BaseFont/Hebrew/FirstChar 32/LastChar 67/Widths[";
  // FirstChar and LastChar both count, so this gives 36 widths, one for each code from 32 to 67.
  for (int code = 32; code <= 67; ++code)
    font += "600 ";
  // Codes 65 to 67, written A, B and C in the text below, are drawn as three Hebrew letters. The
  // font is the second of the objects, to which the form refers as 11.
  font += "]/Encoding<</Differences[65/uni05D0/uni05D1/uni05D2]>>>>";
  document = SamplePage{
      .content = "/X Do",
      .resources = "/XObject<</X 10 0 R>>",
      .objects = {
          SampleForm("BT 10 80 Td /H 10 Tf (.ABC 12) Tj ET", "/Resources<</Font<</H 11 0 R>>>>"),
          font}}.Open();
  // On the page the full stop is at the far left and the number at the far right. Read from the
  // right, the number comes first and the stop last, but the digits of 12 keep their order.
  EXPECT_THAT(Read(), ElementsAre("0 0 0 '12 גבא.'"));
  EXPECT_THAT(Read({}, "look"), ElementsAre(HasSubstr("from the right")));
  MakeColumn({"גבא"});
  // A text set in a cell is already in reading order and must not be turned round.
  EXPECT_THAT(Read(), ElementsAre("0 0 0 'גבא'"));
}

TEST_F(Excel, CellsKeepTheirLook) {
  ASSERT_TRUE(document.InitTable(3, 3));
  CellAt(1, 1).Attribute("Width").SetValue(120);  // too narrow for its number
  CellAt(1, 1).Attribute("Font").SetValue("Arial,14,700,1,0,0,0");
  // A decimal comma, which the option given to Read explains: the value is 3.5.
  CellAt(1, 1).Attribute("Text").SetValue("3,5");
  CellAt(1, 1).Attribute("TextColor").SetValue(IqvColor(255, 0, 0));
  CellAt(1, 1).Attribute("TitleText").SetValue("no part of the value");
  // The bold part starts behind the four characters of "one " and ends at 7, where the list of
  // fonts in the cell goes back to plain. The line break comes out as \n.
  CellAt(2, 1).Attribute("FormattedText").SetValue("one <b>two</b>\rthree");
  CellAt(2, 1).Attribute("BackColor").SetValue(IqvColor(0, 128, 255));
  CellAt(2, 1).Attribute("HorzBorders").SetValue(3);
  CellAt(2, 1).Attribute("VertBorders").SetValue(2);
  CellAt(2, 1).Attribute("HorzAlign").SetValue(2);
  // Two opposite corners are selected, and the merged area is all between them: rows 2 and 3 by
  // columns 1 to 3, printed as 2x3. The look was set on the first cell, and the merged one keeps
  // it.
  CellAt(2, 1).SetSelected(true);
  CellAt(3, 3).SetSelected(true);
  ASSERT_TRUE(document.DoCommandTool(IqvCommandTool::qvCommandToolMergeCells));
  EXPECT_THAT(
      Read(qvExcelExportDecimalSeparator_Comma, "look"),
      ElementsAre(
          "0 0 0 3.5 0.0 Arial 14pt ff0000 bold italic align 1 width 4",
          "0 1 0 'one two\\nthree' Times New Roman 12pt 000000 on 0080ff right top bottom align 2 "
          "width 4 2x3 from 4 bold from 7 plain"));
}

TEST_F(Excel, FormulasGiveTheirResults) {
  ASSERT_TRUE(document.InitTable(2, 1));
  document.Attribute("Title").SetValue("Sums");
  CellAt(1, 1).Attribute("_Value").SetValue("=6 * 7");
  // Needs the result of the first cell, and joins it to the title: "Sums" and 42 make the text
  // 'Sums42'.
  CellAt(2, 1).Attribute("_Value").SetValue(R"(=Document.Title & "Cells[1,1]".Result)");
  EXPECT_THAT(Read(), ElementsAre("0 0 0 42 General", "0 1 0 'Sums42'"));
}

TEST_F(Excel, TextsComeBackWholeWhereverARecordEnds) {
  // Of the first record of texts, so many bytes are left behind the first one.
  constexpr std::size_t room = 8224 - 8 - 5;
  // The first text gets shorter by a letter each time, from 8211 to 8203, so the end of the record
  // moves byte by byte over the start of the second text. That one has letters that need two
  // bytes, and may not be cut within a letter or read on in the wrong width.
  for (std::size_t left = 0; left <= 8; ++left) {
    MakeColumn({std::string(room - left, 'a'), "Ωμέγα “5 €”", "é"});
    EXPECT_THAT(Read(), ElementsAre("0 0 0 " + std::to_string(room - left) + " 'aaaaaa'",
                                    "0 1 0 'Ωμέγα \"5 €\"'", "0 2 0 'é'"));
  }
  std::string faces = "<";
  // Each face is four bytes here and two units of UTF-16 in the sheet. The loop ends with 10,000
  // of them, so the texts below have 10,002 characters and run over several records.
  while (faces.size() < 40'000)
    faces += "😀";
  // One has a single character before the first face and the other has two, so the pairs of units
  // lie differently at the ends of the records. No pair may be torn.
  MakeColumn({faces + ">", "b" + faces});
  EXPECT_THAT(Read(), ElementsAre("0 0 0 10002 '<😀😀😀😀>'", "0 1 0 10002 'b<😀😀😀😀'"));
}

TEST_F(Excel, WhatASheetCannotHoldGoesOnOrFails) {
  document.Attribute("UndoRedoEnabled").SetValue(false);
  // One row more than a sheet of this format can hold. The last one goes on at row 0 of the next
  // sheet.
  ASSERT_TRUE(document.InitTable(65'537, 1));
  CellAt(65'536, 1).Attribute("Text").SetValue("last");
  CellAt(65'537, 1).Attribute("Text").SetValue("beyond");
  EXPECT_THAT(Read(), ElementsAre("0 65535 0 'last'", "1 0 0 'beyond'"));
  // The export below has to fail without touching the good workbook that is already there.
  const std::string before = ReadFileText(file);

  ASSERT_TRUE(document.InitTable(1, 257));
  EXPECT_FALSE(document.ExportToExcel(file));
  EXPECT_THAT(document.ExportErrorText(), HasSubstr("256 columns"));
  EXPECT_EQ(ReadFileText(file), before);

  // The face takes two units, so the text has 32,768, one more than a cell can hold. Cutting at
  // 32,767 would leave half of the face, so it is dropped as a whole and 32,766 letters remain.
  // The log tells of the cut, and the next cell is not affected.
  MakeColumn({std::string(32'766, 'a') + "😀", "next"});
  EXPECT_THAT(Read(), ElementsAre("0 0 0 32766 'aaaaaa'", "0 1 0 'next'"));
  EXPECT_THAT(document.Attribute("Log").Value().ToString(), HasSubstr("first 32767 characters"));
}

// More sectors than the header can name the table of, more colours than the palette has, and more
// merged areas than one record holds.
TEST_F(Excel, LargeWorkbooksOpen) {
  constexpr int rows = 1100;
  document.Attribute("UndoRedoEnabled").SetValue(false);
  ASSERT_TRUE(document.InitTable(rows, 2));
  for (int row = 1; row <= rows; ++row) {
    const IqvObject cell = CellAt(row, 1);
    cell.Attribute("Single line").SetValue(true);
    // The number at the end makes each text a different one. Equal texts could be stored once and
    // shared, and the workbook would stay small.
    cell.Attribute("Text").SetValue(std::string(3400, 'a') + "é" + std::to_string(row));
    cell.Attribute("BackColor").SetValue(IqvColor(0, 0, std::min(row, 255)));
    cell.Attribute("xSpan").SetValue(2);
    cell.Attribute("MergeOption").SetValue(16);
  }
  const Lines lines = Read({}, "look");
  // The header has places for 109 sectors of the allocation table, each of which lists 128 sectors
  // of 512 bytes. That is 7,143,424 bytes; a larger file must keep further places outside of the
  // header.
  EXPECT_GT(std::filesystem::file_size(file), 109 * 128 * 512);
  ASSERT_EQ(lines.size(), rows);
  // For a long text the script prints the first and the last three characters, here of "aaa" and
  // "1100". The last row asks for blue 255, but the palette is full by then, and it gets 37 in
  // hexadecimal, the 55 of row 55.
  EXPECT_THAT(lines.back(),
              AllOf(HasSubstr("3405 'aaa100'"), HasSubstr("on 000037"), testing::EndsWith("1x2")));
}

}  // namespace
