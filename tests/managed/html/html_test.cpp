// Web pages as a browser shows them, and the files that they consist of.
#include <set>

#include "tests/managed/html/browser.h"
#include "tests/managed/sample_page.h"

namespace {

using testing::UnorderedElementsAre;

// gtest makes a new fixture for each test, so each starts with an empty document and a folder of
// its own. The two helpers expect success; tests of failures call the export methods themselves.
class Html : public testing::Test {
 protected:
  void Classic(const std::string& name, int options) {
    EXPECT_TRUE(document.ExportToHTML(folder / name, IqvHtmlExportOption{options}))
        << document.ExportErrorText();
  }
  void Html5(const std::string& name, int options = 7) {
    EXPECT_TRUE(document.ExportToHTML5(folder / name, IqvHtml5ExportOptions{options}))
        << document.ExportErrorText();
  }
  // Folders too.
  std::set<std::string> Files() const {
    std::set<std::string> names;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.Path()))
      names.insert(entry.path().lexically_relative(folder.Path()).string());
    return names;
  }

  IqvDocument document;
  TemporaryFolder folder;
};

const std::string words_of_page = "page.body.innerText";
// A picture that could not be loaded has a naturalWidth of 0, so this counts the broken ones.
const std::string missing_pictures = "[...page.images].filter(i => !i.naturalWidth).length";

// Red, green, blue and black quarters.
std::string QuarteredPicture(const std::string& keys = {}) {
  return MakeStream("FF0000 00FF00 0000FF 000000>",
                    "/Subtype/Image/Width 2/Height 2/ColorSpace/DeviceRGB/BitsPerComponent 8"
                    "/Filter/ASCIIHexDecode" +
                        keys);
}

// Of so many colours that it counts as a photograph, 72 points wide at 300 dots per inch.
SamplePage PageWithPhotograph() {
  std::string samples;
  // Red follows the column and green the row, each wrapping at 256: pixel 301 has red 1 and green
  // 1, and column 256 has red 0 again.
  for (int i = 0; i < 300 * 300; ++i)
    samples += {static_cast<char>(i % 300), static_cast<char>(i / 300), 'x'};
  const std::string content = "72 0 0 72 10 10 cm /P Do";
  return {.content = content,
          .resources = "/XObject<</P 10 0 R>>",
          .objects = {MakeStream(samples,
                                 "/Subtype/Image/Width 300/Height 300/ColorSpace/DeviceRGB"
                                 "/BitsPerComponent 8")},
          .second_content = content};
}

// Each case is exported as HTML5 and as classic HTML, and the browser's pictures are compared with
// what another reader draws from the saved PDF. The exporter is thus not measured by its own
// drawing.
TEST_F(Html, DrawingsLookAsOnThePage) {
  // clang-format off
  const std::pair<std::string, std::string> cases[] = {
      {"holes", "10 10 80 80 re 30 30 40 40 re f* 110 10 80 80 re 130 30 40 40 re f"},
      {"pens", "20 w 1 0 0 RG [20 15] 0 d 10 80 m 190 80 l S [] 0 d 1 J 20 20 m 60 60 120 0 180 40 c S"},
      {"squeezed pen", "4 0 0 1 0 0 cm 10 w 10 20 30 60 re S"},
      {"turned picture", "0 80 -80 0 90 10 cm /P Do"},
      {"mirrored picture", "-160 0 0 80 180 10 cm /P Do"},
      {"masked picture", "1 1 0 rg 0 0 200 50 re f 160 0 0 80 10 10 cm /M Do"},
      {"picture in a box", "40 30 70 40 re W n 200 0 0 100 0 0 cm /P Do"},
      {"figures that clip", "0 0 m 200 0 l 0 100 l W n 0 0 m 200 0 l 200 100 l W n 200 0 0 100 0 0 cm /P Do"},
      {"over and under", "q 120 0 0 80 10 10 cm /P Do Q 1 1 0 rg 60 30 120 40 re f 40 0 0 80 150 10 cm /P Do"},
      {"gradient", "/Pattern cs /S scn 10 10 m 190 10 l 100 90 l f"},
      {"group", "0 0 100 100 re f /Half gs 20 0 150 100 re W n /G Do"},
      {"blending", "0 1 1 rg 0 0 100 100 re f /Multiply gs 1 0 0 rg 50 20 m 190 20 l 50 90 l f"},
      {"soft mask", "/Masked gs 0 0 1 rg 0 0 200 100 re f"}};
  // clang-format on
  std::vector<WebView> views;
  std::vector<Picture> expected;
  for (const auto& [name, content] : cases) {
    // The objects get the numbers 10 to 13 in their order: the picture, the masked one, the mask
    // that it names as 12 0 R, and the form that the group and the soft mask share.
    document =
        SamplePage{
            .content = content,
            .resources =
                "/XObject<</P 10 0 R/M 11 0 R/G 13 0 R>>/ExtGState<</Half<</ca 0.5>>"
                "/Multiply<</BM/Multiply>>/Masked<</SMask<</S/Alpha/G 13 0 R>>>>>>"
                "/Pattern<</S<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceRGB"
                "/Coords[0 0 200 0]/Function<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]"
                "/C1[0 0 1]>>>>>>>>",
            .objects = {QuarteredPicture(), QuarteredPicture("/SMask 12 0 R"),
                        MakeStream("00FF>",
                                   "/Subtype/Image/Width 2/Height 1/ColorSpace/DeviceGray"
                                   "/BitsPerComponent 8/Filter/ASCIIHexDecode"),
                        SampleForm("1 0 0 rg 0 20 190 60 re f", "/Group<</S/Transparency>>")}}
            .Open();
    // The size is still the number of this case, since its picture is added last. The browser runs
    // once after the loop, so the names must differ or a later case would overwrite an earlier
    // one.
    const std::string file = "case" + std::to_string(expected.size());
    Html5(file + ".html", expected.size() % 2 ? 7 : 9);
    EXPECT_TRUE(document.ExportToHTMLEx(folder / (file + ".htm"), IqvHtmlExportOption{6},
                                        file + "|" + file, 0));
    views.insert(views.end(), {{file + ".html"}, {file + ".htm"}});
    expected.push_back(SavedFile(document).Show(Reader::Mu));
  }
  const std::vector<SeenPage> seen = ShowInBrowser(folder, views);
  // Each case added two views but one expected picture, hence i / 2: views 4 and 5 both belong to
  // the third case, "squeezed pen".
  for (std::size_t i = 0; i < seen.size(); ++i) {
    EXPECT_GT(ShareInCommon(expected[i / 2], seen[i].picture), 0.95)
        << cases[i / 2].first << " in " << views[i].file;
  }
}

TEST_F(Html, LinesKeepTheirWordsPlacesAndLengths) {
  // Pieces in two colours have to join into one line, in which the code \001 is read as "fi". The
  // wide step between "left" and "right" has to split a line, and the words drawn in the invisible
  // mode 3 must not appear.
  document =
      SamplePage{.content = SampleText(10, 80, "(Lo) Tj (ose \\001re) Tj 1 0 0 rg (work) Tj 0 g") +
                            SampleText(10, 60, "0.4 Tc 0.4 Tw (spaced out) Tj 0 Tc 0 Tw") +
                            SampleText(10, 40, "[(left) -9000 (right)] TJ") +
                            SampleText(0, 0, "0 1 -1 0 190 10 Tm (turned) Tj") +
                            SampleText(10, 20, "1 Tr (hollow) Tj 3 Tr ( unseen) Tj")}
          .Open();
  Html5("a.html");
  Classic("a.htm", 6);
  // The left end and the length of each line, in steps of two points.
  const auto lines = [](const std::string& selector) {
    // A pixel is 0.75 points, so 0.375 counts steps of two points: a left edge at 10 points is
    // 13.33 pixels, (13.33 - 0.5) * 0.375 = 4.81, which rounds to 5 and gives 10. A box higher
    // than wide is turned text, which reports its height alone.
    return "all('" + selector +
           "', e => { const range = page.createRange();"
           "range.selectNodeContents(e); const box = range.getBoundingClientRect();"
           "const steps = pixels => 2 * Math.round((pixels - 0.5) * 0.375);"
           "return e.innerText + ' ' + (box.width < box.height ? 'up ' + steps(box.height)"
           ": steps(box.left) + ' ' + steps(box.width)) })";
  };
  for (const SeenPage& page : ShowInBrowser(
           folder, {{"a.html", lines("#Page_1 > div")}, {"a.htm", lines("SPAN:has(FONT)")}})) {
    EXPECT_EQ(page.answer,
              "Loose firework 10 78|spaced out 10 64|left 10 24|right 124 30|"
              "turned up 36|hollow 10 36");
  }
}

// The browser has another face, in which the text is much longer or shorter.
TEST_F(Html, WhatIsReadFromTheRightKeepsItsPlaceAndLength) {
  document = MakePages(1);
  for (const auto& [text, top] :
       {std::pair("في المدن الكبيرة", 3000), std::pair("שלום עולם", 4000)}) {
    AddText(document.GetPage(1), text, {1000, top, 9000, top + 400}, "DejaVu Sans,12,400,0,0,0,0")
        .Attribute("RightToLeft")
        .SetValue(true);
  }
  Html5("a.html");
  Classic("a.htm", 6);
  // The font size is changed before measuring. Text not held to a fixed length would be 2.5 times
  // as long at 20 points as at 8, so equal ends show that the file fixes both. Edges are rounded
  // to ten pixels.
  const auto ends_of_texts = [](const std::string& size) {
    return "all('svg > text', e => { e.style.fontSize = '" + size +
           "'; const box = e.getBoundingClientRect();"
           "return [box.left, box.right].map(edge => Math.round(edge / 10)).join(); })";
  };
  for (const std::string file : {"a.html", "a.htm"}) {
    const std::vector<SeenPage> seen =
        ShowInBrowser(folder, {{file, ends_of_texts("8pt")}, {file, ends_of_texts("20pt")}});
    // Two empty answers would be equal as well, so two pairs of numbers are asked for first. The
    // dot stands for the "|" between them, which has a meaning of its own in a regular expression.
    EXPECT_THAT(seen[0].answer, testing::MatchesRegex("[0-9]+,[0-9]+.[0-9]+,[0-9]+"));
    EXPECT_EQ(seen[0].answer, seen[1].answer) << file;
  }
}

TEST_F(Html, FieldsAreLiveControls) {
  const std::string fields[] = {"/FT/Tx/T(a\"b)/Q 2/V(x </textarea> & y)",
                                "/FT/Tx/T(secret)/Ff 8192/V(hunter2)",
                                "/FT/Btn/T(on)/V/Yes/AS/Yes/AP<</N<</Yes 10 0 R>>>>",
                                "/FT/Btn/T(off)/V/Off/AS/Off/AP<</N<</Yes 10 0 R>>>>",
                                "/FT/Btn/T(send)/Ff 65536/AP<</N 10 0 R>>",
                                "/FT/Ch/T(list)/Opt[(A)()(C)]/V(C)",
                                "/FT/Ch/T(none)/Ff 131072/Opt[(A)(B)]",
                                "/FT/Ch/T(many)/Ff 2097152/Opt[(A)(B)(C)]/V[(A)(C)]",
                                "/FT/Sig/T(signed)/AP<</N 10 0 R>>"};
  SamplePage page{.content = " ", .objects = {SampleForm(SampleText(10, 40, "(Look) Tj"))}};
  std::string references;
  for (const std::string& field : fields) {
    // The form is already in the list, so the first field gets y 10 and the object number 11. Both
    // are worked out before push_back raises the size.
    const std::size_t y = 10 * page.objects.size();
    references += std::to_string(10 + page.objects.size()) + " 0 R ";
    page.objects.push_back("<</Subtype/Widget/F 4/Rect[10 " + std::to_string(y) + " 110 " +
                           std::to_string(y + 10) + "]" + field + ">>");
  }
  page.page_keys = "/Annots[" + references + "]";
  page.catalog_keys = "/AcroForm<</DA(/F 8 Tf)/DR 5 0 R/Fields[" + references + "]>>";
  document = page.Open();
  Html5("form.html");
  // Values pass through escape(), because the dumped page would turn < and & into entities. Widths
  // are turned back into points: the rectangles run from 10 to 110, which gives 100.
  const std::vector<SeenPage> seen =
      ShowInBrowser(folder, {{"form.html",
                              "all('[name]', e => [e.name, e.type, escape(e.value), e.checked || "
                              "Array.from(e.selectedOptions || [], o => o.index).join('+'), "
                              "Math.round(e.offsetWidth * 0.75) + e.style.textAlign].join())"},
                             {"form.html", "all('#Page_1 div:not(:has(*))', e => e.innerText)"}});
  // "list" has C at 2 because the empty choice keeps its place. "none" offers two choices and yet
  // has 2 selected, with an empty value: a further blank choice stands for no value.
  EXPECT_EQ(seen[0].answer,
            "a\"b,textarea,x%20%3C/textarea%3E%20%26%20y,,100right|secret,password,97068,,100|"
            "on,checkbox,1,true,100|off,checkbox,0,,100|send,submit,Look,,100|"
            "list,select-one,C,2,100|none,select-one,,2,100|many,select-multiple,A,0+2,100");
  // Eight of the nine fields are controls. The signature has none and stays as the text of its
  // appearance.
  EXPECT_EQ(seen[1].answer, "Look");
}

TEST_F(Html, EachPageCanBeReachedInEveryPageMode) {
  document = MakePages(3);
  Classic("layers.htm", 1);
  Classic("single.htm", 2);
  Classic("a #.htm", 3);
  const std::string links = "all('a', a => a.getAttribute('href')) + ' ' + " + missing_pictures;
  // In the layers, link 0 goes back and link 1 forward, and innerText leaves out hidden pages.
  // From page 1 the five clicks show 1, 2, 3, 3, 2, as a click beyond either end changes nothing.
  const std::vector<SeenPage> seen = ShowInBrowser(
      folder, {{"layers.htm", "[0, 1, 1, 1, 0].map(button => (page.links[button].onclick(), " +
                                  words_of_page + ".trim()))"},
               {"single.htm", "all('SPAN:has(FONT)', e => Math.floor(e.offsetTop / 1000))"},
               {"a%20%23.htm", words_of_page + " + " + links},
               {"a%20%231.htm", words_of_page + " + " + links},
               {"a%20%232.htm", words_of_page + " + " + links}});
  EXPECT_EQ(seen[0].answer, "Page 1,Page 2,Page 3,Page 3,Page 2");
  EXPECT_EQ(seen[1].answer, "0|1|2");
  // The first page has the plain name, later ones add 1 and 2. The # must be escaped in links, as
  // a bare one would start a fragment.
  EXPECT_EQ(seen[2].answer, "Page 1 a%20%231.htm 0");
  EXPECT_EQ(seen[3].answer, "Page 2 a%20%23.htm|a%20%232.htm 0");
  EXPECT_EQ(seen[4].answer, "Page 3 a%20%231.htm 0");
}

TEST_F(Html, ALinkOfAHostLeadsToItsPage) {
  document = MakePages(3);
  AddText(document.GetPage(1), "there", {500, 500, 5000, 900})
      .Attribute("HyperLink")
      .SetValue("Pages[2]");
  Classic("layers.htm", 1);
  Classic("single.htm", 2);
  Classic("many.htm", 3);
  const std::string link = "page.links[0].getAttribute('href')";
  // In the single file the link itself serves as a selector, so "#Page2" must also be the id of an
  // element, about 1000 pixels down.
  const std::vector<SeenPage> seen = ShowInBrowser(
      folder, {{"layers.htm", "(page.links[0].onclick(), " + words_of_page + ".trim())"},
               {"single.htm",
                link + " + ' ' + Math.round(page.querySelector(" + link + ").offsetTop / 1000)"},
               {"many.htm", link}});
  EXPECT_EQ(seen[0].answer, "Page 2");
  EXPECT_EQ(seen[1].answer, "#Page2 1");
  EXPECT_EQ(seen[2].answer, "many1.htm");
}

TEST_F(Html, ParagraphsAndTablesAreElementsOfTheirKind) {
  document = SamplePage{.content = " "}.Open();
  const std::string prose = "Some words that need more than one line of their narrow box.";
  const IqvObject text = AddText(document.GetPage(1), prose + "\r\nNext", {200, 200, 2600, 2000});
  text.Attribute("HorzAlign").SetValue(3);
  text.Attribute("Single line").SetValue(false);
  // Exported before OptimizeDocument changes the document: here the lines are not p elements,
  // afterwards they are joined in one.
  Classic("lines.htm", 6);
  ASSERT_TRUE(document.OptimizeDocument(2));
  Classic("paragraph.htm", 6);

  document = IqvDocument();
  ASSERT_TRUE(document.InitTable(3, 2));
  for (const std::string cell : {"1,1", "1,2", "2,1", "2,2"})
    document.ObjectByName("Cells[" + cell + "]").Attribute("Text").SetValue("at " + cell);
  document.ObjectByName("Cells[2,1]").Attribute("BackColor").SetValue(IqvColor(255, 0, 0));
  // Merging works on the selected cells. Rows 2 and 3 of column 2 become one cell with a rowSpan
  // of 2, so five of six TD elements remain, the last being the empty cell 3,1.
  for (const char* const cell : {"Cells[2,2]", "Cells[3,2]"})
    document.ObjectByName(cell).SetSelected(true);
  ASSERT_TRUE(document.DoCommandTool(IqvCommandTool::qvCommandToolMergeCells));
  Classic("table.htm", 6);

  const std::vector<SeenPage> seen = ShowInBrowser(
      folder, {{"lines.htm", "all('p', e => 'p') + " + words_of_page},
               {"paragraph.htm", "all('p', e => e.style.textAlign + ' ' + escape(e.innerText))"},
               {"table.htm", "all('TD', e => e.rowSpan + e.innerText + e.bgColor)"}});
  EXPECT_EQ(seen[0].answer, prose + " Next");
  EXPECT_THAT(seen[1].answer, testing::MatchesRegex("right Some%20words.*narrow%20box.%0ANext"));
  EXPECT_EQ(seen[2].answer, "1at 1,1|1at 1,2|1at 2,1#ff0000|2at 2,2|1");
}

TEST_F(Html, WithoutVectorGraphicsUprightLinesAndRectanglesStay) {
  document = SamplePage{.content =
                            "1 0 0 rg 10 10 30 30 re f 4 w 0 0 1 RG 50 80 m 190 80 l S "
                            "50 10 m 110 70 l S"}
                 .Open();
  Classic("a.htm", 2);
  // Asked before the browser runs, which leaves frames.html, shot.png and its profile in the same
  // folder.
  EXPECT_THAT(Files(), ElementsAre("a.htm"));
  const Picture picture = ShowInBrowser(folder, {{"a.htm"}})[0].picture;
  // ColorAt counts from the top and PDF from the bottom: this is 25 points across and 75 down, or
  // y 25 on a page 100 points high, within the red rectangle.
  EXPECT_EQ(picture.ColorAt(500, 1500), IqvColor(255, 0, 0));
  EXPECT_THAT(picture.ColorAt(2400, 400) & 0xFFFF, testing::Lt(0x1000));
  // This is the point 80, 40, halfway along the slanted line, which is expected to be gone.
  EXPECT_EQ(picture.ColorAt(1600, 1200), IqvColor(255, 255, 255));
}

TEST_F(Html, NothingInADocumentBecomesMarkup) {
  // Tries to end whatever its words may be put in: a quoted attribute, a style, a script or the
  // title. It serves as title, text, font name and link.
  const std::string attack = "x'\";color:red;}\\'><script>top.harm=1</script></TITLE><img src=a>";
  document = MakePages(1);
  document.Attribute("Title").SetValue(attack);
  int top = 0;
  for (const std::string& link : {attack, std::string(" Java\tScript:harm=1"),
                                  std::string("data:text/html,a"), std::string("vbscript:a")}) {
    top += 500;
    AddText(document.GetPage(1), attack, {0, top, 11000, top + 400}, attack + ",8,400,0,0,0,0")
        .Attribute("HyperLink")
        .SetValue(link);
  }
  Html5("a.html");
  Classic("a.htm", 2);
  // The answer wanted is no script or picture, one link left of four, the title found four times
  // as plain text, no red element, and no harm, whose undefined value joins as nothing.
  const std::string question =
      "[page.querySelectorAll('script,img').length, page.links.length,"
      "page.body.innerText.split(page.title).length - 1,"
      "[...page.querySelectorAll('*')].some(e => e.style.color == 'red'), top.harm]";
  const auto seen = ShowInBrowser(folder, {{"a.html", question}, {"a.htm", question}});
  for (const auto& page : seen)
    EXPECT_EQ(page.answer, "0,1,4,false,");
}

TEST_F(Html, DocumentsInOneFolderKeepTheirBackgrounds) {
  // With option 6 the slanted line goes into a background picture. Its name begins with that of
  // the page file, or the second export would overwrite the first one's.
  document = SamplePage{"10 10 m 50 90 l S"}.Open();
  Classic("a.htm", 6);
  Classic("b.htm", 6);
  EXPECT_THAT(Files(), testing::IsSupersetOf(
                           {"backgrounds/a_background0.png", "backgrounds/b_background0.png"}));
}

TEST_F(Html, EachPageHasTheBackgroundOfItsOwnDrawings) {
  const std::string stroke = "10 10 m 50 90 l S";
  // A second call writes the same file names again, so the bytes are read and returned at once.
  const auto backgrounds = [&](const std::string& second_content) {
    document = SamplePage{.content = stroke, .second_content = second_content}.Open();
    Classic("a.htm", 6);
    return std::pair(ReadFileText(folder / "backgrounds/a_background0.png"),
                     ReadFileText(folder / "backgrounds/a_background1.png"));
  };
  const auto [first, same] = backgrounds(stroke);
  EXPECT_EQ(same, first);
  EXPECT_NE(backgrounds("10 10 m 90 90 l S").second, first);
}

TEST_F(Html, ARepeatedPictureHasOneFileOfTheKindAndSizeAskedFor) {
  document = PageWithPhotograph().Open();
  Classic("a.htm", 2);
  Classic("b.htm", 2 | 8 | 16);
  // The first part names the folder and the last the beginning of the file name, as in
  // p/xc_p0.jpg. The picture is one inch wide, so 150 dots per inch leave 150 of its 300 pixels.
  EXPECT_TRUE(document.ExportToHTMLEx(folder / "c.htm", IqvHtmlExportOption{2}, "p||q|x", 150));
  EXPECT_THAT(Files(), UnorderedElementsAre("a.htm", "b.htm", "c.htm", "images", "images/a_p0.jpg",
                                            "images/b_p0.png", "p", "p/xc_p0.jpg"));
  EXPECT_EQ(RunCommand("identify -format %m%wx%h " + ShellQuote(folder / "p/xc_p0.jpg")).output,
            "JPEG150x150");

  Html5("d|.html", 5);
  // One file serves both pages. The "|" of the file name must not be taken for one that separates
  // the parts of a naming.
  EXPECT_THAT(Files(), testing::Contains(testing::StartsWith("d|_images/img")).Times(1));
  EXPECT_FALSE(document.Modified());
}

TEST_F(Html, TheLinesOfADrawnGlyphHaveTheColourOfItsText) {
  document =
      SamplePage{.content = "1 0 0 RG 0 0 1 rg BT /T 50 Tf 20 20 Td <01> Tj ET",
                 .objects = {MakeStream("10 0 d0 0 0 m 10 10 l S")},
                 .fonts =
                     "/T<</Type/Font/Subtype/Type3/FontBBox[0 0 10 10]/FontMatrix[.1 0 0 .1 0 0]"
                     "/FirstChar 1/LastChar "
                     "1/Widths[10]/Encoding<</Differences[1/sign]>>/CharProcs<</sign 10 0 R>>>>"}
          .Open();
  IqvMemoryStream stream;
  ASSERT_TRUE(document.ExportToHTML5Ex(stream, IqvHtml5ExportOptions{4}, ""));
  // The glyph's line is stroked, yet the colour wanted is the blue that fills the text, not the
  // red set for strokes.
  EXPECT_THAT(std::string(stream.Bytes().begin(), stream.Bytes().end()),
              testing::ContainsRegex("stroke[=:]\"?#0000[fF][fF]"));
}

TEST_F(Html, AStreamGetsThePagesAloneInEitherEncoding) {
  document = PageWithPhotograph().Open();
  const auto write = [&](int options, const std::string& naming) {
    IqvMemoryStream stream;
    EXPECT_TRUE(document.ExportToHTML5Ex(stream, IqvHtml5ExportOptions{options}, naming, 2, 2));
    return std::string(stream.Bytes().begin(), stream.Bytes().end());
  };
  const std::string without_folder = write(4, "");
  EXPECT_THAT(without_folder, testing::StartsWith("<div id=\"Page_1\""));
  EXPECT_THAT(without_folder, HasSubstr("src=\"data:image/png;base64, "));
  EXPECT_THAT(without_folder, Not(HasSubstr("Page_2")));
  // A byte order mark and then "<d" in UTF-16, low byte first. The length of 6 is needed, since
  // the literal would otherwise end at its first zero byte.
  EXPECT_THAT(write(8, ""), testing::StartsWith(std::string("\xFF\xFE<\0d\0", 6)));
  const std::string with_folder = write(4, "n|" + folder.Path().string() + "|https://a.example/b");
  // The next line takes the first name from the set, which must not be empty then.
  ASSERT_FALSE(Files().empty());
  EXPECT_THAT(with_folder, HasSubstr("src=\"https://a.example/b/" + *Files().begin() + "\""));
}

TEST_F(Html, AFileThatCannotBeWrittenFailsTheExportAndLeavesNothing) {
  document = PageWithPhotograph().Open();
  WriteFileBytes(folder / "a.htm", "old");
  WriteFileBytes(folder / "b_images", "in the way");
  // A folder stands where the file of the second page belongs. Though nothing is in the way of the
  // first page, a.htm has to keep its old bytes.
  std::filesystem::create_directory(folder / "a1.htm");
  EXPECT_FALSE(document.ExportToHTML(folder / "a.htm", IqvHtmlExportOption{3}));
  EXPECT_FALSE(document.ExportToHTML5(folder / "b.html", IqvHtml5ExportOptions{5}));
  EXPECT_FALSE(document.ExportToHTML5(folder / "missing/b.html"));
  // Linux lets this device be opened but fails each write as if the disk were full, so the error
  // comes from writing.
  EXPECT_FALSE(document.ExportToHTML5("/dev/full"));
  EXPECT_THAT(document.ExportErrorText(), HasSubstr("full"));
  EXPECT_THAT(Files(), ElementsAre("a.htm", "a1.htm", "b_images"));
  EXPECT_EQ(ReadFileText(folder / "a.htm"), "old");
}

TEST_F(Html, TheProgramExportsBothKinds) {
  const std::string command = "export " + ShellQuote(TestFile("examples/letter.pdf")) + ' ';
  ASSERT_EQ(Folvane(command + ShellQuote(folder / "a.html")).status, 0);
  ASSERT_EQ(Folvane(command + ShellQuote(folder / "b.html") + " --as html").status, 0);
  // The doctype of HTML5 has no public identifier, so its answer begins with the colon. Both names
  // end in .html, so it is --as that selects the classic kind.
  const std::string question = "page.doctype.publicId + ':' + " + words_of_page;
  const auto seen = ShowInBrowser(folder, {{"a.html", question}, {"b.html", question}});
  document = OpenExample("letter");
  const std::string beginning = SavedFile(document).Texts().at(0).substr(0, 60);
  EXPECT_THAT(seen[0].answer, testing::StartsWith(":" + beginning));
  EXPECT_THAT(seen[1].answer, HasSubstr("3.2//EN:" + beginning));
}

}  // namespace
