// What a page only shows and the document is to know: lists, links, underlines, running heads and
// tables of contents.
#include "export/docx/structure/list_label.h"
#include "platform/text.h"
#include "tests/export/docx/docx_file.h"

using namespace testing;

namespace {

const std::string kNumbering = "word/numbering.xml";

std::string ShowItems(const std::vector<std::string>& labels, double y = 200) {
  std::string content;
  for (const std::string& label : labels) {
    content += ShowText(72, y, label) + ShowText(92, y, "Something that has to be done");
    y += 16;
  }
  return content;
}

// Rect counts from the foot of the page, unlike ShowText: a line at 200 from the top stands at 792
// - 200 = 592, and a rectangle from 588 to 602 encloses it. The target goes into the dictionary as
// it is, as an action or a /Dest.
std::string LinkAnnotation(const std::string& rectangle, const std::string& target) {
  return "<</Type/Annot/Subtype/Link/Border[0 0 0]/Rect[" + rectangle + "]" + target + ">>";
}

// The address goes into a PDF string unescaped, so a backslash or a lone parenthesis would spoil
// the annotation.
std::string LinkTo(const std::string& address) {
  return "/A<</S/URI/URI(" + address + ")>>";
}

// The text within the first link that begins so.
std::string LinkedText(const DocxFile& file, const std::string& start) {
  // Without such a link the inner find gives npos, the outer one then finds nothing either, and
  // the result is empty. Otherwise the first closing w:t behind the link's start ends the text, so
  // a link of several runs gives the first alone.
  const std::string body = file.Body();
  const std::size_t end = body.find("</w:t>", body.find("<w:hyperlink " + start));
  return end == body.npos ? ""
                          : body.substr(body.rfind('>', end) + 1, end - body.rfind('>', end) - 1);
}

std::vector<LetterPage> PagesWithHeads(const std::vector<std::string>& heads) {
  std::vector<LetterPage> pages;
  for (const std::string& head : heads) {
    pages.push_back({(head.empty() ? "" : ShowText(72, 45, head)) + ShowProse(110, 10) +
                     ShowText(300, 750, std::to_string(pages.size() + 1))});
  }
  return pages;
}

}  // namespace

TEST(DocxLists, LabelsAreRead) {
  // The expected string is prefix, value and suffix with bars between; an empty one means no
  // label. In 1.2. the last number counts and the first goes into the prefix, and xiv is 10 + 4 =
  // 14. A number needs a blank behind it, the bullet sign does not.
  const std::pair<std::u16string, std::string> cases[] = {
      {u"1. Item", "|1|."},    {u"1.2. Item", "1.|2|."}, {u"(b) text", "(|2|)"},
      {u"xiv) text", "|14|)"}, {u"- item", "|1|"},       {u"\u2022Item", "|1|"},
      {u"-5 apples", ""},      {u".5 of it", ""},        {u"1.Item", ""},
      {u"viii. text", ""},     {u"a word", ""},          {u"01. Item", ""}};
  for (const auto& [text, expected] : cases) {
    const auto marker = zwDocxReadListLabel(text, DocxListKind::None, 0);
    EXPECT_EQ(marker ? WideToUTF8(marker->prefix) + "|" + std::to_string(marker->value) + "|" +
                           WideToUTF8(marker->suffix)
                     : "",
              expected)
        << WideToUTF8(text);
  }
  EXPECT_EQ(zwDocxReadListLabel(u"I. x", DocxListKind::UpperLetter, 8)->value, 9);
  EXPECT_EQ(zwDocxReadListLabel(u"I. x", DocxListKind::Decimal, 8)->value, 1);
}

TEST(DocxLists, ItemsShareAListOverPagesUntilItBeginsAnew) {
  // 3. goes on with the first list over the page break, the second 1. opens another, 7. follows
  // neither and stays text, and the bullets, octal 225 in the PDF string, are the third. So six of
  // the seven items lose their label from the text.
  const std::vector<LetterPage> pages = {{ShowProse(100) + ShowItems({"1.", "2."})},
                                         {ShowItems({"3.", "1.", "7.", "\\225", "\\225"})}};
  const DocxFile file(pages);
  EXPECT_THAT(file.Attributes("w:numId", "w:val"), ElementsAre("1", "1", "1", "2", "3", "3"));
  EXPECT_THAT(file.Attributes("w:lvlText", "w:val", kNumbering),
              ElementsAre("%1.", "%1.", "\u2022"));
  EXPECT_THAT(file.Paragraphs(), Contains(StartsWith("Something")).Times(6));
  EXPECT_THAT(file.Paragraphs(), Contains(HasSubstr("7.")));

  const DocxFile bullets_only(pages, {{"Special:EnableNumbering", "f"}});
  EXPECT_THAT(bullets_only.Attributes("w:numId", "w:val"), ElementsAre("1", "1"));
  EXPECT_THAT(bullets_only.Paragraphs(), Contains(StartsWith("2.")));
}

TEST(DocxLists, BeforeASmallLetterOnlyABulletIsALabel) {
  for (const std::string label : {"\\225", "-"}) {
    const DocxFile file({{ShowProse(100) + ShowText(72, 200, label + " something to be done")}});
    // The comparison gives 1 for the bullet and 0 for the dash, which is the count of list
    // paragraphs wanted. A single dash before a small letter may belong to a sentence.
    EXPECT_EQ(CountOf(file.Body(), "<w:numPr>"), label != "-") << label;
  }
  const std::string two = ShowText(72, 200, "- something to be done") +
                          ShowText(72, 214, "- another thing that has to be done");
  EXPECT_EQ(CountOf(DocxFile({{ShowProse(100) + two}}).Body(), "<w:numPr>"), 2);
  const std::string tabbed = ShowText(72, 200, "-") + ShowText(90, 200, "something to be done");
  EXPECT_EQ(CountOf(DocxFile({{ShowProse(100) + tabbed}}).Body(), "<w:numPr>"), 1)
      << "in a sentence, a dash has no such room behind it";
}

// The actual text of a blank is the bullet that is drawn behind it then.
TEST(DocxLists, ABulletThatABlankNamesIsThereOnce) {
  // The blank at x 76 reads as U+2022, and the bullet itself is drawn after it at x 72. If both
  // were read as text, one would be left over in the paragraph, and the exact match below would
  // fail.
  const std::string named = "/Span <</ActualText <FEFF2022>>> BDC " + ShowText(76, 200, " ") +
                            "EMC " + ShowText(72, 200, "\\225", "/B 11") +
                            ShowText(90, 200, "something to be done");
  const DocxFile file({{ShowProse(100) + named}});
  EXPECT_THAT(file.Paragraphs(), Contains("something to be done"));
  EXPECT_EQ(CountOf(file.Body(), "<w:numPr>"), 1);
}

TEST(DocxLists, NumbersInSequenceAreLabelsBeforeSmallLettersToo) {
  std::string items;
  double y = 200;
  for (const std::string label : {"1.", "2."}) {
    items += ShowText(72, y, label, "/M 10") +
             ShowText(96, y, "to keep the garden and the paths in good order and to tell of any",
                      "/M 10") +
             ShowText(96, y + 12, "damage", "/M 10");
    y += 24;
  }
  const DocxFile file({{ShowProse(100) + items + ShowText(72, y, "Yours, Ann", "/M 10")}});
  EXPECT_THAT(file.Attributes("w:numId", "w:val"), ElementsAre("1", "1"));
  EXPECT_THAT(file.Paragraphs(), Contains(EndsWith("to tell of any damage")).Times(2));
  EXPECT_THAT(file.Paragraphs(), Contains("Yours, Ann")) << "below the last item";
}

TEST(DocxLists, BulletsStandBeforeTheirItemsInABoxToo) {
  const std::string box = ".8 .9 1 rg 66 560 480 60 re f 0 g ";
  // The label and its text are drawn apart but have to come out as one paragraph, with the bullet
  // as plain text and a tab for the gap.
  EXPECT_THAT(DocxFile({{ShowProse(100) + box + ShowText(72, 200, "\\225") +
                         ShowText(90, 200, "Something to be done")}})
                  .Paragraphs(),
              Contains("\u2022\tSomething to be done"));
}

TEST(DocxLists, SmallShapesBeforeItemsAreTheirBullets) {
  std::string content = ShowProse(100);
  // The triangles begin at x 80, 12 points before the text at 92, and 12 points are the 240
  // twentieths of the hanging indent below. They are alike, so one picture in the numbering serves
  // both.
  for (const int y : {200, 214})
    content += "80 " + std::to_string(792 - y) + " m 85 " + std::to_string(795 - y) + " l 80 " +
               std::to_string(798 - y) + " l f " + ShowText(92, y, "Something to be done");
  const DocxFile file({{content}});
  EXPECT_THAT(file.Attributes("w:numId", "w:val"), ElementsAre("1", "1"));
  EXPECT_THAT(file.Attributes("v:imagedata", "r:id", kNumbering), SizeIs(1));
  EXPECT_THAT(file.Body(), Not(HasSubstr("<v:shape")));
  EXPECT_THAT(file.Attributes("w:ind", "w:hanging"), ElementsAre("240", "240"));
  // The empty edges that a pen's sharp corners might reach would push a box off the paper.
  const DocxFile box({{ShowProse(100) + "72 592 9 9 re S " + ShowText(87, 200, "Yes, I agree")}});
  // From 72 to 87 are 15 points, or 300 twentieths, and half the pen's width adds a little. So the
  // value has to begin with 3.
  EXPECT_THAT(box.Attributes("w:ind", "w:hanging"), Contains(testing::StartsWith("3")));
}

TEST(DocxDecorations, ShapesOnTextBecomeItsProperties) {
  const std::string text = ShowText(72, 200, "Marked words and others");  // two words end at 142
  struct Case {
    // True for a shape that must remain a shape; the property may not appear then.
    std::string shape, property;
    bool stays = false;
  };
  // The text stands at 592. A thin line just below it underlines, and one at 595 strikes it
  // through. Shapes remain when a bar is 2.5 high, ends at 130 inside a word or runs 400 points,
  // or when the pen is 13 wide. Orange below black text stays too, while blue below white text
  // becomes shading: 0.2 * 255 = 51, which is 33 in hex.
  const Case cases[] = {
      {"1 0 0 RG 0.5 w 72 590.5 m 141 590.5 l S ", R"(<w:u w:val="single" w:color="FF0000"/>)"},
      {"72 589.5 69 1.5 re f ", R"(<w:u w:val="thick" w:color="000000"/>)"},
      {"72 595 69 0.5 re f ", "<w:strike/>"},
      {"72 594 69 2.5 re f ", "<w:strike/>", true},  // a cell of a map
      {"72 595 58 0.5 re f ", "<w:strike/>", true},
      {"1 1 0 rg 72 589 69 13 re f 0 g ", R"(<w:highlight w:val="yellow"/>)"},
      {"1 0.5 0 rg 72 589 69 13 re f 0 g ", "w:highlight", true},
      {"0.2 0.4 0.6 rg 72 589 69 13 re f 1 g ", R"(<w:shd w:val="clear" w:fill="336699"/>)"},
      {"72 590 400 0.5 re f ", "<w:u ", true},
      {"0.2 0.4 0.6 RG 13 w 72 595 m 141 595 l S 1 g ", "<w:u ", true}};
  for (const Case& test : cases) {
    const DocxFile file({{test.shape + text}});
    // The property may stand in a character style instead of the run, so the styles are searched
    // too. Two run styles show that the text was split behind the marked words, one that it is
    // whole.
    EXPECT_EQ(CountOf(file.Body() + file.Part("word/styles.xml"), test.property) > 0, !test.stays)
        << test.shape;
    EXPECT_EQ(CountOf(file.Body(), "<v:shape "), test.stays) << test.shape;
    EXPECT_THAT(file.Attributes("w:rStyle", "w:val"), SizeIs(test.stays ? 1 : 2)) << test.shape;
    EXPECT_THAT(file.Paragraphs(), ElementsAre("Marked words and others"));
  }
}

TEST(DocxDecorations, ATitleStandsWithinItsRule) {
  // The white box from x 195 to 235 breaks the rule behind the title. On the page the rule's top
  // is at 792 - 595.5 = 196.5, so a margin of 6.5 is counted from 190, where the white box begins,
  // and not from the paper's edge.
  const DocxFile file({{"72 595 400 0.5 re f 1 g 195 588 40 14 re f 0 g " +
                        ShowText(200, 200, "Title") + ShowProse(300)}});
  EXPECT_THAT(file.Attributes("v:shape", "style"), Contains(HasSubstr("margin-top:6.5")));
}

TEST(DocxLinks, AddressesBecomeTargets) {
  // An address without a scheme gets http, a blank becomes %20, and a per cent sign that begins no
  // code becomes %25.
  const std::pair<std::string, std::string> cases[] = {
      {"https://example.com", "https://example.com"},
      {"mailto:a@b.com", "mailto:a@b.com"},
      {"www.example.org/a b?x=1&y=50%", "http://www.example.org/a%20b?x=1&y=50%25"},
      {"https://example.com/pages/x", "https://example.com/pages/x"}};
  for (const auto& [address, target] : cases) {
    const DocxFile file({{ShowText(72, 200, "Marked words and others"),
                          "/Annots[" + LinkAnnotation("110 588 142 602", LinkTo(address)) + "]"}});
    EXPECT_THAT(file.Attributes("Relationship", "Target", "word/_rels/document.xml.rels"),
                Contains(target));
    EXPECT_THAT(LinkedText(file, "r:id"), MatchesRegex(" ?words ?"));
    EXPECT_THAT(file.Paragraphs(), ElementsAre("Marked words and others"));
  }
}

TEST(DocxLinks, AWatermarkOverThemIsNone) {
  // The first rectangle reaches over the large slanted DRAFT and over the line as well, the second
  // encloses the word alone. One link is to be left.
  const DocxFile file(
      {{ShowText(72, 200, "words") + "BT /B 90 Tf .7 .7 -.7 .7 60 520 Tm (DRAFT) Tj ET",
        "/Annots[" + LinkAnnotation("70 500 400 602", LinkTo("https://a.org")) +
            LinkAnnotation("70 588 102 602", LinkTo("https://b.org")) + "]"}});
  EXPECT_EQ(CountOf(file.Body(), "<w:hyperlink "), 1);
}

TEST(DocxLinks, WhatAReaderWouldRunIsNone) {
  // Neither the blank before the scheme nor its capitals may hide it. The link goes, the text
  // stays.
  const DocxFile file(
      {{ShowText(72, 200, "words"),
        "/Annots[" + LinkAnnotation("70 588 102 602", LinkTo(" JavaScript:harm")) + "]"}});
  EXPECT_THAT(file.Paragraphs(), ElementsAre("words"));
  EXPECT_EQ(CountOf(file.Body(), "<w:hyperlink "), 0);
}

TEST(DocxLinks, AnUnderlinedAddressIsALink) {
  const std::vector<LetterPage> pages = {
      {ShowText(72, 200, "www.example.org/a%20b") + "72 590 124 0.5 re f"}};
  const DocxFile file(pages);
  // The page has no annotation: the thin bar below the address makes it a link. The code %20 is
  // kept as it is; escaped again it would be %2520.
  EXPECT_THAT(file.Part("word/_rels/document.xml.rels"), HasSubstr("http://www.example.org/a%20b"));
  EXPECT_EQ(LinkedText(file, "r:id"), "www.example.org/a%20b");
  EXPECT_THAT(DocxFile(pages, {{"Special:GenerateHyperlinks", "f"}}).Body(),
              Not(HasSubstr("w:hyperlink")));
}

TEST(DocxLinks, LeadForwardAndBackToExportedPages) {
  const auto page = [](const std::string& text, int target) {
    return LetterPage{ShowText(72, 200, text),
                      "/Annots[" +
                          LinkAnnotation("70 588 200 602",
                                         "/Dest[" + std::to_string(100 + target) + " 0 R/Fit]") +
                          "]"};
  };
  const auto document =
      MakeSamplePdf({page("Cover", 1), page("Forward", 3), page("Outside", 0), page("Back", 1)});
  // Pages 1 to 3 are exported, counted from 0. Cover is not among them, so the link on Outside
  // that leads there is dropped and two are left. Bookmarks are named in the order of the links,
  // so the second one, at Forward, stands in the body before the link that needs it.
  const DocxFile file(*document, {{"Configurable:HFAutoDiscoveryPages", "0"}}, {1, 3});
  EXPECT_THAT(file.Attributes("w:hyperlink", "w:anchor"),
              ElementsAre("_Bookmark00000001", "_Bookmark00000002"));
  const std::string body = file.Body();
  EXPECT_LT(body.find("w:name=\"_Bookmark00000002\""), body.find(">Forward"));
  EXPECT_THAT(body.find("w:name=\"_Bookmark00000001\""),
              AllOf(Gt(body.find(">Outside")), Lt(body.find(">Back"))));
}

// At the height that the document names, or else at the words of the link.
TEST(DocxLinks, LeadToTextWithinThePage) {
  std::string lines = ShowText(72, 260, "Hills", "/B 14") + ShowProse(290);
  int y = 86;
  for (const std::string word : {"first", "second", "third", "fourth", "fifth"})
    lines += ShowText(72, y += 14,
                      word +
                          " came the river, which went on through the valley and "
                          "the people who lived beside it");
  const auto link = [](int line, const std::string& target) {
    const int top = 792 - (90 + 20 * line);
    return LinkAnnotation("70 " + std::to_string(top - 14) + " 200 " + std::to_string(top), target);
  };
  // The name hills means the height 546, which is 246 from the top, where the 14 point heading at
  // 260 begins. FitH 661 is 131 from the top, between the third line at 128 and the fourth at 142.
  // The last two links name just the page: "Hills" is found there by its words, while "nowhere" is
  // not and leads to the first line.
  const LetterPage links{ShowText(72, 100, "by name") + ShowText(72, 120, "in a line") +
                             ShowText(72, 140, "Hills") + ShowText(72, 160, "nowhere"),
                         "/Annots[" + link(0, "/Dest(hills)") + link(1, "/Dest[101 0 R/FitH 661]") +
                             link(2, "/Dest[101 0 R/Fit]") + link(3, "/Dest[101 0 R/Fit]") + "]"};
  // The same links once more, on a page behind their target, so that leading back is tried as well
  // as leading forward.
  LetterPage back = links;
  back.content += ShowProse(300);
  const std::string name = "/Names[(hills)[101 0 R/XYZ 72 546 0]]";
  for (const std::string layout : {"", "Absolute", "Relative"}) {
    SCOPED_TRACE(layout);
    DocxSettingList settings;
    if (!layout.empty()) settings = {{"Special:UseOnly" + layout + "Positioning", "t"}};
    const auto document =
        MakeSamplePdf({links, {lines}, back}, "", {}, "/Names<</Dests<<" + name + ">>>>");
    const DocxFile file(*document, settings);
    const std::string body = file.Body();
    std::vector<std::string> found;
    for (const std::string& anchor : file.Attributes("w:hyperlink", "w:anchor")) {
      // The text sought is the first word behind the bookmark. The 10 is the length of the piece
      // that is searched for, so the word begins right after it and ends at a blank or the next
      // tag.
      const std::size_t place = body.find("w:name=\"" + anchor + "\"");
      const std::size_t text = body.find("preserve\">", place) + 10;
      found.push_back(body.substr(text, body.find_first_of(" <", text) - text));
      // Some readers lose those in frames.
      const std::size_t paragraph = body.rfind("<w:p>", place);
      EXPECT_THAT(body.substr(paragraph, place - paragraph), Not(HasSubstr("framePr")));
    }
    EXPECT_THAT(found, ElementsAre("Hills", "fourth", "Hills", "first", "Hills", "fourth", "Hills",
                                   "first"));
  }
}

// A height alone may be that of both columns.
TEST(DocxLinks, LeadToTheirWordsInTheOtherColumn) {
  std::string columns = ShowText(150, 100, "A title across both of the columns", "/B 18");
  for (int i = 0; i < 30; ++i) {
    // Row 15 stands at 140 + 12 * 15 = 320 in both columns, and its 10 point letters begin at 310,
    // which is the height 482 that the link names. Both sides fit equally well, so the link's own
    // words have to decide.
    const bool is_heading = i == 15;
    columns += ShowText(72, 140 + 12 * i, "first goes on and on in its column,", "/M 10") +
               ShowText(320, 140 + 12 * i,
                        is_heading ? "Rent and Heating" : "other goes on and on in its column,",
                        is_heading ? "/B 10" : "/M 10");
  }
  const LetterPage link{
      ShowText(72, 100, "Rent and Heating"),
      "/Annots[" + LinkAnnotation("70 685 170 705", "/Dest[101 0 R/XYZ null 482 null]") + "]"};
  const DocxFile file({link, {columns}});
  const std::vector<std::string> anchors = file.Attributes("w:hyperlink", "w:anchor");
  ASSERT_EQ(anchors.size(), 1u);
  const std::string body = file.Body();
  const std::size_t place = body.find("w:name=\"" + anchors[0] + "\"");
  ASSERT_NE(place, body.npos);
  EXPECT_LT(body.find("Rent and Heating", place), body.find(" goes on", place));
}

TEST(DocxHeaders, ShowOnThePagesThatHadThem) {
  // Pages 1 and 5 have no head though others around them do, and Valleys comes once among the
  // Rivers. Readers carry a header on into later sections, so a page without one has to say so.
  const std::vector<std::string> heads = {"", "Rivers",  "Rivers", "Rivers",
                                          "", "Valleys", "Rivers"};
  const DocxFile file(PagesWithHeads(heads));
  EXPECT_THAT(file.Body(), Not(AnyOf(HasSubstr("Rivers"), HasSubstr("Valleys"))));
  EXPECT_THAT(file.PartsBelow("word/header"), SizeIs(3));
  EXPECT_THAT(file.Paragraphs("word/header1.xml"), ElementsAre("Rivers"));
  const std::vector<std::string> shown = file.ShownPages();
  ASSERT_THAT(shown, SizeIs(heads.size()));
  for (std::size_t i = 0; i < heads.size(); ++i) {
    // The count is compared with 0 or 1, so a head that showed twice on its page would fail too.
    for (const std::string head : {"Rivers", "Valleys"})
      EXPECT_EQ(CountOf(shown[i], head), heads[i] == head) << "page " << i + 1;
    EXPECT_THAT(shown[i], HasSubstr(std::to_string(i + 1)));
  }
}

// Else readers put an empty line there, which pushes the text down.
TEST(DocxHeaders, AreNamedForPagesWithoutOne) {
  using Heads = std::vector<std::string>;
  // In the first list it is page 1 that has no running head, since Letterhead comes once, and in
  // the second it is the even pages. Both times they get a header part of their own, which makes
  // two.
  for (const auto& [heads, type] :
       {std::pair(Heads{"Letterhead", "Rivers", "Rivers"}, "first"),
        std::pair(Heads{"Rivers", "", "Rivers", "", "Rivers"}, "even")}) {
    const DocxFile file(PagesWithHeads(heads));
    EXPECT_THAT(file.Attributes("w:headerReference", "w:type"),
                UnorderedElementsAre("default", type));
    EXPECT_THAT(file.PartsBelow("word/header"), SizeIs(2));
  }
}

TEST(DocxHeaders, AlternateOnOddAndEvenPages) {
  // Pages 2 and 4 share Left, pages 3 and 5 share Right, so one section is enough. Readers heed
  // the even header only with the switch in the settings, which holds for the whole document, and
  // the first one only with titlePg in the section.
  const DocxFile file(PagesWithHeads({"Title", "Left", "Right", "Left", "Right"}));
  EXPECT_THAT(file.Attributes("w:headerReference", "w:type"),
              UnorderedElementsAre("first", "even", "default"));
  EXPECT_THAT(file.Paragraphs("word/header2.xml"), ElementsAre("Left"));
  EXPECT_EQ(CountOf(file.Body(), "<w:titlePg/>"), 1);
  EXPECT_THAT(file.Part("word/settings.xml"), HasSubstr("<w:evenAndOddHeaders/>"));
}

TEST(DocxHeaders, LeaveHeadingsInTheBody) {
  std::vector<LetterPage> pages;
  // Heading 1 to Heading 5 stand at one height and differ by a number, just as a running head with
  // a page number would, yet they have to stay in the body. Page 4 words its number differently,
  // which takes a second header.
  for (const std::string number : {"1", "2", "3", "4", "5"}) {
    const std::string head =
        ShowText(72, 45, "Rivers") + ShowText(500, 45, number == "4" ? "Page 4 of 5" : number);
    pages.push_back(
        {(number == "5" ? "" : head) + ShowText(72, 84, "Heading " + number) + ShowProse(130)});
  }
  const DocxFile file(pages);
  EXPECT_THAT(file.Paragraphs("word/header1.xml"), ElementsAre("Rivers", "1"));
  EXPECT_THAT(file.Paragraphs("word/header2.xml"), ElementsAre("Rivers", "Page 4 of 5"));
  EXPECT_THAT(file.Paragraphs(), AllOf(IsSupersetOf({"Heading 1", "Heading 4", "Heading 5"}),
                                       Not(Contains("Rivers"))));
}

TEST(DocxHeaders, NumbersThatCountThePagesAreFields) {
  using Texts = std::vector<std::string>;
  // Left out, fields means one PAGE field; empty braces mean none. The 14 on the second page needs
  // a start, as a reader would count 2 there. In 1-1, 1-2, 2-1, 2-2, 3-1 the count begins anew on
  // pages 3 and 5, hence two starts, while the first chapter needs none. Page 5 on the fifth page
  // is right by itself. A year or a date that repeats, amounts, and a 12 on a single page do not
  // count the pages.
  const struct {
    Texts feet;
    Texts fields = {" PAGE "};  // of the first footer
    Texts starts = {};          // where readers would count otherwise
    Texts formats = {};
  } cases[] = {
      {{"1", "2"}},
      {{"Page 1 of 1"}, {" PAGE ", " NUMPAGES "}},
      {{"Seite 1/3", "Seite 2/3", "Seite 3/3"}, {" PAGE ", " NUMPAGES "}},
      {{"", "- 14 -", "- 15 -"}, {" PAGE "}, {"14"}},
      {{"i", "ii", "1", "2", "3"}, {" PAGE "}, {"1"}, {"lowerRoman", "lowerRoman"}},
      {{"1-1", "1-2", "2-1", "2-2", "3-1"}, {" PAGE "}, {"1", "1"}},
      {{"1", "2", "1", "2", "1", "2"}, {" PAGE "}, {"1", "1"}},
      {{"Report 8", "Report 9", "Report 10"}, {" PAGE "}, {"8"}},
      {{"", "", "", "", "Page 5"}},
      {{"2026", "2026", "2026", "2026", "2026"}, {}},
      {{"3 May", "3 May", "3 May", "3 May"}, {}},
      {{"1,00", "2,00", "3,00", "4,00"}, {}},
      {{"12"}, {}},
  };
  for (const auto& [feet, fields, starts, formats] : cases) {
    SCOPED_TRACE(PrintToString(feet));
    std::vector<LetterPage> pages;
    for (const std::string& foot : feet)
      pages.push_back({ShowProse(100, 40) + (foot.empty() ? "" : ShowText(300, 716, foot))});
    const DocxFile file(pages);
    EXPECT_EQ(file.Attributes("w:fldSimple", "w:instr", "word/footer1.xml"), fields);
    EXPECT_EQ(file.Attributes("w:pgNumType", "w:start"), starts);
    EXPECT_EQ(file.Attributes("w:pgNumType", "w:fmt"), formats);
  }
}

TEST(DocxHeaders, TheTextAfterAPrefaceCountsFromOne) {
  std::vector<LetterPage> pages;
  // The foot changes from a bare Roman number to a name with an Arabic one. Counting on would give
  // 4 on the fourth page, so one start at 1 is needed there.
  for (const std::string foot : {"i", "ii", "iii", "Rivers 1", "Rivers 2"})
    pages.push_back({ShowProse(100, 40) + ShowText(300, 740, foot)});
  EXPECT_THAT(DocxFile(pages).Attributes("w:pgNumType", "w:start"), ElementsAre("1"));
}

// The count is drawn at the left of the number.
TEST(DocxHeaders, NumbersReadFromTheRightAreFieldsToo) {
  std::vector<LetterPage> pages;
  for (const std::string number : {"1", "2"}) {
    // From the left are drawn the count, a word, the number and a word; read from the right, the
    // number comes before the count. So PAGE has to stand before NUMPAGES in the footer.
    const std::string foot =
        "BT /F 11 Tf 300 76 Td (2 ) Tj /Span <</ActualText <FEFF05D005D1>>> "
        "BDC (xx) Tj EMC ( " +
        number +
        " ) Tj /Span <</ActualText "
        "<FEFF05D205D3>>> BDC (xx) Tj EMC ET ";
    pages.push_back({ShowProse(100, 40) + foot});
  }
  EXPECT_THAT(DocxFile(pages).Attributes("w:fldSimple", "w:instr", "word/footer1.xml"),
              ElementsAre(" PAGE ", " NUMPAGES "));
}

TEST(DocxHeaders, NumbersKeepToTheOuterEdge) {
  for (const int first : {1, 36}) {
    std::vector<LetterPage> pages;
    // Even numbers stand at the left, odd ones at the right. From 1 on, a page's number and its
    // place in the file are odd together, and one pair of footers serves. From 36 on they
    // disagree, so a pair could land on the wrong sides, and the four pages get a default footer
    // each.
    for (int number = first; number < first + 4; ++number)
      pages.push_back(
          {ShowProse(100, 40) + ShowText(number % 2 == 0 ? 72 : 500, 740, std::to_string(number))});
    const DocxFile file(pages);
    const std::vector<std::string> types = file.Attributes("w:footerReference", "w:type");
    // Some readers take the first page for an odd one, whatever its number says.
    if (first == 1)
      EXPECT_THAT(types, ElementsAre("default", "even"));
    else
      EXPECT_THAT(types, ElementsAre("default", "default", "default", "default"));
    EXPECT_THAT(file.Body(), Not(HasSubstr("<w:framePr")));
  }
}

// It is no first line of the column below it, however short that one begins.
TEST(DocxHeaders, AHeadAboveColumnsIsOne) {
  // The left column begins with a short line at 101, above the first line of the right one at 115.
  // The head at 73 is to be taken without it.
  std::string columns = ShowText(72, 101, "percent since the spring.");
  for (int y = 115; y < 600; y += 14)
    columns += ShowText(72, y, "the river went on through the valley and on", "/T 11") +
               ShowText(320, y, "the people who lived beside it went on with", "/T 11");
  const LetterPage page{ShowText(72, 73, "Annual report of the society") + columns};
  const DocxFile file(std::vector(4, page));
  EXPECT_THAT(file.Paragraphs("word/header1.xml"), ElementsAre("Annual report of the society"));
}

TEST(DocxHeaders, StayInTheBodyUnlessTheyRepeat) {
  for (const auto& heads : std::vector<std::vector<std::string>>{
           {"Rivers", "Rivers", "Hills"}, {"Rivers", "Hills", "Towns", "Roads", "Woods"}}) {
    const DocxFile file(PagesWithHeads(heads));
    EXPECT_THAT(file.PartsBelow("word/header"), IsEmpty());
    // IsSupersetOf wants a separate paragraph for each entry, so the head that comes twice has to
    // be in the body twice.
    EXPECT_THAT(file.Paragraphs(), IsSupersetOf(heads));
  }
}

// The letterhead is there once, and to be changed like the letter.
TEST(DocxHeaders, AreSharedByAllPagesOfAShortDocument) {
  for (const auto& heads : std::vector<std::vector<std::string>>{
           {"Rivers", "Rivers"}, {"Letterhead", "Rivers", "Rivers"}}) {
    const DocxFile file(PagesWithHeads(heads));
    EXPECT_THAT(file.Paragraphs("word/header1.xml"), ElementsAre("Rivers"));
    EXPECT_THAT(file.Paragraphs(), Not(Contains("Rivers")));
    // size() - 2 is 0 for the two pages and 1 for the three: Letterhead stays in the body of page
    // 1, and titlePg keeps the running head off that page.
    EXPECT_EQ(CountOf(file.Body(), "Letterhead"), heads.size() - 2);
    EXPECT_EQ(CountOf(file.Body(), "<w:titlePg/>"), heads.size() - 2);
  }
}

TEST(DocxHeaders, TheSecondPageOfALetterMayHaveANameBeforeItsNumber) {
  // The line comes once, so no repetition marks it as a head. That it names page 2 on the second
  // page has to do.
  const DocxFile file({{ShowProse(110, 10)},
                       {ShowText(72, 45, "Longfellow and Company, page 2") + ShowProse(110, 10)}});
  EXPECT_THAT(file.Paragraphs(), Not(Contains(HasSubstr("Longfellow"))));
  // The first page has an empty one.
  EXPECT_THAT(file.Attributes("w:headerReference", "w:type"),
              UnorderedElementsAre("default", "first"));
}

TEST(DocxHeaders, TheFirstLineOfALetterFlows) {
  // On a single page nothing repeats that would make the line at 60 a head. In a frame it would
  // not move with the text.
  const DocxFile file({{ShowText(72, 60, "Lisbon, 9 June") + ShowProse(100)}});
  EXPECT_THAT(file.Body(), Not(HasSubstr("w:framePr")));
}

TEST(DocxHeaders, DifferWhereTheirRulesDo) {
  std::vector<LetterPage> pages;
  // The text of the head is the same on the five pages; the pen of the rule changes from 1 to 6 on
  // page 4. Were the text alone compared, one header would serve them all and one of the two rules
  // would be lost.
  for (const std::string width : {"1", "1", "1", "6", "6"})
    pages.push_back(
        {width + " w 72 740 m 540 740 l S " + ShowText(72, 45, "Rivers") + ShowProse(110, 10)});
  const DocxFile file(pages);
  std::string all = file.Body();
  for (const std::string& part : file.PartsBelow("word/header"))
    all += file.Part(part);
  EXPECT_THAT(all, AllOf(HasSubstr("weight=\"1.00pt\""), HasSubstr("weight=\"6.00pt\"")));
}

TEST(DocxHeaders, AFooterTakesItsLinkAlong) {
  // A link's address is kept in the relationships of the part that holds the link. When the line
  // moves to the footer, an entry among the document's own would not be found from there.
  const LetterPage page{
      ShowProse(110) + ShowText(72, 750, "Printed at home"),
      "/Annots[" + LinkAnnotation("70 38 200 52", LinkTo("https://example.com/")) + "]"};
  const DocxFile file(std::vector(4, page));
  EXPECT_THAT(file.Attributes("w:footerReference", "r:id"), ElementsAre("rFooterId1"));
  EXPECT_THAT(file.Paragraphs("word/footer1.xml"), ElementsAre("Printed at home"));
  EXPECT_THAT(file.Part("word/_rels/footer1.xml.rels"), HasSubstr("https://example.com/"));
}

TEST(DocxLists, LabelsStandAtTheRightOfLinesThatAreReadFromThere) {
  std::string items;
  for (int i = 1; i <= 2; ++i) {
    const int y = 100 + 14 * i;
    // From the left are drawn the text at 400, the point at 460 and the number at 463.1. Read from
    // the right, the number comes first, so the label is an ordinary 1. with its point behind it.
    items += "/Span <</ActualText <FEFF05D005D105D205D3>>> BDC " + ShowText(400, y, "xxxxxx") +
             "EMC " + ShowText(460, y, ".") + ShowText(463.1, y, std::to_string(i));
  }
  const DocxFile file({{items}});
  EXPECT_THAT(file.Paragraphs(),
              ElementsAre("\u05D0\u05D1\u05D2\u05D3", "\u05D0\u05D1\u05D2\u05D3"));
  EXPECT_THAT(file.Attributes("w:numId", "w:val"), ElementsAre("1", "1"));
  EXPECT_THAT(file.Attributes("w:lvlText", "w:val", "word/numbering.xml"), ElementsAre("%1."));
  // Within the margin, which begins at the labels.
  EXPECT_THAT(file.Attributes("w:ind", "w:hanging"), Each(file.Attributes("w:ind", "w:left")[0]));
  // What goes on further out, below a short item, is text of its own.
  const DocxFile letter(
      {{ShowText(72, 80, "Lisbon") + items + "/Span <</ActualText <FEFF05D405D5>>> BDC " +
        ShowText(456, 142, "xx") + "EMC "}});
  // The line at 142 keeps the items' spacing of 14, but it stands at 456, out by the labels, and
  // not where the items' text begins.
  EXPECT_THAT(letter.Paragraphs(), Contains("\u05D4\u05D5"));
  // Drawn ones, too.
  std::string drawn;
  for (const int y : {114, 128})
    drawn += "441 " + std::to_string(794 - y) + " 4 4 re f /Span <</ActualText " +
             "<FEFF05D005D105D2>>> BDC " + ShowText(400, y, "xxxxxx") + "EMC ";
  EXPECT_THAT(DocxFile({{drawn}}).Attributes("w:numId", "w:val"), ElementsAre("1", "1"));
}

TEST(DocxContents, EntriesLeadToTheirHeadings) {
  const std::string dots(100, '.');
  // The first entry has its dots and number in one string, the second has a number apart at x 433
  // and no dots, and the third names page 99, which the document does not have. So Index keeps its
  // dots and number but gets neither a link nor a PAGEREF.
  const std::string contents = ShowText(72, 100, "Table of Contents", "/B 16") +
                               ShowText(72, 140, "1.1 Rivers " + dots + " 2") +
                               ShowText(72, 160, "1.2 Valleys") + ShowText(433, 160, "3") +
                               ShowText(72, 180, "Index ...." + dots) + ShowText(427, 180, "99");
  const std::vector<LetterPage> pages = {
      {contents},
      {ShowText(72, 100, "1.1 Rivers", "/B 16") + ShowProse(140) + ShowText(300, 750, "2")},
      {ShowProse(100) + ShowText(72, 200, "1.2 Valleys", "/B 16") + ShowText(300, 750, "3")}};
  const DocxFile file(pages);
  EXPECT_THAT(file.Paragraphs(), IsSupersetOf({"1.1\tRivers\t2", "1.2\tValleys\t3", "Index\t99"}));
  EXPECT_THAT(file.Attributes("w:tab", "w:leader"),
              ElementsAre("none", "dot", "none", "none", "dot"));
  EXPECT_THAT(file.Attributes("w:hyperlink", "w:anchor"),
              ElementsAre("_Toc00000001", "_Toc00000002"));
  const std::string body = file.Body();
  EXPECT_EQ(CountOf(body, " TOC \\h \\z \\u "), 1);
  EXPECT_EQ(CountOf(body, " PAGEREF "), 2);
  // Heading 1.2 stands below the prose of its page. The bookmark has to be at the heading, not at
  // the top of the page.
  EXPECT_THAT(body.find("w:name=\"_Toc00000002\""),
              AllOf(Gt(body.rfind("evening")), Lt(body.rfind("Valleys"))));
  // By these, readers make the table anew.
  EXPECT_THAT(file.Attributes("w:outlineLvl", "w:val"), ElementsAre("1", "1"));

  EXPECT_THAT(DocxFile(pages, {{"Special:GenerateTableOfContent", "f"}}).Body(),
              Not(HasSubstr("w:sdt")));
}

// An update would empty them, or put page numbers in the place of prices.
TEST(DocxContents, MenusAreNone) {
  const std::string dots(90, '.');
  // Dots and numbers look like a table of contents here, but 2, 12 and 1 do not rise, the document
  // has two pages, and no heading repeats an entry.
  const DocxFile file(
      {{ShowText(72, 100, "Tomato soup " + dots + " 2") +
        ShowText(72, 120, "Trout " + dots + " 12") + ShowText(72, 140, "Coffee " + dots + " 1")},
       {ShowProse(100)}});
  EXPECT_THAT(file.Body(), Not(HasSubstr("w:fldChar")));
  EXPECT_THAT(file.Paragraphs(), IsSupersetOf({"Tomato soup\t2", "Trout\t12", "Coffee\t1"}));
  EXPECT_THAT(file.Attributes("w:tab", "w:leader"), ElementsAre("dot", "dot", "dot"));
}

// An update of each page's own field would bring the whole table once for each.
TEST(DocxContents, ATableOverSeveralPagesIsOneField) {
  const std::string dots(100, '.');
  std::vector<LetterPage> pages(2), chapters;
  // Six entries go on each of the first two pages. With those in front, chapter i begins on page i
  // + 3, and the numbers at the foot agree with that over the 14 pages.
  for (int i = 0; i < 12; ++i) {
    const std::string title = std::string("Chapter ") + static_cast<char>('A' + i);
    pages[i / 6].content +=
        ShowText(i % 2 == 0 ? 72 : 90, 140 + 20 * (i % 6), title + dots + std::to_string(i + 3));
    chapters.push_back({ShowText(72, 100, title, "/B 16") + ShowProse(140)});
  }
  pages.insert(pages.end(), chapters.begin(), chapters.end());
  for (std::size_t i = 0; i < pages.size(); ++i)
    pages[i].content += ShowText(300, 750, std::to_string(i + 1));
  const DocxFile file(pages);
  EXPECT_EQ(CountOf(file.Body(), " TOC "), 1);
  EXPECT_EQ(CountOf(file.Body(), "<w:sdt>"), 1);
  EXPECT_EQ(CountOf(file.Body(), " PAGEREF "), 12);
  // Outline levels count from 0, so 1 is the second level: that of the six titles whose entries
  // are set in to x 90.
  EXPECT_EQ(CountOf(file.Body(), "<w:outlineLvl w:val=\"1\"/>"), 6);
  const std::vector<std::string> shown = file.ShownPages();
  ASSERT_THAT(shown, SizeIs(pages.size()));
  // Though the table is one field, its pages must not run together: F is the last entry of the
  // first page and G begins the second.
  EXPECT_THAT(shown[1], AllOf(HasSubstr("Chapter G"), Not(HasSubstr("Chapter F"))));
}

TEST(DocxContents, AFewPricesAmongOtherTextKeepTheirLeaders) {
  const std::string dots(115, '.');
  // Nothing behind these dots is a page number, and one is no number at all. Still the dots have
  // to become the leader of a tab instead of staying in the text.
  const DocxFile file(
      {{ShowText(72, 100, "Menu") + ShowText(72, 130, "Tomato soup" + dots + "12.50") +
        ShowText(72, 144, "Black Trout" + dots + "9.80") +
        ShowText(72, 158, "Lobster" + dots + " on request") + ShowProse(190) + ShowProse(300)}});
  EXPECT_THAT(file.Paragraphs(),
              IsSupersetOf({"Tomato soup\t12.50", "Black Trout\t9.80", "Lobster\ton request"}));
  EXPECT_THAT(file.Attributes("w:tab", "w:leader"), ElementsAre("dot", "dot", "dot"));
}

TEST(DocxContents, HeadingsAreFoundWherePagesHaveNoNumbers) {
  const std::string dots(100, '.');
  // The entry says page 1, but the heading is on the third page and no foot tells a number, so it
  // has to be found by its words, whatever their capitals. The line on the first page that begins
  // with Rivers is not the heading.
  const DocxFile file(
      {{ShowText(72, 300, "Rivers of the world")},
       {ShowText(72, 140, "Rivers " + dots + " 1") + ShowText(72, 160, "Towns " + dots + " 2")},
       {ShowText(72, 100, "RIVERS", "/B 16") + ShowProse(140)}});
  const std::string body = file.Body();
  EXPECT_THAT(body.find("w:name=\"_Toc00000001\""),
              AllOf(Gt(body.find("</w:sdt>")), Lt(body.find("RIVERS"))));
}

TEST(DocxContents, ATableThatListsItselfLeadsToItsOwnHeading) {
  const std::string dots(100, '.');
  // The same words are the heading and an entry below it. The bookmark has to stand right at the
  // heading, behind the welcome line, and not at the top of the page or at the entry.
  std::string content = ShowText(72, 100, "Welcome to the valley") +
                        ShowText(72, 140, "Table of Contents", "/B 16") +
                        ShowText(72, 180, "Table of Contents " + dots + " 1");
  for (int i = 0; i < 4; ++i)
    content += ShowText(72, 200 + 20 * i, "Rivers and valleys " + dots + " 2");
  const std::string body = DocxFile({{content}}).Body();
  EXPECT_THAT(body.find("w:name=\"_Toc00000001\""),
              AllOf(Gt(body.find("Welcome")), Lt(body.find("Table of Contents</w:t>"))));
}

TEST(DocxContents, AHeadingMayStandInANarrowMargin) {
  const std::string dots(100, '.');
  // The heading at 50 from the top stands where a running head might. The page also names Rivers
  // within a sentence at 300, below the prose, so a bookmark above the prose shows that the
  // heading was chosen.
  const DocxFile file(
      {{ShowText(72, 140, "Towns " + dots + " 1") + ShowText(72, 160, "Rivers " + dots + " 2")},
       {ShowText(72, 50, "Rivers", "/B 16") + ShowProse(80) +
        ShowText(72, 300, "This speaks of Rivers only by the way.") + ShowText(300, 750, "2")}});
  const std::string body = file.Body();
  EXPECT_LT(body.find("w:name=\"_Toc00000002\""), body.find("the river"));
}

TEST(DocxContents, RowsWithLongNumbersKeepThemInTheirColumn) {
  // Numbers of four and five digits begin at the same x of 500, so their right edges differ. That
  // must not break a row or add a tab; the rows are joined so that their order and count are
  // checked too.
  const std::vector<std::string> numbers = {"5254", "1048", "10451", "17231", "2896", "5260"};
  std::string content;
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    const int y = 100 + 15 * static_cast<int>(i);
    content += ShowText(72, y, "Roses") + ShowText(500, y, numbers[i]);
  }
  std::string text;
  for (const std::string& paragraph : DocxFile({{content}}).Paragraphs())
    text += paragraph + '\n';
  EXPECT_EQ(text,
            "Roses\t5254\nRoses\t1048\nRoses\t10451\nRoses\t17231\nRoses\t2896\nRoses\t5260\n");
}

TEST(DocxContents, NumbersWithoutLeadersAreNoColumn) {
  std::string content;
  // The numbers rise from 11 to 22 like those of a table of contents, but the document has a
  // single page. With absolute positioning too, a row's word and number have to be one paragraph.
  for (int i = 1; i <= 12; ++i)
    content +=
        ShowText(72, 100 + 22 * i, "Chapter") + ShowText(525, 100 + 22 * i, std::to_string(10 + i));
  for (const std::string absolute : {"f", "t"}) {
    const DocxFile file({{content}}, {{"Special:UseOnlyAbsolutePositioning", absolute}});
    EXPECT_EQ(CountOf(file.Body(), " TOC "), 0) << "they lead nowhere";
    EXPECT_THAT(file.Paragraphs(), AllOf(SizeIs(12), Contains("Chapter\t22")));
  }
}
