/*
 * Imports RTF and plain text from a temporary file and checks the report document that comes out.
 * Import wraps a body in an RTF group and fills a new document, while ImportFile takes the bytes
 * as they are and uses the present one. Texts, All and RectOf then read that document, so they
 * tell of the latest import. Distances are twips, and a file that says nothing else has paper of
 * 12240 by 15840 with margins of 1800 at the sides and 1440 above and below.
 */
#include "export/flow/rtf_import/rtf_import.h"

#include <gmock/gmock.h>

#include "report/objects/shapes/polygon.h"
#include "report/tables/table.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/text.h"
#include "tests/report/test_document.h"
#include "tests/support/files.h"
#include "tests/support/spent_page.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::string Repeated(std::string_view part, int count) {
  std::string all;
  while (count-- > 0)
    all += part;
  return all;
}

// A red pixel, without a file header.
const std::string red_bitmap =
    "\\dibitmap0\n28000000 01000000 01000000 0100 1800" + Repeated("00", 24) + "\n0000ff00";

class RtfImport : public testing::Test {
 protected:
  // The document is not replaced, so a test can see what a failed import leaves in it. Each call
  // overwrites the same file.
  HRESULT ImportFile(std::string_view bytes) {
    WriteFileBytes(folder_ / "in", bytes);
    return qvRtfImport::Import(*document_, folder_ / "in");
  }
  // A body that begins with text needs a blank in front, which ends the control word \rtf1 and is
  // not shown.
  void Import(const std::string& body) {
    document_ = MakeTestDocument();
    EXPECT_EQ(ImportFile("{\\rtf1" + body + "}"), S_OK);
  }

  // The pointers belong to the document, so they must not be used after the next Import, which
  // replaces it.
  template <class T = qvPDFObject>
  std::vector<T*> All() {
    std::vector<T*> found;
    for (qvPDFObject* const object : document_->CollectAllObjects(qvReportDoc::Collect::Known)) {
      if (auto* const wanted = dynamic_cast<T*>(object)) found.push_back(wanted);
    }
    return found;
  }
  // Each text object, and each cell that has a text, with a bar behind it.
  std::string Texts() {
    std::string all;
    // An empty text leaves no bar, so empty cells do not show in the expected strings.
    const auto add = [&all](qvPDFObject& object) {
      const FString* const text = object.GetFormattedText();
      if (text && !text->IsEmpty()) all += text->GetPlainText().ToUTF8() + '|';
    };
    for (qvPDFObject* const object : All()) {
      add(*object);
      const auto* const table = dynamic_cast<qvTable*>(object);
      // An object that is no table gets an empty list of rows, and the loop does nothing.
      for (const qvRef<qvReportRow>& row :
           table ? table->GetGrid().GetRows() : qvTableGrid::Rows()) {
        for (const qvRef<qvReportCell>& cell : row->GetCells())
          add(*cell);
      }
    }
    return all;
  }
  // Takes the first text object that begins with these letters. Cells are not searched, and a text
  // that is missing fails the test but lets it go on with an empty rectangle.
  qvRect RectOf(std::string_view start) {
    for (qvText* const text : All<qvText>()) {
      if (text->GetText()->ToUTF8().starts_with(start)) return text->GetIntegerRect();
    }
    ADD_FAILURE() << "no text " << start;
    return {};
  }

  TemporaryFolder folder_;
  qvRef<qvReportDoc> document_ = MakeTestDocument();
};

TEST_F(RtfImport, ShowsTheTextAndNothingElse) {
  const std::pair<std::string, std::string> cases[] = {
      {R"( Hello\par last)", "Hello|last|"},
      {R"(\pardeftab720 a\unknown-12 b{\*\unknown x}{\footerr f}{\v hidden}c)", "abc|"},
      {R"( {\b a} {\i b}\bin3 }{\c)", "a bc|"},
      {R"( \{\\\}\_\bullet\emdash\ldblquote\~{*\unknown z})", "{\\}-•—“\u00A0*z|"},
      {"\\ansicpg1251 \\'e4\\\nnext", "д|next|"},
      {R"({\fonttbl\f0\fcharset128 A;\f1\fcharset0 B;}\'95\\\f1\'e9)", "表|é|"},
      {R"({\fonttbl{\f0\fcharset2 Symbol;}}a\'b7\u-3998?\u163?)", "α•β≤|"},
      {R"({\fonttbl{\f0 Wingdings;}{\f1 Sans (Headings);}}\'fc\par\f1 title)", "✓|title|"},
      {R"( \u8364?{\uc2\u-248\'81\'69}{\u228}\uc0\u-10179\u-8704 !)", "€（ä😀!|"},
      {R"({\upr{old}{\*\ud{new}}}{\field{\*\fldinst HYPERLINK x}{\fldrslt  link}})", "new link|"},
      {R"({\fonttbl{\f0 Arial}}{\colortbl\red1}{\info{\title T}{\operator O}}text)", "text|"},
      {R"( a{\footnote note}\par b{\pict\wmetafile8 0102}{\object x}\par} behind)", "a|b|note|"},
      {R"( a{\shp{\*\shpinst\shpleft0\shpright900{\shptxt box}}{\shprslt old}}b)", "box|ab|"},
  };
  for (const auto& [body, expected] : cases) {
    Import(body);
    EXPECT_EQ(Texts(), expected) << body;
  }
}

TEST_F(RtfImport, AFieldWithoutAResultShowsWhatItsCodeStandsFor) {
  // The result holds a format but no text, so what is shown has to come from the code.
  const auto field = [](const std::string& code) {
    return "\\fs24 a{\\field{\\*\\fldinst " + code + "}{\\fldrslt\\fs20}}b";
  };
  // This and the list stop at \ffres, and each case adds the value and the two closing braces.
  const std::string box = R"(FORMCHECKBOX {\*\formfield{\fftype1\ffres)";
  const std::string list =
      R"(FORMDROPDOWN {\*\formfield{\fftype2{\*\ffname x}\ffdefres1{\*\ffl No}{\*\ffl Yes}\ffres)";
  // The doubled backslashes are RTF's way to write one, so the field code sees a switch like \f.
  // Entries of the list count from 0: 25 means that nothing was chosen and shows the default,
  // entry 1, while 9 is beyond the list and shows nothing.
  const std::pair<std::string, std::string> cases[] = {
      {R"(SYMBOL 109 \\f "Symbol" \\s 12)", "aµb|"},
      {R"( symbol 0xF0FC \\f Wingdings)", "a✓b|"},
      {R"(SYMBOL 8364 \\u)", "a€b|"},
      {box + "1}}", "a☒b|"},
      {box + "0}}", "a☐b|"},
      {list + "0}}", "aNob|"},
      {list + "25}}", "aYesb|"},
      {list + "9}}", "ab|"},
      {"MACROBUTTON  None  {\\b [Type here]} ", "a[Type here]b|"},
      {"HYPERLINK x", "ab|"},
  };
  for (const auto& [code, expected] : cases) {
    Import(field(code));
    EXPECT_EQ(Texts(), expected) << code;
  }
  // A result that has text wins over the code, so B is shown and not the A of 65. The second code
  // has no group of its own, and the third field ends with the file.
  Import(
      R"({\field{\*\fldinst SYMBOL 65}{\fldrslt B}}{\field\fldinst SYMBOL 67}{\field{\fldinst x)");
  EXPECT_EQ(Texts(), "BC|");
}

TEST_F(RtfImport, TheFirstPageHasItsHeaderAboveTheBody) {
  // Looks at the document of the moment, so it can be asked again after each Import.
  const auto is_warned = [this] { return document_->GetErrors().size() == 1; };
  // The field in the header is worked out anew: page 1 is shown and not the 7 stored in the file.
  // The second page does not repeat the header.
  Import(
      R"(\margt1440\headery700{\header\qc Letterhead, page {\field{\*\fldinst PAGE}{\fldrslt 7}}\par})"
      R"(\cols2 Body\page Next)");
  EXPECT_EQ(Texts(), "Letterhead, page 1|Body|Next|");
  EXPECT_EQ(RectOf("Letterhead").top, 700);
  EXPECT_EQ(RectOf("Body").top, 1440);
  EXPECT_FALSE(is_warned());

  // A high one pushes the body down.
  Import(R"({\header a\par b\par c\par d\par e\par f\par}\pard Body)");
  // Six lines of header reach below the top margin, where the body would begin otherwise.
  EXPECT_GE(RectOf("Body").top, RectOf("f").bottom);

  // Without \titlepg the first page takes the common header, and the one for first pages is left
  // out without a warning. With it the choice turns round, and the document notes one error.
  const std::string kinds = R"({\header Others}{\headerl Others}{\headerf First})";
  Import(kinds + "Body");
  EXPECT_EQ(Texts(), "Others|Body|");
  EXPECT_FALSE(is_warned());
  Import("\\titlepg" + kinds + "Body");
  EXPECT_EQ(Texts(), "First|Body|");
  EXPECT_TRUE(is_warned());
  // The next section's is the same, and another one's isn't.
  Import(R"({\header A}b\sect{\header A}c\sect{\header B}d)");
  // A header is written again only when its text differs from that of the section before.
  EXPECT_EQ(Texts(), "A|b|c|B|d|");
}

TEST_F(RtfImport, WhoMakesALineLongerFindsItWithinItsMargins) {
  Import(R"({\fonttbl{\f0 Arial;}}One\par Item:\tab two\par\qc Three\par Last)");
  const std::string words = Repeated(" word", 30);
  for (const std::string start : {"One", "two", "Three"}) {
    // Both places are read before the text grows. All three rounds work on the same document, so
    // "Last" has moved already when the second one begins.
    const qvRect before = RectOf(start), last = RectOf("Last");
    for (qvText* const text : All<qvText>()) {
      if (text->GetText()->ToUTF8() == start)
        text->SetAttribute(u"Text", AttributeValue(qvString::FromUTF8(start + words)));
    }
    const qvRect now = RectOf(start);
    EXPECT_EQ(now.right, 12240 - 1800);
    // The words need at least a second line; the 20 twips allow for rounding.
    EXPECT_GE(now.Height(), 2 * before.Height() - 20);
    EXPECT_NEAR(RectOf("Last").top - last.top, now.Height() - before.Height(), 20);
  }
}

TEST_F(RtfImport, KeepsFormatsAndPlacesParagraphs) {
  // The braces end the formats of a and b, so c falls back to the default size. The first entry of
  // the colour table is empty, which makes \cf1 the red one.
  Import(R"({\fonttbl{\f1 Arial;}}{\colortbl;\red255\green0\blue0;}{\info{\title T\'e4}}
\margl1440\margr1440\f1{\b\fs21\cf1\ul a\ul0\b0\i b}c\par
\pard\qc centre\par \pard\qr\sb500 right\par \pard\tqr\tx5000 left\tab stop\par
\pard\li720\fi-360 1.\tab item\par \pard\pvpg\phpg\posx3000\posy9000 frame\par)");
  EXPECT_EQ(AttributeText(*document_, u"Title"), "Tä");
  qvText& first = *All<qvText>()[1];
  // \fs counts half points, so 21 is 10.5 points.
  EXPECT_THAT(AttributeText(first, u"TextFont"), testing::StartsWith("Arial,10.5000,400,0"));
  using enum TextAttribute;
  const FString& text = *first.GetFormattedText();
  EXPECT_TRUE(text.GetFormatAt(0).Has(Bold) && text.GetFormatAt(0).Has(Underline));
  EXPECT_EQ(text.GetFormatAt(0).Get(Colour), 255);
  EXPECT_TRUE(text.GetFormatAt(1).Has(Italic) && !text.GetFormatAt(1).Has(Underline));
  // The default is 24 half points, or 12 points, held here in units of 1/10000 point.
  EXPECT_EQ(text.GetFormatAt(2).Get(Size), 120'000);

  EXPECT_EQ(AttributeText(*All<qvText>()[2], u"HorzAlign"), "2");
  // With equal margins the middle of the line is the middle of the paper, so left and right add up
  // to its width.
  EXPECT_NEAR(RectOf("centre").left + RectOf("centre").right, 12240, 4);
  EXPECT_NEAR(RectOf("right").right, 10800, 3);
  EXPECT_NEAR(RectOf("right").top - RectOf("centre").bottom, 500, 20);
  // Positions count from the left margin of 1440. The right tab ends its text at 1440 + 5000 =
  // 6440, the number begins at 1440 + 720 - 360 = 1800, and the item at 1440 + 720 = 2160.
  EXPECT_EQ(RectOf("stop").right, 6440);
  EXPECT_EQ(RectOf("1.").left, 1800);
  EXPECT_EQ(RectOf("item").left, 2160);
  EXPECT_EQ(RectOf("frame").left, 3000);
  EXPECT_NEAR(RectOf("frame").top, 9000, 1);
}

TEST_F(RtfImport, WhatIsTooHighGoesOnAndStaysOnThePaper) {
  const std::string words = Repeated("word ", 1500);
  // Each body holds 1500 words in some way: 300 rows of five, or one word in a frame and 1499
  // behind it. As "word" has a single w, counting that letter shows whether any was lost or
  // doubled at a page break. The frame at 15800 begins only 40 twips above the paper's edge.
  const std::string cases[] = {
      " " + words,
      "\\qj\\fi300\\cols2 " + words,
      "\\trowd\\cellx3000\\cellx6000\\intbl " + words + "\\cell\\cell\\row",
      Repeated("\\trowd\\cellx3000\\intbl word word word word word \\cell\\row", 300),
      "{\\shp{\\*\\shpinst\\shpleft0\\shpright2000\\shpbottom500{\\shptxt " + words + "}}}",
      "\\pvpg\\posy15800\\absw4000 word \\par\\pard\\page " + words.substr(5),
  };
  for (const std::string& body : cases) {
    Import(body);
    SCOPED_TRACE(body.substr(0, 50));
    EXPECT_GT(document_->GetPageCount(), 1u);
    EXPECT_EQ(std::ranges::count(Texts(), 'w'), 1500);
    for (qvPDFObject* const object : All()) {
      EXPECT_LE(object->GetIntegerRect().bottom, 15840);
      if (object->GetType() != qvObjectTypeText) continue;
      EXPECT_LE(object->FormatText().GetLines().back().width, object->GetBoundRect().Width() + 1);
    }
  }
}

TEST_F(RtfImport, SectionsHaveTheirPaperAndColumns) {
  // The second column begins at 1800 + 2000 = 3800. The next section starts below on the same page
  // and spreads its four lines evenly, so c stands level with a. The last one also asks for no
  // break, but its other paper size needs a new page.
  Import(R"(\cols2\colno1\colw2000\colno2\colw3000 one\column two\sect
\sectd\sbknone\cols2 a\par b\par c\par d\sect\sectd\sbknone\pgwsxn8000\pghsxn4000 small)");
  EXPECT_EQ(RectOf("two").left, 3800);
  EXPECT_EQ(RectOf("two").top, RectOf("one").top);
  EXPECT_GT(RectOf("a").top, RectOf("one").top);
  EXPECT_EQ(RectOf("c").top, RectOf("a").top);
  ASSERT_EQ(document_->GetPageCount(), 2u);
  EXPECT_EQ(document_->GetPage(0)->Pdf()->GetPageFormat().Width, 12240);
  EXPECT_EQ(document_->GetPage(1)->Pdf()->GetPageFormat().Length, 4000);
}

TEST_F(RtfImport, RowsBecomeOneTable) {
  // What stands before a \cellx belongs to that cell alone: the first has a border above and is
  // filled wholly with colour 1, the second has neither.
  const std::string row =
      R"(\trowd\clbrdrt\brdrs\brdrw20\clcfpat1\clshdng10000\cellx2000\cellx5000)";
  // The definition comes once more before \row, which must not add a row. The second row has none
  // and uses the one before.
  Import(R"({\colortbl;\red0\green255\blue0;})" + row + R"( a\cell b\par c\cell)" + row +
         R"(\row\intbl d\cell e\cell\row\pard after)");
  EXPECT_EQ(Texts(), "a|b\rc|d|e|after|");
  ASSERT_EQ(All<qvTable>().size(), 1u);
  const qvTableGrid& grid = All<qvTable>()[0]->GetGrid();
  ASSERT_EQ(grid.GetRows().size(), 2u);
  // The cell reaches from 2000 to 5000 behind the margin of 1800, so it begins at 3800 and is 3000
  // wide.
  EXPECT_EQ(grid.GetCell(1, 1)->GetIntegerRect().left, 3800);
  EXPECT_EQ(grid.GetCell(1, 1)->GetWidth(), 3000);
  EXPECT_EQ(grid.GetCell(0, 0)->GetFill().color, qvRGB(0, 255, 0));
  EXPECT_EQ(grid.GetCell(0, 0)->GetBorders().horizontal, 1);
  EXPECT_EQ(grid.GetCell(0, 1)->GetBorders().horizontal, 0);
  EXPECT_EQ(RectOf("after").top, All<qvTable>()[0]->GetIntegerRect().bottom);

  // The properties of an inner row come behind its cells, so the cells have to wait for them. The
  // group \nonesttables is for readers without inner tables and adds no paragraph here.
  Import(
      R"(\trowd\cellx4000\cellx8000\intbl\itap2 in\nestcell{\*\nesttableprops\trowd\cellx900\nestrow}
{\nonesttables\par}\itap1 out\cell next\cell\row)");
  EXPECT_EQ(Texts(), "in|out|next|");
  EXPECT_EQ(All<qvTable>().size(), 2u);

  // A text that begins like a formula stays a text.
  Import(R"(\trowd\cellx4000\intbl =1+1\cell\row)");
  EXPECT_THAT(document_->GetPageText(0), HasSubstr("=1+1"));
}

TEST_F(RtfImport, CellsHoldTheirTextWithBlanksForTabsAndIndents) {
  // A letter of this face is 120 twips wide.
  const std::pair<std::string, std::string> cases[] = {
      {R"(\tx552 ab\tab c)", "ab   c|"},
      {R"(\tqr\tx2400 ab\tab c)", "ab                c|"},
      {R"(\li480\fi-240 -\tab a long one that goes on\par\pard\intbl z)",
       "  - a long one that\r    goes on\rz|"},
      {R"(\qj most of it {\f1 in} one face)", "most of it in one face|"},
  };
  // At 120 twips a letter, the tab at 552 falls into the fifth place, and c goes behind it after
  // three blanks. In the third case the first line is indented by 480 - 240 = 240, or two blanks,
  // and the others by four.
  for (const auto& [content, expected] : cases) {
    Import(R"({\fonttbl{\f0 Courier New;}{\f1 Arial;}}\trowd\cellx2400\intbl\fs20)" + content +
           R"(\cell\row)");
    EXPECT_EQ(Texts(), expected);
    // The text is in the cell itself, and no text object lies over the table.
    EXPECT_TRUE(All<qvText>().empty()) << content;
  }
}

TEST_F(RtfImport, MakesShapesAndPictures) {
  const auto shape = [](const std::string& properties) {
    return R"({\shp{\*\shpinst\shpbxpage\shpbypage\shpleft500\shptop700\shpright600\shpbottom900)" +
           properties + "}}";
  };
  // The shapes share one rectangle and differ in their properties. The list of points announces
  // 1000000000 of them but has three, and those three make the polygon.
  Import(
      shape(R"({\sp{\sn shapeType}{\sv 1}}{\sp{\sn fillColor}{\sv 255}}{\sp{\sn fLine}{\sv 0}})") +
      shape(
          R"({\sp{\sn shapeType}{\sv 20}}{\sp{\sn fFlipH}{\sv 1}}{\sp{\sn lineWidth}{\sv 25400}})") +
      shape(R"({\sp{\sn pVerticies}{\sv 8;1000000000;(0,0);(100,0);(100,100)}})") +
      shape(R"({\sp{\sn pib}{\sv{\pict)" + red_bitmap + "}}}") +
      R"(\qr{\pict\picwgoal2000\picscalex50\pichgoal300)" + red_bitmap + "}");
  const std::vector<qvPDFObject*> objects = All();
  std::vector<ObjectTypeConstants> types;
  for (const qvPDFObject* const object : objects)
    types.push_back(object->GetType());
  // The checks below go by index, so the test stops here if the types or their order differ.
  ASSERT_THAT(types, ElementsAre(qvObjectTypeFrame, qvObjectTypeLine, qvObjectTypePolygon,
                                 qvObjectTypePicture, qvObjectTypePicture));
  EXPECT_EQ(objects[0]->GetFill().color, 255u);
  EXPECT_FALSE(objects[0]->GetPen().IsVisible());
  // A line flipped sideways keeps its direction by having left and right exchanged.
  EXPECT_EQ(objects[1]->GetIntegerRect(), (qvRect{600, 700, 500, 900}));
  // The width is given in units of 12700 to a point: 25400 is two points, or 40 twips.
  EXPECT_EQ(objects[1]->GetPen().GetWidth(), 40);
  EXPECT_EQ(objects[2]->GetIntegerRect(), (qvRect{500, 700, 600, 800}));
  EXPECT_EQ(objects[3]->GetIntegerRect(), (qvRect{500, 700, 600, 900}));
  // Half of 2000 is 1000 wide, and the right edge is at 12240 - 1800 = 10440, so the picture
  // begins at 9440.
  EXPECT_EQ(objects[4]->GetIntegerRect(), (qvRect{9440, 1440, 10440, 1740}));

  Import(R"({\shp{\*\shpinst\shpbypara\shpwr2\shpleft0\shpright3000\shpbottom900}}beside)");
  // The shape ends at 1800 + 3000 = 4800, and the text has to make way for it.
  EXPECT_GT(RectOf("beside").left, 4800);
}

TEST_F(RtfImport, KeepsTheNamesOfFacesThatThisMachineLacks) {
  Import(R"({\fonttbl{\f1\froman Nowhere Installed;}{\f2\fmodern Nor This;}}\f1 a\par\f2 b)");
  EXPECT_THAT(AttributeText(*All()[0], u"TextFont"), testing::StartsWith("Nowhere Installed,"));
  EXPECT_THAT(AttributeText(*All()[1], u"TextFont"), testing::StartsWith("Nor This,"));
}

TEST_F(RtfImport, ReadsPlainTextAsItStands) {
  // Without an RTF head, backslashes and braces are plain letters. A tab splits the line into two
  // texts, and 80 more lines need a second page.
  ASSERT_EQ(ImportFile("C:\\temp {ä}\tx\r\n" + Repeated("line\n", 80)), S_OK);
  EXPECT_THAT(Texts(), testing::StartsWith("C:\\temp {ä}|x|line|line|"));
  EXPECT_THAT(AttributeText(*All()[0], u"TextFont"), testing::StartsWith("Courier New,10"));
  EXPECT_EQ(RectOf("x").left - RectOf("C:").left, 16 * 120);  // behind twelve characters
  ASSERT_EQ(document_->GetPageCount(), 2u);
  EXPECT_NEAR(document_->GetPage(1)->GetObjects()[0]->GetIntegerRect().top, 1440, 1);

  document_ = MakeTestDocument();
  // These bytes are not valid UTF-8, so they are read as Windows-1252, where E9 is é and 80 is €.
  ASSERT_EQ(ImportFile("caf\xE9 \x80"), S_OK);
  EXPECT_EQ(Texts(), "café €|");
}

TEST_F(RtfImport, HostileFilesEnd) {
  const std::string cases[] = {
      Repeated("{", 200'000) + "word",
      "\\cols1000000000 word\\bin1000000000 x",
      "\\paperw1\\paperh1\\margl2000000000\\fs99999\\li-2000000000\\sb2000000000\\sl-1 word",
      "\\intbl\\itap1000000000 word\\nestcell\\nestrow\\row\\cell\\cellx-2000000000\\row",
      " word" + Repeated("{\\shp{\\*\\shpinst{\\shptxt\\intbl ", 1000),
      " word" + Repeated("{\\footnote{\\pict{\\sp{\\sv", 1000),
  };
  // Groups left open, counts beyond the end of the file and huge sizes must all end in success,
  // with the readable text kept.
  for (const std::string& body : cases) {
    Import(body);
    EXPECT_THAT(Texts(), HasSubstr("w")) << body.substr(0, 50);
  }
  const std::string whole =
      R"({\rtf1{\fonttbl{\f0 A;}}\trowd\cellx900 \'e4\u1?\cell\row{\shp{\*\shpinst{\sp{\sn pib}{\sv{\pict)" +
      red_bitmap + R"(}}}{\shptxt a}}}})";
  // Cuts the file at each length, from no byte at all to one short of the whole, so it ends once
  // inside each word, number and group.
  for (std::size_t length = 0; length < whole.size(); ++length)
    EXPECT_EQ(ImportFile(whole.substr(0, length)), S_OK);
}

TEST_F(RtfImport, AFailureLeavesTheDocumentAsItWas) {
  EXPECT_EQ(qvRtfImport::Import(*document_, folder_ / "missing"), E_FAIL);
  EXPECT_EQ(qvRtfImport::Import(*document_, folder_.Path()), E_FAIL);
  // The limit of 1 MiB runs out amid the 500 pages, after the title has been read.
  document_->Pdf().GetLimits().Set({.memory = 1 << 20});
  EXPECT_EQ(ImportFile("{\\rtf1{\\info{\\title T}}" + Repeated("a\\page ", 500)), E_FAIL);
  {
    const SpentPage page;
    EXPECT_EQ(ImportFile("plain text"), E_FAIL);
  }
  EXPECT_EQ(document_->GetPageCount(), 1u);
  // This is the width of the test document, so neither the paper nor the title of the failed files
  // has reached it.
  EXPECT_EQ(document_->GetPageWidth(), 10000);
  EXPECT_EQ(AttributeText(*document_, u"Title"), "");
  EXPECT_TRUE(All().empty());
}

}  // namespace
