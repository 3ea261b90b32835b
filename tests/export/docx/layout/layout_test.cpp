// What flows and what is placed; columns, sections, and text around shapes.
#include <ctime>
#include <random>

#include "export/docx/model/element_list.h"
#include "platform/system/settings.h"
#include "tests/export/docx/docx_file.h"

using testing::AllOf;
using testing::AnyOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// One sentence of 35 characters a line.
std::string ShowColumn(double x, double y, const std::string& word, int lines) {
  // Courier is 600 thousandths wide, so 35 characters of 10 points take 210 points. A column at 72
  // ends at 282. No line ends a sentence, so the lines read as one paragraph.
  std::string content;
  for (int i = 0; i < lines; ++i)
    content += ShowText(x, y + 12 * i, word + " goes on and on in its column,", "/M 10");
  return content;
}

std::string ShowTableRow(int y) {
  std::string content;
  // Five cells, at 72, 162, 252, 342 and 432, and each shows its own place as its text.
  for (int x = 72; x < 500; x += 90)
    content += ShowText(x, y, std::to_string(x));
  return content;
}

// The columns run from 140 to 488 with a gap of 38 points between them, and the prose below is as
// wide as both.
const std::string two_columns = ShowText(150, 100, "A title across both of the columns", "/B 18") +
                                ShowColumn(72, 140, "first", 30) +
                                ShowColumn(320, 140, "other", 30) + ShowProse(560);

}  // namespace

TEST(DocxLayout, TheIndexFindsWhatAScanFinds) {
  // A fixed seed makes a failure repeat itself.
  std::mt19937 random(1);
  const auto any_box = [&] {
    const auto upto = [&](int limit) { return static_cast<int>(random() % limit); };
    const int x = upto(13000) - 500, y = upto(17000) - 500;
    // The limit of a size is itself a random power of two from 2 to 8192, so small boxes are as
    // common as large ones. Places reach 500 beyond the paper's left and upper edges, so boxes
    // outside the page are tried too.
    return DocxBox{x, y, x + upto(2 << upto(13)), y + upto(2 << upto(13))};
  };
  // Owns the elements, since the list is given plain pointers.
  std::vector<std::unique_ptr<zwDocxElementWriter>> owned;
  zwDocxElementList<zwDocxElementWriter> list;
  list.SetPageSize(12240, 15840);
  for (int round = 0; round < 1500; ++round) {
    list.Add(owned.emplace_back(std::make_unique<zwDocxElementWriter>(DocxElementWriterKind::Shape))
                 .get());
    // The bounds are set after the element was added and without a Refresh, so the list has to
    // cope with that for its newest element.
    list.back()->bounds = any_box();
    if (round % 10 != 0) continue;
    const std::size_t grown = random() % list.size();
    // A box that is already in the index only grows here, and Refresh tells the list which one it
    // was.
    list[grown]->bounds = list[grown]->bounds.United(any_box());
    list.Refresh(grown);
    const DocxBox asked = any_box();
    std::vector<zwDocxElementWriter*> scanned;
    std::ranges::copy_if(list, std::back_inserter(scanned),
                         [&](auto* e) { return e->bounds.Meets(asked); });
    // Compares the order as well as the contents: the index has to give elements in the order of
    // the list. It stops at the first difference, as later rounds would only repeat it.
    ASSERT_EQ(list.Collect(asked), scanned);
  }
}

// Each content stands between two blocks of prose, whose baselines end at 198 and begin again at
// 400. The first three kinds can flow. "Large" and "small" have different baselines, 300 and 295,
// so no line can hold both and each gets a frame.
TEST(DocxLayout, WhatWouldCollideIsPlaced) {
  const struct {
    const char* what;
    std::string content;
    int frames;
  } cases[] = {
      {"a heading", ShowText(72, 300, "Heading", "/B 14"), 0},
      {"a row of a table", ShowTableRow(300), 0},
      {"text in a box", "0 0 1 RG 100 470 200 40 re S " + ShowText(110, 305, "Boxed"), 0},
      {"text beside text", ShowText(72, 300, "Large", "/F 30") + ShowText(300, 295, "small"), 2},
      {"a line in the margin", ShowText(72, 40, "Above the text"), 1},
  };
  for (const auto& row : cases) {
    const DocxFile file({{ShowProse(100, 8) + row.content + ShowProse(400, 8)}});
    EXPECT_EQ(CountOf(file.Body(), "<w:framePr"), row.frames) << row.what;
  }
}

// A tint, a frame and the marks that show where the paper is cut.
TEST(DocxLayout, WhatTheWholePageStandsOnLeavesItsTextAlone) {
  const std::string ground =
      "q .8 .9 1 rg 20 20 570 750 re f Q 40 40 530 710 re S "
      "5 20 m 15 20 l 597 772 m 607 772 l 20 5 m 20 15 l 592 777 m 592 787 l S ";
  const DocxFile file({{ground + ShowProse(100, 8) + ShowProse(300, 8)}});
  EXPECT_THAT(file.Body(), Not(AnyOf(HasSubstr("w:framePr"), HasSubstr("<v:textbox"))));
  // One for the tint, one for the frame and one for the four marks, which are a single path.
  EXPECT_EQ(CountOf(file.Body(), "<v:shape "), 3);
}

// Readers have no text at a slant, and a level one would hide the words below it.
TEST(DocxLayout, AWatermarkIsDrawnAndTheProseFlowsPastIt) {
  // The matrix turns the word by 45 degrees, for .707 is both the sine and the cosine.
  const DocxFile file({{"BT .8 g /B 90 Tf .707 .707 -.707 .707 200 500 Tm (DRAFT) Tj ET 0 g " +
                        ShowProse(100, 5) + ShowText(72, 200, "Done.")}});
  // The prose and "Done." are the two. The slanted word must not turn up as text.
  EXPECT_THAT(file.Paragraphs(), testing::SizeIs(2));
  EXPECT_EQ(file.Attributes("w:ind", "w:right").back(), "0");  // room to write on
  EXPECT_EQ(CountOf(file.Body(), "<v:shape "), 1);
  EXPECT_EQ(CountOf(file.Body(), "<w:framePr ") + CountOf(file.Body(), "<v:textbox "), 0);
}

TEST(DocxLayout, ProseFlowsPastABoxOfFactsBesideIt) {
  std::string prose, facts;
  // Four paragraphs of three lines, 14 points apart, with the first baselines at 100, 142, 184 and
  // 226.
  for (int y = 100; y < 260; y += 42)
    prose += ShowText(72, y, "The people who lived beside the river went on with their work") +
             ShowText(72, y + 14, "until the evening, and nobody in the valley had heard of the") +
             ShowText(72, y + 28, "plans of the society.");
  // A shown line has one "Tj", so the count gives the number of facts so far and puts them 17
  // points apart, from 107 to 158. These baselines differ from those of the prose, so the two
  // can't be read as rows of a table.
  for (const char* fact : {"Current price", "Target price", "Number of shares", "Next meeting"})
    facts += ShowText(430, 107 + 17 * CountOf(facts, "Tj"), fact);
  const DocxFile file({{prose + facts + ShowProse(300)}});
  EXPECT_THAT(file.Paragraphs(),
              Contains("The people who lived beside the river went on with their work until the "
                       "evening, and nobody in the valley had heard of the plans of the society."));
  // The last frame stands before the first words of the prose, so no frame splits the text.
  EXPECT_LT(file.Body().rfind("w:framePr"), file.Body().find("The people"))
      << "the facts hang on the first text, and stay when the page gets longer";
}

// A line of its height holds all of it, so what is typed above moves it and never runs through it.
TEST(DocxLayout, ADrawingFlowsWithItsWords) {
  // Two boxes joined by a curve, each with a word. The boxes reach from 470 to 540 points, a
  // height of 70.
  const std::string drawing =
      "60 500 90 40 re 250 470 90 40 re S 150 520 m 200 540 220 460 250 490 c S " +
      ShowText(70, 275, "Domain") + ShowText(260, 305, "Concept");
  const DocxFile file({{ShowProse(100, 8) + drawing + ShowProse(400, 8)}});
  const std::string body = file.Body();
  // Nothing may be tied to the page or stand in a frame, or it would stay behind when text is
  // added above.
  EXPECT_THAT(body, Not(AnyOf(HasSubstr("relative:page"), HasSubstr("w:framePr"))));
  EXPECT_LT(body.find("until the evening"), body.find("Domain"));
  EXPECT_LT(body.find("Concept"), body.rfind("until the evening"));
  // 1600 twentieths are 80 points, which holds the 70 points of the boxes. The line has to come
  // before the shapes that stand in it.
  const std::size_t line = body.find(R"(w:line="1600")");
  ASSERT_NE(line, body.npos);
  EXPECT_LT(line, body.find("<v:shape "));
  // From that line to the second word no paragraph may end and another begin, so the whole drawing
  // hangs on one line.
  EXPECT_EQ(body.substr(line, body.find("Concept") - line).find("</w:p><w:p>"), body.npos);
}

// Another face may be wider, and a line more would lie over the words below.
TEST(DocxLayout, WordsOfADrawingHaveRoomInAColumn) {
  // The longest line, "on to a second line,", has 20 characters of 6 points, so the words need 120
  // points of the 180 that the box is wide.
  const std::string drawing = "80 480 180 60 re S 230 500 m 240 520 245 480 250 500 c S " +
                              ShowText(90, 270, "Some words that go", "/M 10") +
                              ShowText(90, 282, "on to a second line,", "/M 10") +
                              ShowText(90, 294, "and others.", "/M 10");
  const DocxFile file({{ShowColumn(72, 100, "first", 11) + drawing +
                        ShowColumn(72, 330, "after", 11) + ShowColumn(320, 100, "other", 30)}});
  const std::string body = file.Body();
  // Searches backwards from the words for the rectangle that holds them.
  const std::size_t box = body.rfind("<v:rect ", body.find("Some words"));
  ASSERT_NE(box, body.npos);
  // At least 10 points more than the 120 of the longest line. The 7 is the length of ";width:".
  EXPECT_GT(std::stod(body.substr(body.find(";width:", box) + 7)), 20 * 6 + 10);
}

TEST(DocxLayout, DrawingsAtTheSameHeightFlowInTheirColumns) {
  std::string content = ShowText(150, 100, "A title across both of the columns", "/B 18");
  // The same drawing is put into both columns at the same height. Its boxes lie between the lines
  // that end at 308 and those that begin again at 460, and must not be taken for one drawing
  // across the gap.
  for (const int x : {72, 320}) {
    const std::string left = std::to_string(x), right = std::to_string(x + 120);
    content += ShowColumn(x, 140, "first", 15) + ShowColumn(x, 460, "other", 15) + left +
               " 390 70 60 re " + right + " 370 70 60 re S " + ShowText(x + 10, 375, "Pump") +
               ShowText(x + 130, 395, "Tank");
  }
  const std::string body = DocxFile({{content}}).Body();
  EXPECT_THAT(body, Not(AnyOf(HasSubstr("relative:page"), HasSubstr("w:framePr"))));
  // Two words in each of the two drawings.
  EXPECT_EQ(CountOf(body, "<v:textbox "), 4);
}

// As in many a CV.
TEST(DocxLayout, ProseFlowsBesideAStripAtItsLeft) {
  // Prose begins at 220 and the facts at 40. The facts are 25 points apart, the lines of prose 12,
  // so their baselines don't form common rows.
  std::string prose, facts;
  for (int y = 60; y < 200; y += 42)
    prose += ShowText(220, y, "The people who lived beside the river went on with") +
             ShowText(220, y + 12, "their work until the evening, and nobody in the valley") +
             ShowText(220, y + 24, "had heard of the plans.");
  for (const char* fact : {"Languages", "Hebrew and", "German", "Long Lane 4", "Skills"})
    facts += ShowText(40, 66 + 25 * CountOf(facts, "Tj"), fact);
  // The strip is told by a tint of the page's full height or by no more than a rule at 200 between
  // it and the prose. Both have to give the same result.
  for (const char* strip : {"q .8 .9 1 rg 0 0 190 792 re f Q ", "q 200 550 m 200 750 l S Q "}) {
    const DocxFile file({{strip + facts + prose + ShowText(220, 250, "A heading")}});
    const std::string body = file.Body();
    EXPECT_THAT(file.Paragraphs(),
                Contains("The people who lived beside the river went on with their work until the "
                         "evening, and nobody in the valley had heard of the plans."));
    // The frames of the strip come first, so the prose after them is unbroken.
    EXPECT_LT(body.rfind("w:framePr"), body.find("The people"));
    EXPECT_EQ(file.Attributes("w:jc", "w:val").back(), "left") << "the middle is that of the prose";
  }
}

TEST(DocxLayout, AShortPageMayEndWithItsStrip) {
  // The facts go down to 135 and their tint to 152, while the prose ends at 126. Although the
  // strip is the lower one, the prose has to be the last paragraph.
  std::string facts, prose;
  for (const char* fact : {"Ann Lee", "Long Lane", "Skills", "Joinery", "Painting"})
    facts += ShowText(40, 67 + 17 * CountOf(facts, "Tj"), fact);
  for (int y = 60; y < 140; y += 42)
    prose += ShowText(220, y, "The people who lived beside the river went on with") +
             ShowText(220, y + 12, "their work until the evening, and nobody in the valley") +
             ShowText(220, y + 24, "had heard of the plans.");
  const DocxFile file({{"q .8 .9 1 rg 30 640 160 112 re f Q " + facts + prose}});
  EXPECT_EQ(file.Paragraphs().back(),
            "The people who lived beside the river went on with their work until the evening, and "
            "nobody in the valley had heard of the plans.");
  EXPECT_LT(file.Body().rfind("w:framePr"), file.Body().find("The people"));
}

// The first paragraph of a file may not be a frame when some list has drawn bullets.
TEST(DocxLayout, ADrawnBulletStaysOutOfAStripOnTheFirstPage) {
  const std::string strip = "q .8 .9 1 rg 0 0 190 792 re f Q " + ShowText(40, 66, "Languages");
  // A square of 4 points. With its foot at 583 it sits 3 points above the first item's baseline,
  // 792 - 212 = 580, and the second lies likewise above 566.
  const std::string bullet = " 4 4 re f ";
  const std::string items = "72 0 0 rg 222 583" + bullet + ShowText(234, 212, "First of them") +
                            "222 569" + bullet + ShowText(234, 226, "Second of them");
  std::string prose;
  for (int y = 60; y < 180; y += 42)
    prose += ShowText(220, y, "The people who lived beside the river went on with") +
             ShowText(220, y + 12, "their work until the evening, and nobody in the valley") +
             ShowText(220, y + 24, "had heard of the plans.");
  const std::string body = DocxFile({{strip + prose + items}}).Body();
  // Without a list made of the drawn bullets, the order checked below would mean nothing.
  ASSERT_THAT(body, HasSubstr("w:numPr"));
  // Some paragraph has to be closed before the first frame begins.
  EXPECT_GT(body.find("w:framePr"), body.find("</w:p>"));
}

// A short CV has few sentences that go on.
TEST(DocxLayout, EntriesFlowBesideAStripAtTheirRight) {
  std::string entries, facts;
  // Three entries, at 60, 110 and 160. Adding 2000 gives each a number that looks like a year:
  // 2060, 2110 and 2160.
  for (int y = 60; y < 210; y += 50)
    entries += ShowText(40, y, std::to_string(2000 + y)) +
               ShowText(110, y, "Joiner in the workshop of the Hahn brothers.") +
               ShowText(110, y + 15.4, "Responsible for the stairs and the windows, and for") +
               ShowText(110, y + 30.8, "the machines.");
  for (const char* fact : {"Languages", "German", "Skills", "Painting"})
    facts += ShowText(400, 70 + 25 * CountOf(facts, "Tj"), fact);
  // The rule at 380 parts the entries from the facts at 400. The number at the left stays in its
  // paragraph, with a tab before the text that goes on over three lines.
  const DocxFile file({{"q 380 582 m 380 752 l S Q " + facts + entries}});
  EXPECT_THAT(file.Paragraphs(),
              Contains("2060\tJoiner in the workshop of the Hahn brothers. Responsible for the "
                       "stairs and the windows, and for the machines."));
  EXPECT_LT(file.Body().rfind("w:framePr"), file.Body().find("2060"));
}

// Rows 20 points high, with three cells each, and these uprights.
std::string DrawRuledTable(int rows, const std::vector<std::string>& uprights,
                           const std::string& name = "Row") {
  // The rules lie at 160 + 20 * row from the top, one more than there are rows, and reach from 72
  // to 540. The words stand 14 points below the rule above them.
  std::string table;
  for (int row = 0; row <= rows; ++row) {
    const int y = 160 + 20 * row;
    table += "72 " + std::to_string(792 - y) + " 468 .5 re f ";
    if (row < rows)
      table += ShowText(76, y + 14, name) + ShowText(232, y + 14, "2,241.00") +
               ShowText(388, y + 14, "3,242.00");
  }
  // An upright reaches from the first rule, at 632 from the foot, down to the last, at 632 - 20 *
  // rows. An empty list leaves a table with level rules only.
  for (const std::string& x : uprights)
    table +=
        x + " " + std::to_string(632 - 20 * rows) + " .5 " + std::to_string(20 * rows) + " re f ";
  return table;
}

TEST(DocxLayout, ATableWithUprightsIsOne) {
  // Uprights between the columns alone, or at the outer edges too. The sides of a table may be
  // open.
  const std::vector<std::string> inner = {"228", "384"}, all = {"72", "228", "384", "540"};
  // With 30 rows the last rule lies at 760, close to the foot of the page.
  for (const int rows : {2, 9, 30}) {
    for (const std::vector<std::string>& uprights : {inner, all}) {
      const DocxFile file({{ShowProse(100) + DrawRuledTable(rows, uprights)}});
      // No frame and no drawn shape may be left: the rules have become borders of the cells.
      EXPECT_THAT(file.Body(), Not(AnyOf(HasSubstr("w:framePr"), HasSubstr("v:"))));
      EXPECT_EQ(CountOf(file.Body(), "<w:tr>"), rows);
      EXPECT_EQ(CountOf(file.Body(), "<w:tc>"), 3 * rows);
      // Counts the paragraph that equals the number exactly, so a cell that ran together with its
      // neighbour fails.
      EXPECT_EQ(std::ranges::count(file.Paragraphs(), "2,241.00"), rows);
    }
  }
}

TEST(DocxLayout, ATableMayHaveLowWordsAndBoxesForCells) {
  // "Low" is added to the last row at 219.5, where the other words stand at 214 and the rule of
  // the foot lies at 220. It nearly touches the rule and still belongs to the cell above.
  const std::string all = DrawRuledTable(3, {"72", "228", "384", "540"});
  std::string boxes = "0 G .5 w ";
  // Six boxes of 156 by 20 points, three to a row. Cell 4 begins at 72 + 156 = 228 and 612 - 20 =
  // 592. Neighbours share an edge, which is therefore drawn twice.
  for (int cell = 0; cell < 6; ++cell)
    boxes += std::to_string(72 + cell % 3 * 156) + " " + std::to_string(612 - cell / 3 * 20) +
             " 156 20 re S ";
  // One cell of each row is empty and has to remain a cell.
  const std::string words = ShowText(76, 174, "Row") + ShowText(232, 174, "2,241.00") +
                            ShowText(76, 194, "Next") + ShowText(388, 194, "3,242.00");
  for (const std::string& table : {all + ShowText(160, 219.5, "Low"), boxes + words}) {
    const DocxFile file({{ShowProse(100) + table + ShowProse(300)}});
    EXPECT_EQ(CountOf(file.Body(), "<w:tbl>"), 1);
    EXPECT_THAT(file.Body(), Not(AnyOf(HasSubstr("w:framePr"), HasSubstr("v:"))));
  }
}

// So it moves with the text above it, and grows with what is typed into it.
TEST(DocxLayout, WordsOnATintAreATable) {
  // A box from 160 to 220 points below the top. The rules lie on its upper and lower edges, and
  // the frame adds the sides.
  const std::string tint = ".9 .9 1 rg 72 572 468 60 re f 0 g ";
  const std::string rules = "72 632 468 .5 re f 72 572 468 .5 re f ";
  const std::string frame = rules + "72 572 .5 60 re f 540 572 .5 60 re f ";
  const std::string name = ShowText(82, 180, "Hollow Pine Joinery") + ShowText(82, 200, "Ely");
  const std::string date = ShowText(469, 180, "7 June 2026");
  // A number, a line of 65 letters and a second line that begins below the first letter, not below
  // the number. That gives a hanging indent.
  const std::string step = ShowText(92, 180, "1.") + ShowText(105, 180, std::string(65, 'n')) +
                           ShowText(105, 194, "until it is dry.");
  // Sizes of 26, 14 and 34 points on baselines that differ. These words keep their places, so even
  // a full frame makes no table of them.
  const std::string sizes =
      ShowText(80, 200, "10", "/B 26") + ShowText(230, 176, "Estimated", "/B 14") +
      ShowText(230, 191, "income tax", "/B 14") + ShowText(450, 198, "2013", "/B 34");
  const struct {
    std::string content;
    int cells;
    // What is looked for when a table is made, or words that must survive when none is. A tint of
    // .9 .9 1 gives E6E6FF, as .9 of 255 is about 230. Rules above and below alone aren't a box,
    // and a text at the far right gets a cell of its own.
    std::string markup;
  } cases[] = {{tint + name, 1, R"(w:fill="E6E6FF")"},
               {frame + sizes, 0, "2013"},
               {frame + name, 1, R"(<w:top w:val="single")"},
               {tint + name + date, 2, R"(<w:jc w:val="right"/>)"},
               {tint + step, 1, "w:hanging="},
               {rules + name, 0, "Hollow"}};
  for (const auto& [content, cells, markup] : cases) {
    const std::string body = DocxFile({{ShowProse(100) + content + ShowProse(250)}}).Body();
    EXPECT_EQ(CountOf(body, "<w:tc>"), cells) << content;
    EXPECT_THAT(body, HasSubstr(markup));
    // Where no table is made, frames and shapes are allowed.
    if (cells > 0) {
      EXPECT_THAT(body, Not(AnyOf(HasSubstr("w:framePr"), HasSubstr("v:"))));
    }
  }
}

// Its prose wraps where it did, and a label that touches the box stays above it.
TEST(DocxLayout, ABoxKeepsItsPaddingAndItsLabel) {
  // The label's baseline is at 159 and the box begins at 160, so its letters touch. The prose
  // begins at 102, 30 points inside the box, and 60 letters of 6.1 points end near 469, about 70
  // points before the right edge.
  const std::string box = ".9 .9 1 rg 72 572 468 60 re f 0 g " + ShowText(72, 159, "Label") +
                          ShowText(102, 190, std::string(60, 'n')) + ShowText(102, 204, "end");
  const DocxFile file({{ShowProse(100) + box + ShowProse(250)}});
  const std::string body = file.Body();
  const std::size_t table = body.find("<w:tbl>");
  ASSERT_NE(table, std::string::npos);
  EXPECT_LT(body.find("Label"), table);
  const std::size_t indent = body.find("w:right=\"", body.find("<w:ind ", table));
  // The right indent has to be more than 500 twentieths, or 25 points. Without it a longer line
  // would fit, and the prose would wrap elsewhere. The 9 is the length of the attribute's name
  // with its quote.
  EXPECT_GT(std::stoi(body.substr(indent + 9)), 500);
}

// The heads of narrow columns run up or down, and some fill their cell or lie on each other.
TEST(DocxLayout, HeadsOfATableMayBeTurned) {
  // A fourth row, 60 points high, is put on top of the table. The 23 letters in the first column
  // are about 141 points wide and nearly fill their cell of 156.
  const std::string table = DrawRuledTable(3, {"72", "228", "384", "540"}, std::string(23, 'n')) +
                            "72 692 468 .5 re f 72 632 .5 60 re f 228 632 .5 60 re f "
                            "384 632 .5 60 re f 540 632 .5 60 re f ";
  // The first two run upwards, 5 points apart at a size of 12, so they overlap. The third runs
  // downwards in the second column.
  const std::string heads =
      "BT /F 12 Tf 0 1 -1 0 155 634 Tm (Hill City) Tj ET "
      "BT /F 12 Tf 0 1 -1 0 160 634 Tm (Silverdale) Tj ET "
      "BT /F 12 Tf 0 -1 1 0 300 690 Tm (Wild Horse) Tj ET ";
  const DocxFile file({{table + heads + ShowProse(300)}});
  const std::string body = file.Body();
  EXPECT_EQ(CountOf(body, "<w:tr>"), 4);
  EXPECT_THAT(body, Not(AnyOf(HasSubstr("w:framePr"), HasSubstr("v:"))));
  for (const auto& [way, head] :
       {std::pair("btLr", "Hill City"), std::pair("tbRl", "Wild Horse")}) {
    // The quote after the value is left out, so a value that only begins this way is found too.
    // The words then have to come before the end of that cell.
    const std::size_t cell = body.find("<w:textDirection w:val=\"" + std::string(way));
    ASSERT_NE(cell, std::string::npos) << way;
    EXPECT_LT(body.find(head, cell), body.find("</w:tc>", cell)) << way;
  }
  // The overlapping head may not be lost.
  EXPECT_THAT(file.Paragraphs(), Contains("Silverdale"));
}

TEST(DocxLayout, LabelsInATableAreWordsOfItsCells) {
  // The label looks like the item of a list. Its number has to stay typed text, since a number
  // that the reader makes would not be among the words.
  const std::string table = DrawRuledTable(3, {"72", "228", "384", "540"}, "1. Budget");
  const DocxFile file({{ShowProse(100) + table + ShowProse(300)}});
  EXPECT_EQ(CountOf(file.Body(), "<w:tr>"), 3);
  EXPECT_THAT(file.Paragraphs(), Contains("1. Budget"));
}

// No rule parts the labels of a form from the numbers at both their sides, which are larger.
TEST(DocxLayout, EachLabelOfAFormKeepsItsNumbers) {
  // The left part has a rule at its head and no rules between its rows, while the right part is a
  // grid of 48 points with three rows of 16. The long rows of dots leave hardly any white between
  // a label and its second number.
  std::string form = "60 632 236 .5 re f 296 584 240 .5 re f ", label = "Repairs";
  for (int dot = 0; dot < 30; ++dot)
    label += " .";
  for (const std::string x : {"296", "380", "536"})
    form += x + " 584 .5 48 re f ";
  for (int row = 0; row < 3; ++row) {
    // The same number stands at both sides of a label, at 58 and 267, in 11 points, while the
    // label has 9.
    const std::string number = std::to_string(9 + row) + ".";
    const int y = 173 + 16 * row;
    form += "296 " + std::to_string(632 - 16 * row) + " 240 .5 re f " + ShowText(58, y, number) +
            ShowText(74, y, label, "/F 9") + ShowText(267, y, number);
  }
  const DocxFile file({{ShowProse(100) + form + ShowProse(300)}});
  // Three rows, so three paragraphs have to begin with their own number. If two rows were merged,
  // one of these would be missing.
  EXPECT_THAT(file.Paragraphs(), AllOf(Contains(StartsWith("9.")), Contains(StartsWith("10.")),
                                       Contains(StartsWith("11."))));
}

// Its first column isn't one that stands beside a text.
TEST(DocxLayout, ATableKeepsItsColumnOfNames) {
  // Six uprights and six level rules, 15 points apart, give five columns and five rows.
  std::string table;
  for (const int x : {51, 94, 145, 192, 239, 284})
    table += std::to_string(x) + " 627 .5 75.5 re f ";
  for (const int y : {90, 105, 120, 135, 150, 165})
    table += "51 " + std::to_string(792 - y) + " 233 .5 re f ";
  table += ShowText(97, 101, "Planning", "/B 10.5") + ShowText(148, 101, "Welding", "/B 10.5") +
           ShowText(195, 101, "First aid", "/B 10.5") + ShowText(243, 101, "Driving", "/B 10.5");
  for (const int y : {116, 131, 146, 161}) {
    // The names stand alone in the first column, the cell above them is empty, and the third
    // column has no mark at all. So the names could be mistaken for a strip beside a text.
    table += ShowText(53, y, "Anna", "/F 10.5");
    for (const int x : {96, 194, 241})
      table += ShowText(x, y, "x", "/F 10.5");
  }
  const DocxFile file(
      {{ShowText(51, 79, "Skills", "/B 18") + table +
        ShowText(51, 176, "An x means that the certificate is valid.", "/F 10.5")}});
  EXPECT_THAT(file.Body(), Not(HasSubstr("w:framePr")));
  // Five rows of five cells, the empty ones included.
  EXPECT_EQ(CountOf(file.Body(), "<w:tc>"), 25);
}

// A long one goes on there.
TEST(DocxLayout, ATableMayBeAllThatAPageHas) {
  const std::string table = DrawRuledTable(20, {"72", "228", "384", "540"});
  // The second page has nothing but the table, so there is no text that tells how wide the page's
  // column is. 20 rows on each page make 40.
  const DocxFile file({{ShowProse(100) + table}, {table}});
  EXPECT_EQ(CountOf(file.Body(), "<w:tr>"), 40);
  EXPECT_THAT(file.Body(), Not(AnyOf(HasSubstr("w:framePr"), HasSubstr("v:"))));
}

// One goes through two rows, one through two columns, and the corner at the foot has no rules.
TEST(DocxLayout, CellsOfATableMaySpanOthers) {
  // The grid has columns at 72, 192, 312 and 432 and rows of 20 points. The rule at 612 begins at
  // 192, so "Monday" goes through two rows. The upright at 312 ends at 592, so "Sports" goes
  // through two columns.
  const std::string rules =
      "72 632 360 .5 re f 192 612 240 .5 re f 72 592 360 .5 re f 192 572 240 .5 re f "
      "72 592 .5 40 re f 192 572 .5 60 re f 312 592 .5 40 re f 432 572 .5 60 re f ";
  const std::string words = ShowText(76, 174, "Monday") + ShowText(196, 174, "Maths") +
                            ShowText(316, 174, "Art") + ShowText(196, 194, "German") +
                            ShowText(316, 194, "Physics") + ShowText(196, 214, "Sports");
  const std::string body = DocxFile({{ShowProse(100) + rules + words + ShowProse(300)}}).Body();
  // Three cells in the first row, three in the second, of which one continues "Monday", and two in
  // the third: the bare corner and "Sports".
  EXPECT_EQ(CountOf(body, "<w:tc>"), 8);
  EXPECT_EQ(CountOf(body, "<w:vMerge w:val=\"restart\"/>"), 1);
  EXPECT_EQ(CountOf(body, "<w:vMerge w:val=\"continue\"/>"), 1);
  EXPECT_EQ(CountOf(body, "<w:gridSpan w:val=\"2\"/>"), 1);
  // The corner is the one cell without a rule at its left. Its cell exists, but must not get a
  // border that the page didn't show.
  EXPECT_EQ(CountOf(body, "<w:left w:val=\"nil\"/>"), 1);
}

TEST(DocxLayout, WhatIsRaisedInACellStaysSo) {
  const std::string table = DrawRuledTable(3, {"72", "228", "384", "540"});
  // "Row" begins at 76 and is 22 points wide, so the small digit follows it directly at 98.5. Its
  // baseline is 4 points above the row's, at 170 instead of 174.
  const DocxFile file({{ShowProse(100) + table + ShowText(98.5, 170, "2", "/F 9.5")}});
  EXPECT_THAT(file.Body(), HasSubstr("<w:position "));
}

// Also where its labels or its numbers leave no white that would tell it.
TEST(DocxLayout, RowsThatNoRulePartsAreRowsOfTheTable) {
  // A head row of 20 points and below it one ruled field of 80 points, through which the uprights
  // go down to 532.
  std::string frame = DrawRuledTable(1, {}) + "72 532 468 .5 re f ";
  for (const std::string x : {"72", "228", "384", "540"})
    frame += x + " 532 .5 100 re f ";
  const std::string long_label = "Density of the air in town";
  // The long label nearly fills its column. At 295.3 a number about 21 points wide is centred at
  // 306, the middle of the column from 228 to 384, so its place differs from that of the
  // left-aligned ones.
  for (const auto& [label, x] :
       {std::pair(std::string("Paint"), 232.), {long_label, 232.}, {"Paint", 295.3}}) {
    std::string table = frame;
    for (const int y : {194, 210, 226, 242})
      table += ShowText(76, y, label) + ShowText(x, y, "3.10") + ShowText(388, y, "in stock");
    const std::string body = DocxFile({{ShowProse(100) + table + ShowProse(300)}}).Body();
    // The head and the four lines below it, though no rule parts them.
    EXPECT_EQ(CountOf(body, "<w:tr>"), 5) << label << x;
  }
  std::string two_lines;
  // Labels of two lines, 13 points apart, with the number beside the first. The head and two rows
  // are expected, not five rows.
  for (const int y : {194, 220})
    two_lines += ShowText(76, y, long_label) + ShowText(76, y + 13, "measured since the summer") +
                 ShowText(232, y, "3.10") + ShowText(388, y, "in stock");
  EXPECT_EQ(
      CountOf(DocxFile({{ShowProse(100) + frame + two_lines + ShowProse(300)}}).Body(), "<w:tr>"),
      3);
  // One number stands beside the middle one of three lines. That is a single row, so the lines
  // stay in one paragraph with breaks between them.
  const std::string prose = ShowText(76, 194, "Density of the air in town") +
                            ShowText(76, 207, "measured since the summer") +
                            ShowText(76, 220, "began") + ShowText(295.3, 207, "3.10");
  EXPECT_THAT(DocxFile({{ShowProse(100) + frame + prose + ShowProse(300)}}).Paragraphs(),
              Contains("Density of the air in town\nmeasured since the summer\nbegan"));
}

TEST(DocxLayout, TheRowsOfATableWithFewRulesFlow) {
  for (const int rows : {3, 9, 30}) {
    // Without uprights there are no cells: a row becomes a line with tabs, whatever the number of
    // rows.
    const DocxFile file({{ShowProse(100) + DrawRuledTable(rows, {})}});
    EXPECT_THAT(file.Body(), Not(AnyOf(HasSubstr("w:framePr"), HasSubstr("v:textbox")))) << rows;
    EXPECT_EQ(std::ranges::count(file.Paragraphs(), "Row\t2,241.00\t3,242.00"), rows);
    // Each takes its rule and its parts of the others along when somebody adds one above it.
    const std::string body = file.Body();
    // Between the first and the second row there has to be exactly one shape. If the rules all
    // hung on one paragraph, this would be 0 or more than 1.
    const std::size_t first = body.find(">Row<"), second = body.find(">Row<", first + 1);
    EXPECT_EQ(CountOf(body.substr(first, second - first), "<v:shape "), 1);
  }
}

// Its columns leave strips of the page empty, as those of prose do.
TEST(DocxLayout, ATableFlowsThoughItsCellsHaveSeveralLines) {
  const auto show_row = [](int y, const std::vector<std::string>& cells) {
    std::string row;
    int x = 76;
    // The comma makes both halves run for each cell, so an empty one draws nothing but still moves
    // the place by 110 points.
    for (const std::string& cell : cells)
      row += cell.empty() ? "" : ShowText(x, y, cell), x += 110;
    return row;
  };
  const std::string invoice =
      show_row(160, {"Pos", "Description", "Qty", "Price"}) +
      show_row(180, {"1", "Garden gate,", "1", "240.00"}) + show_row(193, {"", "painted"}) +
      show_row(213, {"2", "Hinges", "4", "12.50"}) +
      show_row(233, {"3", "Delivery", "2", "45.00"}) + show_row(246, {"", "by two persons"}) +
      show_row(266, {"4", "Paint", "2", "9.00"});
  std::string words = show_row(174, {"Clarity", "Hard to read", "Write anew"}) +
                      show_row(187, {"", "for most", "and ask"}) +
                      show_row(207, {"Range", "All the same", "Add steps"});
  // Four uprights and three level rules: two rows of three cells, the first with two lines of
  // text.
  for (const std::string x : {"72", "182", "292", "402"})
    words += x + " 575 .5 55 re f ";
  for (const std::string y : {"630", "597", "575"})
    words += "72 " + y + " 330 .5 re f ";
  for (const std::string& page : {ShowText(72, 100, "Tom Reed") + invoice, ShowProse(90) + words}) {
    const DocxFile file({{page + ShowText(72, 300, "Thank you")}});
    EXPECT_THAT(file.Body(), Not(AnyOf(HasSubstr("w:framePr"), HasSubstr("v:textbox"))));
    // The invoice has to show its rows with tabs, the ruled table a cell as a paragraph of its
    // own. One pattern serves both pages.
    EXPECT_THAT(file.Paragraphs(), Contains(AnyOf(HasSubstr("Hinges\t4\t12.50"), "Hard to read")));
  }
}

// A tint of 468 by 40 points with rules on its four sides, from 160 to 200 below the top.
const std::string framed_box =
    ".9 .9 1 rg 72 592 468 40 re f 0 g 72 632 468 .5 re f 72 592 468 .5 re f "
    "72 592 .5 40 re f 540 592 .5 40 re f ";

TEST(DocxLayout, ACentredHeadingInABoxStaysAboveItsWords) {
  const std::string prose = "read all of this page with great care before you write on it";
  // A character has 6 points, so half of "A notice" is 24 and half of the prose 3 times its
  // length. Both lines are centred at 306, the middle of the box, and 11 points apart, so nothing
  // but their length tells the heading from the prose.
  const std::string words = ShowText(306 - 24, 176, "A notice", "/M 10") +
                            ShowText(306 - 3 * static_cast<int>(prose.size()), 187, prose, "/M 10");
  const DocxFile file({{ShowProse(100) + framed_box + words + ShowProse(300)}});
  EXPECT_EQ(CountOf(file.Body(), "<w:tbl>"), 1);
  EXPECT_THAT(file.Paragraphs(), testing::IsSupersetOf({std::string("A notice"), prose}));
}

TEST(DocxLayout, AnIndentedLineInABoxGoesOnInTheNext) {
  // The first line begins at 99 and has 73 letters, the second at 75 and has 77. Both end at 537,
  // 3 points before the edge of the box, so the first one is full and its sentence goes on.
  const std::string first(73, 'n'), second = "a " + std::string(75, 'n');
  const std::string words = ShowText(99, 176, first, "/M 10") + ShowText(75, 187, second, "/M 10");
  EXPECT_THAT(DocxFile({{ShowProse(100) + framed_box + words + ShowProse(300)}}).Paragraphs(),
              Contains(first + " " + second));
}

TEST(DocxLayout, DishesFlowWithTheirPricesBehindDrawnLeaders) {
  std::string menu;
  int y = 200;
  for (const char* const dish : {"Risotto", "Pike perch", "Goulash"}) {
    // A dotted line from 140 to 470 on the baseline takes the place of typed dots. It must not
    // keep the dish and its price from forming one line with a tab.
    menu += ShowText(72, y, dish) + ShowText(480, y, "13.50") + "[1 2] 0 d 140 " +
            std::to_string(792 - y) + " m 470 " + std::to_string(792 - y) + " l S ";
    y += 14;
  }
  const DocxFile file({{ShowProse(100) + menu + ShowProse(300)}});
  EXPECT_THAT(file.Paragraphs(), testing::IsSupersetOf({"Risotto\t13.50", "Goulash\t13.50"}));
}

TEST(DocxLayout, ClausesThatBeginAtTheSameHeightAreItemsInTheirColumns) {
  std::string clauses;
  // Eight clauses in both columns, and the same number at the same height, so the page could also
  // be read as rows.
  for (int i = 0; i < 8; ++i) {
    for (const int column : {0, 1}) {
      const int x = 72 + 246 * column, y = 100 + 50 * i;
      clauses += ShowText(x, y, std::to_string(1 + i) + ".") +
                 ShowText(x + 20, y, "The tenant pays the rent for each") +
                 ShowText(x + 20, y + 13, "month before it begins, and lets") +
                 ShowText(x + 20, y + 26, "nobody else live there.");
    }
  }
  const DocxFile file({{clauses}});
  EXPECT_THAT(file.Attributes("w:cols", "w:num"), Contains("2"));
  // Eight items in two columns, each with a numbering of its own paragraph.
  EXPECT_EQ(file.Attributes("w:numId", "w:val").size(), 16u);
}

TEST(DocxLayout, TheSettingsOverruleThePage) {
  // The prose could flow, but the setting puts it into a frame, at 72 * 20 = 1440 twentieths.
  const DocxFile placed({{ShowProse(100)}}, {{"Special:UseOnlyAbsolutePositioning", "t"}});
  EXPECT_THAT(placed.Attributes("w:framePr", "w:x"), ElementsAre("1440"));

  // The picture of 468 by 480 points leads to frames by default. The setting for relative places
  // has to prevail over that.
  const LetterPage illustrated{ShowProse(100, 2) + ShowPicture(72, 200, 468, 480)};
  EXPECT_THAT(DocxFile({illustrated}).Body(), HasSubstr("w:framePr"));
  EXPECT_THAT(DocxFile({illustrated}, {{"Special:UseOnlyRelativePositioning", "t"}}).Body(),
              Not(HasSubstr("w:framePr")));
}

TEST(DocxLayout, SpacesAndFramesAddUpToThePlaceOfTheText) {
  // Two frames, then a gap, then flowing text. The test adds up what a reader would: the lower end
  // of the frames, and the heights and spaces of the lines after them.
  const DocxFile file({{ShowProse(100) + ShowText(72, 300, "Large", "/F 30") +
                        ShowText(300, 295, "small") + ShowText(72, 500, "Below")}});
  // No text may stand beside a frame, which makes the sum below valid.
  EXPECT_THAT(file.Attributes("w:framePr", "w:wrap"), ElementsAre("notBeside", "notBeside"));
  const auto numbers = [&](const std::string& element, const std::string& attribute) {
    std::vector<int> values;
    for (const std::string& value : file.Attributes(element, attribute))
      values.push_back(std::stoi(value));
    return values;
  };
  const std::vector<int> tops = numbers("w:framePr", "w:y"), heights = numbers("w:framePr", "w:h");
  // The text goes on below the frame that reaches further down.
  int y = std::max(tops[0] + heights[0], tops[1] + heights[1]);
  // An empty line below the frames, and the text with its space.
  const std::vector<int> lines = numbers("w:spacing", "w:line");
  // Both lists are read by one index, so each spacing needs both attributes.
  const std::vector<int> spaces = numbers("w:spacing", "w:before");
  const std::string before = file.Body().substr(0, file.Body().find("Below"));
  // Takes the last two spacings before "Below": the empty line and the line of the word itself.
  // With 9 of them, i is 8 and then 7.
  for (int i = CountOf(before, "<w:spacing"), end = i - 2; i-- > end;)
    y += lines[i] + spaces[i];
  // The bottom of that line, a little below its baseline.
  EXPECT_NEAR(y, 500 * 20 + 40, 25);
}

TEST(DocxLayout, ColumnsAreASectionBetweenOthers) {
  // The title and the prose below need one column and the middle needs two, so the page has three
  // sections. Only the first begins a page. The others continue on it.
  const DocxFile file({{two_columns}});
  EXPECT_THAT(file.Attributes("w:cols", "w:num"), ElementsAre("1", "2", "1"));
  EXPECT_THAT(file.Attributes("w:type", "w:val"),
              ElementsAre("nextPage", "continuous", "continuous"));
  EXPECT_THAT(file.Attributes("w:br", "w:type"), ElementsAre("column"));
  EXPECT_THAT(file.Paragraphs(), ElementsAre(StartsWith("A title"), StartsWith("first"),
                                             StartsWith("other"), StartsWith("the river")));
  // Without the setting for column breaks the text has to reach the second column by itself.
  EXPECT_THAT(DocxFile({{two_columns}}, {{"Special:UseColumnBreaks", "f"}}).Body(),
              Not(HasSubstr("<w:br")));
}

// Readers hide what lies beside its column.
TEST(DocxLayout, AColumnIsAsWideAsItsTextThoughNothingFlowsInTheNext) {
  // Words on baselines 5 points apart are placed, so nothing flows in the second column, and its
  // room could be given to the first one wrongly.
  std::string placed;
  for (int y = 140; y < 500; y += 24)
    placed += ShowText(320, y, "Large", "/F 20") + ShowText(400, y - 5, "small words", "/F 9");
  const DocxFile file({{ShowColumn(72, 140, "first", 30) + placed}});
  const std::vector<std::string> widths = file.Attributes("w:col", "w:w");
  ASSERT_EQ(widths.size(), 2u);
  // 35 characters of 6 points are 210 points or 4200 twentieths. One point less is allowed for
  // rounding.
  EXPECT_GE(std::stoi(widths[0]), 35 * 6 * 20 - 20);
}

TEST(DocxLayout, AHeadingHasTheWidthOfItsColumn) {
  const DocxFile file({{ShowText(72, 120, "Method", "/B 12") + ShowColumn(72, 140, "first", 30) +
                        ShowColumn(320, 140, "other", 30)}});
  EXPECT_EQ(file.Paragraphs().front(), "Method");
  // Less than 3 points. An indent up to the end of "Method" would make the heading wrap as soon as
  // somebody adds a word.
  EXPECT_LT(std::stoi(file.Attributes("w:ind", "w:right").front()), 60);
}

// The columns below it aren't its own, so it has room to grow on both sides.
TEST(DocxLayout, ATitleAboveColumnsHasThePagesWidth) {
  // 14 characters of 6 points from 258 on have their middle at 300, and the two columns reach from
  // 72 to 530, with the middle at 301. The title is centred over both.
  const DocxFile file({{ShowText(258, 100, "The river bell", "/M 10") +
                        ShowColumn(72, 140, "first", 30) + ShowColumn(320, 140, "other", 30)}});
  EXPECT_EQ(file.Attributes("w:jc", "w:val").front(), "center");
  const std::string indent = file.Attributes("w:ind", "w:left").front();
  // Less than 10 points, although the title begins 186 points from the left margin. It is placed
  // by its alignment, not by an indent.
  EXPECT_LT(std::stoi(indent), 200);
}

TEST(DocxLayout, ShortClausesSideBySideAreColumns) {
  const auto show_row = [](double y, const std::string& left, const std::string& right) {
    return ShowText(72, y, left) + ShowText(320, y, right);
  };
  // Two clauses of two lines in each language, at the same heights. The lines of a clause are 14
  // points apart and the clauses 26.
  const DocxFile file(
      {{ShowProse(60) +
        show_row(150, "The landlord lets the flat at Long Lane to",
                 "Der Vermieter gibt die Wohnung") +
        show_row(164, "the tenant for two years from January.", "in der Gasse dem Mieter.") +
        show_row(190, "The rent is due on the first day of each", "Die Miete wird am ersten Tag") +
        show_row(204, "month without any notice.", "des Monats gezahlt.") + ShowProse(240)}});
  // The left column comes whole before the right one. The wildcards stand for the prose above and
  // below.
  EXPECT_THAT(file.Paragraphs(),
              ElementsAre(testing::_,
                          "The landlord lets the flat at Long Lane to the tenant for two years "
                          "from January.",
                          "The rent is due on the first day of each month without any notice.",
                          "Der Vermieter gibt die Wohnung in der Gasse dem Mieter.",
                          "Die Miete wird am ersten Tag des Monats gezahlt.", testing::_));
  EXPECT_THAT(file.Body(), Not(HasSubstr("w:framePr")));
}

// The ingredients of a dish beside what is done with them, and the side of a CV.
TEST(DocxLayout, ShortLinesMayBeAColumnBesideProse) {
  std::string list, steps, facts, prose;
  for (int i = 0; i < 5; ++i) {
    const std::string number = std::to_string(i + 1) + ".";
    // Octal 225 is the bullet of WinAnsi, the encoding of the fonts here. The items are 14 points
    // apart and the steps 28, so every other item lies at the height of a step.
    list += ShowText(72, 150 + 14 * i, "\225") + ShowText(84, 150 + 14 * i, "plums " + number);
    steps += ShowText(220, 150 + 28 * i, number) +
             ShowText(236, 150 + 28 * i, "Wash them and take out the stones, and cut the") +
             ShowText(236, 164 + 28 * i, "larger ones into quarters.");
    // The facts are 15 points apart, with 10 more before the fourth, and the paragraphs beside
    // them 34, so the lines of the two sides mostly don't meet.
    facts += ShowText(72, 145 + 15 * i + (i > 2 ? 10 : 0), "Fact " + number);
    prose += ShowText(220, 150 + 34 * i, "Responsible for the stairs and the windows, and for") +
             ShowText(220, 163 + 34 * i, "the machines in the workshop.");
  }
  for (const std::string& page : {list + steps, facts + prose}) {
    const DocxFile file({{ShowProse(60) + page + ShowProse(400)}});
    EXPECT_THAT(file.Attributes("w:cols", "w:num"), Contains("2"));
    EXPECT_THAT(file.Body(), Not(HasSubstr("w:framePr")));
    // A tab would show that lines of both sides were joined into one row.
    EXPECT_THAT(file.Paragraphs(), Not(Contains(HasSubstr("\t"))));
  }
}

// Hebrew has no small letters that would show where a sentence goes on.
TEST(DocxLayout, AClauseThatIsReadFromTheRightStandsInItsColumn) {
  const auto show_hebrew = [](double y, int words) {
    // The page draws the letter x, and ActualText gives the Hebrew for it. FEFF marks UTF-16, 0020
    // is a space, and the codes from 05D0 on are Hebrew letters.
    std::string drawn, read;
    for (int i = 0; i < words; ++i) {
      drawn += i > 0 ? " xxxxx" : "xxxxx";
      read += i > 0 ? "002005D005D105D205D305D4" : "05D005D105D205D305D4";
    }
    // Five letters of 5.5 points are 27.5, and a space is 3.06. Six words are 180.3 points wide,
    // so they begin at 359.7 and end at 540, flush at the right as such a text is.
    const double width = 27.5 * words + 3.06 * (words - 1);
    return "/Span <</ActualText <FEFF" + read + ">>> BDC " + ShowText(540 - width, y, drawn) +
           "EMC ";
  };
  std::string clauses;
  // Both texts have two lines at the same heights, and the second Hebrew line has half the words
  // of the first. That makes it the last line of a clause.
  for (const int y : {150, 190}) {
    clauses += ShowText(72, y, "The landlord lets the flat at Long Lane to") +
               ShowText(72, y + 14, "the tenant for two years from January.") + show_hebrew(y, 6) +
               show_hebrew(y + 14, 3);
  }
  const DocxFile file({{ShowProse(60) + clauses + ShowProse(240)}});
  EXPECT_THAT(file.Attributes("w:cols", "w:num"), Contains("2"));
  EXPECT_THAT(file.Paragraphs(), Contains("The landlord lets the flat at Long Lane to the tenant "
                                          "for two years from January."));
}

TEST(DocxLayout, LongColumnsMayStandBesideNotesAndAboveRows) {
  // The note at 20 lies left of both columns, at 226 beside their lines. The two rows at 400 have
  // their second text at 320, where the second column begins as well. Neither may disturb the
  // columns, which end at 286.
  const DocxFile file(
      {{ShowProse(60, 8) + ShowText(20, 226, "Note", "/F 8") + ShowColumn(72, 190, "first", 9) +
        ShowColumn(320, 190, "other", 9) +
        ShowText(72, 400, "The Society of Friends of the Garden") +
        ShowText(320, 400, "Ann Example, Long Lane, Exampletown") + ShowProse(440, 20)}});
  const std::vector<std::string> texts = file.Paragraphs();
  // Finds the paragraph with all nine lines of the first column. If the columns were read as rows,
  // no paragraph would have nine.
  const auto column = std::ranges::find_if(
      texts, [](const std::string& text) { return CountOf(text, "first") == 9; });
  ASSERT_NE(column, texts.end());
  EXPECT_THAT(*column, Not(HasSubstr("other")));
}

TEST(DocxLayout, RowsAndAddressesAreNoColumns) {
  std::string values_between_lines;
  // An amount stands 6 points below the first of two lines, halfway to the second, so it shares a
  // baseline with neither.
  for (int y = 100; y < 220; y += 30)
    values_between_lines += ShowText(72, y, "Money that was spent on the repair of roofs and") +
                            ShowText(72, y + 12, "of other buildings") + ShowText(400, y + 6, "-") +
                            ShowText(480, y + 6, "1,716,508.67");
  const std::vector<std::string> pages = {
      // An address beside another.
      ShowText(72, 100, "The Society of Friends of the Garden") +
          ShowText(320, 100, "Ann Example") + ShowText(72, 114, "Long Lane 12") +
          ShowText(320, 114, "Secretary of the Society") + ShowText(72, 128, "12345 Exampletown") +
          ShowText(320, 128, "12 May 2027"),
      // An invoice whose descriptions go on below.
      ShowText(72, 100, "Repairs to the north roof of the vestry and") +
          ShowText(400, 100, "120.00") + ShowText(72, 114, "to the gate") +
          ShowText(72, 128, "Lavender for the southern wall and") + ShowText(400, 128, "340.00") +
          ShowText(72, 142, "for the path"),
      // Two notes of a form.
      ShowText(72, 100, "Information about the physician or other health") +
          ShowText(320, 100, "Any substitute must contain all that is asked") +
          ShowText(72, 114, "professional") + ShowText(320, 114, "for on this form."),
      values_between_lines};
  // The prose below has the page's full width. Other breaks are allowed, since lines of an address
  // may be parted by them.
  for (const std::string& page : pages)
    EXPECT_THAT(DocxFile({{page + ShowProse(240)}}).Attributes("w:br", "w:type"),
                Not(Contains("column")));
}

TEST(DocxLayout, RowsInAColumnKeepTheirIndent) {
  // "Farm" at 320 marks the left edge of the column, and the rows above it begin at 330. They keep
  // the 10 points by a tab at their start.
  std::string table = ShowText(320, 284, "Farm");
  for (int y = 140; y < 284; y += 12)
    table += ShowText(330, y, "1.5", "/M 10") + ShowText(400, y, "A") + ShowText(470, y, "0.1");
  const DocxFile file({{ShowText(150, 100, "A title across both of the columns", "/B 18") +
                        ShowColumn(72, 140, "first", 30) + table}});
  EXPECT_THAT(file.Paragraphs(), Contains(StartsWith("\t1.5\tA\t0.1\n\t1.5")));
}

TEST(DocxLayout, AParagraphGoesOnInTheNextColumn) {
  // The first column ends without a full stop, so its paragraph goes on at the top of the second.
  // The gap of 52 points before "Later" ends it.
  const DocxFile file({{ShowColumn(72, 100, "first", 30) + ShowColumn(320, 100, "other", 10) +
                        ShowColumn(320, 260, "Later", 15)}});
  EXPECT_THAT(
      file.Paragraphs(),
      ElementsAre(testing::AllOf(StartsWith("first"), HasSubstr("other")), StartsWith("Later")));
}

TEST(DocxLayout, PagesStayPages) {
  // A page of 46 lines down to 710, one with columns, one with a single row, a blank one, and one
  // with a word 4 points above the edge. Each of them could spill over or vanish.
  const std::vector<LetterPage> pages = {{ShowProse(80, 46)},
                                         {two_columns},
                                         {ShowTableRow(300)},
                                         {""},
                                         {ShowProse(100) + ShowText(72, 788, "Edge")}};
  // The blank page must not contain an "e", which text from its neighbours would bring along. The
  // row is known by its last cell, 432.
  EXPECT_THAT(DocxFile(pages).ShownPages(),
              ElementsAre(HasSubstr("evening"), HasSubstr("A title"), HasSubstr("432"),
                          Not(HasSubstr("e")), HasSubstr("Edge")));
}

TEST(DocxLayout, NoParagraphHoldsHundredsOfFrames) {
  std::string cells;
  // 200 cells of alternating size, 14 points apart and each 3.5 lower than the one before, so that
  // they don't join into lines.
  for (int cell = 0; cell < 200; ++cell)
    cells += ShowText(40 + cell % 40 * 14, 40 + cell * 3.5, "x", cell % 2 ? "/F 3" : "/B 2");
  const std::string body =
      DocxFile({{cells}}, {{"Special:UseOnlyAbsolutePositioning", "t"}}).Body();
  // With fewer frames the limit below would be met without any effort.
  ASSERT_GT(CountOf(body, "<w:framePr"), 100);
  for (std::size_t start = 0; start < body.size();) {
    // A paragraph whose properties begin with its spacing is no frame, so the body is cut at
    // these. The search begins one character further on, or it would find the same place again,
    // and the size of the body takes the place of npos at the end.
    const std::size_t holder = std::min(body.find("<w:pPr><w:spacing", start + 1), body.size());
    EXPECT_LE(CountOf(body.substr(start, holder - start), "<w:framePr"), 20);
    start = holder;
  }
}

TEST(DocxLayout, WithoutPageBreaksNoTextGoesOnOverWhatStaysAtItsPlace) {
  const std::string placed = ShowText(72, 180, "Large", "/F 30") + ShowText(300, 175, "small");
  const auto starts = [](const std::string& page) {
    // Three pages with the page in question in the middle. Each gives one section, whose type
    // tells whether it begins on a new sheet.
    return DocxFile({{ShowProse(100)}, {page}, {ShowProse(100)}}, {{"Special:UsePageBreaks", "f"}})
        .Attributes("w:type", "w:val");
  };
  EXPECT_THAT(starts(ShowProse(100)), ElementsAre("nextPage", "continuous", "continuous"));
  // The second page has frames, so it needs a sheet of its own. Nine lines of prose follow them,
  // so the third page may go on behind these.
  EXPECT_THAT(starts(ShowProse(100) + placed + ShowProse(300, 9)),
              ElementsAre("nextPage", "nextPage", "continuous"));
  // Here the frames are the last thing on their page. Text that went on there would run over them,
  // so the third page needs a new sheet too.
  EXPECT_THAT(starts(ShowProse(60, 8) + placed), ElementsAre("nextPage", "nextPage", "nextPage"));
}

TEST(DocxLayout, WithoutPageBreaksOnlyFramesGetASheetOfTheirOwn) {
  const std::string beside = ShowText(72, 300, "Large", "/F 30") + ShowText(300, 295, "small");
  // The third page consists of frames alone, and it is the one that begins a sheet. The prose of
  // the second goes on behind the first.
  const DocxFile file({{ShowProse(100)}, {ShowProse(100)}, {beside}},
                      {{"Special:UsePageBreaks", "f"}});
  EXPECT_THAT(file.Attributes("w:type", "w:val"),
              ElementsAre("nextPage", "continuous", "nextPage"));
  // The old beginnings of the second and the third page remain marked, whether a sheet begins
  // there or not.
  EXPECT_EQ(CountOf(file.Body(), "<w:lastRenderedPageBreak/>"), 2);
}

TEST(DocxLayout, AllGrowsByThePagesUnitAsFarAsThereIsPaper) {
  const std::string content =
      ShowProse(100) + "3 w 100 300 50 50 re S " + ShowPicture(300, 400, 40, 30);
  // The link covers 70 to 89 points across the first baseline, at 692, where "the" reaches from 72
  // to about 87. Its rectangle has to grow with the page, or it would hit another word.
  const DocxFile file({{content,
                        "/UserUnit 1.5/Annots[<</Subtype/Link/Border[0 0 0]/Rect[70 688 89 "
                        "702]/A<</S/URI/URI(http://a.example)>>>>]"}});
  // All is 1.5 times as large: 612 * 20 * 1.5 = 18360, and 11 points become 16.5, or 33 half
  // points. The line of 3 points becomes 4.5, and the widths of 50 and 40 become 75 and 60.
  EXPECT_THAT(file.Attributes("w:pgSz", "w:w"), ElementsAre("18360"));
  EXPECT_THAT(file.Attributes("w:sz", "w:val", "word/styles.xml"), ElementsAre("33"));
  EXPECT_THAT(file.Attributes("v:stroke", "weight"), ElementsAre("4.50pt"));
  for (const char* piece : {"width:75.00pt", "width:60.00pt", ">the</w:t></w:r></w:hyperlink>"})
    EXPECT_THAT(file.Body(), HasSubstr(piece));
  // A unit of 10 would give 122400. The page merely doubles, since its height is then 31680
  // twentieths or 22 inches, the largest paper that Word takes.
  EXPECT_THAT(DocxFile({{content, "/UserUnit 10"}}).Attributes("w:pgSz", "w:w"),
              ElementsAre("24480"));
}

TEST(DocxLayout, APageLongerThanAnyPaperKeepsAllWords) {
  // The page is 10008 + 792 = 10800 points high, or 150 inches. The second prose lies 9000 below
  // the top, far beyond what a sheet can hold.
  const DocxFile file({{ShowText(72, 60, "Head", "/F 24") + ShowProse(100) + ShowProse(9000),
                        "/MediaBox[0 -10008 612 792]"}});
  // A block of four lines has "valley" in three of them and "evening" in the last, so two blocks
  // give 6 and 2.
  EXPECT_EQ(CountOf(file.Body(), "valley"), 6);
  EXPECT_EQ(CountOf(file.Body(), "evening"), 2);
}

TEST(DocxLayout, ADrawingAtTheEdgeOfThePaperBeginsNoOtherPage) {
  // The tint fills the lowest 60 points up to the edge, and the last words stand on it, 32 points
  // above the edge. Neither may push a line onto a second sheet.
  const std::string drawing =
      "0 0 .8 rg 0 0 612 60 re f 1 0 0 rg 100 60 m 200 60 200 130 300 130 c f";
  const DocxFile file(
      {{ShowProse(100) + ShowProse(300) + drawing + ShowText(320, 700, "Nothing to print") +
        ShowText(72, 760, "At the foot")}});
  EXPECT_THAT(file.ShownPages(), testing::SizeIs(1));
}

TEST(DocxLayout, LinesOfATurnedPageComeInTheirOrder) {
  std::string down = "BT /F 11 Tf ", up = down;
  for (int line = 0; line < 3; ++line) {
    // Three letters more in front of each line make the lines differ in length.
    const std::string text =
        " Tm (" + std::string(3 * line, 'x') + "Line " + std::to_string(line) + ") Tj ";
    // Text that runs down has its lines from right to left, at 500, 400 and 300. Text that runs up
    // has them from left to right, at 100, 200 and 300. In both cases the order of reading is the
    // same.
    down += "0 -1 1 0 " + std::to_string(500 - 100 * line) + " 700" + text;
    up += "0 1 -1 0 " + std::to_string(100 + 100 * line) + " 100" + text;
  }
  for (const std::string& content : {down, up}) {
    EXPECT_THAT(DocxFile({{content + "ET"}}).Paragraphs(),
                ElementsAre("Line 0", "xxxLine 1", "xxxxxxLine 2"));
  }
}

TEST(DocxGroups, ADrawingOfVeryManyShapesIsOnePicture) {
  const auto draw_cells = [](int count) {
    // The label's baseline is at 372, inside the field of 400 cells, which reaches from 300 to
    // 420.
    std::string content = ShowProse(100) + ShowText(240, 420, "a label");
    for (int i = 0; i < count; ++i) {
      // Squares of 6 points, twenty in a row, in nine shades by turns, so neighbours differ in
      // colour and can't be joined into one area.
      content += "." + std::to_string(i % 9 + 1) + " 0 .5 rg " + std::to_string(200 + i % 20 * 6) +
                 " " + std::to_string(300 + i / 20 * 6) + " 6 6 re f ";
    }
    return DocxFile({{content}});
  };
  const DocxFile dense = draw_cells(400);
  // The 400 squares become one picture, while the word upon them stays text. With 40 squares each
  // keeps its own shape.
  EXPECT_EQ(CountOf(dense.Body(), "<v:shape "), 1);
  EXPECT_EQ(CountOf(dense.Body(), "<v:imagedata "), 1);
  EXPECT_THAT(dense.Body(), HasSubstr(">label<"));
  EXPECT_EQ(CountOf(draw_cells(40).Body(), "<v:shape "), 40);
}

TEST(DocxGroups, RulesThatContinueEachOtherAreOne) {
  // Three rules touch end to end at 172 and 272. The first two are black and become one, and the
  // red one stays apart.
  const LetterPage page{ShowProse(100) +
                        "72 500 100 1 re f 172 500 100 1 re f 1 0 0 rg 272 500 100 1 re f"};
  EXPECT_EQ(CountOf(DocxFile({page}).Body(), "<v:shape "), 2);
  EXPECT_EQ(CountOf(DocxFile({page}, {{"Special:MergeShapeLines", "f"}}).Body(), "<v:shape "), 3);
}

TEST(DocxGroups, APictureInALineStandsAmongItsWords) {
  // The first words end at 72 + 19 * 6 = 186, and the picture reaches from 192 to 212 and stands
  // on the baseline. So it fits into the gap like a word.
  const DocxFile file(
      {{ShowProse(100) + ShowText(72, 200, "an icon stands here", "/M 10") +
        ShowPicture(192, 190, 20, 10) + ShowText(218, 200, "and more follows", "/M 10")}});
  const std::string body = file.Body();
  EXPECT_LT(body.find("stands here"), body.find("<v:shape "));
  EXPECT_LT(body.find("<v:shape "), body.find("and more"));
  // The line needs a least height instead of a fixed one, or a picture higher than the letters
  // would be cut off.
  EXPECT_THAT(file.Attributes("w:spacing", "w:lineRule"), Contains("atLeast"));
  EXPECT_THAT(body, Not(HasSubstr("w:framePr")));
}

// The lines beside it are shorter than the others, but nobody has ended them.
TEST(DocxGroups, TextGoesAroundAPictureBesideIt) {
  const std::string line =
      "the river went on through the valley and the people who lived beside it went on with their "
      "work";
  // Six short lines from 112 to 172 stand beside the picture, which reaches from 106 to 172. The
  // long lines above and below them show how wide the text really is.
  const DocxFile file(
      {{ShowText(72, 100, line) + ShowColumn(72, 112, "first", 6) + ShowPicture(320, 106, 200, 66) +
        ShowText(72, 184, line) + ShowProse(300)}});
  EXPECT_THAT(file.Attributes("w10:wrap", "type"), ElementsAre("square"));
  EXPECT_THAT(file.Attributes("w10:wrap", "side"), ElementsAre("left"));
  // Breaks would fix the short lines as they are, and the text could no longer wrap around the
  // picture.
  EXPECT_THAT(file.Body(), Not(AnyOf(HasSubstr("w:framePr"), HasSubstr("<w:br "))));
  // A little less than the gap of 8 points, or the last word would wrap in a wider face.
  const DocxFile close({{ShowProse(60) + ShowText(72, 200, "Registration of this house,", "/M 10") +
                         ShowPicture(242, 190, 12, 12) + ShowProse(300)}});
  EXPECT_THAT(close.Body(), HasSubstr("distance-left:5"));
}

TEST(DocxGroups, ACaptionStaysBelowItsPictureAndOutOfTheTextBesideIt) {
  const std::string line =
      "the river went on through the valley and the people who lived beside it went on with their "
      "work";
  // Eight short lines down to 196, so the lines beside the caption are short too, and the text
  // goes around both.
  const std::string text =
      ShowText(72, 100, line) + ShowColumn(72, 112, "first", 8) + ShowText(72, 208, line);
  const DocxFile file(
      {{text + ShowPicture(320, 106, 200, 66) + ShowText(320, 183, "The river in spring, seen") +
        ShowText(320, 195, "from the hill") + ShowProse(300)}});
  // One for the picture and one for the caption.
  EXPECT_THAT(file.Attributes("w10:wrap", "type"), ElementsAre("square", "square"));
  EXPECT_THAT(file.Body(), Not(HasSubstr("w:framePr")));
  // From the first short line to the long one at the end it has to be a single paragraph. Words of
  // the caption must not part it.
  EXPECT_THAT(file.Paragraphs(), Contains(testing::ContainsRegex("first goes on.* their work")));
  // Without text around it, what stands below a picture is text like any other.
  const DocxFile plain({{ShowProse(100) + ShowPicture(72, 170, 200, 66) +
                         ShowText(72, 248, "The river in spring") + ShowProse(300)}});
  EXPECT_THAT(plain.Body(), Not(HasSubstr("<v:textbox")));
  // Its line is as high, so it never hangs over the end of a page.
  EXPECT_THAT(plain.Attributes("w:spacing", "w:line"), Contains("1320"));
}

TEST(DocxGroups, TextGoesAroundAPictureOnBothSides) {
  const std::string line =
      "the river went on through the valley and the people who lived beside it went on with their "
      "work";
  std::string text = ShowText(72, 100, line) + ShowText(72, 184, line) + ShowProse(198, 20);
  // Six lines, parted by the picture from 260 to 360. The left half of a line and the right half
  // are one line of text.
  for (int y = 112; y < 180; y += 12)
    text += ShowText(72, y, "and the people who lived beside it") +
            ShowText(376, y, "went on with their work until the");
  const DocxFile file({{text + ShowPicture(260, 106, 100, 66)}});
  EXPECT_THAT(file.Attributes("w10:wrap", "type"), ElementsAre("square"));
  // A break or a tab between the halves would show that they were taken for columns or cells.
  EXPECT_THAT(file.Body(), Not(AnyOf(HasSubstr("<w:br "), HasSubstr("<w:tab/>"))));
}

TEST(DocxGroups, APictureBetweenTwoLinesOfASentenceLeavesItWhole) {
  // The picture lies between the baselines 124 and 163 and the sentence has no end before it, so
  // the paragraph goes on below.
  const DocxFile file({{ShowColumn(72, 100, "first", 3) + ShowPicture(200, 131, 80, 20) +
                        ShowText(72, 163, "and so it ends.", "/M 10")}});
  EXPECT_THAT(file.Attributes("w10:wrap", "type"), ElementsAre("topAndBottom"));
  EXPECT_THAT(file.Paragraphs(), ElementsAre(HasSubstr("column, and so it ends.")));
}

TEST(DocxGroups, PlacedTextOnBothSidesOfAPictureIsTwoFrames) {
  // Six lines at both sides of a small picture, and a large picture below that fills most of the
  // page and leads to placed text. One frame for both sides would cover the picture between them.
  const DocxFile file({{ShowColumn(40, 220, "first", 6) + ShowPicture(270, 212, 70, 72) +
                        ShowColumn(360, 220, "other", 6) + ShowPicture(40, 320, 530, 440)}});
  // The places 40 and 360, in twentieths of a point.
  EXPECT_THAT(file.Attributes("w:framePr", "w:x"), ElementsAre("800", "7200"));
}

TEST(DocxGroups, ARuleBetweenWordsLeavesItsLineAlone) {
  // The words end at 120 and begin again at 126, and the rule fills 121 to 125, 3 points above the
  // baseline. It stands for a character such as a hyphen, so text must not be made to wrap around
  // it.
  const DocxFile file({{ShowProse(100) + ShowText(72, 200, "int read", "/M 10") +
                        "121 595 4 .4 re f " + ShowText(126, 200, "value", "/M 10")}});
  EXPECT_EQ(CountOf(file.Body(), "<v:shape "), 1);
  EXPECT_THAT(file.Attributes("w10:wrap", "type"), Not(Contains("square")));
}

TEST(DocxLayout, APageThatTakesTooLongLosesItsEndOnly) {
  std::mt19937 random(1);
  std::string content;
  // The words lie at random places and overlap, which makes the layout as costly as it can be.
  for (int i = 0; i < 200'000; ++i)
    content += ShowText(20 + random() % 560, 20 + random() % 750, "word", "/F 3");
  const auto document = MakeSamplePdf({{content}});
  // The setting holds for the whole program, so it has to be set back before the test ends. The
  // checks come after that and only note a failure, so none of them can skip the reset.
  qvOverrideSetting("Limits", "TimeLimit", "1");
  // Counts the time of the processor, so a busy machine changes little. The bound lies well above
  // the limit of 1, as reading the page and writing the file take time too.
  const std::clock_t start = std::clock();
  const DocxFile file(*document);
  const std::clock_t time = std::clock() - start;
  qvOverrideSetting("Limits", "TimeLimit", "");
  EXPECT_LT(time, 9 * CLOCKS_PER_SEC);
  EXPECT_THAT(file.Body(), HasSubstr("word"));
  // The loss has to be told to the user.
  EXPECT_FALSE(document->GetErrors().empty());
}

TEST(DocxLayout, ATintOfTheWholePageIsNoTable) {
  const std::string paper = " rg 0 0 612 792 re f 0 g ";
  const std::string words = ShowText(100, 300, "A slide with a tint", "/F 30");
  // The tint covers the full paper. As a cell of a table it would need margins and a line after
  // it, which could begin a second sheet. As a shape behind the text it takes no room.
  const DocxFile slide({{"0.9 0.9 0.6" + paper + words}});
  EXPECT_THAT(slide.ShownPages(), testing::SizeIs(1));
  EXPECT_THAT(slide.Attributes("v:shape", "fillcolor"), ElementsAre("#e6e699"));
  // One that was painted over is none.
  EXPECT_THAT(DocxFile({{"0.9 0.9 0.6" + paper + "1 1 1" + paper + words}}).Body(),
              Not(AnyOf(HasSubstr("v:shape"), HasSubstr("w:fill"))));
}

// Its lowest rule needs room, too, and one of the page's own size has none.
TEST(DocxLayout, ATableAsHighAsThePageStaysOnIt) {
  // Three rows and two columns over the whole height. The highest rule begins at 789, so with a
  // thickness of 3 it ends exactly at 792.
  const auto draw_grid = [](const std::string& first, const std::string& width,
                            const std::string& rule) {
    std::string grid;
    for (const std::string y : {"0", "264", "528", "789"})
      grid += first + " " + y + " " + width + " " + rule + " re f ";
    for (const std::string& x : {first, std::string("306"), std::string("589")})
      grid += x + " 0 " + rule + " 792 re f ";
    for (const int y : {100, 360, 620})
      grid += ShowText(60, y, "Name", "/F 24") + ShowText(360, y, "Place", "/F 24");
    return grid;
  };
  // First a grid as large as the paper with thin rules, then one from 20 to 592 with rules of 3
  // points. Either would need another sheet if the rows didn't give up some of their height for
  // the rules.
  const DocxFile file({{draw_grid("0", "612", ".5")}, {draw_grid("20", "572", "3")}});
  EXPECT_THAT(file.ShownPages(), testing::SizeIs(2));
}

// Readers add the thickest upper rule of a row to its least height, and the one at the foot to the
// table. A cell that goes on from the row above has none.
TEST(DocxLayout, TheRowsOfATableAreAsHighAsTheyWereWithTheirRules) {
  // The rows have 20 points each, 60 in all. "Monday" goes through the three of them, and the
  // rules inside begin at 192, right of it.
  const std::string rules =
      "72 632 360 2 re f 192 612 240 .5 re f 192 592 240 .5 re f 72 572 360 .5 re f "
      "72 572 .5 60 re f 192 572 .5 60 re f 432 572 .5 60 re f ";
  std::string words = ShowText(76, 174, "Monday");
  for (const int y : {174, 194, 214})
    words += ShowText(196, y, "Maths");
  const DocxFile file({{ShowProse(100) + rules + words + ShowProse(300)}});
  // The thickness of the rules in twentieths: 2 points above the first row, and half a point above
  // the second, above the third and at the foot.
  int height = 40 + 10 + 10 + 10;
  for (const std::string& least : file.Attributes("w:trHeight", "w:val"))
    height += std::stoi(least);
  // The least heights and the rules together have to give the 60 points of the page, within one
  // point.
  EXPECT_NEAR(height, 60 * 20, 20);
}

// The first row doesn't pay for it alone.
TEST(DocxLayout, AThickFrameLeavesTheHeadOfATableItsRoom) {
  // Rules of 4 points at the head, the foot and the three uprights. The frame is 180 points high,
  // from 420 to 600 above the foot of the page.
  std::string table = "72 420 468 4 re f 72 596 468 4 re f ";
  for (const int x : {72, 304, 536})
    table += std::to_string(x) + " 420 4 180 re f ";
  for (int row = 0; row < 10; ++row) {
    // Ten rows of 18 points. The first one loses 4 of them to the frame, the others half a point
    // to a thin rule.
    const int top = 192 + 18 * row;
    if (row > 0) table += "72 " + std::to_string(792 - top) + " 468 .5 re f ";
    table += ShowText(80, top + 14, "Name") + ShowText(312, top + 14, "Place");
  }
  const std::string body = DocxFile({{ShowProse(100) + table + ShowProse(400)}}).Body();
  const std::size_t line = body.find("w:line=\"", body.find("<w:tbl>"));
  ASSERT_NE(line, std::string::npos);
  // The first line of the table needs more than 10 points for letters of 11. If the whole
  // thickness were taken from the first row, its words would be cut.
  EXPECT_GT(std::stoi(body.substr(line + 8)), 200);
}
