// The rows of forms and scanned tables flow, and what stands in a margin or at the foot leaves the
// text alone.
#include "tests/export/docx/docx_file.h"

using testing::AnyOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::Not;

namespace {

// Matches a text frame as well as a shape anchored to the page, so its negation says that nothing
// on the page was taken out of the flow.
const auto is_placed = AnyOf(HasSubstr("<w:framePr"), HasSubstr("relative:page"));

// Runs up the page, from this place on.
std::string ShowUpwards(double x, double y, const std::string& text, int size) {
  // The matrix 0 1 -1 0 turns the text a quarter to the left, so that it reads from bottom to top.
  // The y is counted from the top of a page 792 points high, so 500 becomes 292 in PDF
  // coordinates.
  return "BT /T " + std::to_string(size) + " Tf 0 1 -1 0 " + std::to_string(x) + " " +
         std::to_string(792 - y) + " Tm (" + text + ") Tj ET\n";
}

}  // namespace

TEST(DocxMargins, ProseFlowsPastWhatRunsUpTheMargin) {
  const std::string prose = ShowProse(100, 8) + ShowProse(240, 8) + ShowProse(380, 8);
  // The same prose without anything in its margin gives the paragraphs that both cases below have
  // to keep.
  const std::vector<std::string> flowing = DocxFile({{prose}}).Paragraphs();
  // One text is large and in the left margin, the other small and close to the right edge.
  for (const auto& [x, size] : {std::pair(32, 20), {590, 8}}) {
    const DocxFile file({{prose + ShowUpwards(x, 500, "Archive:0807.3577 of 25 Jul 2008", size)}});
    EXPECT_THAT(file.Body(), Not(HasSubstr("<w:framePr"))) << x;
    EXPECT_EQ(CountOf(file.Body(), "<v:textbox "), 1) << x;
    // A superset is enough, since the text in the margin may add a paragraph of its own, but no
    // paragraph of the prose may change or go missing.
    EXPECT_THAT(file.Paragraphs(), IsSupersetOf(flowing)) << x;
  }
}

// The number beside the rule to write on stands a little lower than the text.
TEST(DocxRows, EachRowOfAFormFlowsInItsPlace) {
  std::string form;
  // For y = 220 the number and the text stand at 220, the second number at 222, and the rule is
  // drawn at 567 from the bottom, which is 225 from the top. All three heights have to end up in
  // one row.
  const auto add_row = [&](const std::string& number, int y, const std::string& text) {
    form += ShowText(80, y, number, "/B 9") + ShowText(110, y, text, "/F 9") +
            ShowText(460, y + 2, number, "/B 9") + "480 " + std::to_string(787 - y) + " m 540 " +
            std::to_string(787 - y) + " l S ";
  };
  add_row("1.", 220, "Enter what the household has earned");
  add_row("2.", 240, "Enter what it has paid for its rent");
  // This row is written out because its text takes two lines, at 260 and 271. The number on the
  // right stands level with the second line, and the row has no rule.
  form +=
      ShowText(80, 260, "3.", "/B 9") +
      ShowText(110, 260, "Take the smaller one, but do not enter more than half of what", "/F 9") +
      ShowText(110, 271, "the people who live there have paid before", "/F 9") +
      ShowText(460, 271, "3.", "/B 9");
  add_row("4.", 291, "Add the two lines above");
  const DocxFile file({{ShowProse(100, 6) + form + ShowProse(340, 6)}});
  EXPECT_THAT(file.Body(), Not(HasSubstr("<w:framePr")));
  const std::string body = file.Body();
  // Offsets in the XML stand for the reading order: each row has to begin further on than the one
  // before it.
  std::size_t place = 0;
  for (const char* start : {"Enter what the household", "Enter what it", "Take the", "Add the"}) {
    EXPECT_GT(body.find(start), place) << start;
    place = body.find(start);
  }
}

// A reader's tab behind the dash would lead past the name, to the numbers.
TEST(DocxRows, ADashBeforeANameIsNoLabelOfARow) {
  std::string table;
  for (int row = 0; row < 4; ++row) {
    const int y = 220 + 16 * row;
    table += ShowText(80, y, "-Houses") + ShowText(220, y, "35,784") + ShowText(320, y, "6.79") +
             ShowText(420, y, "243,005");
  }
  const DocxFile file({{ShowProse(100, 6) + table + ShowProse(320, 6)}});
  // A dash taken for a label would turn the row into an item of a list, which shows as a numId.
  EXPECT_THAT(file.Attributes("w:numId", "w:val"), testing::IsEmpty());
  EXPECT_THAT(file.Paragraphs(), Contains(HasSubstr("-Houses")));
}

// On a tinted ground, white rules part the rows.
TEST(DocxRows, TwoRowsOnTintedGroundAreNoSentence) {
  // The tint reaches from 560 to 650, which is 142 to 232 from the top, so the rows at 170, 188
  // and 206 all lie on it. The white boxes are 14 high and the rows 18 apart, which leaves 4
  // points of tint between two boxes.
  std::string rows = "q .8 1 .9 rg 60 560 490 90 re f Q ";
  int y = 170;
  for (const char* text : {"Number of people in your household", "Net tax of the year before",
                           "Rent that all of them have paid"}) {
    rows += "q 1 g 430 " + std::to_string(788 - y) + " 40 14 re f Q " + ShowText(80, y, text);
    y += 18;
  }
  const auto texts = DocxFile({{ShowProse(60) + rows + ShowProse(300)}}).Paragraphs();
  // Rows joined like the lines of a sentence would put the last word of the first before the first
  // word of the second, with a space between them.
  EXPECT_THAT(texts, Each(Not(HasSubstr("household Net"))));
  EXPECT_THAT(texts, Contains(HasSubstr("Net tax of the year before")));
}

// The words of a cell stand in its middle, between the lines of the cells beside it.
TEST(DocxRows, TheRowsOfARecognisedTableFlowInTheirOrder) {
  // One grey pixel is stretched over the whole page, and 3 Tr makes the text after it invisible.
  // That is how a scan with recognised text is built.
  std::string table = "q 612 0 0 792 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID 40> EI Q 3 Tr ";
  for (int row = 0; row < 6; ++row) {
    const int y = 120 + 26 * row;
    const std::string number = std::to_string(row + 1);
    // In the second row y is 146: the single cells stand at 151, between the lines at 146 and 156.
    // The dot at 147 is a speck beside the name, and the text expected below doesn't contain it.
    table += ShowText(70, y + 5, number, "/F 8") + ShowText(90, y + 5, "Remedy " + number, "/F 8") +
             ShowText(180, y + 5, "Anaesthetics", "/F 8") +
             ShowText(260, y, "Injection of the remedy, or of another", "/F 8") +
             ShowText(260, y + 10, "one of its kind", "/F 8") +
             ShowText(440, y + 5, "30 ml", "/F 8") + ShowText(500, y + 5, "Y", "/F 8") +
             ShowText(94, y + 1, ".", "/F 8");
  }
  const DocxFile file({{table}}, {{"Special:OCRFromPDFRenderingMode", "2"}});
  EXPECT_THAT(file.Body(), Not(is_placed));
  const std::vector<std::string> texts = file.Paragraphs();
  // Six rows give two paragraphs each: the first line with the cells, then the second line of the
  // long cell. The second row is therefore found at 2 and 3, and the indexes below rely on this
  // count.
  ASSERT_EQ(texts.size(), 12u);
  EXPECT_EQ(texts[2],
            "2\tRemedy 2\tAnaesthetics\tInjection of the remedy, or of another\t30 ml\tY");
  EXPECT_THAT(texts[3], HasSubstr("one of its kind"));
}

// The columns of a scan lean a little: two tab stops close to each other can't both be reached.
TEST(DocxRows, NumbersKeepToTheirColumns) {
  std::string list;
  for (int row = 0; row < 16; ++row) {
    const double y = 150 + 14.5 * row;
    // Places a number by its right edge, taking off 5.56 for each digit. The edge moves left by
    // 0.15 a row, so by the last of the sixteen rows it has moved 2.25.
    const auto add_number = [&](double right, int number) {
      const std::string text = std::to_string(number);
      list += ShowText(right - 0.15 * row - 5.56 * double(text.size()), y, text, "/F 10");
    };
    list += ShowText(72, y, "Ward", "/F 10");
    // Every third row is cut to three digits at most, so the left edges jump while the right ones
    // only lean. Row 0 gives 1432, row 1 gives 4351 and is cut to 351.
    add_number(250, (1432 + row * 7919 % 5000) % (row % 3 == 1 ? 1000 : 10000));
    add_number(310, 1074 + row * 3571 % 4000);
  }
  const DocxFile file({{list}});
  EXPECT_THAT(file.Paragraphs()[0], HasSubstr("Ward\t1432\t"));
  // The count covers the whole body, so the sixteen slightly different right edges may not each
  // leave a stop of their own.
  EXPECT_EQ(CountOf(file.Body(), "w:val=\"end\""), 1);
}

// It is higher than its words, and the text below it may reach into it.
TEST(DocxRows, NothingPushesAColouredRowAway) {
  // The coloured band reaches from 180 to 197.25 below the top. The line under it has its baseline
  // at 204 and a size of 10, so its letters may begin above the lower edge of the band.
  const DocxFile file({{ShowProse(100) + "q 0 0.4 0.2 rg 72 594.75 468 17.25 re f Q 1 g " +
                        ShowText(78, 192, "Price list", "/B 10") + "0 g " +
                        ShowText(72, 204, "Apples in a box", "/F 10") +
                        ShowText(280, 204, "9.50", "/F 10") + ShowText(72, 217, "Pears", "/F 10") +
                        ShowText(280, 217, "8.50", "/F 10") + ShowProse(260)}});
  EXPECT_THAT(file.Body(), HasSubstr("<w:tbl>"));
  // Wrapping of this kind keeps text from standing beside a shape and would push the next row
  // down. As a table the band needs no such shape.
  EXPECT_THAT(file.Body(), Not(HasSubstr("topAndBottom")));
}

// What stays is anchored to the page, what belongs to the text moves with it. The signature is the
// last thing on its page too, but it stands right below the prose, far above the foot.
TEST(DocxMargins, APictureInTheFootStaysThere) {
  const std::string prose = ShowProse(100, 20) + ShowProse(390, 21);
  const struct {
    const char* what;
    std::string content;
    bool stays;
  } cases[] = {
      {"a logo", prose + ShowPicture(72, 700, 120, 40), true},
      {"a logo below its rule", prose + "72 82 m 540 82 l S " + ShowPicture(72, 716, 60, 30), true},
      {"the tint of a text that goes on overleaf",
       prose + "q .9 .9 1 rg 72 72 468 20 re f Q " + ShowText(300, 750, "7"), false},
      {"a signature", ShowProse(100, 8) + ShowPicture(72, 215, 120, 40), false},
  };
  for (const auto& row : cases) {
    const std::string body = DocxFile({{row.content}}).Body();
    EXPECT_THAT(body, HasSubstr(row.stays ? "relative:page" : "relative:text")) << row.what;
    // The other anchor must be absent as well, or a shape placed twice would pass.
    EXPECT_THAT(body, Not(HasSubstr(row.stays ? "relative:text" : "relative:page"))) << row.what;
  }
}
