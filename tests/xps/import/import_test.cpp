// Packages become pages and objects, on both roads.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <ctime>

#include "fonts/font_export.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/system/settings.h"
#include "report/document/engine_state.h"
#include "report/document/showing/rendering.h"
#include "report/objects/pictures/picture.h"
#include "report/pages/report_page.h"
#include "tests/support/readers.h"
#include "tests/xps/test_package.h"
#include "xps/package/reach_package.h"

namespace {

using testing::HasSubstr;

// The box spans 10,10 to 190,90 on a page of 200 by 100 units. The document counts 15 of its own
// units to one of the markup, so the box is 150, 150, 2850, 1350 there, numbers that later tests
// expect in turned or halved form.
const std::string kBox = R"(Data="M10,10 H190 V90 H10 Z")";
const std::string kRedBox = R"(<Path Fill="#FF0000" )" + kBox + "/>";

// The brush goes into a child element because pictures, gradient stops and visuals don't fit into
// a Fill attribute. A caller who passes data has to give the whole Data attribute, not just its
// value.
std::string FilledWith(const std::string& brush, const std::string& data = kBox) {
  return "<Path " + data + "><Path.Fill>" + brush + "</Path.Fill></Path>";
}

// The source is relative to the page in /Doc/Pages, so two steps up lead to
// /Resources/Deep/four.png. Both units are absolute, which lets callers write Viewbox and Viewport
// in page units instead of fractions of the picture or the shape.
std::string FourColorBrush(const std::string& more) {
  return R"(<ImageBrush ImageSource="../../Resources/Deep/four.png" ViewboxUnits="Absolute")"
         R"( ViewportUnits="Absolute" )" +
         more + "/>";
}

// The stops are out of order on purpose of the comparison: offset 1 comes first, then 0, then 0.5.
// A converter that takes them as they stand would draw other colors. The middle one is fully
// transparent, so opacity has to change along the gradient too.
std::string Gradient(const std::string& name, const std::string& more) {
  return "<" + name + R"( MappingMode="Absolute" )" + more + "><" + name + ".GradientStops>" +
         R"(<GradientStop Color="#0000FF" Offset="1"/><GradientStop Color="#FF0000" Offset="0"/>)"
         R"(<GradientStop Color="#0000FF00" Offset="0.5"/></)" +
         name + ".GradientStops></" + name + ">";
}

// A failed read is only an EXPECT, so the test goes on with whatever the value then holds, and the
// comparison at the caller may fail as a second message.
AttributeValue ValueOf(qvObject& object, std::u16string_view name) {
  AttributeValue value;
  EXPECT_EQ(object.GetAttribute(name, value), S_OK);
  return value;
}

TEST(XpsImport, SmallPagesLookAsInAnotherReaderAlsoOnceTheyAreSaved) {
  // Each name says what its page tries, and the end of a name matters: those ending in "picture"
  // get the wider tolerance below. In the case of the scopes the key "ink" exists twice. Inside
  // the canvas it is red, and the path after the canvas must get the green of the remote
  // dictionary again, moved 100 units to the right by "aside".
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"rounded rectangle",
       R"(<Path Fill="#80FF0000" Stroke="#000000" StrokeThickness="4" RenderTransform="0,1,-1,0,150,0")"
       R"( Data="M30,10 H70 A20,10 0 0 1 90,20 V80 Q90,90 70,90 H30 a20,10 0 0 1 -20,-10 V20 Z"/>)"},
      {"dashes", R"(<Path Stroke="#0000FF" StrokeThickness="6" StrokeDashArray="3 1")"
                 R"( StrokeDashOffset="1" Data="M10,20 H190 L100,90"/>)"},
      {"caps of dashes",
       R"(<Path Stroke="#000000" StrokeThickness="8" StrokeDashArray="1 3")"
       R"( StrokeDashCap="Round" StrokeDashOffset="2.5" Data="M10,20 H190 V90 H10"/>)"},
      {"gaps in the line and in the area",
       R"(<Path Fill="#FFC000" Stroke="#000000" StrokeThickness="5"><Path.Data><PathGeometry>)"
       R"(<PathFigure StartPoint="10,10" IsClosed="true"><PolyLineSegment Points="90,10"/>)"
       R"(<PolyLineSegment Points="90,90" IsStroked="false"/><PolyLineSegment Points="10,90"/>)"
       R"(</PathFigure><PathFigure StartPoint="110,10" IsFilled="false">)"
       R"(<PolyLineSegment Points="190,10 190,90"/></PathFigure></PathGeometry></Path.Data></Path>)"},
      {"figures",
       R"(<Path Fill="#008000"><Path.Data><PathGeometry FillRule="NonZero")"
       R"( Transform="2,0,0,1,0,0" Figures="M5,10 H60 V90 H5 Z"><PathFigure StartPoint="20,50")"
       R"( IsClosed="true"><ArcSegment Point="90,50" Size="35,30" RotationAngle="0")"
       R"( IsLargeArc="true" SweepDirection="Clockwise"/></PathFigure></PathGeometry>)"
       R"(</Path.Data></Path>)"},
      {"nested clips",
       R"(<Canvas Clip="M60,50 A40,40 0 1 1 140,50 A40,40 0 1 1 60,50 Z M90,40 H110 V60 H90 Z">)"
       R"(<Canvas RenderTransform="1,0.2,0,1,0,-20" Clip="M0,20 H200 V80 H0 Z">)" +
           kRedBox + "</Canvas></Canvas>"},
      {"turned and clipped text",
       R"(<Canvas Clip="M0,0 H200 V80 H0 Z" RenderTransform="0,1,-2,0,200,-90">)" +
           TestGlyphs("Turned", R"(Clip="M100,0 H160 V45 H100 Z")") + "</Canvas>"},
      {"cluster", TestGlyphs("ofix", R"x(Indices=",90;(2:1)5042,80;,,10,30")x")},
      {"from the right", TestGlyphs("\u05D0\u05D1\u05D2", R"(BidiLevel="1" Indices=",99;,,20")")},
      {"slanted", TestGlyphs("Hill", R"(StyleSimulations="ItalicSimulation")")},
      {"linear",
       FilledWith(Gradient("LinearGradientBrush",
                           R"(StartPoint="60,0" EndPoint="120,20" SpreadMethod="Reflect")"))},
      {"radial",
       FilledWith(Gradient("RadialGradientBrush",
                           R"(Center="100,0" GradientOrigin="90,5" RadiusX="80" RadiusY="30")"
                           R"( Transform="1,0.3,0,1,0,20")"))},
      {"cropped picture",
       FilledWith(FourColorBrush(R"(Viewbox="10,10,30,20" Viewport="40,20,120,60")"))},
      {"turned picture",
       FilledWith(FourColorBrush(
                      R"(Viewbox="0,0,40,40" Viewport="0,0,80,80" Transform="0,1,-2,0,180,10")"),
                  R"(Data="M20,90 L100,10 180,90 Z")")},
      {"tiled picture",
       FilledWith(FourColorBrush(R"(Viewbox="0,0,40,40" Viewport="5,5,40,40" TileMode="FlipX")"))},
      {"visual brush, and what follows it in its canvas",
       R"(<Canvas RenderTransform="1,0,0,0.5,0,0">)" +
           FilledWith(
               R"(<VisualBrush Viewbox="0,0,10,10" Viewport="0,0,40,40" TileMode="Tile")"
               R"( ViewboxUnits="Absolute" ViewportUnits="Absolute"><VisualBrush.Visual>)"
               R"(<Path Fill="#0000FF" Data="M0,0 H10 V10 Z"/></VisualBrush.Visual></VisualBrush>)") +
           R"(<Path Fill="#FF0000" Data="M10,120 H190 V180 Z"/></Canvas>)"},
      {"resources in scopes, and a remote dictionary",
       R"(<FixedPage.Resources><ResourceDictionary Source="../shared.dict"/></FixedPage.Resources>)"
       R"(<Canvas><Canvas.Resources><ResourceDictionary><SolidColorBrush x:Key="ink" Color="#FF0000"/>)"
       R"(</ResourceDictionary></Canvas.Resources><Canvas/>)"
       R"(<Path Data="{StaticResource shape}" Stroke="{StaticResource ink}" StrokeThickness="8"/></Canvas>)"
       R"(<Path Data="{StaticResource shape}" Fill="{StaticResource ink}")"
       R"( RenderTransform="{StaticResource aside}"/>)"},
      {"alternatives",
       R"(<mc:AlternateContent xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006">)"
       R"(<mc:Choice Requires="mc"><Path Fill="#0000FF" Data="M0,0 H200 V100 Z"/></mc:Choice>)"
       "<mc:Fallback>" +
           kRedBox + "</mc:Fallback></mc:AlternateContent>"}};
  // One package holds all cases, so case i is page i here and page i + 1 for the other reader,
  // which counts from one. A case added anywhere in the list keeps this relation by itself.
  std::vector<std::string> pages;
  for (const auto& [name, markup] : cases)
    pages.push_back(markup);
  TestPackage package(pages);
  package.parts["/Doc/shared.dict"] =
      R"(<ResourceDictionary xmlns="http://schemas.microsoft.com/xps/2005/06" xmlns:x="urn:key">)"
      R"(<SolidColorBrush x:Key="ink" Color="#00A000"/><MatrixTransform x:Key="aside" Matrix="1,0,0,1,100,0"/>)"
      R"(<PathGeometry x:Key="shape" Figures="M10,10 H90 V90 H10 Z"/></ResourceDictionary>)";
  // The file is written only after the shared dictionary is among the parts; the page of the
  // scopes refers to it as ../shared.dict, which is /Doc/shared.dict.
  const auto file = package.Write();

  // Nobody has looked at a page before the save.
  const TemporaryFolder folder;
  // This document is a temporary that ends with the statement. The comparisons below open the
  // package anew, so pages converted for the save can't help the pages that are shown.
  ASSERT_TRUE(OpenXps(file)->SaveFile(folder / "saved.pdf"));
  ExpectSoundPDF(folder / "saved.pdf");

  // Both documents stay open through the loop, because their complaints are gathered while pages
  // are converted and are compared with nothing at the very end.
  const Opened usual = OpenXps(file), strict = OpenXps(file, Road::Strict);
  for (std::size_t i = 0; i < cases.size(); ++i) {
    SCOPED_TRACE(cases[i].first);
    // That reader smooths the pixels of a package, but not those of a PDF.
    const double most = cases[i].first.ends_with("picture") ? 0.06 : 0.02;
    const PagePicture expected = ShowWithMu(file, static_cast<int>(i) + 1);
    // Three results are held against one reference: the usual road, the strict road, and the PDF
    // that was saved from the usual one. The last is drawn by the other reader too, so it judges
    // the saved file and not our own rendering of it.
    EXPECT_LT(ClearDifference(ShowPage(*usual.document, i), expected), most);
    EXPECT_LT(ClearDifference(ShowPage(*strict.document, i), expected), most);
    EXPECT_LT(ClearDifference(ShowWithMu(folder / "saved.pdf", static_cast<int>(i) + 1), expected),
              most);
  }
  // Checked after the loop, when each page has been shown on both roads. Joining the two texts is
  // enough, as the sum is empty only if both are.
  EXPECT_EQ(usual.Errors() + strict.Errors(), "");
}

// A width of zero must neither hide the line nor make it one unit wide by default.
TEST(XpsImport, ARuleWithoutAThicknessIsTheThinnestLine) {
  TestPackage package({R"(<Path Stroke="#000000" StrokeThickness="0" Data="M10,50 H190"/>)"});
  const Opened opened = OpenXps(package.Write());
  const PagePicture page = ShowPage(*opened.document, 0);
  // The middle column crosses the rule once. Counting its pixels that aren't white gives the
  // thickness of the line; two rows are allowed because a line at the border of two pixel rows may
  // touch both.
  int rows = 0;
  for (int y = 0; y < page.height; ++y)
    rows += page.At(page.width / 2, y) != 0xFFFFFF;
  EXPECT_TRUE(rows == 1 || rows == 2) << rows;
}

TEST(XpsImport, FilesOfOtherProgramsLookAsInAnotherReaderOnceTheyAreSaved) {
  // The corpus is optional. An empty path means that it isn't there, and the test is then skipped
  // instead of passing without having compared a file.
  const std::filesystem::path corpus = CorpusFile("xps");
  if (corpus.empty()) GTEST_SKIP() << "no corpus here";
  const TemporaryFolder folder;
  for (const auto& file : std::filesystem::directory_iterator(corpus)) {
    // Comparing the end of the extension accepts both .xps and .oxps. The comparison minds case,
    // so a file ending in .XPS is passed over.
    if (!file.path().extension().string().ends_with("xps")) continue;
    SCOPED_TRACE(file.path());
    // The document is kept in a variable, unlike in the first test, because its complaints are
    // asked for after the save, when the conversion has had its chance to add some. The same
    // saved.pdf is written again for each file of the corpus.
    const Opened opened = OpenXps(file);
    ASSERT_TRUE(opened->SaveFile(folder / "saved.pdf"));
    EXPECT_EQ(opened.Errors(), "");
    EXPECT_LT(ClearDifference(ShowWithMu(folder / "saved.pdf"), ShowWithMu(file)), 0.03);
  }
}

TEST(XpsImport, AViewboxCountsByTheResolutionThatACameraOrAnEditorNoted) {
  using namespace std::string_literals;
  // The suffix s at the end is needed: these texts hold zero bytes, and a string made from a plain
  // literal would stop at the first one.
  const std::string of_camera =  // 192 by 48 dots per inch
      "\xFF\xE1\0\x3E"
      "Exif\0\0MM\0*\0\0\0\x08\0\2"
      "\1\x1A\0\5\0\0\0\1\0\0\0\x26"
      "\1\x1B\0\5\0\0\0\1\0\0\0\x2E"
      "\0\0\0\0"
      "\0\0\1\x80\0\0\0\2"
      "\0\0\0\x30\0\0\0\1"s;
  const std::string of_editor =  // 48 by 192
      "\xFF\xED\0\x3C"
      "Photoshop 3.0\0"
      "8BIM\4\4\2no\0\0\0\0\1x\0"
      "8BIM\3\xED\0\0\0\0\0\x10"
      "\0\x30\0\0\0\1\0\1"
      "\0\xC0\0\0\0\1\0\1"s;
  // More dots per inch make a picture smaller in that direction. At 192 by 48 the width shrinks to
  // a quarter in relation to the height, 48 / 192 = 0.25, and at 48 by 192 it is 192 / 48 = 4.
  // With both notes present the camera's counts, although the editor's comes first in the file.
  const std::pair<std::string, float> shapes[] = {
      {of_camera, 0.25f}, {of_editor, 4.0f}, {of_editor + of_camera, 0.25f}};
  // Viewbox and Viewport are equal, so the picture isn't scaled by the brush and its bounds show
  // the size that the resolution gives. The notes go in behind the first two bytes, the start
  // marker of a JPEG, and the part keeps its .png name although its content is a JPEG.
  const auto shape_with = [](const std::string& notes) {
    TestPackage package({FilledWith(FourColorBrush(R"(Viewbox="0,0,9,9" Viewport="0,0,9,9")"))});
    package.parts["/Resources/Deep/four.png"] =
        ReadFileText(TestFile("tests/imaging/data/quad.jpg")).insert(2, notes);
    // The box is a copy, which matters because the opened document is a temporary and its objects
    // are gone after this line.
    const qvRectF box = OpenXps(package.Write())->GetPage(0)->GetObjects().front()->GetBoundRect();
    return box.Width() / box.Height();
  };
  // Dividing by the shape without notes cancels the pixel size of the picture, so the expected
  // numbers hold for a picture of any proportions.
  for (const auto& [notes, shape] : shapes)
    EXPECT_NEAR(shape_with(notes) / shape_with(""), shape, 0.01);
}

TEST(XpsImport, ChineseTextInACollectionOfFacesIsShownAndSavedAsText) {
  TestPackage package({R"(<Glyphs Fill="#000000" FontUri="/faces.ttc#1" FontRenderingEmSize="24")"
                       R"( OriginX="10" OriginY="50" UnicodeString="中文文本illi"/>)"});
  // The bytes come from a font installed on the machine, not from the test data. The markup asks
  // for face 1 of them, which is the second, as faces count from zero; a reader that ignores the
  // fragment of the address would take another face.
  const auto program = qvFindFont({.family = "WenQuanYi Micro Hei"}).Face()->GetProgram();
  package.parts["/faces.ttc"].assign(program->begin(), program->end());
  const auto file = package.Write();
  const TemporaryFolder folder;
  ASSERT_TRUE(OpenXps(file)->SaveFile(folder / "saved.pdf"));
  EXPECT_LT(ClearDifference(ShowWithMu(folder / "saved.pdf"), ShowWithMu(file)), 0.02);
  // Looking right isn't enough: glyphs without a way back to characters would pass the comparison
  // of pictures. Extracting the text shows that the saved font still says which characters its
  // glyphs stand for.
  EXPECT_THAT(RunCommand("pdftotext " + ShellQuote(folder / "saved.pdf") + " -").output,
              HasSubstr("中文文本illi"));
}

// The first glyph of a cluster says all of it.
TEST(XpsImport, GlyphsThatSayNothingAreNoLettersOfTheirOwn) {
  struct Case {
    std::string glyphs;
    const char* text;
  };
  // In the first case (2:3) joins two characters, "ff", to the three glyphs 73, 74 and 75. The
  // empty entry before it leaves "o" to the font, and "ice" has no entries at all. Only glyph 73
  // may bring text, otherwise letters would appear twice. In the second a letter and its vowel
  // mark share two glyphs, and the page text wraps the run in marks for right-to-left reading.
  for (const Case& c : std::initializer_list<Case>{
           {TestGlyphs("office", R"x(Indices=";(2:3)73;74;75")x"), "office\n"},
           {TestGlyphs("\u05E9\u05B8\u05D1", R"x(BidiLevel="1" Indices="(2:2)1344;1305,0")x"),
            "\u202B\u05E9\u05B8\u05D1\u202C\n"}}) {
    TestPackage package({c.glyphs});
    EXPECT_EQ(OpenXps(package.Write())->GetPageText(0), c.text);
  }
}

TEST(XpsImport, HostsReadTheValuesOfTheMarkup) {
  // The matrix makes a quarter turn and doubles lengths. The brush fills its box exactly, 10 + 180
  // = 190 and 10 + 80 = 90. Below, the width is searched with its quotes, so that the 200 inside
  // the matrix isn't the one replaced.
  TestPackage package(
      {R"(<Canvas Opacity="0.5" RenderTransform="0,2,-2,0,200,0">)"
       R"(<Path Fill="#FF0000" Stroke="#0000FF" Opacity="0.5" StrokeStartLineCap="Triangle" )" +
       kBox + "/>" + FilledWith(FourColorBrush(R"(Viewbox="0,0,40,40" Viewport="10,10,180,80")")) +
       TestGlyphs("\u05D0\u05D1", R"(BidiLevel="1")") + "</Canvas>"});
  package.parts[TestPackage::PageName(1)].replace(
      package.parts[TestPackage::PageName(1)].find("\"200\""), 5, "\"200.8\"");
  for (const Road road : both_roads) {
    const bool is_usual = road == Road::Usual;
    const Opened opened = OpenXps(package.Write(), road);
    // A width of 200.8 units gives 200.8 * 15 = 3012 on the usual road. The strict one drops the
    // fraction first, 200 * 15 = 3000.
    EXPECT_EQ(opened->GetPage(0)->GetDisplayedSize(), (qvPoint{is_usual ? 3012 : 3000, 1500}));
    const auto& objects = opened->GetPage(0)->GetObjects();
    ASSERT_EQ(objects.size(), 3u);
    qvPDFObject& polygon = *objects[0];
    EXPECT_EQ(polygon.GetType(), qvObjectTypePolygon);
    // The usual road multiplies the opacity of canvas and path, 0.5 * 0.5 = 0.25, and 63.75 of 255
    // is cut to 0x3F. The strict one takes the path's own 0.5 alone, 0x7F, and doesn't apply it to
    // the pen. Red stands in the lowest byte here, so the blue stroke is 0xFF0000 below its alpha.
    EXPECT_EQ(ValueOf(polygon, u"BackColor").ToInteger(), is_usual ? 0x3F0000FF : 0x7F0000FF);
    EXPECT_EQ(polygon.GetPen().GetColor(), is_usual ? 0x3FFF0000 : 0xFFFF0000);
    // The thickness isn't given and is therefore 1. Doubled by the canvas it is 2 units, and 2 *
    // 0.75 = 1.5 points.
    EXPECT_FLOAT_EQ(ValueOf(polygon, u"StrokeWidth").ToFloat(), 1.5f);
    // The default limit of 10 arrives multiplied by 0.75 as well, but without the doubling.
    EXPECT_FLOAT_EQ(ValueOf(polygon, u"MiterLimit").ToFloat(), 7.5f);
    EXPECT_EQ(ValueOf(polygon, u"LineCap").ToInteger(), 2);
    EXPECT_EQ(objects[1]->GetType(), qvObjectTypePicture);
    EXPECT_EQ(objects[1]->GetOpacity(), is_usual ? 50 : 100);
    // The picture covers just the area that the path fills, so cutting it to that area would
    // change nothing and no clip is expected.
    EXPECT_FALSE(objects[1]->GetClip());
    EXPECT_EQ(ValueOf(*objects[2], u"Text").ToString().ToUTF8(), "\u05D0\u05D1");
    EXPECT_TRUE(ValueOf(*objects[2], u"RightToLeft").ToInteger());
    EXPECT_THAT(ValueOf(*objects[2], u"TextFont").ToString().ToUTF8(), HasSubstr(",36.0000,"));
    // Converting a page on demand adds objects to the document. This must not count as an edit, or
    // a host would ask to save a file that was only looked at.
    EXPECT_FALSE(opened->IsModified());
  }
}

TEST(XpsImport, OptionsOfTheProcessChangeTheConversion) {
  TestPackage package(
      {FilledWith(FourColorBrush(R"(Viewbox="0,0,40,40" Viewport="10,10,180,80")")) +
       TestGlyphs("ab", R"(Indices="38;39")")});
  std::string& page = package.parts[TestPackage::PageName(1)];
  page.replace(page.find("\"200\""), 5, "\"4224\"");  // 44 inches
  // The attributes are set on documents that are thrown away at once, yet they act on the one
  // opened next. They belong to the process and not to a document.
  for (const auto name :
       {u"UseSystemFonts", u"UseImageBrushForXPSImageBrushFills", u"LimitPageSizeToDOCXMax"})
    MakeXpsTestDocument()->SetAttribute(name, AttributeValue(true));
  const Opened opened = OpenXps(package.Write());
  const auto& objects = opened->GetPage(0)->GetObjects();
  // The order matters. Pages are converted on demand, so the options must last until the objects
  // have been fetched, and they must be gone before the first ASSERT, whose early return would
  // otherwise leave them to the tests that follow.
  qvEngineState() = {};
  // 44 inches are scaled to 22, and 22 * 1440 = 31680. The height shrinks by the same half, from
  // 1500 to 750, and so does the content: the brush area of 150 to 2850 becomes 75 to 1425.
  EXPECT_EQ(opened->GetPage(0)->GetDisplayedSize(), (qvPoint{31680, 750}));
  ASSERT_EQ(objects.size(), 2u);
  EXPECT_EQ(objects[0]->GetFill().style, FillStyle::Image);
  EXPECT_EQ(objects[0]->GetBoundRect(), (qvRectF{75, 75, 1425, 675}));
  EXPECT_TRUE(objects[1]->GetFont()->TakesText());
}

TEST(XpsImport, AGlyphKeepsEachOfItsMeaningsInASavedFile) {
  // Entry by entry: "o" is left to the font, (3:1) puts "ffi" into the one glyph 5044, three empty
  // entries stand for "c", "e" and the space, and then "A" and "B" both use glyph 36. A single
  // table from glyph to character can't hold two meanings of 36.
  TestPackage package({TestGlyphs("office AB", R"x(Indices=";(3:1)5044;;;;36;36")x")});
  const Opened opened = OpenXps(package.Write());
  EXPECT_EQ(opened->GetPageText(0), "office AB\n");
  const TemporaryFolder folder;
  ASSERT_TRUE(opened->SaveFile(folder / "saved.pdf"));
  EXPECT_THAT(RunCommand("pdftotext " + ShellQuote(folder / "saved.pdf") + " -").output,
              HasSubstr("office A"));
}

TEST(XpsImport, PartsAreFoundInPiecesAndInOtherSpellings) {
  const std::string guid = "0A1B2C3D-0000-1111-2222-33445566778F";
  // The 24 characters replaced are "../../Resources/font.ttf". The new address ends in .ODTTF
  // while the part is stored as .odttf, so names have to match without regard to case.
  const auto in_font = [&](const std::string& folder, const std::string& text) {
    std::string glyphs = TestGlyphs(text);
    return glyphs.replace(glyphs.find("../"), 24, folder + guid + ".ODTTF");
  };
  // Both addresses mean /My Fonts/. The first escapes its space, the second has a plain space,
  // lower case and detours: from /Doc/Pages it goes up, into x, and up again to the root.
  TestPackage package({"<!-- font.ttf -->" + in_font("/My%20Fonts/", "one"),
                       in_font("../x/../../my fonts/", "two")});
  std::string font = std::move(package.parts.extract("/Resources/font.ttf").mapped());
  // The font is changed in place with the GUID as its key. The same GUID is the name of the part,
  // which is where a reader takes the key from, so name and key must stay equal. The readable font
  // was extracted before, hence no fallback to it is possible.
  qvObfuscateFont({reinterpret_cast<std::uint8_t*>(font.data()), font.size()}, guid);
  package.parts["/My Fonts/" + guid + ".odttf"] = font;
  // Extracting removes the whole page from the package. It returns as two pieces, cut after 30
  // characters without regard to the markup, which must be joined before they are parsed.
  const std::string page = package.parts.extract(TestPackage::PageName(1)).mapped();
  package.parts["/doc/pages/1.fpage/[0].piece"] = page.substr(0, 30);
  package.parts["/doc/pages/1.fpage/[1].last.piece"] = page.substr(30);
  std::string& start = package.parts["/_rels/.rels"];
  // The number 25 is the length of the text searched for. The package now announces its start part
  // with the type of OpenXPS.
  start.replace(start.find("microsoft.com/xps/2005/06"), 25, "openxps.org/oxps/v1.0");
  for (const Road road : both_roads) {
    const Opened opened = OpenXps(package.Write(), road);
    EXPECT_EQ(opened->GetPageText(0) + opened->GetPageText(1), "one\ntwo\n");
    EXPECT_EQ(opened->GetPage(0)->GetDisplayedSize().x, 3000);
    EXPECT_EQ(opened.Errors(), "");
  }
}

TEST(XpsImport, APageIsReadWhenItIsNeededAndKeepsItsSourceWhereverItGoes) {
  // The color on the second page is bad, and its complaint serves as the sign of when that page is
  // read. Asking for the text of the first page must not bring it out.
  TestPackage package({TestGlyphs("one"), TestGlyphs("two") + R"(<Path Fill="#1"/>)", kRedBox});
  const Opened opened = OpenXps(package.Write());
  EXPECT_EQ(opened->GetPageText(0), "one\n");
  EXPECT_EQ(opened.Errors(), "");

  // The move and the copy take place before the page has been read. The order is then two, two,
  // one, red box, and both copies must still find their source.
  ASSERT_EQ(opened->MovePages(1, 1, 0), S_OK);
  ASSERT_EQ(opened->DuplicatePage(0), S_OK);
  EXPECT_EQ(opened->GetPageText(0) + opened->GetPageText(1), "two\ntwo\n");
  // Two pages now show the bad color, but it is told once.
  EXPECT_EQ(opened.Errors(), "ParseColor : #1\n");
  // Index 3 is the red box, also not read so far. Its 2700 by 1200 become 1200 by 2700 with the
  // turn, still 150 from the edges.
  ASSERT_EQ(opened->RotatePage(3, 90), S_OK);
  EXPECT_EQ(opened->GetPage(3)->GetObjects().at(0)->GetBoundRect(),
            (qvRectF{150, 150, 1350, 2850}));

  // The strict road reads pages while it opens the file, so the same color makes the opening
  // itself fail.
  const Opened strict = OpenXps(package.Write(), Road::Strict);
  EXPECT_EQ(strict.result, PDFOpenResult::Damaged);
  EXPECT_EQ(strict.Errors(), "ParseColor : #1\n");
}

TEST(XpsImport, TheStrictRoadReadsTheStructureAndSurvivesABadOne) {
  TestPackage package({kRedBox});
  package.parts["/Doc/_rels/d.fdoc.rels"] =
      R"(<Relationships><Relationship Id="R" Target="own.struct")"
      R"( Type="http://schemas.microsoft.com/xps/2005/06/documentstructure"/></Relationships>)";
  package.parts["/Documents/1/Structure/Fragments/1.frag"] =
      R"(<StoryFragments><StoryFragment FragmentType="Footer"/></StoryFragments>)";
  for (const std::string level : {"2", "0"}) {
    package.parts["/Doc/own.struct"] =
        R"(<DocumentStructure><DocumentStructure.Outline><DocumentOutline><OutlineEntry OutlineLevel=")" +
        level +
        R"(" Description="One"/></DocumentOutline></DocumentStructure.Outline>)"
        R"(<Story StoryName="S"><StoryFragmentReference Page="1"/></Story></DocumentStructure>)";
    // An empty document is made by hand because the package reports its complaints there. It is
    // declared before the package, which holds a pointer to it, and so outlives it.
    const Opened opened{MakeXpsTestDocument(), {}};
    xps::ReachPackage reach(opened.document.get());
    reach.Open(*qvBasicStream::Owning(ReadFileBytes(package.Write())));
    const xps::FixedDocument& document = *reach.GetDocuments().front();
    // This holds for both levels: a bad outline must not cost the pages or the fragments that
    // belong to them.
    EXPECT_EQ(document.Pages.at(0).page->Fragments.Fragments.size(), 1u);
    // Outline levels start at one. With "0" the complaint is the expected result, and the checks
    // below, which need an outline entry, are left out.
    if (level == "0") {
      EXPECT_EQ(opened.Errors(), "IntGEOne size must be greater than or equal to one\n");
      continue;
    }
    EXPECT_EQ(document.Structure.Outline.at(0).OutlineLevel, 2);
    EXPECT_EQ(document.Structure.Stories.at(0).References.at(0).Page, 1);
  }
}

TEST(XpsImport, AnOpenedPackageIsSavedWithAllOfItsParts) {
  // The notes added below are a part that the XPS reader has no use for. They must come through
  // the save with the rest.
  TestPackage package({TestGlyphs("Text"), FilledWith(FourColorBrush(""))});
  package.parts["/Doc/own.notes"] = "of another program";
  const std::filesystem::path& file = package.Write();
  const Opened opened{MakeXpsTestDocument(), {}};
  xps::ReachPackage reach(opened.document.get());
  reach.Open(*qvBasicStream::Owning(ReadFileBytes(file)));
  const TemporaryFolder folder;
  const std::filesystem::path copy = folder / "copy.xps";
  opc::ZipWriter writer(copy);
  ASSERT_TRUE(reach.CompleteSave(writer));
  opc::ZipReader saved(copy);
  // Content is compared byte for byte, so writing the markup anew in another form would fail here,
  // even if it meant the same.
  for (const auto& [name, content] : package.parts) {
    const opc::MetroData part = saved.ReadPart(opc::PartName(name));
    EXPECT_EQ(std::string(part.Bytes().begin(), part.Bytes().end()), content) << name;
  }
  EXPECT_THROW(reach.AddDocument(), opc::MetroException);
}

TEST(XpsImport, ThePagesOfAllDocumentsFollowEachOther) {
  // Page n holds n boxes, so the count of objects tells which page was found at a place. The
  // second document names its pages from the root, as they lie in the folder of the first.
  TestPackage package({kRedBox, kRedBox + kRedBox, kRedBox + kRedBox + kRedBox});
  const auto list = [](const std::string& pages) {
    return "<FixedDocument>" + pages + "</FixedDocument>";
  };
  package.parts["/Doc/d.fdoc"] = list(R"(<PageContent Source="Pages/1.fpage"/>)");
  package.parts["/Two/d.fdoc"] = list(R"(<PageContent Source="/Doc/Pages/2.fpage"/>)"
                                      R"(<PageContent Source="/Doc/Pages/3.fpage"/>)");
  package.parts["/s.fdseq"] = R"(<a><DocumentReference Source="/Doc/d.fdoc"/>)"
                              R"(<DocumentReference Source="/Two/d.fdoc"/></a>)";
  for (const Road road : both_roads) {
    const Opened opened = OpenXps(package.Write(), road);
    ASSERT_EQ(opened->GetPageCount(), 3u) << opened.Errors();
    for (std::size_t page = 0; page < 3; ++page)
      EXPECT_EQ(opened->GetPage(page)->GetObjects().size(), page + 1);
    EXPECT_EQ(opened.Errors(), "");
  }
  // A missing one costs its own pages only, and is told.
  package.parts.erase("/Two/d.fdoc");
  // The first document still gives a page, so the package opens. Where the only document is
  // missing, as in the next test, the result is Damaged.
  const Opened opened = OpenXps(package.Write());
  EXPECT_EQ(opened->GetPageCount(), 1u);
  EXPECT_EQ(opened.Errors(), "A part is missing: /Two/d.fdoc\n");
}

TEST(XpsImport, WhatIsNoSoundPackageIsRefused) {
  struct Case {
    std::string part;
    std::string content;
    PDFOpenResult result;
    std::string error;
  };
  // The two results part at the start of the package: without a usable start part it isn't taken
  // for this format at all, NotPDF, while trouble behind that point means a damaged file.
  const Case cases[] = {
      {"/_rels/.rels", "", PDFOpenResult::NotPDF, "Not an XPS stream!"},
      {"/_rels/.rels", "<Relationships/>", PDFOpenResult::NotPDF,
       "Package does not have one start part."},
      {"/s.fdseq", "<!DOCTYPE a><a/>", PDFOpenResult::Damaged, "A document type is not allowed"},
      {"/s.fdseq", R"(<a><DocumentReference Source=""/></a>)", PDFOpenResult::Damaged,
       "Could not map document URI to Part name. URI is: "},
      {"/Doc/d.fdoc", "", PDFOpenResult::Damaged, "A part is missing: /Doc/d.fdoc"}};
  for (const Case& each : cases) {
    TestPackage package({kRedBox});
    package.parts[each.part] = each.content;
    for (const Road road : both_roads) {
      const Opened opened = OpenXps(package.Write(), road);
      EXPECT_EQ(opened.result, each.result) << each.error;
      EXPECT_THAT(opened.Errors(), HasSubstr(each.error));
    }
  }
  TestPackage empty({});
  // A sequence without documents is no failure on the usual road, only a complaint, and the strict
  // one words it in the same way.
  empty.parts["/s.fdseq"] = "<FixedDocumentSequence/>";
  EXPECT_EQ(OpenXps(empty.Write()).result, PDFOpenResult::Opened);
  for (const Road road : both_roads) {
    EXPECT_EQ(OpenXps(empty.Write(), road).Errors(),
              "List of documents in Document Sequence is empty!\n");
  }
  const auto file = empty.Write();
  // A ZIP file keeps its directory at the end. Cutting off half of the file loses it, while the
  // beginning still looks like a package.
  std::filesystem::resize_file(file, std::filesystem::file_size(file) / 2);
  EXPECT_EQ(OpenXps(file).result, PDFOpenResult::Damaged);
}

TEST(XpsImport, AHostilePageCostsWhatIsHostileAndIsReported) {
  const auto repeated = [](const std::string& text, int count) {
    std::string all;
    while (count-- > 0)
      all += text;
    return all;
  };
  // Each brush shows the one before it so many times.
  const auto brushes = [&](int count, int uses) {
    std::string all = "<Canvas><Canvas.Resources><ResourceDictionary>";
    for (int i = 1; i <= count; ++i) {
      all += R"(<VisualBrush Viewbox="0,0,9,9" Viewport="0,0,9,9" x:Key="b)" + std::to_string(i) +
             R"("><VisualBrush.Visual><Canvas>)" +
             repeated("<Path " + kBox + R"( Fill="{StaticResource b)" +
                          std::to_string(std::max(i - 1, 1)) + "}\"/>",
                      uses) +
             "</Canvas></VisualBrush.Visual></VisualBrush>";
    }
    return all + "</ResourceDictionary></Canvas.Resources></Canvas>";
  };
  const std::pair<std::string, std::string> cases[] = {
      {repeated("<Canvas>", 100'000), "nested too deeply"},
      {repeated(R"(<VisualBrush/>)", 100'000), "too much markup"},
      {"<Path Data=", "1.fpage: "},
      {brushes(1, 1), "No such resource: b1"},
      {brushes(300, 1), "Too much for one page"},
      {brushes(12, 10), "Too much for one page"},
      {R"(<Canvas><Canvas.Resources><ResourceDictionary Source="/self.dict"/></Canvas.Resources></Canvas>)",
       "a shared dictionary can't name another"},
      {R"(<Glyphs FontUri="/gone.ttf" FontRenderingEmSize="9" UnicodeString="a"/>)", "/gone.ttf"},
      {FilledWith(R"(<ImageBrush ImageSource="/gone.png"/>)"), "/gone.png"}};
  // The red box stands before the bad markup on each page, and exactly this one object must
  // remain. That also covers the markup that breaks off in the middle of an attribute.
  for (const auto& [markup, error] : cases) {
    TestPackage package({kRedBox + markup});
    package.parts["/self.dict"] = R"(<ResourceDictionary Source="/self.dict"/>)";
    const Opened opened = OpenXps(package.Write());
    EXPECT_EQ(opened->GetPage(0)->GetObjects().size(), 1u) << error;
    EXPECT_THAT(opened.Errors(), HasSubstr(error));
  }
  TestPackage wide({""});
  // A size far beyond what a page can have is complained about, but the page must still be
  // drawable.
  wide.parts[TestPackage::PageName(1)] = TestPackage::Page(kRedBox, "1e30");
  const Opened opened = OpenXps(wide.Write());
  EXPECT_THAT(opened.Errors(), HasSubstr("size"));
  EXPECT_GT(ShowPage(*opened.document).width, 0);
}

TEST(XpsImport, OnePartNamedAsAPageOverAndOverEndsTheList) {
  constexpr int times = 200'000;
  TestPackage package({kRedBox});
  std::string& list = package.parts["/Doc/d.fdoc"];
  const std::string entry = R"(<PageContent Source="Pages/1.fpage"/>)";
  const std::size_t place = list.find(entry);
  // Inserting at npos would throw, so a changed spelling in the test package is told here first.
  ASSERT_NE(place, list.npos);
  std::string entries;
  for (int i = 0; i < times; ++i)
    entries += entry;
  list.insert(place, entries);
  const Opened opened = OpenXps(package.Write());
  // The list has to stop at less than half of the 200,000 repeated entries, and the pages read up
  // to then stay usable.
  EXPECT_LT(opened->GetPageCount(), times / 2);
  EXPECT_EQ(opened->GetPage(0)->GetObjects().size(), 1u);
  EXPECT_THAT(opened.Errors(), HasSubstr("too much markup"));
}

TEST(XpsImport, EndsAPageWhoseTilesAreFilledWithTiles) {
  const std::string area = R"(Data="M0,0 H200 V100 Z")";
  std::string markup = R"(<Path Fill="#0000FF" )" + area + "/>";
  // Each round fills the area with tiles of 50 by 25, which is 4 * 4 = 16 for 200 by 100. Six
  // rounds around the blue path make 16^6, or more than 16 million, innermost tiles out of very
  // little markup.
  for (int level = 0; level < 6; ++level) {
    markup =
        FilledWith(R"(<VisualBrush Viewbox="0,0,200,100" Viewport="0,0,50,25" TileMode="Tile")"
                   R"( ViewboxUnits="Absolute" ViewportUnits="Absolute"><VisualBrush.Visual>)" +
                       markup + "</VisualBrush.Visual></VisualBrush>",
                   area);
  }
  TestPackage package({markup});
  const Opened opened = OpenXps(package.Write());
  // The limit is set after the opening, so that it bears on the rendering alone. The second
  // override comes straight after the rendering and ahead of the checks.
  qvOverrideSetting("Limits", "TimeLimit", "1");
  const std::clock_t start = std::clock();
  opened->RenderPageToImage(0, {});
  qvOverrideSetting("Limits", "TimeLimit", "");
  // Processor time is measured, which a busy machine stretches less than time on the wall. Ten
  // seconds leave ample room above the limit; the check is meant to catch a page that doesn't end.
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
  EXPECT_THAT(opened.Errors(), HasSubstr("beyond the limits"));
}

}  // namespace
