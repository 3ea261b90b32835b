// The texts of attributes, and the markup that elements write.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/support/spent_page.h"
#include "xps/markup/page_reader.h"

namespace xps {
namespace {

// The view doesn't own its bytes, so the text must outlive the reading. A temporary string is fine
// only within one statement.
ByteView BytesOfMarkup(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

// The writer ends lines with a carriage return and a line feed, but the raw strings of the tests
// have line feeds alone. Removing the returns lets both be compared.
std::string MarkupOf(const auto& element) {
  std::string text;
  MarkupWriter out(text);
  element.XMLWrite(out);
  std::erase(text, '\r');
  return text;
}

TEST(XpsValues, Colors) {
  // Fractions are cut, not rounded: 0.5 * 255 = 127.5 gives 0x7F. Values outside 0 to 1 are
  // clamped. Three numbers after sc# are a color, four start with the opacity. A context color
  // starts with its opacity too, followed by one channel for gray, three for RGB or four for CMYK;
  // two channels, like a color name, end as black.
  const std::pair<const char*, std::uint32_t> cases[] = {
      {"#FF0000", 0xFFFF0000},
      {" #80ff0000 ", 0x80FF0000},
      {"sc#0.5, 1,0,0", 0x7FFF0000},
      {"sc#1.1,-0.1,0", 0xFFFF0000},
      {"Red", 0xFF000000},
      {"ContextColor /p.icc 1,0.5", 0xFF7F7F7F},
      {"ContextColor /p.icc 0.5, 0,0,1", 0x7F0000FF},
      {"ContextColor /p.icc 1,0,0,0,0", 0xFFFFFFFF},
      {"ContextColor /p.icc 1,0.2,0.3", 0xFF000000}};
  for (const auto& [text, argb] : cases)
    EXPECT_EQ(ParseColor(text, ContextColors::Read).argb, argb) << text;
  // The same text was gray above. The mode decides whether the channels are read or replaced by
  // black.
  EXPECT_EQ(ParseColor("ContextColor /p.icc 1,0.5", ContextColors::Black).argb, 0xFF000000);
}

TEST(XpsValues, ShortGeometry) {
  // Relative steps become absolute: from 3,3 h5 leads to 8,3 and v-5 to 8,-2. A line after Z
  // starts a new figure at the old start. S without a curve before it takes the current point as
  // first control; the next mirrors 1,1 at 2,2 into 3,3. Q becomes cubic by two thirds, so 0,0
  // with control 3,0 gives 2,0. A lone M9,9 leaves no figure.
  const std::pair<const char*, const char*> cases[] = {
      {"F1 M0,0L10,0 10 , 10z", "F1 M 0.00,0.00 L 10.00,0.00 L 10.00,10.00 Z"},
      {"F 0 m1,1 2,2\th5v-5", "F0 M 1.00,1.00 L 3.00,3.00 L 8.00,3.00 L 8.00,-2.00"},
      {"M1,1 H2 Z l1e1,0", "F0 M 1.00,1.00 L 2.00,1.00 Z M 1.00,1.00 L 11.00,1.00"},
      {"M0,0 S1,1 2,2 4,4 5,5",
       "F0 M 0.00,0.00 C 0.00,0.00 1.00,1.00 2.00,2.00 C 3.00,3.00 4.00,4.00 5.00,5.00"},
      {"M9,9 M0,0 Q3,0 3,3", "F0 M 0.00,0.00 C 2.00,0.00 3.00,1.00 3.00,3.00"},
      {"M10,0 a10,10 0 0 1 -10,10", "F0 M 10.00,0.00 C 10.00,5.52 5.52,10.00 0.00,10.00"}};
  for (const auto& [text, expected] : cases) {
    std::string written;
    MarkupWriter out(written);
    ParseAbbreviatedGeometry(text).WriteAbbreviated(out, "Data");
    EXPECT_EQ(written, "Data=\"" + std::string(expected) + "\"");
  }
}

TEST(XpsValues, BadOnesAreNamedOnTheStrictRoadAndCostTheirElementOnTheOther) {
  const std::pair<const char*, const char*> cases[] = {
      {R"(<Path Fill="#12"/>)", "ParseColor : #12"},
      {R"(<Path Fill="sc#1,0"/>)", "ParseColor : sc#1,0"},
      {R"(<Path StrokeThickness="-2"/>)", "GEZero size must be greater than or equal to zero"},
      {R"(<Path StrokeDashArray="1 2 3"/>)", "ParseFloatEvenArrayPos : 1 2 3"},
      {R"(<Path Data="M 0,0 L 1,2,3"/>)", "3"},
      {R"(<Canvas RenderTransform="1,0,0,1,0,0,7"><Path/></Canvas>)",
       "Affine Matrix : 1,0,0,1,0,0,7"},
      {R"(<Glyphs FontRenderingEmSize=""/>)", "ParseFloat : "},
      {R"(<Glyphs FontUri=""/>)", "part name cannot be a null String"},
      {R"(<Path><Path.Fill><ImageBrush Viewbox="0,0,1"/></Path.Fill></Path>)",
       "ParseRectangle : 0,0,1"},
      {R"(<Path><Path.Fill><LinearGradientBrush><LinearGradientBrush.GradientStops>)"
       R"(<GradientStop Color="#000000"/></LinearGradientBrush.GradientStops>)"
       R"(</LinearGradientBrush></Path.Fill></Path>)",
       "Parse Float"}};
  for (const auto& [element, complaint] : cases) {
    // The Glyphs behind the bad element shows that reading goes on. It must be the one element
    // left, so a bad attribute costs its whole element, and a canvas its children with it.
    const std::string markup = "<FixedPage>" + std::string(element) + "<Glyphs/></FixedPage>";
    std::string heard;
    const Complaints listen = [&](const std::string& text) { heard += text; };
    const PartName name("/p.fpage");
    const MarkupSource source{name, BytesOfMarkup(markup), listen};
    FixedPage page;
    EXPECT_TRUE(PageMarkupReader(source, {}).ReadPage(page));
    EXPECT_EQ(page.Elements.size(), 1u) << element;
    EXPECT_EQ(heard, complaint);
    // On the strict road the very text that was only reported above has to come as an exception.
    EXPECT_THAT([&] { PageMarkupReader(source, {.forgives = false}).ReadPage(page); },
                testing::ThrowsMessage<MetroException>(testing::StrEq(complaint)));
  }
}

TEST(XpsMarkup, ElementsHaveTheirExactText) {
  Path path;
  // The figure at 9,9 has no segments and is missing from the expected markup.
  path.Data = std::make_shared<PathGeometry>(ParseAbbreviatedGeometry("F1 M9,9 M0,0 L1.5,2 Z"));
  path.Stroke = SolidColorBrush::Create({0xFF0000FF});
  // Dashes and gaps come in pairs, so a list of odd length is repeated once: 3 is written as 3 and
  // 3.
  path.StrokeDashArray = {3};
  EXPECT_EQ(
      MarkupOf(path),
      R"(<Path Stroke="#FF0000FF" StrokeDashArray="3.000000 3.000000 " StrokeDashCap = "Flat")"
      R"( StrokeDashOffset = "0.00" StrokeEndLineCap = "Flat" StrokeStartLineCap = "Flat")"
      R"( StrokeLineJoin = "Miter" StrokeMiterLimit = "10.00" StrokeThickness="1.00")"
      R"( Opacity="1.00">
<Path.Data>
<PathGeometry FillRule = "NonZero">
<PathFigure StartPoint = "0.00,0.00" IsClosed = "true" >
<PolyLineSegment Points="1.50,2.00"/>
</PathFigure>
</PathGeometry>
</Path.Data>
</Path>
)");

  Glyphs glyphs;
  // A NaN is written as 0.00, since the word for it would not be a valid number to a reader.
  glyphs.OriginX = std::numeric_limits<float>::quiet_NaN();
  // Text that begins with a brace would be read as a markup extension, hence the {} written before
  // it. The name below has to become a valid identifier: a leading digit gets an underscore, and
  // the dot and the brackets become _d_, _lb_ and _rb_.
  glyphs.UnicodeString = "{fi<";
  glyphs.Name = "1 Total.Sum[1]";
  // Fields left at their defaults stay empty in the text. The first entry gives ",50.00" without
  // an index, the second "(2:1)73,60.50" for the two characters "fi", and the third needs a zero
  // before its vertical offset to keep the places.
  const GlyphSpecification entries[] = {
      {.advance = 50}, {.index = 73, .advance = 60.5, .code_units = 2}, {.v_offset = -1}};
  glyphs.BuildIndices(entries);
  EXPECT_EQ(MarkupOf(glyphs),
            R"(<Glyphs RenderTransform="1.000000,0.000000,0.000000,1.000000,0.000000,0.000000")"
            R"( OriginX = "0.00" OriginY = "0.00" FontRenderingEmSize="0.00" BidiLevel = "0")"
            R"x( IsSideways="false" Indices=",50.00;(2:1)73,60.50;,,0.00,-1.00")x"
            R"( UnicodeString="{}{fi&#60;" StyleSimulations = "None" Opacity="1.00")"
            R"( Name="_1_Total_d_Sum_lb_1_rb_"/>)"
            "\n");
}

// The glyphs lie inside a canvas so that the kind of page has to be passed down through it.
TEST(XpsMarkup, ClippedTextOfAXamlPageIsXamlToo) {
  const auto glyphs = std::make_shared<Glyphs>();
  glyphs->NavigateUri = "http://example.com";
  const auto canvas = std::make_shared<Canvas>();
  canvas->Children = {glyphs};
  FixedPage page;
  page.Elements = {canvas};
  // The same page is written twice. Each of the three attributes must be present in XPS and absent
  // in XAML, which is why the search result is compared with the flag itself.
  for (const bool is_xaml : {false, true}) {
    page.is_xaml = is_xaml;
    std::string text;
    MarkupWriter out(text);
    page.WriteMarkup(out);
    EXPECT_THAT(text, testing::HasSubstr("<Glyphs"));
    for (const char* const attribute : {"BidiLevel", "IsSideways", "FixedPage.NavigateUri"})
      EXPECT_EQ(text.find(attribute) == text.npos, is_xaml) << attribute;
  }
}

TEST(XpsMarkup, EndsWhatIsOpenWhenThePagesTimeIsOver) {
  const auto canvas = std::make_shared<Canvas>();
  canvas->Children = {std::make_shared<Path>(), std::make_shared<Path>()};
  FixedPage page;
  page.Elements = {canvas, canvas};
  std::string text;
  MarkupWriter out(text);
  // It has to be a named object: the page's time counts as over while it lives, and that must
  // include the writing.
  const SpentPage spent;
  page.WriteMarkup(out);
  // First and last find agree only if at most one of the four paths was written. The canvas and
  // the page still get their end tags, so the shortened markup stays well formed.
  EXPECT_EQ(text.find("<Path"), text.rfind("<Path"));
  EXPECT_THAT(text, testing::EndsWith("</Canvas>\r\n\r\n</FixedPage>"));
}

TEST(XpsMarkup, StoryFragmentsComeBackAsTheyWereRead) {
  // The spacing around the equals signs is that of the writer, not a matter of taste. The text
  // must come back exactly, so another spelling would fail although it reads the same.
  const std::string markup =
      R"(<StoryFragments xmlns = "http://schemas.microsoft.com/xps/2005/06/documentstructure">
<StoryFragment StoryName = "Body" FragmentType = "Header">
<StoryBreak/>
<SectionStructure>
<FigureStructure>
<NamedElement NameReference="a1" />
</FigureStructure>
<TableStructure>
<TableRowGroupStructure>
<TableRowStructure>
<TableCellStructure RowSpan="2">
<ListStructure>
<ListItemStructure Marker="m">
<ParagraphStructure>
<NamedElement NameReference="a2" />
</ParagraphStructure>
</ListItemStructure>
</ListStructure>
</TableCellStructure>
</TableRowStructure>
</TableRowGroupStructure>
</TableStructure>
</SectionStructure>
<StoryBreak/>
</StoryFragment>
</StoryFragments>
)";
  EXPECT_EQ(MarkupOf(ReadStoryFragmentsMarkup({PartName("/1.frag"), BytesOfMarkup(markup), {}})),
            markup);
}

}  // namespace
}  // namespace xps
